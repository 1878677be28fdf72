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
 * What was pressed in a page and on the way there, and which of it has begun what the page sends. Many pages send a moment after
 * a press, when another one has followed already, and some only when they are left.
 */
export interface Presses {
  begin(now: Press): void
  /** The control is reached only now: a busy page, or one in which it still moved, has let it wait. Gives what nobody has read there. */
  touch(shown?: Shown): string
  /** Somebody reads what the latest does before anything is done for it. What the page sends until then comes of what was done before. */
  await(isAwaited: boolean): void
  /** The latest will only be made now: somebody has read what it does, or agreed to it. */
  foresee(how: 'read' | 'seen' | 'agreed'): void
  /** Here, or else in the page before. */
  latest(): Cause | undefined
  /** The page is a window that this has opened. */
  comeOf(cause: Cause | undefined): void
  /** The page is to believe that it is left. */
  part(): void
  /** Another document has come, just now or at that time. */
  arrive(at?: number): void
  /** The user has the page now. */
  leave(): void
  /** Nobody has pressed anything in this document. */
  isUntouched(): boolean
  /** A file that is asked for now comes of what was pressed, here or to open this window. Any other empty page was sent there. */
  bringsFile(): boolean
  /** The page has put this into the storage of its site, or into a cookie. */
  keep(text: string, isCookie?: boolean): void
  kept(): readonly KeptAway[]
  /** It may tell what the presses of this task have chosen, or left in the browser. */
  tellsChoice(it: Sending): boolean
  /** The page asks for this just now. Where its worker answers, that may send it later. */
  ask(it: Sending): void
  /** This is weighed as something that comes of that press. Null where it comes of none. */
  causeOf(it: Sending): Cause | null
  /** That press has sent this, or fetched it. */
  hear(cause: Cause, it: Sending): void
  /** That press, or one before it, has set a cookie that goes along with this. */
  takesAlong(now: Cause, it: Sending): boolean
  /** What that press says by a cookie. */
  cookiesOf(press: Cause): KeptAway[]
  /** That press is named when the user is asked about this. `now` is the one by which it was weighed. */
  begunBy(now: Cause, it: Sending): Cause
  /** The user has said no to this. */
  refuse(no: Refused): void
  /** What was refused here, where this is the same by another way. */
  refusedAs(now: Cause, it: Sending, content: string): Refused | undefined
}

/** In milliseconds. After so long the label of a control says nothing about what is sent. */
const late = 3000
/**
 * What a press sends at once has left by then, a little later where all of it waits to be read together. What can be taken back no longer
 * can.
 */
const patience = { atOnce: 400, toGather: 200, toTakeBack: 10_000 }
const most = { idle: 20, kept: 100 }

export const isRecent = (at: number, now: number = Date.now()): boolean => now - at < late
/** What was read before it was pressed has sent by then what it sends at once. All else its page says by itself. */
export const isAtOnce = (at: number, now: number = Date.now()): boolean => now - at <= 1000
export const canBeTakenBack = (at: number, now: number = Date.now()): boolean => now - at < patience.toTakeBack

/** Whoever has read what a press does has read what stood there then. What they have agreed to, or only as it stood, is so to the letter. */
function newsSince(press: Cause, { words, still, since = [] }: Shown): string {
  if (press.shown === undefined) return newsIn(words, press)
  const isStrict = press.isForeseen === 'agreed' || press.isForeseen === 'seen'
  const formOf = isStrict ? exactly : counted
  // What stands beside the control, and may come up only now, was told with it.
  const told = linesIn(press.painted ?? '')
    .sort((one, other) => other.length - one.length)
    .map(formOf)
  const withoutTold = (line: string) =>
    told.reduce((left, one) => left.replaceAll(one, ''), formOf(line)).replace(/\s+/g, '')
  const [before, now] = [press.shown, words].map(press.isForeseen === 'seen' ? withLoneNumbers : (text) => text)
  const changes = changesIn(before!, now!, withoutTold)
  const turned = still ? turnedIn(press.shown, still) : []
  // What has gone adds nothing to what they have agreed to.
  const isNew = (line: string) => press.isForeseen !== 'agreed' || !isGone(line)
  return [...changes.filter(isNew), ...turned, ...passedBetween(press.shown, words, since)].join('\n')
}

/** A page hears of who types, and of who reads on to a control. */
const mayAwait = ({ kind, hasReader, isTyping, isFurtherOn }: Cause) =>
  hasReader === true && kind === 'press' && !isTyping && !isFurtherOn

const isSameRow = (one = '', other = '') => one.replace(/\p{Nd}+/gu, '0') === other.replace(/\p{Nd}+/gu, '0')

