/*
 * Sends a broken file, its fault and its hash to a model, and turns the reply into a mended text.
 * The reply has to hold a patch, the patch has to apply, and the result has to pass every point of
 * the integrity contract. What went wrong is kept on the job under the file's path, and the next
 * prompt for that file repeats it. The prints of patches already seen are kept there too, so the
 * same one isn't taken twice. `job.files` is only read here.
 */
import { verifyFile54 } from '#builder/check/check-file'
import { buildLog } from '#builder/job/activity'
import type { BuildJob, FailCode, RepairCause } from '#builder/job/job-record'
import { FAIL_REASON20 } from '#builder/job/job-status'
import { stillWanted } from '#builder/job/still-wanted'
import { buildCall } from '#builder/write/ask-model'
import {
  type AppliedPatch,
  applyPatch54,
  extractPatch54,
  oc2PatchLineCounts130,
  type Patch,
  patchForm,
} from '#builder/write/patches'
import { buildSys20 } from '#builder/write/system-text'
import { fenceFor } from '#rules/answers/fences'
import { sha256hex20 } from '#rules/hash'
import { cut, messageOf, textOf } from '#rules/text'
import { isUnreached } from '#rules/wire/unreached'

/** The first that fits. */
const classes: readonly (readonly [words: RegExp, code: FailCode, retryable: boolean])[] = [
  [/tim(?:e|ed) ?out|abort|deadline|took too long/, 'provider_timeout', true],
  [/rate.?limit|429|too many requests/, 'rate_limit', true],
  [
    /401|unauthori[sz]ed|invalid (?:api )?key|credentials? (?:missing|invalid|expired)|authentication/,
    'credentials_missing',
    false,
  ],
  [/refus|declined|forbidden|403|policy|not allowed/, 'provider_refusal', false],
  [/truncat|incomplete|cut off|response (?:was )?(?:short|empty)/, 'truncated', true],
  [/network|fetch error|\b50[0234]\b|unreachable|offline|no connection/, 'provider_unreachable', true],
]

/**
 * Uses the error's code where it has no message, in lower case because the patterns are.
 * `isUnreached` is asked first, then the classes from the top: a text that gets past it with both
 * "timed out" and "429" is a timeout, as that row comes earlier. A text that fits nowhere is
 * `unknown` and not retryable.
 */
export function classifyRepairError54(error: unknown): { code: FailCode; retryable: boolean } {
  const message = (messageOf(error) || textOf((error as { code?: unknown } | null)?.code)).toLowerCase()
  if (isUnreached(message)) return { code: 'provider_unreachable', retryable: true }
  const [, code = 'unknown', retryable = false] = classes.find(([words]) => words.test(message)) ?? []
  return { code, retryable }
}

export interface FailingFile {
  path: string
  /** What is wrong with it. */
  err: string
}

/**
 * Has a model mend a file. It never writes the file anew: it names the places, so that nothing else can change. Gives the
 * mended text, which the caller puts in place; empty when none may be.
 */
export async function buildRepairFile(job: BuildJob, { path, err }: FailingFile, stop?: AbortSignal): Promise<string> {
  // Taken once, before the call. Prompt, patch and checks all refer to this text, even if the
  // job's file changes while the model answers.
  const base = job.files?.[path] ?? ''
  const baseHash = sha256hex20(base)
  const isWanted = stillWanted(job, stop)
  // Replaces the cause of this path and keeps those of the others. The detail is cut because it
  // goes into the next prompt; the empty string lets callers return this call directly.
  const fail = (cause: RepairCause, line: string) => {
    job.repairCause54 = { ...job.repairCause54, [path]: { ...cause, detail: cut(cause.detail, 140) } }
    buildLog(job, '⚠️', line)
    return ''
  }
  // For answers that came but can't be used, hence never retryable.
  const invalid = (detail: string, line: string, code: FailCode = 'validation_exhausted') =>
    fail({ code, retryable: false, detail }, line)

  let reply: string
  try {
    reply = await buildCall(repairPrompt(job, { path, err }, base, baseHash), buildSys20(), stop)
  } catch (error) {
    const { code, retryable } = classifyRepairError54(error)
    return fail({ code, retryable, detail: messageOf(error) }, `Repair of ${path} failed — ${FAIL_REASON20[code]}`)
  }
  // An answer that nobody waits for any more is dropped without a cause or a line in the log.
  if (!isWanted()) return ''
  if (!reply.trim()) {
    return fail(
      { code: 'provider_unreachable', retryable: true, detail: 'repair call returned no answer' },
      `Repair of ${path} got no answer from the AI service — retryable, not a failed check`,
    )
  }
  const patch = extractPatch54(reply)
  if (!patch) return invalid('repair returned no usable patch', `Repair of ${path} returned no usable patch`)
  if (patch.empty) return invalid('repair returned an empty patch', 'patch rejected: empty patch', 'empty_patch')
  // Only the search and replace texts count, in their order. The same hunks under another base
  // hash have the same print.
  const print = sha256hex20(JSON.stringify(patch.hunks.map(({ search, replace }) => ({ search, replace }))))
  const tried = job.repairTried54?.[path] ?? []
  if (tried.includes(print)) {
    const again = 'returned the same patch that already failed — not tried again'
    return invalid(`repair ${again}`, `Repair of ${path} ${again}`)
  }
  // Noted before the patch is tried, so it counts as used whether it then fails to apply, breaks
  // the contract or is accepted.
  job.repairTried54 = { ...job.repairTried54, [path]: [...tried, print] }
  const applied = applyPatch54(base, patch)
  if (!applied.ok) {
    const line = `Repair patch for ${path} did not apply cleanly — ${applied.reason}`
    return invalid(`repair patch did not apply: ${applied.reason}`, line)
  }
  const { added, removed } = oc2PatchLineCounts130(patch.hunks)
  // Logged before the contract is checked, so a line about a failed repair may still follow it.
  buildLog(job, '✏️', `Edit ${path}: +${added}/−${removed}`)
  const { ok, reason } = repairIntegrity54(path, base, patch, applied, baseHash, [path], job.files)
  if (ok) return applied.content
  const line = `Repair of ${path} failed the integrity contract — ${reason}`
  return invalid(`repair failed the integrity contract: ${reason}`, line)
}

