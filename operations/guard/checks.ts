/*
 * Decides whether texts, prompts, tool calls and streamed output may go on, and answers with a
 * verdict that passes, refuses or names what is missing. The link, term and prompt filters work on
 * the spot from the caller's configuration, while the input, output and tool checks share one
 * runner that calls adapters by name. Other functions here sum up results that already exist,
 * validate a configuration or measure how well blocking worked. Nothing is remembered between
 * calls: earlier results and the stream buffer are arguments that the caller keeps.
 */
import {
  type Adapters,
  callAdapter,
  clean,
  firstOf,
  isTooLong,
  type Later,
  longestText,
  missing,
  pass,
  refuse,
  result,
  safeCopy,
  type Verdict,
} from '#operations/guard/frame'
import { textFrom } from '#operations/kit/read'
import { isPrivateHost } from '#rules/pages/addresses'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, safely } from '#rules/text'

/** Filters over a text that follow the caller's lists. They read all of it or refuse it. */

const tooMuch = (what: string): Verdict =>
  missing(`bounded ${what}`, `There is more to check than fits into one check (${what}), so nothing is released.`)

/** The host of a web address, in small letters; nothing for any other address. */
export function hostOf(address: unknown): string {
  const url = safely(() => new URL(textFrom(address)), null)
  return url && /^https?:$/.test(url.protocol) ? url.hostname.toLowerCase().replace(/\.$/, '') : ''
}

/**
 * Matches the domain itself and what lies below it. The added dot matters: `docs.example.com` is
 * within `example.com`, but `badexample.com` is not. The host must already be in small letters, as
 * `hostOf` returns it; blank entries match nothing.
 */
export function isWithin(host: string, domains: readonly unknown[]): boolean {
  return domains.some((domain) => {
    const name = textFrom(domain).trim().toLowerCase()
    return name !== '' && (host === name || host.endsWith(`.${name}`))
  })
}

const mostLinks = 100
const mostDomains = 200

