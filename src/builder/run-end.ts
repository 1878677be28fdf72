/*
 * Settles a build once its run writes no more: `finishRun` takes back what the run should not have
 * changed, then has a complete project checked or records what is still missing. The steps hand
 * their results on through the shared `BuildJob`, whose `files`, `failed` and `status` they change
 * in place, so their order decides what later steps see. After winding down and again after the
 * checks, the code asks whether the chat still holds this job and the run is still wanted. A
 * failed check may leave `autoRepairPending81` set, which `goOn` reads after the run to start one
 * repair.
 */
import { r6ParkedPark20 } from '#agents/file-changes'
import { windDownBuild131 } from '#agents/wind-down'
import { buildLog } from '#builder/activity'
import { buildCall } from '#builder/calls'
import { clearBuildFailure75, recordBuildFailure75 } from '#builder/failures'
import { postIncompleteNote20 } from '#builder/incomplete'
import { classifyRepairFailure20, failGroups20, failRecord20, reconcileJob20, setJobStatus20 } from '#builder/job'
import type { BuildJob } from '#builder/job-record'
import type { Run } from '#builder/run'
import { scopeAllows20 } from '#builder/scope'
import { buildVerifyPass, type Verified } from '#builder/verify'
import { postAssistant20 } from '#chats/post'
import { markChatNew76 } from '#chats/unseen'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import { notify20 } from '#kit/notices'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** What follows when the files are written, or when no more of them can be. */
export async function finishRun(run: Run): Promise<void> {
  const { chat, job } = run
  if (job.stepCapHit131 && run.isWanted()) {
    // Ties the model call to the run's own signal, so that a Stop ends the summary too.
    const ask: typeof buildCall = (prompt, system) => buildCall(prompt, system, run.stop)
    await guard('Summing up a build', () => windDownBuild131(chat, job, ask), '')
  }
  if (run.isWanted()) {
    if (run.hasStalled) await tellStalled(run)
    park(run)
  }
  // Both steps come before the look for missing files because they change `job.files`: a new file
  // that `keepToScope` drops counts as missing if the manifest lists it. They run for a stopped
  // run as well, since its files are kept.
  keepFullTexts(run)
  keepToScope(run)
  job.finishedAt = Date.now()
  // The chat may have been deleted or given another job during the waits. Then no status is set
  // and nothing is posted.
  if (state.chats[chat.id]?.buildJob !== job) return
  if (job.stop || !run.isWanted()) {
    job.current = ''
    setJobStatus20(job, 'paused')
    return
  }
  // An empty manifest has nothing missing either, so its length is asked too. Otherwise a build
  // without a plan would go to the checks as complete.
  const isWhole = Boolean(job.manifest?.length) && missing(job).length === 0
  if (isWhole) return verify(run)
  reconcileJob20(chat, job, true)
  await postIncompleteNote20(chat, job)
}

/**
 * Only the key counts, so a file with empty text is written. `Object.hasOwn` keeps a path such as
 * `constructor` from being found on the prototype.
 */
const missing = ({ manifest = [], files = {} }: BuildJob) =>
  manifest.flatMap(({ path }) => (Object.hasOwn(files, path) ? [] : [path]))

async function tellStalled({ chat, job }: Run): Promise<void> {
  const left = missing(job)
  // Where each has failed, the note that follows says why, once.
  const isToldNext = !job.incompletePosted20 && left.every((path) => job.failed?.includes(path))
  if (left.length === 0 || isToldNext) return
  // The manifest is there at this point: without one, nothing could have been left.
  const total = job.manifest!.length
  const counts = `${total - left.length} of ${total} files`
  // Of 13 missing paths the first ten are named, followed by `and 3 more`. Exactly ten get no such
  // ending.
  const shown = `${left.slice(0, 10).join(', ')}${left.length > 10 ? ` and ${left.length - 10} more` : ''}`
  job.notice = `The build stopped after a batch of files added nothing new — ${counts} are written. Say the word and I will try the rest again.`
  buildLog(job, '■', `Stopped — a whole batch added nothing new. Not written yet: ${shown}.`)
  await postAssistant20(
    chat,
    `The build stopped here — a whole batch of files added nothing new, so I did not keep going in circles. Written so far: ${counts}. Not written yet: ${shown}. Say the word and I will try the rest again.`,
  )
}

