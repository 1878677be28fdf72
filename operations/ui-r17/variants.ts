/*
 * Turns requests for design tokens into complete token sets for states, themes, media queries,
 * fonts and the first paint, and checks written styles against those tokens. A request is read as
 * unknown data and checked first; the given values then go through withTokens to the shared design
 * library, which fills in the rest or refuses. A refusal is an ordinary return value and is handed
 * on as it is. Two functions ask an adapter first and may therefore answer later. The last three,
 * a cache, a comparison and action constants, use no tokens and stand alone.
 */
import type { Adapters } from '#operations/kit/adapters'
import { type Later, settled } from '#operations/kit/connection'
import { type Given, textFrom } from '#operations/kit/read'
import { isTokenName } from '#operations/ui-r16/css-text'
import { allOf, isRefused, type Refusal, refuse, text } from '#operations/ui-r16/frame'
import type { Tokens } from '#operations/ui-r16/tokens'
import { ask, askShared, clean, inSteps, needed, publicAddress } from '#operations/ui-r17/frame'
import { isRecord, listOf, recordOf } from '#rules/record'

/** Tokens for each state, look and screen. Everything here is a preview: nothing is kept, and no page changes. */

type Asked = Adapters | null | undefined
type Preview<Fields> = { ok: true; status: 'PREVIEW' } & Fields

/**
 * The fields are spread last, so one named ok or status would replace the fixed value; no caller
 * here passes such a field.
 */
const preview = <Fields extends object>(fields: Fields): Preview<Fields> => ({ ok: true, status: 'PREVIEW', ...fields })

/** All tokens, with those that are given in the place of the usual ones. */
function tokensWith(adapters: unknown, given: unknown): Tokens | Refusal {
  // The answer is either a refusal, also where the library lacks the function, or a record of
  // which just the tokens are of use here.
  const answer = needed<{ tokens: Tokens }>(askShared(adapters, 'resolveThemeTokenOverridesR16', {}, given))
  return isRefused(answer) ? answer : answer.tokens
}

/** Goes on with all tokens, unless the other library refuses them. */
function withTokens<Made>(adapters: unknown, given: unknown, make: (tokens: Tokens) => Made): Made | Refusal {
  const tokens = tokensWith(adapters, given)
  // On a refusal make isn't called, so what it builds can rely on a full set of tokens.
  return isRefused(tokens) ? tokens : make(tokens)
}

export function buildInteractiveVariantTokensR17(
  adapters: Asked,
  request?: Given<'overrides'>,
): Preview<{ tokens: Tokens; appliesTo: string[]; persistent: false; requiresPreviewBeforeApply: true }> | Refusal {
  const { overrides } = recordOf(request)
  // An empty record is valid and shows the usual tokens; only a missing or wrong one is refused.
  if (!isRecord(overrides)) return refuse('INVALID', 'Add the token values to preview.')
  const appliesTo = ['hover', 'active', 'focus', 'disabled']
  // Without as const these would widen to boolean and no longer fit the literal types that are
  // promised above.
  const fixed = { persistent: false, requiresPreviewBeforeApply: true } as const
  return withTokens(adapters, overrides, (tokens) => preview({ tokens, appliesTo, ...fixed }))
}

export function resolveThemeConditionsOnTokensR17(
  adapters: Asked,
  request?: Given<'conditions'>,
): Preview<{ conditions: Record<string, Tokens>; persistent: false }> | Refusal {
  const { conditions: given } = recordOf(request)
  if (!isRecord(given)) return refuse('INVALID', 'Add the theme token choices first.')
  const conditions = allOf(
    Object.entries(given).map(([name, tokens]) => {
      // Each choice is filled up on its own, so light and dark both hold a full set and neither
      // takes values from the other.
      const isRight = ['light', 'dark', 'system'].includes(name) && isRecord(tokens)
      if (!isRight) return refuse('INVALID', 'A theme choice is not valid.')
      // The return type keeps name and tokens together as a pair, which Object.fromEntries needs
      // further down.
      return withTokens(adapters, tokens, (all): [string, Tokens] => [name, all])
    }),
  )
  return isRefused(conditions)
    ? conditions
    : preview({ conditions: Object.fromEntries(conditions), persistent: false as const })
}

