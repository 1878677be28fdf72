import { lvAct102 } from '#browser/run/act'
import { leads } from '#browser/run/ask-what-it-does'
import { doneBefore, hideCodes, newsOn, pastedBefore, shownBefore, urlNow } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { saidIn } from '#browser/run/silent-lines'
import { wordsInPicture } from '#browser/run/words-in-picture'
import { plansDeed } from '#browser/task/what-was-sent'
import type { BrowserTask } from '#chats/browser-cards'
import { isLastChoice, namesDeed } from '#rules/pages/deed-facts'
import { ofPage, toldThere } from '#rules/pages/shown-to-reader'
import { plain } from '#rules/pages/site-words'
import { exactly, withLoneNumbers, withoutNotes } from '#rules/pages/what-changed'
import { addressesIn, plainAddress } from '#rules/safety/reach'
import type { HeldSending } from '#rules/wire/live-view-routes'

/** All that is known of a press, or of what a page wants to send, before a model reads it. */
export interface Known {
  /** What the browser has told of it. */
  clue: string
  /** The same, line by line, with what the page says by now. */
  now: string[]
  /** The same, with what was done and shown before. */
  whole: string[]
  /** Of that what pages say, without what was done or is sent. */
  lines: string[]
  /** On which page each line of the pages before stood. */
  before: ReadonlyMap<string, string>
  /** To be kept once a press is read (`readAhead`), for what it sends later. */
  press: NonNullable<Job['readAhead']>
  /** What stood on the page when a model has read the same press before it was made. */
  readBefore: readonly string[] | undefined
  /** The user themselves has named this very address, or given this file. */
  isMeant: boolean
  /** What becomes of it where no line of the pages tells anything. Undefined where that isn't enough to know. */
  ifSilent: 'look' | 'pass' | undefined
}

export async function knownOf(job: Job, held: HeldSending, clue: string, readAhead: Job['readAhead']): Promise<Known> {
  const { label, isPictured, isByPage, isSince, isPage, isAhead, isKnown } = held
  const drawn = isPictured ? (await wordsInPicture(job, clue)).map((line) => `${ofPage.painted}${line}`) : []
  const known = withFacts(clue.split('\n'), drawn)
  // A press may have brought up a line that says what comes of it: “Who touches an offer has booked it”.
  const mayTell = isByPage || (!isAhead && !isKnown)
  const now = mayTell && !isSince ? [...known, ...(await linesNow(job, saidIn(known)))] : known
  const [, opened = ''] = /^Opened: (.+)$/m.exec(clue) ?? []
  // Once the user has agreed to a press, only what the page says since then counts.
  const { whole, before } = isSince ? { whole: now, before: new Map() } : withPast(job, held, now, clue, opened)
  const done = [label, /^(?:Typed|Scrolled): .*/m.exec(clue)?.[0]].join('\n')
  const isMeant = (isPage === true && !isByPage && isNamed(job.task, opened)) || clue.startsWith('Given: ')
  // A link is read along with its page, and then needn't be read again with what it asks for.
  const mayPassUnread = isAhead && !leads.test(clue) && mayPass(job.task, label)
  return {
    ...{ clue, now, whole, before, isMeant, lines: saidIn(whole), press: { done, lines: linesRead(now) } },
    readBefore: readAhead?.done === done ? readAhead.lines : undefined,
    ifSilent: isMeant || isKnownOfPage(held) ? 'look' : mayPassUnread ? 'pass' : undefined,
  }
}

/** With what was done and shown before: “a touch books” may have stood on the page that has led here. */
function withPast(job: Job, held: HeldSending, now: string[], clue: string, opened: string) {
  const [, leadsTo = opened] = /^Leads to: ([^?\n]+)/m.exec(clue) ?? []
  const urls = [urlNow(job), `https://${leadsTo}`]
  const before = new Map([...shownBefore(job, urls, saidIn(now)), ...pastedBefore(job, urlNow(job))])
  const past = withFacts(now, doneBefore(job, held, held.isPage || leadsTo !== opened ? leadsTo : ''))
  return { before, whole: [...past, ...Array.from(before.keys(), (line) => `${ofPage.before}${line}`)] }
}

/** Puts `facts` behind what is done now, and before what the page says. */
function withFacts(clue: readonly string[], facts: readonly string[]): string[] {
  const place = clue.findIndex((line) => saidIn([line]).length > 0)
  return place < 0 ? [...clue, ...facts] : [...clue.slice(0, place), ...facts, ...clue.slice(place)]
}

/** What the page says only now, while its request waits. */
async function linesNow(job: Job, told: readonly string[]): Promise<string[]> {
  const read = await lvAct102(job.task, { action: 'snapshot' }).catch(() => null)
  if (!read) return []
  const lines = [...new Set(toldThere({ page: read.snapshot }))]
  return newsOn(job, { url: read.snapshot.url, lines }, told).map((line) => `${ofPage.now}${hideCodes(job.run, line)}`)
}

/** The whole address, and not only one that begins alike. */
function isNamed({ url = '', urls170 = [], instruction = '' }: BrowserTask, opened: string): boolean {
  return (
    opened !== '' && [url, ...urls170, ...addressesIn(instruction)].map(plainAddress).includes(plainAddress(opened))
  )
}

/** The page sends this by itself, and has sent it before. Only what the page says may make more of it. */
export const isKnownOfPage = ({ isByPage, isShown, isKnown }: HeldSending): boolean | undefined =>
  isByPage && isShown && isKnown

/**
 * A button whose name is a deed is read even where its page tells nothing. So is an hour or a day of an order: many sites book by that alone. If it were made
 * unread, the user would be asked about a mere link.
 */
const mayPass = (task: BrowserTask, label: string) =>
  !namesDeed(label) && !(plansDeed(task) && isLastChoice(plain(label)))

const linesRead = (clue: readonly string[]) =>
  withLoneNumbers(saidIn(clue).join('\n'))
    .split('\n')
    .map((line) => exactly(withoutNotes(line)))
