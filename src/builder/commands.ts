/*
 * Recognises a short chat message as an order about the chat's build, carries it out and posts the
 * answer. `jobCommand20` only reads: it weighs the words against the state of the job and gives an
 * order or null. `handleJobCommand20` then changes the job, saves the chat and posts what is to be
 * said. Runs are started without being waited for, so the answer doesn't tell how they end. Failed
 * files are either run again by `retryJob20` or settled by `jobResolve20`.
 */
import { r6FlowFor20 } from '#agents/steering'
import { buildLog } from '#builder/activity'
import { transitionConversationState20 } from '#builder/conversation'
import { buildDestinationCall116 } from '#builder/delivery/destinations'
import { changesOf } from '#builder/delivery/facts'
import { deliverBuild } from '#builder/delivery/finish'
import { stopBuildPart116, switchBuildVersion116 } from '#builder/delivery/versions'
import { clearBuildFailure75 } from '#builder/failures'
import { archiveFileVersion20 } from '#builder/file-history'
import { canRetry20, failRecord20, letBegin, retryablePaths20, setJobStatus20 } from '#builder/job'
import type { BuildJob } from '#builder/job-record'
import { isBuilding } from '#builder/lock'
import { canJobContinue20 } from '#builder/permits'
import { goOnLabels, repliesIn, retryLabels } from '#builder/replies'
import { buildRunPass } from '#builder/run'
import { buildHold75 } from '#builder/shared'
import { stageRepliesIn } from '#builder/stage-replies'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isInFlightJobStatus1, isUnfinishedJobStatus } from '#rules/builds/jobs'
import { messageOf } from '#rules/text'

type PlainOrder = 'dismiss' | 'reopen' | 'abandon' | 'retry' | 'continue'

/** An order about the chat's build, which people write as short as this. */
export type JobCommand =
  | { kind: PlainOrder }
  | { kind: 'stop-part'; part: string }
  | { kind: 'version-switch'; index: number }
  | { kind: 'destination'; dest: string }

/**
 * In characters of the trimmed message. Anything longer is taken as ordinary talk, whatever words
 * it holds.
 */
const longest = 90
/**
 * Picks out a single word that may be a mistyped "retry". Four to six letters are enough, as
 * `lev1_20` allows a difference of one from its five.
 */
const again = /^(?:please )?([a-z]{4,6})(?: (?:it|that|again|now|the build|the failed files?))?$/

/**
 * The first that fits, tried on the lower-case text without punctuation. Part of the `abandon` row
 * has no end mark, so "don't continue with the tests" counts as well.
 */
