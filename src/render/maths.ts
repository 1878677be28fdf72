import { libraries } from '#files/libraries'
import { escapeText, html } from '#kit/markup'
import { inTextOnly, outsideCode } from '#render/outside-code'
import { smallDigits } from '#rules/small-digits'
import { oneLine } from '#rules/text'

/** A typeset formula on its way through the Markdown parser, which sees only the token. */
export interface MathsSpan {
  token: string
  markup: string
  /** As it was written. */
  source: string
}

interface Formula {
  source: string
  body: string
  display: boolean
}

/** Typesets the formulas of a text. One that can't be typeset stays as it is. */
export function extractMath68(text: string): { text: string; spans: MathsSpan[] } {
  const spans: MathsSpan[] = []
  const typeset = typesetter()
  const take = ({ source, body, display }: Formula) => {
    const markup = typeset(body, display)
    if (!markup) return source
    const token = `KTX68P${spans.length}KTX`
    spans.push({ token, markup, source })
    return token
  }
  return { text: outsideCode(text, (prose) => replaceFormulas(prose, take, mathsSign)), spans }
}

const token = /KTX68P(\d+)KTX/g
/** A sign that only formulas have, or a single letter: prices and names between two dollar signs are none. */
const mathsSign = /[\\=^_{}+\-*/<>]|^[a-z]$/i

/** In an address or a title the formula stands as it was written: its markup would end the tag. */
export function restoreMath68(markup: string, spans: MathsSpan[]): string {
  if (spans.length === 0) return markup
  const put = (text: string, what: (span: MathsSpan) => string) =>
    text.replace(token, (word, place) => (spans[Number(place)] ? what(spans[Number(place)]!) : word))
  const typesetText = inTextOnly(markup, (text) => put(text, (span) => span.markup))
  return put(typesetText, (span) => escapeText(span.source))
}

/** Text from outside may not cover the page with one huge sign, or keep it busy. */
const mostFormulas = 2000
const mostMarkup = 1_000_000
const mostCells = 2500
const limits = { maxSize: 20, maxExpand: 500, longest: 5000 }
/**
 * Whoever can name a piece of a formula can repeat it until the page hangs: the limit above counts how often, not how
 * much. Names with "@" are the typesetter's own, and one of them holds what the writer has put there.
 */
const definition = /\\(?:(?:[egx]?def|let|futurelet|(?:re)?newcommand|providecommand)(?![A-Za-z@])|[A-Za-z]*@)/

