/*
 * Writes one planned file by asking the model, and gives the text back instead of storing it. An
 * outer loop repeats single attempts until one yields a usable file, the work is no longer wanted,
 * or a change is refused; then it records one failure. An attempt picks its way by what is there:
 * a new file, a short given file sent whole, or a long one changed piecemeal. The two levels speak
 * through the job, where an attempt leaves its outcome for the path. A reply that is a patch is
 * the exception to handing text back, as it changes the job's files at once.
 */
import { readPaged, toolFailureMessage } from '#agents/runtime/files'
import { isTest } from '#builder/check/programs'
import { classifyRepairError54 } from '#builder/check/repair'
import { r6ApplyPatchToJob20 } from '#builder/finished/changes-of-build'
import { buildLog } from '#builder/job/activity'
import type { BuildJob, FailCode, PlannedEntry } from '#builder/job/job-record'
import { failRecord20 } from '#builder/job/job-status'
import { stillWanted } from '#builder/job/still-wanted'
import { buildCall } from '#builder/write/ask-model'
import { type BuiltFile, extractBuiltFile, LEAST_FILE, withRest } from '#builder/write/built-file'
import { EDIT_WHOLE_FILE_LIMIT54, editLongSeed, wholeEditPrompt } from '#builder/write/change-given-file'
import { documentForm } from '#builder/write/document-forms'
import { givenPictures } from '#builder/write/given-pictures'
import { namesPackages, packageJsonContent } from '#builder/write/package-manifest'
import { isStub } from '#builder/write/stubs'
import { buildSys20 } from '#builder/write/system-text'
import type { Chat } from '#core/records'
import { wholeFrom } from '#files/changes/diff-answer'
import { withHarmlessCells } from '#files/office/harmless-formula'
import { oc2IsBinary130 } from '#files/text-endings'
import { fuzzyFileCands100 } from '#rules/language/spelling'
import { cut, messageOf } from '#rules/text'

/** What a run knows at the moment in which a file is begun. */
export interface WriterExtra {
  /** Of the chat's team, as they are now. */
  teamInstructions?: string
  /** What the user has said while the file before was written. */
  steer?: string
  /** The answer before left something out. */
  isPart?: boolean
  /** Ends the model's work at once. */
  stop?: AbortSignal
}

/**
 * Attempts, not calls: a file that was cut off costs one more call within its attempt, and a long
 * given file may cost several.
 */
const mostAttempts = 3

/**
 * Writes one file of the plan. Null when it could not be written, which the job then tells, or when nobody wants it any
 * more. The caller keeps the text.
 */
export async function buildOneFile(
  chat: Chat,
  job: BuildJob,
  entry: PlannedEntry,
  spec: string,
  extra20: WriterExtra = {},
): Promise<string | null> {
  const { path } = entry
  // When no content comes of this, the package file is asked of the model like any other.
  const own = entry.generated === 'package' && packageJsonContent(job, namesPackages(chat, spec))
  if (own) return own
  // Taken before the first wait, so that a stop or a newer run during a call is noticed
  // afterwards.
  const isWanted = stillWanted(job, extra20.stop)
  const seed = entry.seed ? job.seedFiles?.[path] : undefined
  // A refusal left from an earlier run would keep the loop from starting at all.
  delete job.editRefused54?.[path]
  let isPart = false
  let failure: unknown
  let attempts = 0
  while (attempts < mostAttempts && !job.editRefused54?.[path]) {
    attempts += 1
    try {
      const content = await buildOneFileOnce(chat, job, entry, spec, { ...extra20, isPart })
      // Remembered for the next round, where the prompt then says that a part was left out.
      isPart = content !== null && isStub(content, seed, job.iterateRequest)
      // An answer with gaps is turned down twice but kept on the third attempt. Compare with null
      // here, as an empty file is a valid result.
      if (content !== null && isWanted() && (!isPart || attempts === mostAttempts)) return content
    } catch (error) {
      // It is never cleared: if the first attempt throws and the next two bring nothing usable,
      // the job is still told of the error.
      failure = error
    }
    // Stopping may itself make the call throw; leaving here keeps that from being recorded as a
    // failure.
    if (!isWanted()) return null
  }
  const { code, retryable, reason } = failure === undefined ? unusable(job, path) : thrown(failure)
  failRecord20(job, path, code, { retryable, attempts, detail: toolFailureMessage('write_file', spec, reason) })
  return null
}

interface Failure {
  code: FailCode
  retryable: boolean
  reason: string
}

