/*
 * Works through a list of broken files with a few workers that share one queue and one budget of
 * calls. `repairAll` takes over what the last round left in the job, clears it and starts the
 * workers. For each file `mayRepair` decides whether it gets a turn, then `repairOne` asks for a
 * new text, verifies it and has `land` write it. Results are kept on the job, and the paths that
 * stay broken are returned.
 */
import { verifyFile54 } from '#builder/check/check-file'
import { buildRepairFile } from '#builder/check/repair'
import { shown } from '#builder/delivery/names-in-text'
import { archiveFileVersion20 } from '#builder/finished/file-history'
import { buildLog, buildRefresh } from '#builder/job/activity'
import type { BuildJob } from '#builder/job/job-record'
import { failForget20, mutateFile54 } from '#builder/job/job-status'
import type { BuilderSays } from '#builder/says'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { hasOneModel } from '#models/small-calls'
import { hash76 } from '#rules/hash'

/** In one look at the whole project. */
export const REPAIR_GLOBAL_CAP54 = 6
export const REPAIR_PER_FILE_CAP54 = 2
export const REPAIR_CONCURRENT_CAP54 = 3

export interface BadFile {
  path: string
  err: string
  /** It works all the same, so it is handed over also when it can't be mended. */
  isSlight?: true
}

/** Tells whether a file has changed since an earlier try to mend it. */
export const fingerprint120 = (text: string): string => hash76(text)

/**
 * The state of one round, shared by all its workers. They change it between awaits, so the counts
 * need no lock.
 */
interface Pool {
  chat: Chat
  job: BuildJob
  isWanted(): boolean
  stop?: AbortSignal
  /** As they were when they failed before. */
  failedBefore: Readonly<Record<string, string>>
  /**
   * Counts attempts, not files: a file tried twice adds 2.
   */
  calls: number
  isExhausted: boolean
  /** Files that nobody has tried to mend. */
  abandoned: string[]
  stillBad: string[]
}

/** Has the broken files mended, some at once and few times each. Gives those that stay broken. */
export async function repairAll(
  chat: Chat,
  job: BuildJob,
  bad: readonly BadFile[],
  isWanted: () => boolean,
  stop?: AbortSignal,
): Promise<string[]> {
  Object.assign(job, { repairedFiles: [], repairCause54: {}, repairTried54: {}, unchangedArtifact120: [] })
  job.verifyError120 = Object.fromEntries(bad.map(({ path, err }) => [path, err]))
  // Has to be read before the next line clears it, as do the fingerprints below.
  const untried = job.repairBudgetExhausted54?.abandoned ?? []
  job.repairBudgetExhausted54 = null
  const failedBefore = job.repairFingerprint120 ?? {}
  job.repairFingerprint120 = null
  const pool: Pool = {
    ...{ chat, job, isWanted, stop, failedBefore },
    ...{ calls: 0, isExhausted: false, abandoned: [], stillBad: [] },
  }
  // Those that had no turn the last time come first.
  const waiting = bad.toSorted((one, other) => +untried.includes(other.path) - +untried.includes(one.path))
  // Taking a file from the queue involves no await, so two workers never get the same one, and a
  // slow repair holds up only its own worker.
  const work = async () => {
    for (let file = waiting.shift(); file; file = waiting.shift()) {
      const isMended = mayRepair(pool, file) && (await repairOne(pool, file))
      if (!isMended && !file.isSlight) pool.stillBad.push(file.path)
    }
  }
  // With a single model the files are mended one after another.
  const atOnce = hasOneModel() ? 1 : REPAIR_CONCURRENT_CAP54
  await Promise.all(Array.from({ length: atOnce }, work))
  if (pool.isExhausted && isWanted()) noteBudget(pool)
  return pool.stillBad
}

/**
 * The order of the checks matters: a file stopped by the user is noted as such even when the
 * budget is spent, and none of the refusals costs a call.
 */