/** The document before. `last` is what its last word is about, and the next page may send what `press` has begun. */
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
  /** Those in this document that have sent nothing so far. */
  let idle: Cause[] = []
  /** Those of its menus. */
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
    // Nobody has pressed anything in the page that a press has led to, and yet it may book by itself, sooner or later.
    return begun || !left?.press.hasReader ? begun : { ...left.press, isByPage: true, arrivedAt: left.at }
  }

  function begunThere(it: Sending, left: Left): Cause | null {
    const { last, press: before } = left
    if (!isRecent(left.at)) return null
    // What was pressed before may do something only now, and nobody has read yet what that is.
    const isUnread = last.hasReader && last.at !== before.at
    if (it.way === 'beacon') return isUnread || (isOfSite(last, it) && !habits.foretell(it)) ? last : null
    return it.method !== 'GET' && isOfSite(before, it) && !onlyLeads(before) ? before : null
  }

  /** A page before has kept it for this one, where nobody has pressed anything yet but what led there. */
  function keeperOf(it: Sending): Cause | null {
    const found = it.method === 'GET' ? undefined : kept.findLast(({ text }) => isKeptIn(text, it))
    return found ? { ...found.cause, isKept: true } : null
  }

  /** A worker may answer for its site, and tell that only later. */
  function askedBy(it: Sending): Cause | null {
    if (!it.isByWorker) return null
    const content = contentOf(it)
    const found = asked.findLast(({ text }) => text === content)
    return found ? { ...found.cause, isKept: true } : null
  }

  /** "Tuesday" has shown the day. */
  const hasShown = ({ at, label }: Cause) => fetchedAt === at && dayIn(plain(label)) !== null

  function eitherOf(silent: readonly Cause[], now: Cause, it: Sending): Cause | undefined {
    const isNamed = ({ label }: Cause) => isWord.test(label) && holds(it, label)
    /** A list that saves itself names what was chosen there. The day of an order is named by whatever sends that. */
    const isChosen = (one: Cause) => isNamed(one) && !isChoice(plain(one.label))
    const guidesSince = ({ at }: Cause) => guides.filter((one) => one.at > at)
    const mayHave = (one: Cause) => mayHaveBegun(one, now, guidesSince(one), it)
    /** "19:00" of "19:00 free" is sent. */
    const tells = ({ label }: Cause) => it.values.some(([, value]) => letters(value).length > 2 && isIn(label, value))
    // What a press sends at once is its own, unless the one before is told there.
    const atOnce = patience.atOnce + (now.hasReader ? patience.toGather : 0)
    const isOwn = !now.isGuide && Date.now() - now.at <= atOnce
    const mayBe = (one: Cause) =>
      canBeTakenBack(one.at) && (isOwn ? mayHave(one) && tells(one) : mayHave(one) || isChosen(one))
    return named(silent.findLast(mayBe), now)
  }

  /**
   * "Yes" has only set a cookie, and whatever is asked for next tells the site. A refusal to be watched is kept so, too.
   */
  const cookiesOf = (cause: Cause) =>
    isAboutCookies(cause) ? [] : kept.filter((away) => away.cause.at === cause.at && isChoiceKept(away))
  const isCarried = (one: Cause, it: Sending) => isOfSite(one, it) && cookiesOf(one).length > 0
  const carriedFrom = (silent: readonly Cause[], now: Cause, it: Sending) =>
    named(
      silent.findLast((one) => one.at !== now.at && isCarried(one, it)),
      now,
    )

  /** Nobody can tell which of the two it was. */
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
      // What a press has begun may leave while the next field is filled in.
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
      // A clock that has run out since says something else. What merely comes up under the mouse belongs to no row.
      if (shown.around && isSameRow(shown.around, press.around)) {
        if (isSameRow(press.before, press.around)) press.before = ''
        press.around = shown.around
      }
      const isOther = label !== '' && label !== press.label
      for (const one of [press, press.since])
        if (one && news) one.painted = [one.painted, news].filter(Boolean).join('\n')
      // A field is clicked, too, and what was pressed before is as old as it was.
      if (press.isTyping || !idle.includes(press)) return news
      // A yes before it was made is for what was pressed then.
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
      /** The first that holds says who. Where that press isn't there, it was the latest. */
      const whos: [holds: boolean, who: Cause | undefined][] = [
        // Nobody has pressed anything: the field is saved as soon as it is left.
        [savesItself(now, it), { ...now, label: '' }],
        [carried !== undefined, carried],
        // What is fetched is fetched at once.
        [it.method === 'GET', now],
        // The page saves a moment after a press, when a link was followed already or another day was shown.
        [onlyLeads(now) || hasShown(now), silent.findLast(({ at }) => isRecent(at))],
        // It waits as long as it can be taken back, and "Undo" came too late.
        [beginsNothing(now), silent.at(-1)],
        // The same, and something else was pressed meanwhile: nobody can tell which of the two it was. A tab hardly ever sends anything.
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
      // A link has nothing to say when the page is left.
      const isStillThere = placeOf(addressNow()) === placeOf(now.page.url)
      const isAgain = isStillThere && wayOf(no.content) === wayOf(content)
      const isLastWord = it.method !== 'GET' && it.way !== 'page' && (isParting || !press || isAgain)
      return isLastWord && onlyLeads(now) ? no : undefined
    },
  }
}