/** What takes up room and isn't drawn, is drawn in the colour of the page, or far from it, would leave with the text, unseen. */
const hides =
  /\\[hv]?phantom(?![A-Za-z])(?!\s*\{[^{}A-Za-z]{0,3}\}|\s*\{\\?[A-Za-z]{1,2}\})|\\(?:f?colorbox\s*\{[^{}]*\}\s*\{|(?:text)?color(?:box)?\s*\{?)\s*(?:white|black|transparent|#(?:[ef][\da-f]?){3,6}|#(?:[01][\da-f]?){3,6})|\\(?:raisebox|kern|hspace|hskip|mkern)\*?\s*\{?\s*-?(?:\d{2,}(?:\.\d+)?\s*(?:em|ex|cm|in)|\d{3})/i

/** Names of colours, of lengths and of what is laid out */
const ofLayout =
  /\\(?:begin|end)\s*\{[^{}]*\}(?:\s*\{[^{}]*\})?|\\(?:text)?color\s*\{[^{}]*\}|\\f?colorbox\s*\{[^{}]*\}|\\[A-Za-z]+|\d(?:em|ex|pt|mm|cm|in|mu|px)\b/g
/** Below an accent, "i" has no dot. */
const lettersOf = (text: string) =>
  text
    .normalize('NFKD')
    .replace(/[^\p{L}\p{N}]+|\p{Lm}+/gu, '')
    .replaceAll('ı', 'i')

/** A remark, or the words of a link that isn't allowed, leave no trace in what is drawn. */
function showsAll(body: string, markup: string): boolean {
  const drawn = lettersOf(markup.replace(/<span class="katex-mathml">[\s\S]*?<\/math><\/span>|<[^<>]*>|&\w+;/g, ''))
  return (body.replace(ofLayout, ' ').match(/[\p{L}\p{N}]{3,}/gu) ?? []).every((word) =>
    drawn.includes(lettersOf(word)),
  )
}

/** For the formulas of one text. One that can't be typeset gives nothing. */
export function typesetter(): (body: string, display: boolean) => string {
  let tried = 0
  let room = mostMarkup
  return (body, display) => {
    tried += 1
    if (tried > mostFormulas || room <= 0) return ''
    const markup = typeset(body, display)
    room -= markup.length
    return room < 0 ? '' : markup
  }
}

function typeset(body: string, displayMode: boolean): string {
  if (body.length > limits.longest || definition.test(body) || hides.test(body) || cellsOf(body) > mostCells) return ''
  if (!libraries.maths) {
    return html`<span data-formula="${body}" data-display="${String(displayMode)}">${mathSymbols(body)}</span>`.text
  }
  try {
    const markup = libraries.maths.renderToString(body, {
      ...limits,
      displayMode,
      throwOnError: true,
      strict: 'ignore',
    })
    return showsAll(body, markup) ? markup : ''
  } catch {
    return ''
  }
}

/** The browser lays out a matrix as a grid in which each row is as wide as the widest. */
function cellsOf(body: string): number {
  const rows = body.split(/\\\\|\\cr(?![A-Za-z])/)
  return rows.length * Math.max(...rows.map((row) => row.split('&').length))
}

/**
 * Hands each delimited formula to `take`. What is none, such as a price, keeps its opening sign, and the search goes on
 * right behind it.
 */
export function replaceFormulas(text: string, take: (formula: Formula) => string, needs?: RegExp): string {
  const ends = { $$: finder(text, '$$'), '\\[': finder(text, '\\]'), '\\(': finder(text, '\\)') }
  const nextHidden = finder(text, '\uFDD0')
  // An escaped sign opens nothing.
  const opening = /\\[\\$]|\$\$|\\[[(]|\$/g
  let changed = ''
  let done = 0

  for (let match = opening.exec(text); match; match = opening.exec(text)) {
    const sign = match[0] as '$' | keyof typeof ends
    const start = match.index
    if (sign !== '$' && !ends[sign]) continue
    const end = sign === '$' ? endOfInline(text, start + 1) : ends[sign](start + 3)
    const close = end + sign.length
    const body = () => text.slice(start + sign.length, end)
    const hidden = nextHidden(start)
    if (
      end < 0 ||
      (hidden >= 0 && hidden < end) ||
      (sign === '$' && (isMoney(body(), text[start - 1], text[close]) || (needs && !needs.test(body()))))
    ) {
      opening.lastIndex = start + 1
      continue
    }
    const display = sign === '$$' || sign === '\\['
    changed += text.slice(done, start) + take({ source: text.slice(start, close), body: body(), display })
    done = close
    opening.lastIndex = close
  }
  return changed + text.slice(done)
}

/** Where the sign comes next. The places asked about only grow, so the text is read once. */
function finder(text: string, sign: string): (from: number) => number {
  let found = text.indexOf(sign)
  return (from) => {
    if (found >= 0 && found < from) found = text.indexOf(sign, from)
    return found
  }
}

const inlineBody = /(?:[^\\$\n]|\\[^\n])+/y

function endOfInline(text: string, start: number): number {
  inlineBody.lastIndex = start
  return inlineBody.test(text) && text[inlineBody.lastIndex] === '$' ? inlineBody.lastIndex : -1
}

/** "Between $5 and $10", "$5-$10", "5$ here and 6$ there", "$10 or 8$", "$HOME and $PATH" hold no formula. */
function isMoney(body: string, before = '', after = ''): boolean {
  if (/[\\^_{}]/.test(body.replaceAll('\\$', ''))) return false
  const leans = /^\s/.test(body) !== /\s$/.test(body)
  return (
    leans ||
    /\d/.test(before) ||
    (/^\d/.test(body) && (/\d/.test(after) || / [a-z]{2,} (?:.* )?\d[\d.,]*$/i.test(body)))
  )
}

const symbols = Object.entries({
  times: '×',
  div: '÷',
  cdot: '·',
  pm: '±',
  leftrightarrow: '↔',
  leq: '≤',
  le: '≤',
  geq: '≥',
  ge: '≥',
  neq: '≠',
  approx: '≈',
  infty: '∞',
  rightarrow: '→',
  neg: '¬',
  land: '∧',
  lor: '∨',
  Leftrightarrow: '⇔',
  Rightarrow: '⇒',
  Leftarrow: '⇐',
  forall: '∀',
  exists: '∃',
  notin: '∉',
  in: '∈',
  subseteq: '⊆',
  subset: '⊂',
  cup: '∪',
  cap: '∩',
  emptyset: '∅',
  ...{ alpha: 'α', beta: 'β', gamma: 'γ', delta: 'δ', epsilon: 'ε', varepsilon: 'ε', eta: 'η', theta: 'θ', kappa: 'κ' },
  ...{
    lambda: 'λ',
    mu: 'μ',
    nu: 'ν',
    xi: 'ξ',
    pi: 'π',
    rho: 'ρ',
    sigma: 'σ',
    tau: 'τ',
    phi: 'φ',
    varphi: 'φ',
    chi: 'χ',
  },
  ...{
    psi: 'ψ',
    omega: 'ω',
    Gamma: 'Γ',
    Delta: 'Δ',
    Theta: 'Θ',
    Lambda: 'Λ',
    Pi: 'Π',
    Sigma: 'Σ',
    Phi: 'Φ',
    Omega: 'Ω',
  },
  ...{
    sum: '∑',
    prod: '∏',
    int: '∫',
    partial: '∂',
    nabla: '∇',
    to: '→',
    equiv: '≡',
    propto: '∝',
    circ: '°',
    ldots: '…',
  },
  '%': '%',
  ',': ' ',
  '!': '',
})
const signs = new Map(symbols)
/** Whole names: the beginning of another one would leave letters behind. */
const anyCommand = /\\([A-Za-z]+|[%,!])/g
const bareCommand = new RegExp(
  `\\\\(?:(?:text|frac|sqrt)\\s*\\{|(?:${symbols
    .filter(([name]) => /\w/.test(name))
    .map(([name]) => name)
    .join('|')})(?!\\w))`,
)

/** Marks a line from which a formula was taken. */
const taken = '\uFDD2'

/** Simple formulas as plain signs, for all that was not typeset. */
export function prettyMath(text: string): string {
  return outsideCode(text, (prose) => {
    // A bar would part the cells of a table.
    let plain = replaceFormulas(prose, ({ body }) => mathSymbols(body).replace(/(?<!\\)\|/g, '\\|') + taken)
    if (!prose.includes('$') && bareCommand.test(plain)) plain = replaceCommands(plain)
    return plain
      .split('\n')
      .map((line) => (line.includes(taken) || line.search(token) >= 0 ? stripOrphanDollar(line) : line))
      .join('\n')
      .replaceAll(taken, '')
  })
}

/** What is left of "$240 \times 1.25 = $300$" when its first two signs have found each other. */
export function stripOrphanDollar(text: string): string {
  return text.replace(/(?<=\d)\$(?=[\s.,;:!?)]|$)/g, '')
}

/** The same formulas as are typeset, for what is read aloud or on one line. */
export function plainFormulas(text: string): string {
  return replaceFormulas(text, ({ body }) => mathSymbols(body), mathsSign)
}

export function mathSymbols(body: string): string {
  return oneLine(replaceCommands(body))
}

function replaceCommands(text: string): string {
  let plain = text
    .replace(/\\text\s*\{([^{}]*)\}/g, '$1')
    .replace(/\\(?:left|right)(?!\w)/g, '')
    .replace(/_\{(\d+)\}/g, (_, digits: string) => smallDigits(digits, 'lowered'))
    .replace(/\^\{(\d+)\}/g, (_, digits: string) => smallDigits(digits, 'raised'))
    .replace(/\^\{([^{}]*)\}/g, '^($1)')
  // From the inside out.
  for (let before = ''; before !== plain; ) {
    before = plain
    plain = plain.replace(/\\frac\s*\{([^{}]*)\}\s*\{([^{}]*)\}/g, '($1/$2)').replace(/\\sqrt\s*\{([^{}]*)\}/g, '√($1)')
  }
  plain = plain.replace(anyCommand, (command, name) => signs.get(name) ?? command)
  // Without braces only the first digit counts, but whoever writes 2^10 means more.
  return plain.replace(/\^(\d+)/g, (_, digits: string) => smallDigits(digits, 'raised'))
}