/**
 * Goes by the last attempt alone: prose twice and then a blank reply is told as an unreachable
 * provider.
 */
function unusable({ writeRaw20 }: BuildJob, path: string): Failure {
  return writeRaw20?.[path] === 'unreachable'
    ? { code: 'provider_unreachable', retryable: true, reason: 'no provider produced a response' }
    : { code: 'truncated', retryable: true, reason: 'empty or unusable generation' }
}

/**
 * An error that can't be classified is taken for a passing one, so it may be tried again; its own
 * message is kept as the reason.
 */
function thrown(error: unknown): Failure {
  const { code, retryable } = classifyRepairError54(error)
  const reason = messageOf(error)
  return code === 'unknown' ? { code: 'provider_unreachable', retryable: true, reason } : { code, retryable, reason }
}

/** One attempt. */
export async function buildOneFileOnce(
  chat: Chat,
  job: BuildJob,
  entry: PlannedEntry,
  spec: string,
  extra20: WriterExtra = {},
): Promise<string | null> {
  const { path } = entry
  const isWanted = stillWanted(job, extra20.stop)
  const seed = entry.seed ? job.seedFiles?.[path] : undefined
  const ask = (prompt: string, least?: number) => buildCall(prompt, buildSys20(), extra20.stop, undefined, least)
  // Every way out of an attempt goes through here, except a stop or an error, which leave the
  // former outcome standing.
  const end = (outcome: 'ok' | 'partial' | 'unreachable', content: string | null = null) => {
    job.writeRaw20 = { ...job.writeRaw20, [path]: outcome }
    return content
  }
  // Comes before any prompt is made, since the seed would be put into it as text.
  if (seed !== undefined && oc2IsBinary130(seed)) {
    buildLog(job, '⚠️', `Cannot edit ${path} as text — it is a binary file, so it was left as it was.`)
    return end('partial')
  }
  const more = givenPictures(chat, path) + moreOf(extra20)
  if (seed !== undefined && seed.length > EDIT_WHOLE_FILE_LIMIT54) {
    const content = await editLongSeed(job, entry, seed, { ask, isWanted, more })
    // Unlike in a fresh file, empty text counts as a failed change here, so a long file of the
    // user's can't be emptied.
    return content ? end('ok', content) : end('partial')
  }
  const prompt = seed === undefined ? freshPrompt(job, entry, spec) : wholeEditPrompt(entry, seed)
  const reply = await ask(prompt + documentForm(path) + testForm(path) + more)
  // Has to stand before the patch is tried, because applying one changes the job and a stopped run
  // must not do that.
  if (!isWanted()) return null
  const file = extractBuiltFile(reply, path)
  const patched = file ? null : patchedFile(chat, job, path, reply)
  if (patched) return end('ok', patched)
  // Asked after the patch, and apart from the next line, because the two outcomes end in different
  // failure codes.
  if (!reply.trim()) return end('unreachable')
  if (!file || !isWhole(path, file)) return end('partial')
  // The rest is asked for once. If nothing comes, the cut text goes on as it is, and a stop during
  // this call is caught by the loop in `buildOneFile`.
  const rest = file.truncated ? await ask(restPrompt(path, file.content), 1) : ''
  const content = rest ? withRest(file.content, rest) : file.content
  // For a given file the answer may be a diff or carry line numbers, so it is first turned back
  // into full text; null means that this didn't work out.
  const whole = seed === undefined ? content : wholeFrom(seed, content)
  return whole === null ? end('partial') : end('ok', withHarmlessCells(path, whole, seed))
}

/** What is closed is there, however short: a list of packages may hold one word, and the mark of a package nothing. */
function isWhole(path: string, { content, truncated }: BuiltFile): boolean {
  // Blank lines don't count, so a closed block of nothing but line breaks passes just for the
  // names below.
  const { length } = content.trim()
  return truncated ? length >= LEAST_FILE : length > 0 || mayBeEmpty.test(path)
}

/**
 * The name must follow a slash or start the path: `shop/__init__.py` fits, `shop/my__init__.py`
 * doesn't.
 */
const mayBeEmpty = /(?:^|\/)(?:__init__\.py|py\.typed|\.(?:gitkeep|keep|nojekyll))$/