/**
 * The pattern spans the whole text and allows one condition, so '(min-width: 1px) and (max-width:
 * 9px)' doesn't match, nor does a list with commas.
 */
const mediaQuery = /^\(\s*(?:min|max)-(?:width|height)\s*:\s*\d+(?:\.\d+)?(?:px|rem|em)\s*\)$/

export function buildMediaQueryTokenVariantsR17(
  adapters: Asked,
  request?: Given<'variants'>,
): Preview<{ variants: { query: string; tokens: Tokens }[]; persistent: false }> | Refusal {
  // The first 100 variants are worked on and any further ones are left out of the answer; rules
  // and fonts are bounded in the same way below.
  const given = listOf(recordOf(request).variants).slice(0, 100)
  if (given.length === 0) return refuse('INVALID', 'Add at least one media variant.')
  const variants = allOf(
    given.map((variant) => {
      const { query: written, tokens } = recordOf(variant)
      const query = text(written, 200)
      if (!query || !isRecord(tokens)) return refuse('INVALID', 'Each media variant needs a query and token values.')
      // The two refusals differ: INVALID says that a part is missing, DENIED that the query is
      // there but of a kind that isn't taken.
      if (!mediaQuery.test(query)) return refuse('DENIED', 'A media query is not supported.')
      return withTokens(adapters, tokens, (all) => ({ query, tokens: all }))
    }),
  )
  return isRefused(variants) ? variants : preview({ variants, persistent: false as const })
}

/**
 * Both the type of when and the check at run time come from this list, so a new condition is added
 * here alone.
 */
const conditions = ['theme', 'density', 'direction', 'motion', 'media'] as const

export interface StyleRule {
  when: (typeof conditions)[number]
  equals: Record<string, unknown>
  tokens: Tokens
}

export function resolveConditionalStyleDataR17(
  adapters: Asked,
  request?: Given<'rules'>,
): Preview<{ rules: StyleRule[]; classNamesCreated: false }> | Refusal {
  const given = listOf(recordOf(request).rules).slice(0, 200)
  if (given.length === 0) return refuse('INVALID', 'Add conditional style rules.')
  const rules = allOf(
    given.map((rule) => {
      const { when: wanted, equals, tokens } = recordOf(rule)
      // Taking the entry from the list, and not the given value, gives when its exact type without
      // a cast.
      const when = conditions.find((one) => one === wanted)
      if (!when || !isRecord(equals) || !isRecord(tokens)) {
        return refuse('INVALID', 'A conditional style rule is not valid.')
      }
      // The condition's values come from outside and are returned to the caller, so clean drops
      // secret fields from them first.
      return withTokens(adapters, tokens, (all): StyleRule => ({ when, equals: clean(equals), tokens: all }))
    }),
  )
  return isRefused(rules) ? rules : preview({ rules, classNamesCreated: false as const })
}

export function buildPseudoElementTokenMapR17(
  adapters: Asked,
): Later<Preview<{ tokens: Tokens; selectors: unknown }> | Refusal> {
  return inSteps<Preview<{ tokens: Tokens; selectors: unknown }> | Refusal>(function* () {
    // The generator stops here until the adapter has answered, and goes on at once if the answer
    // is no promise.
    const told = yield ask(adapters, 'readPseudoElementTokenDefinitions')
    const { tokens: given, selectors } = recordOf(told)
    // Whatever the reason for a refusal was, it becomes the same MISSING answer, as does a record
    // without tokens.
    if (isRefused(told) || !isRecord(given)) {
      return refuse('MISSING', 'Pseudo-element tokens are not available yet.')
    }
    return withTokens(adapters, given, (tokens) => preview({ tokens, selectors: clean(selectors ?? {}) }))
  })
}

