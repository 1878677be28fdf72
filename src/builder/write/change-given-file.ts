import { readPaged } from '#agents/runtime/files'
import { faultIn } from '#builder/check/check-file'
import { buildLog } from '#builder/job/activity'
import type { BuildJob, PlannedEntry } from '#builder/job/job-record'
import { extractBuiltFile, LEAST_FILE } from '#builder/write/built-file'
import { applyPatch54, extractPatch54, oc2PatchLineCounts130, patchForm } from '#builder/write/patches'
import { fenceFor, inFence } from '#rules/answers/fences'
import { sha256hex20 } from '#rules/hash'

/** In characters. A longer file of the user's is changed by a patch, so that what the model wasn't shown stays. */
export const EDIT_WHOLE_FILE_LIMIT54 = 45_000
const limit = EDIT_WHOLE_FILE_LIMIT54

/** How a file of the user's is changed: with the calls of a run, for as long as anybody wants it. */
interface Editing {
  ask(prompt: string): Promise<string>
  isWanted(): boolean
  /** What goes behind the first prompt. */
  more: string
}

const opening = ({
  path,
  desc,
}: PlannedEntry) => `The user pasted their existing file \`${path}\` and asked for a change to it.

CHANGE REQUESTED: ${desc || 'apply the change the user described'}`

const numbers =
  'numbered lines — the `N: ` prefixes are line numbers, not file content, and search text is written WITHOUT them'

export function wholeEditPrompt(entry: PlannedEntry, seed: string): string {
  const lines = seed.split('\n').map((line, place) => `${place + 1}: ${line}`)
  return `${opening(entry)}

CURRENT FILE (complete, ${numbers}):
${inFence(lines.join('\n'))}

Return ONLY a ### ${entry.path} heading followed by ONE ${fenceName(seed)} containing the COMPLETE updated file with the change applied. Everything unrelated to the change stays exactly as it is — same structure, same features, same wording. No explanations, no placeholders, and do not drop or shorten any part of the file.`
}

/** A file with code blocks of its own needs longer marks around it. */
function fenceName(text: string): string {
  const fence = fenceFor(text)
  return fence.length > 3 ? `fenced code block (fence it with ${fence})` : 'fenced code block'
}

/** Changes a file that is too long to be written anew. Empty when that could not be done. */
export async function editLongSeed(
  job: BuildJob,
  entry: PlannedEntry,
  seed: string,
  { ask, isWanted, more }: Editing,
): Promise<string> {
  const { path } = entry
  job.truncated54 = { ...job.truncated54, [path]: { sent: limit, total: seed.length } }
  const start = `Editing ${path} from its first ${limit} of ${seed.length} characters`
  buildLog(job, '⚠️', `${start} — the rest was not sent, so the change comes back as a patch, not a whole-file rewrite.`)
  const reply = await ask(patchPrompt(entry, seed) + more)
  if (!isWanted()) return ''
  const patched = chunkedEdit54(path, seed, reply, job)
  if (patched) return patched
  const edited = await chunkedEditFallback75(entry, seed, ask, isWanted)
  if (!isWanted()) return ''
  if (edited) {
    const line = `Edited ${path} in parts — the whole-file patch did not come back, so no part of the file was dropped.`
    buildLog(job, '✂️', line)
    return edited
  }
  job.editRefused54 = { ...job.editRefused54, [path]: true }
  const refusal = `Refused a whole-file edit of ${path} — it is ${seed.length} characters, over the ${limit}-character whole-file edit limit, and no usable patch came back, and the chunked edit did not come back either. Split the change into smaller edits and I will apply those.`
  buildLog(job, '⚠️', refusal)
  return ''
}

function patchPrompt(entry: PlannedEntry, seed: string): string {
  const count = seed.slice(0, limit).split('\n').length
  const form = patchForm(sha256hex20(seed), fenceFor(seed), [
    '<the exact text from the file, verbatim>',
    '<the corrected text>',
  ])
  return `${opening(entry)}

CURRENT FILE (first ${limit} of ${seed.length} characters — ${numbers} — the rest was NOT sent, so do NOT rewrite the whole file):
${inFence(readPaged(seed, 0, count).text)}

${form}
Only apply the change requested; change nothing else, and do not shorten the file. No explanations.`
}

/**
 * The file with the patch of a reply. Empty when it doesn't fit the file, or breaks it. What it takes in may still come:
 * that is looked at when all files are there.
 */
export function chunkedEdit54(path: string, seedContent: string, raw: string, job: BuildJob): string {
  const patch = extractPatch54(raw)
  if (!patch?.hunks.length || (patch.base && patch.base !== sha256hex20(seedContent))) return ''
  const applied = applyPatch54(seedContent, patch)
  if (!applied.ok) return ''
  const { added, removed } = oc2PatchLineCounts130(patch.hunks)
  buildLog(job, '✏️', `Edit ${path}: +${added}/−${removed}`)
  return faultIn(path, applied.content) ? '' : applied.content
}

/** The file changed piece by piece. Empty unless each piece came back. */
export async function chunkedEditFallback75(
  entry: PlannedEntry,
  seedContent: string,
  ask: Editing['ask'],
  isWanted: Editing['isWanted'],
): Promise<string> {
  const parts = partsOf(seedContent)
  if (parts.length < 2) return ''
  let content = ''
  for (const [place, part] of parts.entries()) {
    const file = extractBuiltFile(await ask(partPrompt(entry, part, place + 1, parts.length)), entry.path)
    if (!isWanted() || !file || file.truncated || file.content.trim().length < LEAST_FILE) return ''
    content += file.content + /[\r\n]*$/.exec(part)![0]
  }
  return faultIn(entry.path, content) ? '' : content
}

/** Each ends with a line, if one ends in its second half. */
function partsOf(text: string): string[] {
  const parts: string[] = []
  let rest = text
  while (rest.length > limit) {
    const end = rest.lastIndexOf('\n', limit)
    parts.push(rest.slice(0, (end < limit / 2 ? limit : end) + 1))
    rest = rest.slice(parts.at(-1)!.length)
  }
  return [...parts, rest]
}

function partPrompt(entry: PlannedEntry, part: string, number: number, count: number): string {
  return `${opening(entry)}

This is part ${number} of ${count} of the file — the other parts are unchanged by this call. Apply the change ONLY where it touches this part; leave everything else in this part exactly as it is.

PART ${number} OF ${count}:
${inFence(part)}

Return ONLY a ### ${entry.path} heading followed by ONE ${fenceName(part)} containing the COMPLETE edited part — no explanations, no placeholders, and do not drop or shorten any part of it.`
}
