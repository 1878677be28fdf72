/*
 * Brings a run to its end: what it wrote is first put right, then the job is paused, checked as a
 * whole or reported as incomplete. A check that passes leads to the completion message, one that
 * fails leads to another repair or to a message with the reasons. The steps share the job and
 * change it in place, so their order matters. After a long wait the code looks again whether the
 * chat still has this job and the run is still wanted.
 */
import { buildVerifyPass, type Verified } from '#builder/check/check-whole'
import { budgetLine } from '#builder/check/repair-pool'
import { shown } from '#builder/delivery/names-in-text'
import { r6ParkedPark20 } from '#builder/finished/changes-of-build'
import { scopeAllows20 } from '#builder/finished/which-files'
import { buildLog } from '#builder/job/activity'
import { clearBuildFailure75, recordBuildFailure75 } from '#builder/job/failures'
import { postIncompleteNote20, tellUnfinished } from '#builder/job/incomplete'
import type { LaneResult } from '#builder/job/job-record'
import {
  classifyRepairFailure20,
  failGroups20,
  failRecord20,
  missingFiles,
  reconcileJob20,
  setJobStatus20,
} from '#builder/job/job-status'
import { windDownBuild131 } from '#builder/job/step-limit'
import type { Run } from '#builder/run-build'
import { type BuilderSays, builderSays } from '#builder/says'
import { buildCall } from '#builder/write/ask-model'
import { isStub } from '#builder/write/stubs'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** What follows when the files are written, or when no more of them can be. */
export async function finishRun(run: Run): Promise<void> {
  const { chat, job } = run
  if (job.stepCapHit131 && run.isWanted()) {
    const ask: typeof buildCall = (prompt, system) => buildCall(prompt, system, run.stop)
    await guard('Summing up a build', () => windDownBuild131(chat, job, ask), '')
  }
  if (run.isWanted()) park(run)
  // This and the scope check run for a stopped run as well, so a paused job is not left with
  // partial texts or files outside its scope.
  keepFullTexts(run)
  keepToScope(run)
  job.finishedAt = Date.now()
  // Compared by identity: while the summary was awaited, the chat may have been given another job,
  // and then this one must post nothing.
  if (state.chats[chat.id]?.buildJob !== job) return
  if (job.stop || !run.isWanted()) {
    job.current = ''
    setJobStatus20(job, 'paused')
    return
  }
  // An empty manifest lacks no file, yet it is not whole, so such a build is reported as
  // incomplete and not verified.
  const isWhole = Boolean(job.manifest?.length) && missingFiles(job).length === 0
  if (isWhole) return verify(run)
  reconcileJob20(chat, job)
  await postIncompleteNote20(chat, job)
}

/** Whoever waits for a file that the run didn't come to hears when a later one has it. */
function park({ chat, job, tried }: Run): void {
  // With b and c missing and b already tried, only c is parked. A file that was tried or has
  // failed is left to the failure records.
  const paths = missingFiles(job).filter((path) => !tried.has(path) && !job.failed?.includes(path))
  for (const path of paths) r6ParkedPark20(chat.id, path, () => buildLog(job, '📄', `Parked file ${path} landed`))
  if (paths.length === 0) return
  buildLog(job, '⏸️', `Parked ${paths.length} file(s) not reached in this run: ${paths.join(', ')}`)
}

/** A model that has given back only a part of a file each time has not changed it. */
function keepFullTexts({ job, written }: Run): void {
  const { iterateBackup: backup, iterateRequest } = job
  for (const [path, before] of Object.entries(backup ?? {})) {
    const now = job.files?.[path]
    // Three things must hold before the old text returns: this run wrote the file, it still
    // exists, and its new text counts as a stub beside the old one.
    if (!written.has(path) || now === undefined || !isStub(now, before, iterateRequest)) continue
    job.files = { ...job.files, [path]: before }
    job.gutKept93 = [...new Set([...(job.gutKept93 ?? []), path])]
    buildLog(job, '↩️', `Kept ${path} as it was, since only a part of it came back`)
  }
}

