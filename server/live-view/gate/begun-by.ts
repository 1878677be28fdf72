import { placeOf } from '#rules/pages/browser-address'
import { dayIn } from '#rules/pages/calendar-days'
import { isChoice } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/press'
import { isIn } from '#rules/pages/question-before-sending'
import { contentOf, holds, letters, type Sending } from '#rules/pages/read-request'
import type { Habits } from '#rules/pages/sent-all-the-time'
import { isWord, plain, wants } from '#rules/pages/site-words'
import {
  changesIn,
  counted,
  exactly,
  isGone,
  passedBetween,
  turnedIn,
  withLoneNumbers,
} from '#rules/pages/what-changed'
import { cut, oneLine } from '#rules/text'
import type { Shown } from '../act/press'
import {
  beginsNothing,
  type Cause,
  isAboutCookies,
  isChoiceKept,
  isKeptIn,
  isOfSite,
  type KeptAway,
  ledTo,
  mayHaveBegun,
  newsIn,
  onlyLeads,
  savesItself,
} from './causes'
import { tellsChoice } from './chosen-before'
import { linesIn } from './said-lines'
import { type Refused, wayOf } from './what-was-refused'

/**
 * Finds out which press a request comes of. That isn't always the latest: many pages send a moment after a press, when another one has followed already, and
 * some only when they are left.
 */
export interface Presses {
  begin(now: Press): void
  /** The control is pressed only now, maybe seconds after `begin`. Gives what stands there by now and no model has read. */
  touch(shown?: Shown): string
  /** A model reads the latest press before it is made. What the page sends until then comes of the press before. */
  await(isAwaited: boolean): void
  /** The latest press is made now. “read” and “seen”: a model has read that it does nothing. “agreed”: the user has said yes to it. */
  foresee(how: 'read' | 'seen' | 'agreed'): void
  /** The latest press here, or else in the page before. */
  latest(): Cause | undefined
  /** The page is a window that this has opened. */
  comeOf(cause: Cause | undefined): void
  /** The page is made to believe that it is being left. */
  part(): void
  /** Another document has come, just now or at that time. */
  arrive(at?: number): void
  /** The user has the page now. */
  leave(): void
  /** Nobody has pressed anything in this document. */
  isUntouched(): boolean
  /** A file that is asked for now comes of a press, here or in the page that has opened this window. */
  bringsFile(): boolean
  /** The page has put this into the storage of its site, or into a cookie. */
  keep(text: string, isCookie?: boolean): void
  kept(): readonly KeptAway[]
  /** It may tell what the presses of this task have chosen, or left in the browser. */
  tellsChoice(it: Sending): boolean
  /** The page asks for this just now. Where its worker answers, that may send it later. */
  ask(it: Sending): void
  /** The press by which this is weighed. Null where it comes of none. */
  causeOf(it: Sending): Cause | null
  /** That press has sent this, or fetched it. */
  hear(cause: Cause, it: Sending): void
  /** That press, or one before it, has set a cookie that goes along with this. */
  takesAlong(now: Cause, it: Sending): boolean
  /** What that press says by a cookie. */
  cookiesOf(press: Cause): KeptAway[]
  /** The press that the user is told of in a question about this. It may be an earlier one than `now`, by which it was weighed. */
  begunBy(now: Cause, it: Sending): Cause
  /** The user has said no to this. */
  refuse(no: Refused): void
  /** What was refused here, where this is the same by another way. */
  refusedAs(now: Cause, it: Sending, content: string): Refused | undefined
}

/** In milliseconds. After so long the label of a control says nothing about what is sent. */
const late = 3000
/**
 * In milliseconds. What a press sends at once has left after `atOnce`, and `toGather` later where all of it waits to be read together. After `toTakeBack`, no
 * “Undo” helps any more.
 */
const patience = { atOnce: 400, toGather: 200, toTakeBack: 10_000 }
const most = { idle: 20, kept: 100 }

export const isRecent = (at: number, now: number = Date.now()): boolean => now - at < late
/** By then a press has sent what it sends at once. What comes later counts as said by the page itself. */
export const isAtOnce = (at: number, now: number = Date.now()): boolean => now - at <= 1000
export const canBeTakenBack = (at: number, now: number = Date.now()): boolean => now - at < patience.toTakeBack