function mayRepair(pool: Pool, { path, isSlight }: BadFile): boolean {
  const { job } = pool
  if (job.stoppedParts116?.includes(path)) {
    pool.abandoned.push(`${path} (stopped)`)
    buildLog(job, '⏸️', `Skipped ${path} — stopped by the user.`)
    return false
  }
  if (!pool.isWanted()) return false
  // If three files have used two calls each, the budget of 6 is gone and the next file is listed
  // as abandoned. A slight one is passed over without a note, as it works anyway.
  if (pool.calls >= REPAIR_GLOBAL_CAP54) {
    if (isSlight) return false
    pool.isExhausted = true
    pool.abandoned.push(path)
    return false
  }
  const text = job.files?.[path]
  // A file without text, or without a fingerprint from an earlier failure, gets its turn. An equal
  // fingerprint means that this very text has failed before.
  if (text === undefined || pool.failedBefore[path] !== fingerprint120(text)) return true
  job.unchangedArtifact120 = [...(job.unchangedArtifact120 ?? []), path]
  const line = `Unchanged failed artifact: ${path} — the repair produced no change to this file, so no further repair was attempted.`
  buildLog(job, '⏸️', line)
  return false
}

async function repairOne(pool: Pool, { path, err, isSlight }: BadFile): Promise<boolean> {
  const { chat, job } = pool
  const before = job.files?.[path]
  let error = err
  let mended = ''
  const most = isSlight ? 1 : REPAIR_PER_FILE_CAP54
  // The second attempt is given the error of the first answer, since `error` moves on while `err`
  // keeps the original for the log.
  for (let call = 1; call <= most && !mended && pool.isWanted(); call += 1) {
    // Checked again because other workers may have spent the rest while this one waited. That can
    // only hit a second attempt, so the file has had a turn and isn't listed as abandoned.
    if (pool.calls >= REPAIR_GLOBAL_CAP54) {
      pool.isExhausted = true
      break
    }
    pool.calls += 1
    job.current = path
    const attempt = call > 1 ? ` (repair attempt ${call} of ${REPAIR_PER_FILE_CAP54})` : ''
    buildLog(job, '⚠️', `Found an issue in ${path} — ${err}${attempt}`)
    buildRefresh(chat.id)
    const text = await buildRepairFile(job, { path, err: error }, pool.stop)
    job.current = ''
    // An empty answer isn't verified. It leaves `mended` empty, so the loop goes on with the same
    // error.
    const wrong = text && verifyFile54(path, text, job.files)
    if (wrong) error = wrong
    else mended = text
  }
  // A round that is no longer wanted drops even a good text without writing it.
  if (!pool.isWanted()) return false
  const isLanded = mended !== '' && (await land(job, path, before, mended))
  if (!isLanded) {
    job.verifyError120 = { ...job.verifyError120, [path]: mended ? 'the repair could not be written' : error }
  }
  save(chat)
  buildRefresh(chat.id)
  return isLanded
}

async function land(job: BuildJob, path: string, before: string | undefined, text: string): Promise<boolean> {
  const isChanged = await mutateFile54(
    job,
    path,
    () => {
      // The user may have written in it by hand.
      if (!job.files || job.files[path] !== before) throw new Error('the file has changed meanwhile')
      // Comes after the comparison and before the overwrite, so what is archived is the very text
      // that the repair started from.
      archiveFileVersion20(job, path, before, 'before repair')
      job.files[path] = text
    },
    'repair',
  )
  if (!isChanged) return false
  if (job.written20) job.written20[path] = 1
  failForget20(job, path)
  job.repairedFiles = [...(job.repairedFiles ?? []), path]
  buildLog(job, '🔧', `Fixed ${path}`)
  return true
}

const mostNamed = 10

/** What the user reads of files that nobody has tried to mend; empty where each has had its turn. */
export function budgetLine({ repairBudgetExhausted54: budget }: BuildJob, words: BuilderSays): string {
  // Without a noted budget the defaults lead to an empty line. Of 12 abandoned files, 10 are named
  // and `more` is 2.
  const { attempted = 0, abandoned = [] } = budget ?? {}
  if (abandoned.length === 0) return ''
  return words('result.untried', {
    tries: attempted,
    names: shown(abandoned.slice(0, mostNamed)),
    more: Math.max(0, abandoned.length - mostNamed),
  })
}

/**
 * Runs once all workers are done, so the count and the list are final.
 */
function noteBudget({ job, calls, abandoned }: Pool): void {
  job.repairBudgetExhausted54 = {
    globalCap: REPAIR_GLOBAL_CAP54,
    concurrentCap: REPAIR_CONCURRENT_CAP54,
    attempted: calls,
    abandoned,
  }
  buildLog(job, '⛔', `Stopped mending after ${calls} tries`)
}