function repairPrompt(job: BuildJob, { path, err }: FailingFile, base: string, baseHash: string): string {
  const before = job.repairCause54?.[path]
  // The form carries the hash because the patch has to name it again: one without it fails
  // `baseHashMatch`.
  const form = patchForm(baseHash, fenceFor(base), [
    '<the exact broken text from the file, verbatim>',
    '<the corrected text>',
  ])
  const again = before
    ? `\nThe previous repair of this file failed (${before.code} — ${before.detail}). Try a different fix.`
    : ''
  return `The file \`${path}\` has a fault: ${err}
Do NOT rewrite the file. ${form}
Only mend that fault; change nothing else, and do not shorten the file. No explanations.

BROKEN FILE:
${base}${again}`
}

/** All but the last must hold, or nothing is put in place. */
export interface Integrity {
  baseHashMatch: boolean
  appliesCleanly: boolean
  /**
   * At least one hunk, and both sides of each filled: a patch that only deletes text is refused.
   */
  regionDeclared: boolean
  noOutsideChanges: boolean
  noPlaceholders: boolean
  completeFile: boolean
  verificationPasses: boolean
  manifestClean: boolean
  /** Whether the project does what was asked for is for the gate to say. */
  gateChecked: true
}

/** In the order in which they are told. */
const points: readonly (readonly [point: keyof Integrity, reason: string])[] = [
  ['baseHashMatch', 'patch base hash does not match the file'],
  ['appliesCleanly', 'patch does not apply cleanly'],
  ['regionDeclared', 'patch declares no usable change region'],
  ['noOutsideChanges', 'patch changes text outside its declared hunks'],
  ['noPlaceholders', 'reassembled file contains a truncation placeholder'],
  ['completeFile', 'reassembled file is incomplete'],
  ['verificationPasses', 'reassembled file still fails verification'],
  ['manifestClean', 'repair would change more than the one broken file'],
]

export function repairIntegrity54(
  path: string,
  base: string,
  { base: named, hunks }: Patch,
  applied: AppliedPatch,
  baseHash: string,
  changed: readonly string[],
  files?: Readonly<Record<string, string>> | null,
): { ok: boolean; reason: string; integrity54: Integrity } {
  const { content, spans } = applied.ok ? applied : { content: '', spans: [] }
  const holds = (point: () => boolean) => applied.ok && point()
  // The least that must be left is the base without the searched texts. With a base of 29
  // characters and a search text of 6, a result under 23 counts as incomplete.
  const searched = spans.reduce((length, { search }) => length + search.length, 0)
  const integrity54: Integrity = {
    baseHashMatch: named === baseHash,
    appliesCleanly: applied.ok,
    regionDeclared: hunks.length > 0 && hunks.every(({ search, replace }) => search && replace),
    noOutsideChanges: holds(() => undone(content, spans) === base),
    noPlaceholders: holds(() => placeholdersIn(hunks, 'replace') <= placeholdersIn(hunks, 'search')),
    completeFile: holds(() => content !== '' && content.length >= base.length - searched),
    verificationPasses: holds(() => verifyFile54(path, content, files) === ''),
    manifestClean: changed.length === 1 && changed[0] === path,
    gateChecked: true,
  }
  // `gateChecked` isn't among the points. A new field of `Integrity` blocks nothing until it has a
  // row there.
  const reason = points.find(([point]) => !integrity54[point])?.[1] ?? ''
  return { ok: !reason, reason, integrity54 }
}

/**
 * Takes the hunks back from the last to the first, since each place is counted in the text as it
 * stood right after that hunk. `$&d` with `c b` put back at 2 is `$&c b`; with `a` put back at 0
 * for three characters it is `a b`.
 */
function undone(content: string, spans: Extract<AppliedPatch, { ok: true }>['spans']): string {
  return spans.reduceRight(
    (text, { at, search, replaceLen }) => text.slice(0, at) + search + text.slice(at + replaceLen),
    content,
  )
}

const placeholder =
  /\.{3}\s*\(?\s*(?:rest|remaining|unchanged|same as|omitted)|rest of (?:the )?file|truncated|^\s*(?:\/\/|\/\*|#)\s*\.{3}\s*(?:\*\/)?\s*$/gim

/** A file may speak of its "...rest" itself. Only what the patch brings counts. */
function placeholdersIn(hunks: Patch['hunks'], side: 'search' | 'replace'): number {
  // Summed over all hunks, so a placeholder may move from one to another. `a = [1` has none and `a
  // = [1]\n# ...` has one, so that patch is refused.
  return hunks.reduce((count, hunk) => count + (hunk[side].match(placeholder)?.length ?? 0), 0)
}