const plain: readonly (readonly [kind: PlainOrder, words: RegExp])[] = [
  ['dismiss', /^(?:dismiss|close|hide)(?: (?:the|that))?(?: (?:card|it))?$/],
  ['reopen', /^(?:reopen|open|show)(?: (?:the|that))? card$/],
  [
    'abandon',
    /^(?:(?:don't|dont|do not) continue|drop (?:it|the rest|them|those)$|(?:forget|skip|leave) the (?:rest|failed)|(?:abandon|forget it)$)/,
  ],
  [
    'retry',
    /^(?:please )?(?:try again|repair(?: (?:it|that|this|the build|the failed files?))?|fix (?:the build|the failed files?|what failed))$|^try to repair(?: (?:it|that|the build))?$/,
  ],
  ['continue', /^(?:please )?continue(?: (?:building|the build))?$/],
]

/** Behind a finished build there is no card to close: it is about a page, a reminder or whatever came since. */
const saysIt = /^(?:dismiss|close|hide|drop|forget|abandon)(?: (?:it|that|them|those|the))?$/

/** A build that waits is taken up in whatever language its user writes. */
const goesOn =
  /^(?:(?:please|bitte|por favor) )?(?:go on|keep going|resume|weiter(?:machen|bauen)?|mache? (?:bitte )?weiter|bau(?:e)? weiter|fortsetzen|sigue|seguir|contin[uú]a(?:r)?|continue[rz]?|reprends|prosegui|继续|繼續|接着做|続けて|계속(?:해)?)(?: (?:please|bitte|por favor))?$/

/**
 * Null means that the message is no order, or one that the job's state doesn't allow. Labels and
 * loose wordings are tried before the fixed ones, and orders that carry a part, version or place
 * come last.
 */
export function jobCommand20(message: string, chat: Chat): JobCommand | null {
  const typed = message.trim()
  const { buildJob: job } = chat
  if (!job || !typed || typed.length > longest) return null
  // "Retry!!" becomes "retry". Letters outside a–z are lost here too, which is why the going-on
  // words of other languages are looked for in the typed message.
  const text = typed
    .toLowerCase()
    .replace(/[^a-z0-9\s']+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  const isGoingOn = goOnLabels.includes(typed) || goesOn.test(typed.toLowerCase().replace(/[\s.!。！]+$/, ''))
  const [, word = ''] = again.exec(text) ?? []
  const isRetry = retryLabels.includes(typed) || (word !== '' && lev1_20(word, 'retry'))
  const kind = isGoingOn ? 'continue' : isRetry ? 'retry' : plain.find(([, words]) => words.test(text))?.[0]
  // A wording that was recognised but isn't allowed now ends here and isn't tried against the
  // later patterns.
  if (kind === 'continue') return mayGoOn(chat, job) ? { kind } : null
  if (kind === 'retry') return mayTryAgain(job) ? { kind } : null
  // After a finished build "close it" is no order, but "close the card" still is, because it names
  // the card.
  if (kind) return saysIt.test(text) && job.status === 'done' ? null : { kind }
  // Read from the typed message, since a path such as `src/App.js` would lose its capitals, slash
  // and dot in the reduced text.
  const [, part = ''] = /^stop\s+(?:part|file)\s+(\S.*)$/is.exec(typed) ?? []
  if (part) return { kind: 'stop-part', part: part.trim() }
  const [, version = ''] = /^switch to version (\d+)$/.exec(text) ?? []
  // Versions count from 1 for the user and from 0 in the order: "switch to version 3" gives 2.
  if (version) return { kind: 'version-switch', index: Number(version) - 1 }
  const [, place = ''] =
    /^(?:publish|send)(?: (?:it|this|the build))? to (google docs|google sheets|google slides|canva|overleaf)$/.exec(
      text,
    ) ?? []
  if (place) return { kind: 'destination', dest: place.replace(' ', '-') }
  return /^export (?:it |this |the deck )?for gamma$/.test(text) ? { kind: 'destination', dest: 'gamma' } : null
}

/** The word means as well that a reply which was cut off is to go on. */
function mayGoOn({ messages }: Chat, { status, manifest, specText20, files = {} }: BuildJob): boolean {
  // After an undo the project is there, and to plan it anew would write over it.
  const isToBePlanned = Boolean(specText20) && Object.keys(files).length === 0
  // An idle job needs planned files, or a specification with no files yet. One that has files and
  // a specification but no manifest doesn't go on.
  const isWaiting = status === 'paused' || (status === 'idle' && (Boolean(manifest?.length) || isToBePlanned))
  // If the last reply was cut off, the word belongs to that reply and not to the build.
  return isWaiting && !messages.findLast(({ role }) => role === 'assistant')?.truncated
}

/** Of a build that is finished, something else is to be tried again, such as an answer. */
const mayTryAgain = (job: BuildJob) =>
  isInFlightJobStatus1(job.status) || isUnfinishedJobStatus(job.status) || canRetry20(job)

/** At most one letter was added, left out or changed. */
function lev1_20(one: string, other: string): boolean {
  const [short, long] = one.length <= other.length ? [one, other] : [other, one]
  if (long.length - short.length > 1) return false
  // Skips the common beginning, then compares what follows the one odd letter. For "rety" and
  // "retry" that is place 3, and "y" equals "y". "rerty" fails, as two swapped letters are two
  // changes.
  let first = 0
  while (first < short.length && short[first] === long[first]) first += 1
  const rest = short.length === long.length ? first + 1 : first
  return short.slice(rest) === long.slice(first + 1)
}

export async function handleJobCommand20(command: JobCommand, chat: Chat): Promise<void> {
  const { buildJob: job } = chat
  if (!job) return
  const answer = await carryOut(command, chat, job)
  // Saved before the answer is posted, so what the order changed doesn't depend on the posting.
  save(chat)
  if (answer) await postAssistant20(chat, answer)
}

async function carryOut(command: JobCommand, chat: Chat, job: BuildJob): Promise<string> {
  const isRunning = isInFlightJobStatus1(job.status)
  const words = stageRepliesIn(chat)
  switch (command.kind) {
    case 'retry': {
      if (isRunning) return words.isAtWork
      // With files that may be retried, only those run again. If that can't begin, the answer
      // tells of the hold or that it is over. An unfinished job without such files gets a whole
      // new run instead.
      if (canRetry20(job))
        return retryJob20(chat.id) ? words.tries : buildHold75(chat) ? repliesIn(chat).hold : words.isOver
      letBegin(job)
      void buildRunPass(chat.id)
      return words.tries
    }
    case 'continue':
      // The hold and the old stop marks are lifted first, so that the new run doesn't start with
      // them.
      transitionConversationState20(chat, { holdBuilds: false })
      delete chat.holdUntil20
      Object.assign(job, { stop: false, stopped: false, notice: '' } satisfies BuildJob)
      void buildRunPass(chat.id)
      return repliesIn(chat).goesOn
    case 'abandon':
      job.hiddenFromChat20 = true
      clearBuildFailure75(job)
      // What this returns doesn't matter here: with no file to settle, the build is still left at
      // that.
      jobResolve20(job, { outcome: 'abandoned', paths: retryablePaths20(job) })
      return words.leftAtThat
    case 'dismiss':
      if (isRunning) return words.isAtWork
      job.panelDismissed = true
      return words.outOfSight
    case 'reopen':
      // Takes back both marks, so a card hidden by abandoning the build shows again, not just a
      // dismissed one.
      Object.assign(job, { panelDismissed: false, hiddenFromChat20: false } satisfies BuildJob)
      return words.hereAgain
    case 'stop-part': {
      const { ok, error } = await tried(() => stopBuildPart116(chat, command.part))
      return ok
        ? `Stopped part "${command.part}" — it will not be repaired, and it stays listed as stopped.`
        : `I could not stop that part: ${error || 'no build running.'}`
    }
    // The order's index is turned back into a version number and looked up by it. If versions 1
    // and 2 are gone, an index of 2 finds version 3 at place 0.
    case 'version-switch': {
      if (!job.versions116?.length) {
        return 'This build has no saved versions yet — versions are snapshotted when a build finishes.'
      }
      // The oldest go in time, and the others keep their numbers.
      const place = job.versions116.findIndex(({ v }) => v === command.index + 1)
      // Held on to before the switch, because the changes are told by comparing it with the files
      // afterwards.
      const before = job.files ?? {}
      const { ok, error, version } = await tried(() => switchBuildVersion116(chat, place))
      if (!ok) return `I could not switch versions: ${error || 'no such version.'}`
      await deliverBuild(chat, job, {
        said: `This is version ${version} again.`,
        changes: changesOf(before, job.files ?? {}),
      })
      // `deliverBuild` was given the words to say, so nothing more is posted.
      return ''
    }
    case 'destination': {
      const { ok, error, mode, instructions } = await tried(() => buildDestinationCall116(chat, job, command.dest))
      if (!ok) return `I could not set that up: ${error || 'nothing compiled to send yet.'}`
      return mode === 'file-handoff' && instructions
        ? instructions
        : `Opening ${command.dest} for approval — the write runs only once you approve it there.`
    }
  }
}

/**
 * The three calls run through `tried` are cast to this without a check, so everything but `ok` may
 * be absent.
 */
interface Outcome {
  ok: boolean
  error?: string
  version?: number
  mode?: string
  instructions?: string
}

/**
 * Turns an error into an outcome that can be told in the chat. The work is called inside the
 * `try`, so it may fail at once or later; a result of undefined or null counts as not done.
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
  // Up to the check for paths nothing is changed, so false means that the job is as it was.
  if (!chat || !job || isBuilding(chat) || !canJobContinue20(chat, job)) return false
  const paths = retryablePaths20(job)
  if (paths.length === 0) return false
  const files = `${paths.length} failed ${paths.length === 1 ? 'file' : 'files'}`
  const correction = guard('Reading a correction', () => r6FlowFor20(chatId)?.interrupt.resume().steer, null)
  // Files that were never written have nothing to keep. An empty text is still a text and is kept.
  const there = paths.flatMap((path) => {
    const text = job.files?.[path]
    return text === undefined ? [] : [[path, text] as const]
  })
  for (const [path, text] of there) archiveFileVersion20(job, path, text, 'before retry')
  // A backup made earlier wins over the present text: if it holds `one` for a file that now reads
  // `two`, `one` stays through any number of retries. Without a correction the former request
  // stays too.
  Object.assign(job, {
    retryOnly20: paths,
    ...(correction && { iterateRequest: correction }),
    iterateBackup: { ...Object.fromEntries(there), ...job.iterateBackup },
    incompletePosted20: false,
    panelDismissed: false,
  } satisfies BuildJob)
  letBegin(job)
  buildLog(job, '🔁', `Trying ${files} again`)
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
  // Paths outside the manifest are dropped silently. A job without a manifest settles nothing and
  // gives false.
  const planned = new Set(job.manifest?.map(({ path }) => path))
  let named = paths.filter((path) => planned.has(path))
  if (outcome === 'refused') {
    // On record are scope violations, skipped files and failures whose code ends in `_refusal` or
    // begins with `ignored`. A file with `provider_refusal` may be refused, one with only
    // `provider_timeout` may not.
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
  // The path leaves both lists of failures and enters the abandoned ones, once even if it is
  // settled again.
  job.failures20 = job.failures20?.filter(({ path }) => !gone.has(path)) ?? []
  job.fileState20 = { ...job.fileState20, ...Object.fromEntries(named.map((path) => [path, 'abandoned' as const])) }
  job.abandoned20 = [...new Set([...(job.abandoned20 ?? []), ...named])]
  job.failed = job.failed?.filter((path) => !gone.has(path)) ?? []
  // Asked only after the lists are cleared. While another file can still be retried, the job stays
  // incomplete.
  if (job.status === 'incomplete' && !canRetry20(job)) setJobStatus20(job, 'abandoned')
  return true
}