/** Only what this run has written is judged: others may have mended a file meanwhile. */
function keepToScope({ job, written }: Run): void {
  if (!job.scope20?.locked) return
  const outside = [...written.keys()].filter((path) => !scopeAllows20(job, path))
  for (const path of outside) {
    const before = written.get(path)
    const { [path]: _, ...others } = job.files ?? {}
    // The map holds what stood at a path before the run. Undefined means that the file is new, so
    // it is taken out; otherwise its earlier text comes back.
    job.files = before === undefined ? others : { ...others, [path]: before }
    // Without this the path would still be marked as written although its new text is gone.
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
  // The checks were awaited, so the job may have been replaced or stopped meanwhile. A verdict
  // that comes too late must not change the chat.
  if (state.chats[chat.id]?.buildJob !== job) return
  if (job.stop || !run.isWanted()) {
    setJobStatus20(job, 'paused')
    return
  }
  if (!verified.pass) return blocked(run, verified)
  // It stands there before the end does: a page that is closed in between tells of the build when it is opened again.
  job.ready75 = { pass: true, approved: false, at: Date.now() }
  reconcileJob20(chat, job)
  // A passed check is not enough: if the reconciled status is anything but done, the user gets the
  // account of an incomplete build.
  if (job.status !== 'done') return postIncompleteNote20(chat, job)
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

/**
 * A failed trial is told with its fault. Any other is told as tried, and counts as seen only if it
 * passed, so "not-run" gives isSeen false.
 */
const seenOf = ({ status, reason, fault = '' }: LaneResult, words: BuilderSays) =>
  status === 'fail'
    ? words('result.fails', { told: reason, fault })
    : words('result.tried', { told: reason, isSeen: status === 'pass' })

/** All of it is kept. What can be mended is tried once more, and only then the user reads what is wrong. */
async function blocked({ chat, job }: Run, { stillBad, checklist, runtime }: Verified): Promise<void> {
  job.ready75 = { pass: false, approved: false, at: Date.now() }
  setJobStatus20(job, 'gate-blocked')
  const errors = recordOf(job.verifyError120)
  // An entry is either a bare path, whose error is looked up in verifyError120, or an object that
  // carries its own error.
  const failing = stillBad.map(
    (bad): Failing =>
      typeof bad === 'string' ? { path: bad, error: textOf(errors[bad]) } : { path: bad.path, error: bad.err },
  )
  for (const { path, error } of failing) {
    const { code, retryable } = classifyRepairFailure20(job, path)
    // The cause noted during repair goes before the error of the check; an empty one falls back to
    // that error.
    const detail = job.repairCause54?.[path]?.detail || error
    failRecord20(job, path, code, { retryable, stage: 'verify', attempts: 1, detail })
  }
  // If only the page trial or the checklist failed, no file is to blame and the earlier list of
  // failed files stays.
  if (failing.length > 0) job.failed = failing.map(({ path }) => path)
  const words = builderSays(chat)
  const { runtimeChecks20: tried, verification20 } = job
  const absent = verification20?.interfaces.issues ?? []
  const found = [
    ...failing.map(({ path, error }) => words('result.inFile', { path, fault: error || words('result.unreadable') })),
    ...absent.map(({ path, ref }) => words('result.loads', { path, ref })),
    ...(tried?.reason ? [seenOf(tried, words)] : []),
  ]
  // Falls back step by step to a general sentence, so there is at least one reason and reasons[0]
  // below can be read.
  const reasons = (found.length > 0 ? found : [runtime?.reason || checklist?.error || words('result.checkFailed')]).map(
    shown,
  )
  buildLog(job, '⚠️', `A check has failed: ${reasons[0]}`)
  const untried = budgetLine(job, words)
  // A model that has mended nothing is not asked for the rest without a word.
  const mayHelp = !untried || (job.repairedFiles ?? []).length > 0
  // With a count of 0 and no failing file, as when only the page trial failed, a repair is due if
  // mayHelp holds. Where files fail, at least one failure group is needed too. A count of 1 ends
  // it, and the user is told.
  job.autoRepairPending81 =
    mayHelp && (job.autoRepairCount81 ?? 0) < 1 && (failing.length === 0 || failGroups20(job).groups.length > 0)
  // Comes after the flag is set, since recordBuildFailure75 reads it: while a repair is pending,
  // the failure is stored as not yet notified and is not announced.
  recordBuildFailure75(chat, job, 'gate-blocked', reasons.join(' '))
  if (job.autoRepairPending81) return
  await tellUnfinished(chat, job, reasons, untried || words('result.allKept'))
}