/** Whoever waits for a file that the run didn't come to hears when a later one has it. */
function park({ chat, job, tried }: Run): void {
  // Files that were tried or have failed had their turn. Only those the run never came to are
  // parked.
  const paths = missing(job).filter((path) => !tried.has(path) && !job.failed?.includes(path))
  for (const path of paths) r6ParkedPark20(chat.id, path, () => buildLog(job, '📄', `Parked file ${path} landed`))
  if (paths.length === 0) return
  buildLog(job, '⏸️', `Parked ${paths.length} file(s) not reached in this run: ${paths.join(', ')}`)
}

/**
 * Requests that may rightly leave little of a file. `delete the login page and everything`
 * matches, as at most 30 characters without a full stop lie between the two words. `Remove the
 * footer. Keep all pages` doesn't.
 */
const wholesale = [
  /\b(?:remove|delete|strip)\b[^.]{0,30}\b(?:all|everything|entire|whole)\b/i,
  /\bstart(?:ing)? (?:over|fresh)\b/i,
  /\breplace (?:the )?(?:entire|whole|all)\b/i,
]

/** A model that is to change a long file sometimes gives back a stub of it. */
function keepFullTexts({ job, written }: Run): void {
  const { iterateBackup: backup, iterateRequest = '' } = job
  // A missing request matches no pattern, so the texts stay protected then.
  if (!backup || wholesale.some((words) => words.test(iterateRequest))) return
  for (const [path, before] of Object.entries(backup)) {
    const now = job.files?.[path]
    // Texts that had fewer than 400 characters are not judged, and a file that is gone by now is
    // not brought back.
    if (!written.has(path) || now === undefined || before.length < 400) continue
    // Of 2000 characters, 35 percent are 700: an update with 800 stays, one with 600 gives way to
    // the backup.
    if (now.length >= 120 && now.length >= 0.35 * before.length) continue
    job.files = { ...job.files, [path]: before }
    job.gutKept93 = [...new Set([...(job.gutKept93 ?? []), path])]
    const lengths = `(${now.length} vs ${before.length} chars)`
    buildLog(
      job,
      '↩️',
      `Kept the original ${path} — the update came back nearly empty ${lengths}, so it was not applied.`,
    )
  }
}

/** Only what this run has written is judged: others may have mended a file meanwhile. */
function keepToScope({ job, written }: Run): void {
  if (!job.scope20?.locked) return
  const outside = [...written.keys()].filter((path) => !scopeAllows20(job, path))
  for (const path of outside) {
    const before = written.get(path)
    // Builds a copy without this path. It comes back only if something stood there before the run,
    // so a file that was new disappears.
    const { [path]: _, ...others } = job.files ?? {}
    job.files = before === undefined ? others : { ...others, [path]: before }
    delete job.written20?.[path]
    failRecord20(job, path, 'scope_refusal', { stage: 'commit', detail: 'written outside the locked scope' })
  }
  if (outside.length > 0) {
    buildLog(job, '🚫', `Scope violation — left out of the finished project: ${outside.join(', ')}`)
  }
}

async function verify(run: Run): Promise<void> {
  const { chat, job, stop } = run
  const verified = await buildVerifyPass(chat, job, stop)
  if (state.chats[chat.id]?.buildJob !== job) return
  // A Stop during the checks outweighs their result: the job is paused, not blocked, and no repair
  // is set up.
  if (job.stop || !run.isWanted()) {
    setJobStatus20(job, 'paused')
    return
  }
  if (!verified.pass) return blocked(run, verified)
  // Passing the checks doesn't settle it alone. If the job comes out of this with another status
  // than `done`, the user gets the note on an incomplete build instead.
  reconcileJob20(chat, job, true)
  if (job.status !== 'done') return postIncompleteNote20(chat, job)
  job.ready75 = { pass: true, approved: false, at: Date.now() }
  clearBuildFailure75(job)
  const count = Object.keys(job.files ?? {}).length
  buildLog(job, '✅', `Verified ${count} ${count === 1 ? 'file' : 'files'}`)
  if (job.verification20) job.verification20.tested = verified.runtime?.status ?? 'not-tested'
  save(chat)
  await late.postBuildCompletion?.(chat, job)
}

interface Failing {
  path: string
  error: string
}