/** Some models answer with a patch for the project, which is done at once, in all the files that it names. */
function patchedFile(chat: Chat, job: BuildJob, path: string, reply: string): string | null {
  const applied = r6ApplyPatchToJob20(chat, job, reply, path)
  if (!applied.ok || (applied.content ?? '').trim().length < LEAST_FILE) return null
  // Sums over all files of the patch, though the log line names just the one that was asked for.
  const count = (side: 'added' | 'removed') => applied.diffs.reduce((sum, diff) => sum + diff[side].length, 0)
  buildLog(job, '✏️', `Edit ${path}: +${count('added')}/−${count('removed')}`)
  const moves = applied.diffs.flatMap(({ path: from, moveTo: to }) => (to ? [{ from, to }] : []))
  if (moves.length > 0) job.moves130 = [...(job.moves130 ?? []), ...moves]
  return applied.content
}

/** Tests that want nothing installed can be run at once, here and by the user. */
function testForm(path: string): string {
  if (!isTest(path)) return ''
  // Covers .js, .mjs and .cjs; a test in TypeScript gets no such line.
  if (/\.[cm]?js$/i.test(path)) return '\n\nThe tests use "node:test" and "node:assert" and no package.'
  return /\.py$/i.test(path) ? '\n\nThe tests use "unittest" and no package.' : ''
}

function moreOf({ teamInstructions, steer, isPart }: WriterExtra): string {
  const parts = [
    teamInstructions && `[TEAM SETUP — current instructions for this chat:]\n${cut(teamInstructions, 4000)}`,
    steer && `[UPDATE FROM THE USER — apply this correction to the file you are writing now:]\n${cut(steer, 2000)}`,
    isPart && 'Your last answer left out a part of the file. Write every line of it.',
  ]
  // Each part brings its own blank line and an absent one leaves nothing, so without extras the
  // prompt stays as it was.
  return parts.map((part) => (part ? `\n\n${part}` : '')).join('')
}

function freshPrompt(job: BuildJob, { path, desc }: PlannedEntry, spec: string): string {
  const paths = (job.manifest ?? []).map((entry) => entry.path).join(', ')
  // It may hold code of its own, which would end the block.
  const fence = /\.md$/i.test(path) ? ' Fence it with four backticks (````).' : ''
  // The list of paths includes this file and those not yet written, so the model may import what
  // comes later. Notes on neighbours go last.
  return `PROJECT SPEC (the user's own words — follow it as the requirements):
${cut(spec, 25_000)}

${job.projectName ? `PROJECT: ${job.projectName}\n` : ''}ALL FILES IN THIS PROJECT: ${paths}

Write ONLY the file \`${path}\` now (${desc || 'part of the project'}). Return ONLY a ### ${path} heading followed by ONE fenced code block containing the COMPLETE file — no explanations, no placeholders, no "// rest of code".${fence} The file must be complete and runnable as-is. Do not add features the spec does not mention, and import/require only files that appear in the ALL FILES list above.${neighbours(job, path, desc ?? '')}`
}

const named = /\.(?:js|ts|jsx|tsx|py|html|css|json)$/

/** The first lines of the files that the plan names for this one. */
function neighbours({ files = {} }: BuildJob, path: string, desc: string): string {
  // A name at the end of a sentence takes the full stop with it: “app.js.” becomes “app.js”. Words
  // without a known ending, such as “Uses”, fall out in the next step, as does the file itself.
  const names = (desc.match(/[\w./-]+/g) ?? []).map((name) => name.replace(/[./-]+$/, ''))
  const others = [...new Set(names)].filter((name) => named.test(name) && name !== path)
  return others.map((name) => neighbour(name, files)).join('')
}

function neighbour(name: string, files: Readonly<Record<string, string>>): string {
  const text = Object.hasOwn(files, name) ? files[name] : ''
  if (text && oc2IsBinary130(text)) return `\n\n[NOTE — ${name} is a binary file and is not shown as text.]`
  if (text) {
    const shown = readPaged(text, 0, 40).text
    return `\n\n[ALREADY WRITTEN — ${name} (first 40 lines, numbered; import from this, do not invent its API):]\n${shown}`
  }
  // A file that is there but empty also has no text; it gets no note, as a guess at another name
  // would mislead.
  const near = Object.hasOwn(files, name) ? [] : fuzzyFileCands100(name, Object.keys(files)).slice(0, 2)
  return near.length > 0 ? `\n\n[NOTE — ${name} is not in this project yet; did you mean ${near.join(' or ')}?]` : ''
}

function restPrompt(path: string, content: string): string {
  // The last 300 characters show the model where to go on; a shorter text is sent in full.
  return `The file \`${path}\` was cut off mid-way. Its last characters are:
...
${content.slice(-300)}

Output ONLY the remaining code that completes the file, starting exactly where it stopped — no fences, no heading, no commentary.`
}
