/*
 * Carries out what a user orders for the build job of a chat, from going on to switching versions.
 * handleJobCommand20 lets the order in, carryOut changes the job in place and hands back the words
 * to say, and the chat is saved before they are posted. Runs are started without being awaited, so
 * the answer does not wait for a build. retryJob20 readies a run for failed files alone, while
 * jobResolve20 settles such files with no run at all.
 */
import { r6DoorbellDrain20 } from '#agents/builds-in-step'
import { transitionConversationState20 } from '#builder/conversation'
import { buildDestinationCall116, nameOfPlace } from '#builder/delivery/destinations'
import { deliverBuild } from '#builder/delivery/finish'
import { changesOf } from '#builder/delivery/told-of-result'
import { switchBuildVersion116 } from '#builder/delivery/versions'
import { archiveFileVersion20 } from '#builder/finished/file-history'
import { buildLog } from '#builder/job/activity'
import { clearBuildFailure75 } from '#builder/job/failures'
import { buildHold75 } from '#builder/job/hold-builds'
import type { JobCommand } from '#builder/job/job-orders'
import type { BuildJob } from '#builder/job/job-record'
import { canRetry20, failRecord20, letBegin, retryablePaths20, setJobStatus20 } from '#builder/job/job-status'
import { isAtWork, isBuilding } from '#builder/job/lock'
import { canJobContinue20 } from '#builder/job/may-go-on'
import { isOwnOrder } from '#builder/job/order-of-others'
import { hasCard } from '#builder/job/progress-card-words'
import { r6FlowFor20 } from '#builder/job/sent-while-building'
import { stopBuildPart116 } from '#builder/job/stop-part'
import { buildRunPass, buildStop } from '#builder/run-build'
import { builderSays } from '#builder/says'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { messageOf } from '#rules/text'

export async function handleJobCommand20(command: JobCommand, chat: Chat): Promise<void> {
  const { buildJob: job } = chat
  // Going on and trying again are the two orders that must also pass isOwnOrder; the others need
  // no more than a job.
  if (!job || (['continue', 'retry'].includes(command.kind) && !(await isOwnOrder(chat, job)))) return
  const answer = await carryOut(command, chat, job)
  save(chat)
  // An empty answer posts nothing: after a version switch, deliverBuild has been given the words
  // already.
  if (answer) await postAssistant20(chat, answer)
  // What was said meanwhile has waited for its end.
  if (command.kind === 'abandon') setTimeout(r6DoorbellDrain20, 0, chat.id)
}

async function carryOut(command: JobCommand, chat: Chat, job: BuildJob): Promise<string> {
  const isRunning = isInFlightJobStatus1(job.status)
  const words = builderSays(chat)
  // A function, not a value, because 'continue' lifts the hold first and must be judged by the
  // chat as it is then.
  const mayNot = () => (canJobContinue20(chat, job) ? null : (buildHold75(chat) ?? words('stage.isOver')))
  switch (command.kind) {
    case 'retry': {
      const hindrance = isRunning ? words('stage.isAtWork', { card: false }) : mayNot()
      if (hindrance) return hindrance
      const files = retryablePaths20(job).length
      // With canRetry20 the run is narrowed to the failed files; without it the job as a whole is
      // let begin.
      if (canRetry20(job))
        return retryJob20(chat.id) ? words('stage.tries', { files }) : words('stage.isAtWork', { card: false })
      letBegin(job)
      void buildRunPass(chat.id)
      return words('stage.tries', { files })
    }
    case 'continue': {
      // The hold goes before mayNot is asked. If something else still hinders, the stop flags of
      // the job stay as they were.
      transitionConversationState20(chat, { holdBuilds: false })
      delete chat.holdUntil20
      const hindrance = mayNot()
      if (hindrance) return hindrance
      // Left set, stop would keep waiting messages back as 'build-stopped', and hiddenFromChat20
      // would count the job as dropped.
      const anew = { stop: false, stopped: false, notice: '', hiddenFromChat20: false }
      Object.assign(job, anew satisfies BuildJob)
      void buildRunPass(chat.id)
      return words('goesOn')
    }
    case 'abandon':
      if (isAtWork(chat)) buildStop(chat.id)
      job.hiddenFromChat20 = true
      clearBuildFailure75(job)
      // The status is read only after this, since settling the files can turn 'incomplete' into
      // 'abandoned'. That nothing was left to settle is no error here, so the result goes unused.
      jobResolve20(job, { outcome: 'abandoned', paths: retryablePaths20(job) })
      return words(job.status === 'done' ? 'stage.nothingLeft' : 'stage.leftAtThat')
    case 'dismiss':
      if (isRunning) return words('stage.isAtWork', { card: true })
      job.panelDismissed = true
      return words('stage.outOfSight')
    case 'reopen':
      // Brings back the view alone: files that were abandoned stay in abandoned20.
      Object.assign(job, { panelDismissed: false, hiddenFromChat20: false } satisfies BuildJob)
      return words(hasCard(job) ? 'stage.hereAgain' : 'stage.noCard')
    case 'stop-part': {
      const { ok, error } = await tried(() => stopBuildPart116(chat, command.part))
      return ok
        ? words('part.stopped', { part: command.part })
        : words('part.notStopped', { why: error || 'no build running.' })
    }
    // The index counts from 0 and v from 1. With v 2, 3 and 4 left, index 2 looks for v 3 and
    // finds place 1; a version that is gone gives place -1.
    case 'version-switch': {
      if (!job.versions116?.length) return words('version.none')
      // The oldest go in time, and the others keep their numbers.
      const place = job.versions116.findIndex(({ v }) => v === command.index + 1)
      // Read before the switch, as changesOf compares it with the files that the job has
      // afterwards.
      const before = job.files ?? {}
      const { ok, error, version } = await tried(() => switchBuildVersion116(chat, place))
      if (!ok) return words('version.failed', { why: error || 'no such version.' })
      await deliverBuild(chat, job, {
        said: words('version.again', { version }),
        changes: changesOf(before, job.files ?? {}),
      })
      return ''
    }
    case 'destination': {
      const { ok, error, mode, instructions } = await tried(() => buildDestinationCall116(chat, job, command.dest))
      const told = (text: string) => words.retell('destination', text)
      if (!ok) return words('destination.failed', { why: told(error || 'There is nothing to send yet.') })
      if (mode === 'file-handoff' && instructions) return told(instructions)
      return words('destination.opens', { name: nameOfPlace(command.dest) })
    }
  }
}