/** Everything is kept, nothing is packed, and the user reads why. */
async function blocked({ chat, job }: Run, verified: Verified): Promise<void> {
  job.ready75 = { pass: false, approved: false, at: Date.now() }
  setJobStatus20(job, 'gate-blocked')
  const errors = recordOf(job.verifyError120)
  // An entry is either a bare path, whose error is looked up in `verifyError120`, or an object
  // that brings its own. Both become one shape here.
  const failing = verified.stillBad.map(
    (bad): Failing =>
      typeof bad === 'string' ? { path: bad, error: textOf(errors[bad]) } : { path: bad.path, error: bad.err },
  )
  const usual = 'syntax check failed after one repair attempt'
  for (const { path, error } of failing) {
    const { code, retryable } = classifyRepairFailure20(job, path)
    // The cause noted during a repair comes first, then the error of the check, then the general
    // sentence.
    const detail = job.repairCause54?.[path]?.detail || error || usual
    failRecord20(job, path, code, { retryable, stage: 'verify', attempts: 1, detail })
  }
  // When the gate failed without naming a file, the list from before stays as it is.
  if (failing.length > 0) job.failed = failing.map(({ path }) => path)
  buildLog(job, '⚠️', 'Gate failed — every file is preserved; no ZIP was prepared.')
  const reasons = whyBlocked(job, verified, failing, usual)
  // The count is raised in `goOn`, not here. At 0 a repair follows and makes it 1; if that run is
  // blocked too, `1 < 1` is false and the build stops. Where files are named, at least one failure
  // group is needed as well.
  const canRepair = (job.autoRepairCount81 ?? 0) < 1 && (failing.length === 0 || failGroups20(job).groups.length > 0)
  job.autoRepairPending81 = canRepair
  const next = canRepair
    ? 'Repairing what failed and running the checks again.'
    : 'The repair did not fix the remaining failures, so the build stopped here. The files are kept.'
  await postAssistant20(
    chat,
    `The build gate did not pass, so I kept the project files for repair and did not create a ZIP.\n\n${reasons.join('\n')}\n\n${next}`,
    { buildGateBlocked20: true, buildJobId20: job.jobId20 ?? '' },
  )
  recordBuildFailure75(chat, job, 'gate-blocked', reasons.join(' '))
  if (chat.id !== state.currentChatId) markChatNew76(chat.id, 'failure')
  notify20(
    'fail',
    canRepair
      ? 'The build did not pass its checks — repairing what failed and running the checks again.'
      : 'The build did not pass its checks. The files are kept.',
  )
  if (failing.length > 0) buildLog(job, '⚠️', `Syntax check failed: ${failing.map(({ path }) => path).join(', ')}`)
}

function whyBlocked(job: BuildJob, verified: Verified, failing: readonly Failing[], usual: string): string[] {
  const unread = new Set(job.verifyUnsupported?.map(({ path }) => path))
  // Files without a parser have a line of their own, so they aren't listed again as syntax
  // failures.
  const wrong = failing.filter(({ path }) => !unread.has(path))
  const unchanged = 'Unchanged failed artifact: the repair produced no change to this file.'
  const reasonOf = ({ path, error }: Failing) => (job.unchangedArtifact120?.includes(path) ? unchanged : error || usual)
  const references = listOf(recordOf(recordOf(job.verification20).interfaces).issues).map(recordOf)
  const { checklist, runtime } = verified
  const runtimeReason = textOf(recordOf(job.runtimeChecks20).reason)
  // Those of the job may be from an earlier look.
  const items = checklist?.items ?? []
  const readBack = listOf(recordOf(job.readBack116).issues).slice(0, 5).map(textOf)
  const install = recordOf(job.installBuild116)
  const lines = [
    unread.size > 0 &&
      `No syntax parser is configured for: ${[...unread].join(', ')}. These files were kept and the ZIP remains blocked.`,
    wrong.length > 0 &&
      ['Syntax check still fails in:', ...wrong.map((one) => `• ${one.path} — ${reasonOf(one)}`)].join('\n'),
    references.length > 0 &&
      `Missing project references: ${references.map(({ path, ref }) => (path ? `${path} → ${ref}` : ref)).join(', ')}.`,
    runtimeReason,
    items.some(({ status }) => status !== 'pass') &&
      'One or more requested scope items did not pass independent review and acceptance checks.',
  ].filter((line): line is string => Boolean(line))
  // From here on a single reason is given, the first one found. The last branch needs no
  // condition, so the list that comes back is never empty.
  if (lines.length > 0) return lines
  if (checklist?.error) return [checklist.error]
  if (runtime?.reason) return [runtime.reason]
  if (readBack.length > 0) return [`Read-back: ${readBack.join('; ')}`]
  return install.status && install.status !== 'pass'
    ? [`Install and build: ${textOf(install.detail) || textOf(install.reason)}`]
    : ['A check did not pass.']
}