/** What has come up on the page since a model has read the press. Where the user has agreed to it, or a line there tells of an order, each letter counts. */
function newsSince(press: Cause, { words, still, since = [] }: Shown): string {
  if (press.shown === undefined) return newsIn(words, press)
  const isStrict = press.isForeseen === 'agreed' || press.isForeseen === 'seen'
  const formOf = isStrict ? exactly : counted
  // The words beside the control were told with it, even if the page shows them only now.
  const told = linesIn(press.painted ?? '')
    .sort((one, other) => other.length - one.length)
    .map(formOf)
  const withoutTold = (line: string) =>
    told.reduce((left, one) => left.replaceAll(one, ''), formOf(line)).replace(/\s+/g, '')
  const [before, now] = [press.shown, words].map(press.isForeseen === 'seen' ? withLoneNumbers : (text) => text)
  const changes = changesIn(before!, now!, withoutTold)
  const turned = still ? turnedIn(press.shown, still) : []
  // A line that has gone adds nothing to what the user has agreed to.
  const isNew = (line: string) => press.isForeseen !== 'agreed' || !isGone(line)
  return [...changes.filter(isNew), ...turned, ...passedBetween(press.shown, words, since)].join('\n')
}

/** Typing and scrolling reach the page at once, before anything is pressed. So what it sends meanwhile may come of that. */
const mayAwait = ({ kind, hasReader, isTyping, isFurtherOn }: Cause) =>
  hasReader === true && kind === 'press' && !isTyping && !isFurtherOn

const isSameRow = (one = '', other = '') => one.replace(/\p{Nd}+/gu, '0') === other.replace(/\p{Nd}+/gu, '0')

/** The document before. `press`: the latest there, which the next page may go on with. `last`: the one that its last message may be about. */
interface Left {
  press: Cause
  last: Cause
  at: number
  refusedHere: Refused | undefined
}