export function resolvePreferredColourSchemeTokensR17(
  adapters: Asked,
  request?: Given<'scheme' | 'conditions'>,
): Preview<{ scheme: 'light' | 'dark'; tokens: Tokens; source: 'prefers-color-scheme' }> | Refusal {
  const { scheme: given, conditions } = recordOf(request)
  // Anything but the two words gives null, so the ?? chains below go on to the next source.
  const schemeIn = (value: unknown) => (value === 'light' || value === 'dark' ? value : null)
  // It is asked while something is drawn: an answer that comes later is none.
  const told = schemeIn(given) ?? settled(ask(adapters, 'readPreferredColourScheme'), null)
  if (isRefused(told)) return told
  // The adapter may answer with the bare word or with a record that holds it: 'dark' and { scheme:
  // 'dark' } give the same. An answer that isn't there yet is null here and ends as MISSING.
  const scheme = schemeIn(told) ?? schemeIn(recordOf(told).scheme)
  if (!scheme) return refuse('MISSING', 'The device colour preference could not be read.')
  const chosen = recordOf(conditions)[scheme]
  if (!isRecord(chosen)) return refuse('MISSING', 'No token choices are set for this colour preference.')
  return withTokens(adapters, chosen, (tokens) => preview({ scheme, tokens, source: 'prefers-color-scheme' as const }))
}

export interface Font {
  token: unknown
  src: string
  format: string
  weight: string
  style: string
}

export function buildFontLoadingPlanR17(
  adapters: Asked,
): Later<Preview<{ fonts: Font[]; preload: string[]; persistent: false }> | Refusal> {
  return inSteps<Preview<{ fonts: Font[]; preload: string[]; persistent: false }> | Refusal>(function* () {
    const told = yield ask(adapters, 'readFontTokenDefinitions')
    const { fonts: given } = recordOf(told)
    if (isRefused(told) || !Array.isArray(given)) {
      return refuse('MISSING', 'Font tokens are not available in the design settings.')
    }
    // Returning an empty list drops an entry, so one bad font doesn't refuse the others.
    const fonts = given.slice(0, 50).flatMap((entry): Font[] => {
      const { token, src: address, format: kind, weight, style } = recordOf(entry)
      // A refused address comes back empty, which fails the check on the next line; an accepted
      // one has lost its fragment.
      const [src, format] = [publicAddress(address), text(kind).toLowerCase()]
      const isRight = /^--vexora-font-[\w-]+$/i.test(text(token, 100)) && src && /^woff2?$/.test(format)
      return isRight ? [{ token, src, format, weight: text(weight, 20, '400'), style: text(style, 20, 'normal') }] : []
    })
    if (fonts.length === 0) return refuse('MISSING', 'No safe font token entries were supplied.')
    return preview({ fonts, preload: fonts.map(({ src }) => src), persistent: false as const })
  })
}

/** What the first paint needs, in one rule. */
export function buildCriticalCssFromTokensR17(
  adapters: Asked,
  given: unknown,
): { ok: true; status: 'READY'; css: string; tokenCount: number; appliesAtFirstPaint: true } | Refusal {
  if (!isRecord(given)) return refuse('INVALID', 'Add the first-paint token values.')
  // In a value such as 'red;}' both signs are found singly and dropped, which leaves red. A
  // picture such as url(data:image/png;base64,AA) is found as one longer piece and stays,
  // semicolon included.
  return withTokens(adapters, given, (tokens) => {
    // What would end the rule goes, but not out of a picture.
    const safe = (value: string) => value.replace(/url\s*\([^)]*\)|[{};]/gi, (found) => (found.length > 1 ? found : ''))
    // Sorting makes the same tokens give the same text, whatever order they came in.
    const names = Object.keys(tokens).filter(isTokenName).sort()
    const css = `:root{${names.map((name) => `${name}:${safe(textFrom(tokens[name]))}`).join(';')}}`
    return { ok: true, status: 'READY', css, tokenCount: names.length, appliesAtFirstPaint: true }
  })
}

