import { isToldLast } from '#builder/finished/project-at-hand'
import type { BuildJob } from '#builder/job/job-record'
import { canRetry20 } from '#builder/job/job-status'
import { builderSays } from '#builder/says'
import { lastSaid, latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { withoutPoliteness } from '#rules/asks/politeness'
import { isInFlightJobStatus1, isUnfinishedJobStatus } from '#rules/builds/job-states'
import { behindYes, saysOnly, saysYes } from '#wishes/answers'
import { eachSayingOf, sayingOf } from '#wishes/patterns'
import { says } from '#wishes/said'
import { isNegated } from '#wishes/told'

declare module '#wishes/intents' {
  interface Understanding {
    /** An order about the chat's build, plain from its words. */
    buildOrder?: JobCommand
  }
}

type PlainOrder = 'dismiss' | 'reopen' | 'abandon' | 'retry' | 'continue'

/** An order about the chat's build, which people write as short as this. */
export type JobCommand =
  | { kind: PlainOrder }
  | { kind: 'stop-part'; part: string }
  | { kind: 'version-switch'; index: number }
  | { kind: 'destination'; dest: string }

const longest = 90
const again = /^(?:please )?([a-z]{4,6})(?: (?:it|that|again|now|the build|the failed files?))?$/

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
const goesOn = new RegExp(
  `^(?:(?:${sayingOf('please')}) )?(?:${eachSayingOf('keepGoing')})(?: (?:${sayingOf('please')}))?$`,
  'iu',
)

/** "Yes, try again" orders what "try again" does. "Go on building" has its yes as a part of it. */
export const jobCommand20 = (message: string, chat: Chat): JobCommand | null =>
  commandIn(message, chat) ?? commandIn(behindYes(message) ?? '', chat)

function commandIn(message: string, chat: Chat): JobCommand | null {
  const typed = withoutPoliteness(message)
  const { buildJob: job } = chat
  if (!job || !typed || typed.length > longest) return null
  const text = typed
    .toLowerCase()
    .replace(/[^a-z0-9\s']+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  const isGoingOn =
    builderSays.heard(typed, 'goOn') !== null ||
    goesOn.test(typed.toLowerCase().replace(/[\s.!。！]+$/, '')) ||
    endsHold(typed, chat)
  const [, word = ''] = again.exec(text) ?? []
  const isRetry = builderSays.heard(typed, 'tryAgain') !== null || (word !== '' && lev1_20(word, 'retry'))
  const kind = isGoingOn ? 'continue' : isRetry ? 'retry' : plain.find(([, words]) => words.test(text))?.[0]
  if (kind === 'continue') return mayGoOn(chat, job) ? { kind } : null
  if (kind === 'retry') return mayTryAgain(job) ? { kind } : null
  if (kind) return saysIt.test(text) && job.status === 'done' ? null : { kind }
  const [, part = ''] = /^stop\s+(?:part|file)\s+(\S.*)$/is.exec(typed) ?? []
  if (part) return { kind: 'stop-part', part: part.trim() }
  const [, version = ''] = /^switch to version (\d+)$/.exec(text) ?? []
  if (version) return { kind: 'version-switch', index: Number(version) - 1 }
  const dest = sentTo(typed, chat)
  return dest ? { kind: 'destination', dest } : null
}

/** "Send it to Google Docs", "Schick das an Canva": the service, and nothing else but that something goes there. */
function sentTo(typed: string, chat: Chat): string {
  const text = withoutPoliteness(typed).replace(/[?？]\s*$/, '')
  const [place] = serviceNamed.exec(text) ?? []
  if (!place) return ''
  const rest = text.replace(place, ' ')
  const [verb] = sends.exec(rest) ?? []
  if (!verb || isNegated(rest) || !saysOnly(rest.replace(verb, ' '), ...whatGoes)) return ''
  // "It" may be what was answered since.
  const last = latestAnswer(chat)
  const isOfBuild =
    !last ||
    isToldLast(chat) ||
    builderSays.heard(last.content, 'destination.opens') ||
    says(rest, 'app', 'build', 'office')
  return isOfBuild ? place.toLowerCase().replace(' ', '-') : ''
}
const serviceNamed = /(?<![a-z\d])(?:google (?:docs|sheets|slides)|canva|overleaf|gamma)(?![a-z\d])/i
/** Where an order has its verb: in front, or at the end of a German one. */
const sends =
  /^\W*(?:send|publish|share|export|schicke?|sende|teile?|exportiere?|veröffentliche|env[ií]a|m[aá]nda|publica|comparte|exporta|envoie|partage|publie|exporte|invia|pubblica|condividi|esporta|envie|mande|publique|compartilhe)(?:-?l[oae]s?)?(?!\p{L})|(?:schicken|senden|exportieren)\s*$|(?:把(?:它|这个?|那个?)?)?(?:发送?|分享|导出|发布|上传)(?=到)/iu
const whatGoes = ['it', 'little', 'please', 'app', 'build', 'office', 'stored', 'whom'] as const

/** "Holding — nothing builds until you say 'start building'": a plan that waits for its yes comes first. */
const endsHold = (typed: string, { conv20 }: Chat) =>
  conv20?.holdBuilds === true && !conv20.stagedSpec20 && says(typed, 'build') && saysYes(typed, 'build', 'little')

/** The word means as well that a reply which was cut off is to go on. */
function mayGoOn(chat: Chat, { status, manifest, specText20, files = {} }: BuildJob): boolean {
  // After an undo the project is there, and to plan it anew would write over it.
  const isToBePlanned = Boolean(specText20) && Object.keys(files).length === 0
  const isWaiting = status === 'paused' || (status === 'idle' && (Boolean(manifest?.length) || isToBePlanned))
  return isWaiting && !lastSaid(chat)?.truncated
}

/** Of a build that is finished, something else is to be tried again, such as an answer. */
const mayTryAgain = (job: BuildJob) =>
  isInFlightJobStatus1(job.status) || isUnfinishedJobStatus(job.status) || canRetry20(job)

/** At most one letter was added, left out or changed. */
function lev1_20(one: string, other: string): boolean {
  const [short, long] = one.length <= other.length ? [one, other] : [other, one]
  if (long.length - short.length > 1) return false
  let first = 0
  while (first < short.length && short[first] === long[first]) first += 1
  const rest = short.length === long.length ? first + 1 : first
  return short.slice(rest) === long.slice(first + 1)
}