export function openPresses(habits: Habits, addressNow: () => string, keptBefore: readonly KeptAway[]): Presses {
  /** The latest in this document. */
  let press: Cause | null = null
  /** The one before, as long as nothing is done for the latest. */
  let before: Cause | null = null
  let isAwaited = false
  /** The presses in this document that have sent nothing so far. */
  let idle: Cause[] = []
  /** The presses that only opened a menu or the like. */
  let guides: Cause[] = []
  /** Of the latest press that has fetched something by now. */
  let fetchedAt = 0
  let isParting = false
  /** In this document, the latest that the user has said no to. */
  let refusedHere: Refused | undefined
  let left: Left | null = null
  let opener: Cause | undefined
  /** What the presses of this task have left in the storage of the site, in this document and those before. */
  let kept = keptBefore
  /** What was pressed or typed in all of these, but for mere links. */
  let chosen: readonly string[] = []
  /** What the page has asked for after them, by its content. */
  let asked: readonly KeptAway[] = []

  /** What the page says when it is left. It may also be about what has been typed since. */
  const lastWord = (now: Cause): Cause => ({ ...(idle.at(-1) ?? now), filled: now.filled })
  const pressedHere = (it: Sending, now: Cause): Cause =>
    isParting && it.method !== 'GET' ? { ...lastWord(now), isParting } : now

  function pressedBefore(it: Sending): Cause | null {
    const begun = left && begunThere(it, left)
    // Nothing was pressed in this page. But it may book something by itself, so what it sends is read as well.
    return begun || !left?.press.hasReader ? begun : { ...left.press, isByPage: true, arrivedAt: left.at }
  }

  function begunThere(it: Sending, left: Left): Cause | null {
    const { last, press: before } = left
    if (!isRecent(left.at)) return null
    // An earlier press in that page may do something only now, and no model has read what.
    const isUnread = last.hasReader && last.at !== before.at
    if (it.way === 'beacon') return isUnread || (isOfSite(last, it) && !habits.foretell(it)) ? last : null
    return it.method !== 'GET' && isOfSite(before, it) && !onlyLeads(before) ? before : null
  }

  /** A press in a page before has stored this, and the page now sends it. */
  function keeperOf(it: Sending): Cause | null {
    const found = it.method === 'GET' ? undefined : kept.findLast(({ text }) => isKeptIn(text, it))
    return found ? { ...found.cause, isKept: true } : null
  }

  /** A worker may answer its page at once, and tell the site only later. */
  function askedBy(it: Sending): Cause | null {
    if (!it.isByWorker) return null
    const content = contentOf(it)
    const found = asked.findLast(({ text }) => text === content)
    return found ? { ...found.cause, isKept: true } : null
  }

  /** “Tuesday” has only shown that day. */
  const hasShown = ({ at, label }: Cause) => fetchedAt === at && dayIn(plain(label)) !== null

  function eitherOf(silent: readonly Cause[], now: Cause, it: Sending): Cause | undefined {
    const isNamed = ({ label }: Cause) => isWord.test(label) && holds(it, label)
    /** A list that saves itself sends the name of what was chosen there. A day or an hour doesn't count, since the order itself names it as well. */
    const isChosen = (one: Cause) => isNamed(one) && !isChoice(plain(one.label))
    const guidesSince = ({ at }: Cause) => guides.filter((one) => one.at > at)
    const mayHave = (one: Cause) => mayHaveBegun(one, now, guidesSince(one), it)
    /** Of “19:00 free” only “19:00” is sent. */
    const tells = ({ label }: Cause) => it.values.some(([, value]) => letters(value).length > 2 && isIn(label, value))
    // What is sent at once comes of the latest press, unless it names the one before.
    const atOnce = patience.atOnce + (now.hasReader ? patience.toGather : 0)
    const isOwn = !now.isGuide && Date.now() - now.at <= atOnce
    const mayBe = (one: Cause) =>
      canBeTakenBack(one.at) && (isOwn ? mayHave(one) && tells(one) : mayHave(one) || isChosen(one))
    return named(silent.findLast(mayBe), now)
  }

  /**
   * “Yes” may only set a cookie, and then the next request tells the site, whatever it asks for. An answer about cookies is stored in the same way, and is no
   * deed.
   */
  const cookiesOf = (cause: Cause) =>
    isAboutCookies(cause) ? [] : kept.filter((away) => away.cause.at === cause.at && isChoiceKept(away))
  const isCarried = (one: Cause, it: Sending) => isOfSite(one, it) && cookiesOf(one).length > 0
  const carriedFrom = (silent: readonly Cause[], now: Cause, it: Sending) =>
    named(
      silent.findLast((one) => one.at !== now.at && isCarried(one, it)),
      now,
    )

  /** Nobody can tell which of the two it was, so both are named. */
  function named(earlier: Cause | undefined, now: Cause): Cause | undefined {
    if (!earlier) return undefined
    const either = [earlier.label, now.label] as const
    return { ...now, either, label: either.map((label) => cut(oneLine(label), 40)).join(' / ') }
  }

  return {
    begin(now) {
      const since = press && now.isTyping ? { since: { ...ledTo(now, press), at: Date.now() } } : {}
      if (now.isScrolled && press) {
        press = { ...press, ...since, shown: now.shown }
        return
      }
      before = press
      isAwaited = false
      const own = press?.isListed ? press.beforeList : press
      const latest = own ?? left?.press ?? opener
      const isRefused = [refusedHere, left?.refusedHere].some((no) => no !== undefined && no.at === latest?.at)
      // Typing doesn't end the press before it: what that has begun may leave while the next field is filled in.
      press =
        now.isTyping && press
          ? {
              ...{ ...press, ...since, isTyping: true, shown: now.shown },
              ...{ filled: now.filled, filledBefore: press.filledBefore ?? press.filled },
            }
          : {
              ...ledTo(now, isRefused ? undefined : latest),
              ...{ at: Date.now(), ...(now.isListed && { beforeList: own ?? undefined }) },
            }
      if (now.kind === 'press' && !press.isListed)
        idle = [...idle.filter((one) => one.at !== press?.at), press].slice(-most.idle)
      if (!onlyLeads(press)) chosen = [...chosen, now.label, ...now.filled.map(([, text]) => text)].slice(-most.kept)
      if (now.isGuide) guides = [...guides, press].slice(-most.idle)
      isParting = false
    },
    touch(shown = { label: '', words: '' }) {
      const { label, words } = shown
      isAwaited = false
      if (!press) return ''
      const news = words && newsSince(press, shown)
      for (const one of [press, press.since]) if (one && words) one.shown = words
      // The row around the control may tell another price or time by now. A text that merely comes up under the mouse is no such row.
      if (shown.around && isSameRow(shown.around, press.around)) {
        if (isSameRow(press.before, press.around)) press.before = ''
        press.around = shown.around
      }
      const isOther = label !== '' && label !== press.label
      for (const one of [press, press.since])
        if (one && news) one.painted = [one.painted, news].filter(Boolean).join('\n')
      // To type, the field is clicked. That doesn't make the press before it any younger.
      if (press.isTyping || !idle.includes(press)) return news
      // A yes is known by the time of its press, so that stays as it was.
      if (press.isForeseen !== 'agreed') press.at = Date.now()
      press.label = label || press.label
      return [isOther && label, news].filter(Boolean).join('\n')
    },
    await(isNow) {
      isAwaited = isNow && press !== null && mayAwait(press)
    },
    foresee(how) {
      if (press) press.isForeseen = how
    },
    latest: () => press ?? left?.press,
    comeOf(cause) {
      opener = cause
    },
    part() {
      isParting = true
    },
    arrive(at = Date.now()) {
      if (press) left = { press, last: lastWord(press), at, refusedHere }
      refusedHere = undefined
      press = null
      before = null
      isAwaited = false
      idle = []
      guides = []
    },
    leave() {
      press = null
      before = null
      isAwaited = false
      left = null
      opener = undefined
      idle = []
      guides = []
      kept = []
      chosen = []
      asked = []
    },
    isUntouched: () => press === null,
    bringsFile() {
      const isEmpty = !/^https?:/.test(addressNow())
      const cause = press ?? (isEmpty ? opener : undefined)
      return cause ? isRecent(cause.at) && !wants.cookies.test(plain(cause.label)) : isEmpty
    },
    keep(text, isCookie = false) {
      if (press) kept = [...kept, { cause: press, text, isCookie }].slice(-most.kept)
    },
    kept: () => kept,
    tellsChoice: (it) =>
      tellsChoice(
        it,
        chosen,
        kept.map(({ text }) => text),
      ),
    ask(it) {
      if (press) asked = [...asked, { cause: press, text: contentOf(it) }].slice(-most.kept)
    },
    causeOf(it) {
      const own = isAwaited ? before : press
      const latest = own ? pressedHere(it, own) : pressedBefore(it)
      return askedBy(it) ?? (latest && !onlyLeads(latest) ? latest : (keeperOf(it) ?? latest))
    },
    hear({ at }, it) {
      if (it.way === 'page' || !habits.foretell(it)) idle = idle.filter((one) => one.at !== at)
      if (it.method === 'GET') fetchedAt = at
    },
    cookiesOf,
    takesAlong: (now, it) => [now, ...idle].some((one) => isCarried(one, it)),
    begunBy(now, it) {
      const silent = idle.filter((one) => !beginsNothing(one) && !(isAwaited && one === press))
      const carried = carriedFrom(silent, now, it)
      /** The first row that holds says which press it was. Where that has none, it was the latest. */
      const whos: [holds: boolean, who: Cause | undefined][] = [
        // A field is saved as soon as it is left, without any button.
        [savesItself(now, it), { ...now, label: '' }],
        [carried !== undefined, carried],
        // What is fetched is fetched at once.
        [it.method === 'GET', now],
        // The page saves a moment after a press. By then a link was followed, or another day was shown, which sends nothing itself.
        [onlyLeads(now) || hasShown(now), silent.findLast(({ at }) => isRecent(at))],
        // The page has waited as long as the press could be taken back, and “Undo” came too late.
        [beginsNothing(now), silent.at(-1)],
        // The same, but something else was pressed meanwhile, which may have sent it as well.
        [!now.isKept, eitherOf(silent, now, it)],
      ]
      return whos.find(([holds]) => holds)?.[1] ?? now
    },
    refuse(no) {
      refusedHere = no
    },
    refusedAs(now, it, content) {
      const no = press ? refusedHere : left?.refusedHere
      if (!no || now.at === no.at) return no
      // The latest press is a link, which sends nothing as the page is left. So this is the refused press, by another way.
      const isStillThere = placeOf(addressNow()) === placeOf(now.page.url)
      const isAgain = isStillThere && wayOf(no.content) === wayOf(content)
      const isLastWord = it.method !== 'GET' && it.way !== 'page' && (isParting || !press || isAgain)
      return isLastWord && onlyLeads(now) ? no : undefined
    },
  }
}