interface Outcome {
  ok: boolean
  error?: string
  version?: number
  mode?: string
  instructions?: string
}

/**
 * Takes plain and async work alike and never rejects because of it. No result becomes a failure
 * without an error, which is why callers bring words of their own for that case.
 */
async function tried(work: () => unknown): Promise<Outcome> {
  try {
    return ((await work()) as Outcome | undefined) ?? { ok: false }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** Another run of the same job, for exactly those of its files that failed and may yet come. */
export function retryJob20(chatId: string): boolean {
  const chat = state.chats[chatId]
  const job = chat?.buildJob
  if (!chat || !job || isBuilding(chat) || !canJobContinue20(chat, job)) return false
  const paths = retryablePaths20(job)
  if (paths.length === 0) return false
  const files = `${paths.length} failed ${paths.length === 1 ? 'file' : 'files'}`
  // If reading the correction throws, the retry goes on without one.
  const correction = guard('Reading a correction', () => r6FlowFor20(chatId)?.interrupt.resume().steer, null)
  // A failed file may have no text yet. Of a.js with text and b.js without, both are tried again,
  // but only a.js is archived and backed up. An empty text counts as text.
  const there = paths.flatMap((path) => {
    const text = job.files?.[path]
    return text === undefined ? [] : [[path, text] as const]
  })
  for (const [path, text] of there) archiveFileVersion20(job, path, text, 'before retry')
  // An older backup is spread last and wins, so a second retry still keeps the text from before
  // the first.
  Object.assign(job, {
    retryOnly20: paths,
    ...(correction && { iterateRequest: correction }),
    iterateBackup: { ...Object.fromEntries(there), ...job.iterateBackup },
    incompletePosted20: false,
    panelDismissed: false,
  } satisfies BuildJob)
  letBegin(job)
  buildLog(job, '🔁', `Trying ${files} again`)
  // Saved before the run starts, so that the narrowed job is what is stored.
  save(chat)
  void buildRunPass(chatId)
  return true
}

export interface Resolution {
  outcome: 'refused' | 'abandoned'
  paths: readonly string[]
  reason?: string
}

/** Settles files that failed without writing them. A refusal needs a ground that is on record. */
export function jobResolve20(job: BuildJob, { outcome, paths, reason }: Resolution): boolean {
  // Paths outside the manifest are dropped, so a job without one settles nothing and gives false.
  const planned = new Set(job.manifest?.map(({ path }) => path))
  let named = paths.filter((path) => planned.has(path))
  if (outcome === 'refused') {
    // A ground is a scope violation, a skipped file, or a failure whose code ends in "_refusal" or
    // begins with "ignored". The 'scope_refusal' recorded below is itself such a code.
    const grounds = new Set([
      ...(job.scopeViolations20 ?? []),
      ...(job.skipped20 ?? []).map(({ path }) => path),
      ...(job.failures20 ?? []).flatMap(({ path, code }) => (/_refusal$|^ignored/.test(code) ? [path] : [])),
    ])
    named = named.filter((path) => grounds.has(path))
    for (const path of named)
      failRecord20(job, path, 'scope_refusal', { stage: 'resolution', detail: reason ?? 'policy' })
    return named.length > 0
  }
  if (named.length === 0) return false
  const gone = new Set(named)
  job.failures20 = job.failures20?.filter(({ path }) => !gone.has(path)) ?? []
  job.fileState20 = { ...job.fileState20, ...Object.fromEntries(named.map((path) => [path, 'abandoned' as const])) }
  // The set keeps a path from being listed twice when it is abandoned again.
  job.abandoned20 = [...new Set([...(job.abandoned20 ?? []), ...named])]
  job.failed = job.failed?.filter((path) => !gone.has(path)) ?? []
  // Asked after the lists above have changed. While canRetry20 still finds something to try, the
  // job stays 'incomplete'.
  if (job.status === 'incomplete' && !canRetry20(job)) setJobStatus20(job, 'abandoned')
  return true
}