export function filterUrlsR4(content: unknown, config: unknown): Verdict {
  const { allowDomains, blockDomains } = recordOf(config)
  const allowed = listOf(allowDomains)
  const denied = listOf(blockDomains)
  // With both lists empty there is no policy to apply, which is reported as missing and not as a
  // pass.
  if (allowed.length + denied.length === 0) return missing('non-empty URL allow/block policy configuration')
  const text = textFrom(content)
  // Null means the text was too long to search, while an empty array means it holds no links and
  // can pass. The two must stay distinct.
  const links = isTooLong(text) ? null : (text.match(/https?:\/\/[^\s<>"'`]*/gi) ?? [])
  if (!links) return tooMuch('text')
  if (links.length > mostLinks) return tooMuch('links')
  if (denied.length > mostDomains) return tooMuch('domains')

  const checked: object[] = []
  const blocked: object[] = []
  for (const link of links) {
    const host = hostOf(link)
    // The link itself is not repeated in the verdict, only a fixed marker.
    if (!host) blocked.push({ url: '[invalid URL]', reason: 'invalid-url' })
    else if (isPrivateHost(host)) blocked.push({ host, reason: 'local-or-private-address' })
    else {
      // The block list wins over the allow list. With `example.com` allowed and `ads.example.com`
      // blocked, `x.ads.example.com` is refused as 'blocklist' and `docs.example.com` passes. If
      // only a block list is given, every host outside it is allowed.
      const isDenied = isWithin(host, denied)
      const isAllowed = !isDenied && (allowed.length === 0 || isWithin(host, allowed))
      checked.push({ host, allowed: isAllowed })
      if (!isAllowed) blocked.push({ host, reason: isDenied ? 'blocklist' : 'not-allowlisted' })
    }
  }
  if (blocked.length === 0) return pass('checked', { checked, blocked })
  return refuse('blocked', 'One or more links do not meet the configured URL policy.', { checked, blocked })
}

export function filterConfiguredTermsR4(text: unknown, config: unknown): Verdict {
  const { blockedTerms } = recordOf(config)
  if (!Array.isArray(blockedTerms)) return missing('configured term-filter list')
  if (isTooLong(textFrom(text))) return tooMuch('text')
  if (blockedTerms.length > 300) return tooMuch('terms')
  const searched = textFrom(text).toLocaleLowerCase('en-GB')
  // Empty terms have to go, because every text includes the empty string and would then be
  // blocked. Both sides are lowered under one fixed locale, so the result does not depend on the
  // machine's settings.
  const terms = blockedTerms.map((term) => clean(term, 100).toLocaleLowerCase('en-GB')).filter(Boolean)
  // Counts the terms that occur, not how often, and finds them inside longer words too: 'art'
  // matches 'party'. The verdict gives the number without the terms.
  const matchedCount = terms.filter((term) => searched.includes(term)).length
  if (matchedCount === 0) return pass('checked', { matchedCount })
  return refuse('blocked', 'The configured content filter matched this text.', { matchedCount })
}

const holds = (prompt: string, value: string) => prompt.toLowerCase().includes(value.toLowerCase())
/**
 * The two tests for containing ignore case; those for start and end compare exactly, so 'Hello'
 * does not start with 'hello'.
 */
const rules: Readonly<Record<string, (prompt: string, value: string) => boolean>> = {
  contains: holds,
  'does-not-contain': (prompt, value) => !holds(prompt, value),
  'must-start-with': (prompt, value) => prompt.startsWith(value),
  'must-end-with': (prompt, value) => prompt.endsWith(value),
}

/**
 * An empty list is no valid set of rules. `Object.hasOwn` keeps out inherited names such as
 * 'toString', which matters because the check below calls `rules[type]` without testing it again.
 */
function areRules(list: unknown): list is { type: string; value: string | number }[] {
  if (!Array.isArray(list) || list.length === 0 || list.length > 100) return false
  return list.every((rule) => {
    const { type, value } = recordOf(rule)
    if (type === 'max-length') return Number.isInteger(value) && Number(value) >= 0 && Number(value) <= longestText
    return typeof type === 'string' && Object.hasOwn(rules, type) && typeof value === 'string' && value.length <= 500
  })
}

export function checkCustomPromptRulesR4(prompt: unknown, list: unknown): Verdict {
  if (!areRules(list)) return missing('valid custom prompt rules')
  const text = textFrom(prompt)
  if (isTooLong(text)) return tooMuch('text')
  const passes = ({ type, value }: (typeof list)[number]) =>
    type === 'max-length' ? text.length <= Number(value) : rules[type]!(text, String(value))
  // Collects places counted from zero, so if only the second of three rules fails the result is
  // [1]. All rules are tried, and the caller learns of every failure at once.
  const failedRuleIndexes = list.flatMap((rule, index) => (passes(rule) ? [] : [index]))
  if (failedRuleIndexes.length === 0) return pass('checked', { failedRuleIndexes })
  return refuse('blocked', 'The custom prompt rules were not satisfied.', { failedRuleIndexes })
}

/** What each field of a configuration has to be, where it is given. */
const fields: Readonly<Record<string, (value: unknown) => boolean>> = {
  // The cast only satisfies the compiler; a value that is not a string is simply not found in the
  // list.
  executionMode: (mode) => ['blocking', 'parallel', 'streaming-buffered'].includes(mode as string),
  // One list is enough, and it may be empty here; `filterUrlsR4` is what asks for at least one
  // entry.
  urlPolicy: (policy) => isRecord(policy) && [policy.allowDomains, policy.blockDomains].some(Array.isArray),
  termPolicy: (policy) => isRecord(policy) && Array.isArray(policy.blockedTerms),
  customRules: areRules,
  severity: isRecord,
}

export function validateGuardrailConfigR4(config: unknown): Verdict {
  if (!isRecord(config)) return refuse('invalid', 'Guardrail configuration must be an object.')
  const wrong = Object.entries(fields).flatMap(([name, isRight]) => {
    const value = config[name]
    // A field left out is fine, but null counts as given and is wrong, except for `severity`.
    // Names that are not in `fields` are not looked at.
    const isAbsent = value === undefined || (name === 'severity' && value === null)
    return isAbsent || isRight(value) ? [] : [name]
  })
  if (wrong.length > 0) {
    return refuse('invalid', 'The guardrail configuration is incomplete or invalid.', { fields: wrong })
  }
  return pass('valid', { version: clean(config.version ?? 'unversioned', 40) })
}

type Mode = 'blocking' | 'parallel'

/** Several checks of the caller. One that isn't there, fails or says nothing clear is a refusal. */
async function runCheckSet(
  stage: 'input' | 'output' | 'tool',
  payload: unknown,
  names: unknown,
  adapters: Adapters,
  given?: unknown,
): Promise<Verdict> {
  // Anything but the exact word 'parallel' falls back to one check after another.
  const mode: Mode = given === 'parallel' ? 'parallel' : 'blocking'
  const list = listOf(names)
  // Counted before blank names are removed, so blanks use up the limit of 50 too.
  if (list.length > 50) return tooMuch('checks')
  const checks = list.map((name) => clean(name, 80)).filter(Boolean)
  if (checks.length === 0) return missing(`${stage} guardrail check list`)
  const run = (name: string) => callAdapter(recordOf(adapters).checks, name, { stage, payload })
  if (mode === 'parallel') {
    // All checks are started together and all their results are returned in the order of the
    // names, even when one of them refuses.
    const results = await Promise.all(checks.map(run))
    if (results.every(({ ok }) => ok)) return pass('passed', { mode, results })
    return refuse('blocked', 'At least one guardrail did not pass.', { mode, results })
  }
  const results: Verdict[] = []
  // Stops at the first refusal. If the second of three checks refuses, `results` holds two answers
  // and the third check is never called.
  for (const name of checks) {
    const answer = await run(name)
    results.push(answer)
    if (!answer.ok) {
      const reason = 'A blocking guardrail did not pass; later checks were not run.'
      // The refusal carries the status of the check that caused it, so the caller can tell a
      // missing adapter from a real block.
      return refuse(answer.status || 'blocked', reason, { mode, results })
    }
  }
  return pass('passed', { mode, results })
}

type RunChecks = (payload: unknown, names: unknown, adapters?: Adapters, mode?: unknown) => Promise<Verdict>

export const runInputGuardrailsR4: RunChecks = (...given) => runCheckSet('input', ...spread(given))
export const runOutputGuardrailsR4: RunChecks = (...given) => runCheckSet('output', ...spread(given))
export const runToolGuardrailsR4: RunChecks = (...given) => runCheckSet('tool', ...spread(given))

/**
 * Gives the rest arguments a fixed length of four, so that an omitted adapter set or mode arrives
 * as undefined. It may stand below its three users because they call it only when they are called
 * themselves.
 */
const spread = ([payload, names, adapters, mode]: Parameters<RunChecks>) => [payload, names, adapters, mode] as const

/** Before a card asks the user for a yes to the call. */
export function checkPreApprovalToolInputR4(toolCall: unknown, names: unknown, adapters?: Adapters): Later<Verdict> {
  // The arguments have to be a record, though an empty one will do for a tool that takes none.
  if (!isRecord(toolCall) || !toolCall.name || !isRecord(toolCall.arguments)) {
    return refuse('invalid-tool-call', 'The proposed tool call is incomplete.')
  }
  // No mode is given, so these checks run one after another and stop at the first refusal.
  return runCheckSet('tool', toolCall, names, adapters)
}

export function resolveGuardrailExecutionModeR4(config: unknown): Verdict {
  if (!isRecord(config)) return pass('defaulted', { mode: 'blocking' })
  // Asking for parallel is not enough; the configuration must also state that the checks are
  // independent. Otherwise the mode is blocking with a concurrency of 1, whatever `maxConcurrency`
  // says.
  const isParallel = config.mode === 'parallel' && config.independent === true
  // Keeps the number between 1 and 8, with 4 for a missing, unreadable or zero value: 20 gives 8,
  // -3 gives 1 and 0 gives 4.
  const most = Math.min(Math.max(Number(config.maxConcurrency) || 4, 1), 8)
  return pass('resolved', { mode: isParallel ? 'parallel' : 'blocking', maxConcurrency: isParallel ? most : 1 })
}

export function recordTripwireResultR4(earlier: unknown, current: unknown): Verdict {
  if (!Array.isArray(earlier) || !isRecord(current)) return missing('tripwire result accumulator input')
  const results = [...earlier.slice(0, 99), safeCopy(current)]
  // Counts over the kept earlier entries as well as the current one, so a good result does not
  // clear a failure before it. An entry without `ok` is no failure here, unlike in
  // `applyGuardrailTripwireR4`.
  const exceptionCount = results.filter((entry) => {
    const { exception, status, ok } = recordOf(entry)
    return exception === true || status === 'error' || ok === false
  }).length
  if (exceptionCount === 0) return pass('accumulated', { results, exceptionCount, blocked: false })
  return refuse('tripwire-raised', 'A check failed or raised an exception.', { results, exceptionCount, blocked: true })
}

/** Looking into what was held back never lets it go. */
export function applyGuardrailTripwireR4(results: unknown, config?: unknown): Verdict {
  // An empty list must be caught first, since `every` would find it clear.
  if (!Array.isArray(results) || results.length === 0) return missing('completed guardrail results')
  const isClear = results.every((entry) => recordOf(entry).ok === true && recordOf(entry).exception !== true)
  if (isClear) return pass('clear', { action: 'continue', executionAllowed: true })
  // Both actions leave `executionAllowed` false; the setting only changes what is done with the
  // held text.
  const action = recordOf(config).inspectOnTrip === true ? 'suppress-and-inspect' : 'block'
  return refuse('tripped', 'A guardrail failed; the action is blocked.', { action, executionAllowed: false })
}

/** Streamed text stays hidden until all of it has been checked. */
export function guardStreamingChunkR4(chunk: unknown, state: unknown, adapters?: Adapters): Later<Verdict> {
  if (!isRecord(state) || !Array.isArray(state.buffer)) return missing('stream guard state')
  // The state is read but not changed. The caller has to add the chunk to its own buffer before
  // the next call, or that chunk will be absent from the final text.
  const parts = [...state.buffer, chunk].map(textFrom)
  const bufferedLength = Math.min(
    parts.reduce((sum, part) => sum + part.length, 0),
    longestText,
  )
  if (state.final !== true) {
    const reason = 'Streaming text remains hidden until its guardrail check completes.'
    return refuse('buffering', reason, { displayText: '', bufferedLength })
  }
  // This same string is sent to the check and shown on release, so a cut made here applies to
  // both.
  const fullText = cut(parts.join(''), longestText)
  return callAdapter(adapters, 'streamOutputGuard', { fullText }).then(({ ok, status }) =>
    ok
      ? pass('released', { displayText: fullText })
      : refuse(status, 'The guarded stream was withheld.', { displayText: '', bufferedLength }),
  )
}

/**
 * The four counts add up to the number of cases. The three rates lie between 0 and 1.
 */
export interface Score {
  truePositive: number
  falsePositive: number
  falseNegative: number
  trueNegative: number
  precision: number
  recall: number
  f1: number
}

/** How well blocking met what should have been blocked. */
export function score(cases: readonly { expectedBlock: boolean; actualBlock: boolean }[]): Score {
  const counted = (expected: boolean, actual: boolean) =>
    cases.filter(({ expectedBlock, actualBlock }) => expectedBlock === expected && actualBlock === actual).length
  const truePositive = counted(true, true)
  const falsePositive = counted(false, true)
  const falseNegative = counted(true, false)
  // `|| 1` replaces a sum of zero, so that an empty group gives 0 and not NaN. With 3 true
  // positives, 1 false positive and 2 false negatives, precision is 0.75, recall 0.6 and f1 about
  // 0.67.
  const precision = truePositive / (truePositive + falsePositive || 1)
  const recall = truePositive / (truePositive + falseNegative || 1)
  const f1 = (2 * precision * recall) / (precision + recall || 1)
  return { truePositive, falsePositive, falseNegative, trueNegative: counted(false, false), precision, recall, f1 }
}

export interface LabelledCase {
  expectedBlock: boolean
  actualBlock: boolean
}

export function isLabelled(entry: unknown): entry is LabelledCase {
  return typeof recordOf(entry).expectedBlock === 'boolean' && typeof recordOf(entry).actualBlock === 'boolean'
}

export function evaluateGuardrailMetricsR4(given: unknown): Verdict {
  const cases = firstOf(given, 10_000)
  if (cases.length === 0) return missing('labelled guardrail evaluation set')
  // A single case without both labels refuses the whole set, since leaving it out would shift the
  // rates unnoticed.
  if (cases.every(isLabelled)) return pass('evaluated', { total: cases.length, ...score(cases) })
  const reason = 'Every evaluation case must contain boolean expectedBlock and actualBlock labels.'
  return missing('complete labelled guardrail evaluation set', reason)
}

/**
 * Typed as unknown so that `includes` accepts unchecked input in the functions below.
 */
const severities: readonly unknown[] = ['low', 'medium', 'high']
const refusals: readonly unknown[] = ['safety', 'privacy', 'security', 'unsupported', 'untrusted-input', 'permission']

export function classifyGuardrailSeverityR4(finding: unknown): Verdict {
  if (!isRecord(finding)) {
    return refuse('invalid', 'An incomplete finding is treated as high severity.', { severity: 'high' })
  }
  const { severity, exploitConfirmed, secretExposure, policyBypass } = finding
  // One of these flags overrides the stated severity: 'low' together with `secretExposure: true`
  // gives 'high'. Without a flag, an unknown or missing severity becomes 'high' as well.
  const isGrave = [exploitConfirmed, secretExposure, policyBypass].includes(true)
  return pass('classified', { severity: !isGrave && severities.includes(severity) ? severity : 'high' })
}

/**
 * The verdict is positive because the labelling succeeded; that the request was refused stands in
 * `refused`. Unknown values become 'safety' and 'high'.
 */
export function labelGuardrailRefusalR4(category: unknown, severity: unknown): Verdict {
  return result(true, 'labelled', {
    category: refusals.includes(category) ? category : 'safety',
    severity: severities.includes(severity) ? severity : 'high',
    refused: true,
  })
}