export interface StyleFinding {
  property: string
  value: string
  line: number
  reason: string
}

/**
 * An entry applies when both its patterns match. A length counts at the start of a value or after
 * a blank and needs a listed unit, so '0 4px' is found, but '0', '5%' and 'calc(1px' are not.
 */
const literals = [
  {
    property: /^(?:color|background|(?:background|outline|text-decoration|border(?:-[a-z]+)?)-color|fill|stroke)$/,
    value: /#[\da-f]{3,8}\b|\b(?:rgb|hsl)a?\s*\(|\b(?:black|white|red|blue|green|gr[ae]y|transparent)\b/i,
    reason: 'Use a design token for colour values.',
  },
  {
    property: /^(?:(?:margin|padding|inset)(?:-[a-z]+)?|(?:row-|column-)?gap|top|right|bottom|left)$/,
    value: /(?:^|\s)-?\d+(?:\.\d+)?(?:px|rem|em|vw|vh)\b/i,
    reason: 'Use a spacing token for layout values.',
  },
]

/**
 * A comma may follow the name, so a token with a fallback such as var(--vexora-accent, red) counts
 * as well. One token anywhere in the value is enough.
 */
const usesToken = /var\(\s*--vexora-[\w-]+\s*[,)]/i

/** Colours and sizes that are written out where a token should stand. */
export function lintStylesAgainstDesignTokensR17(
  source: unknown,
): { ok: true; status: 'FINDINGS' | 'CLEAN'; findings: StyleFinding[]; gateWired: false; note: string } | Refusal {
  const css = textFrom(source)
  if (!css) return refuse('INVALID', 'Add the styles to check.')
  const findings = declarationsIn(css).flatMap(({ property, value, line }) => {
    const found = literals.find((literal) => literal.property.test(property) && literal.value.test(value))
    // The patterns see the whole value; it is cut to 120 characters for the report alone.
    return found && !usesToken.test(value) ? [{ property, value: text(value, 120), line, reason: found.reason }] : []
  })
  const note = 'This check is still to be connected to BuilderGate20.'
  return { ok: true, status: findings.length > 0 ? 'FINDINGS' : 'CLEAN', findings, gateWired: false, note }
}

/** Read from sign to sign: a pattern would begin anew at each letter of a long text. */
function declarationsIn(css: string) {
  const found: { property: string; value: string; line: number }[] = []
  let line = 1
  let open: { property: string; line: number; from: number } | null = null
  // In 'a{color:#fff;}' the colon at 7 finds the word color and opens a declaration from 8; the
  // semicolon at 12 closes it with #fff as its value.
  for (const { 0: sign, index } of css.matchAll(/[:;{}\n]/g)) {
    if (sign === '\n') line += 1
    else if (sign === ':') {
      const property = wordBefore(css, index)
      // The first colon wins, so a later one belongs to the value. The line is kept from here
      // because the value may run over several lines.
      if (property) open ??= { property, line, from: index + 1 }
    } else {
      // A brace gives no value. That is what discards the start of 'a:hover{', which looks like a
      // declaration until the brace comes.
      const value = open && sign === ';' ? css.slice(open.from, index).trim() : ''
      if (open && value) found.push({ property: open.property, value, line: open.line })
      open = null
    }
  }
  return found
}

function wordBefore(css: string, place: number): string {
  // Blanks before the colon are skipped first. At the start of the text charAt gives an empty
  // string, which matches neither pattern and ends both loops.
  let end = place
  while (/\s/.test(css.charAt(end - 1))) end -= 1
  let start = end
  while (/[a-z-]/i.test(css.charAt(start - 1))) start -= 1
  return css.slice(start, end).toLowerCase()
}

/**
 * The number accepted and the length of rejected add up to the number of names given, and ok is
 * true just when nothing was rejected.
 */
export interface GateReport {
  ok: boolean
  status: 'VALID' | 'INVALID'
  accepted: number
  /** The names of those that are no tokens, or whose value isn't taken. */
  rejected: string[]
  gateWired: false
  note: string
}

export function validateStyleValuesAtGateR17(adapters: Asked, request?: Given<'values'>): GateReport | Refusal {
  const { values } = recordOf(request)
  if (!isRecord(values)) return refuse('INVALID', 'Add style values to check.')
  return withTokens(adapters, values, (tokens): GateReport => {
    const names = Object.keys(values)
    // A value counts as taken when the library hands it back unchanged but for outer blanks. If
    // the library kept its own value instead, the two differ and the name is rejected.
    const isTaken = (name: string) => isTokenName(name) && tokens[name] === textFrom(values[name]).trim()
    const rejected = names.filter((name) => !isTaken(name))
    const ok = rejected.length === 0
    const note = 'BuilderGate20 must call this check before a build counts as complete.'
    const accepted = names.length - rejected.length
    return { ok, status: ok ? 'VALID' : 'INVALID', accepted, rejected, gateWired: false, note }
  })
}

export interface Memoised {
  (value: unknown): unknown
  clear: () => void
  size: () => number
}

/** Remembers what a function makes of each text; what wasn't asked for the longest is forgotten first. */
export function memoizeStringOnlyR17(work: unknown, options?: Given<'maxEntries'>): Memoised | Refusal {
  if (typeof work !== 'function') return refuse('INVALID', 'A function is needed before results can be cached.')
  const { maxEntries } = recordOf(options)
  // A whole number is held between 1 and 5000, so 0 becomes 1; anything else, such as 2.5 or '10',
  // gives 500.
  const most = Number.isInteger(maxEntries) ? Math.min(5000, Math.max(1, maxEntries as number)) : 500
  const known = new Map<string, unknown>()
  const memoised = (value: unknown) => {
    // The function gets this text and not the value itself, so values that read as the same text
    // share one result.
    const key = textFrom(value)
    // Asking has, not looking for undefined, lets an undefined result be remembered. If the
    // function throws, nothing has been changed yet and the next call tries again.
    const result = known.has(key) ? known.get(key) : work(key)
    // A Map keeps the order of insertion, and setting a known key leaves its place as it was.
    // Deleting it first moves it to the end, so the first key is the one that wasn't asked for the
    // longest.
    known.delete(key)
    known.set(key, result)
    if (known.size > most) known.delete(known.keys().next().value!)
    return result
  }
  return Object.assign(memoised, { clear: () => known.clear(), size: () => known.size })
}

export function shallowEqualSettingsR17(one: unknown, other: unknown): boolean {
  if (one === other) return true
  if (!isRecord(one) || !isRecord(other)) return false
  const names = Object.keys(one)
  // Without the check for an own name, { a: undefined } and { b: 1 } would pass as equal, since a
  // reads as undefined on both sides.
  const isSame = (name: string) => Object.hasOwn(other, name) && one[name] === other[name]
  return names.length === Object.keys(other).length && names.every(isSame)
}

/** Names of actions that can't be misspelt: each stands for itself. */
export function createMirroredActionConstantsR17(names: unknown): Readonly<Record<string, string>> | Refusal {
  const given = Array.isArray(names) ? names : Object.keys(recordOf(names))
  if (given.length === 0) return refuse('INVALID', 'Add action names first.')
  const actions = given.map((name) => text(name, 64))
  // Doubles are looked for after the names have been read as text, so 'SAVE' and ' SAVE ' count as
  // the same name and are refused.
  const areRight = actions.every((name) => /^[A-Z][A-Z\d_]*$/.test(name)) && new Set(actions).size === actions.length
  if (!areRight) return refuse('INVALID', 'An action name is not valid.')
  // Freezing keeps a name from being changed or added later, so key and value can't come apart.
  return Object.freeze(Object.fromEntries(actions.map((name) => [name, name])))
}
