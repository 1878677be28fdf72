import { isLastChoice, speaksOfDeed } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/press'
import { isIn } from '#rules/pages/question-before-sending'
import { holds, type Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { isWord, plain } from '#rules/pages/site-words'
import {
  anyChangesIn,
  changesIn,
  counted,
  exactly,
  isGone,
  unreadLine,
  withLoneNumbers,
} from '#rules/pages/what-changed'
import { isAtOnce, isRecent } from './begun-by'
import { type Cause, onlyLeads, typedBy } from './causes'
import { saysNothing } from './covered-by-yes'
import { goesUnread } from './goes-unread'
import { leavesUnread } from './leaves-unread'
import { isItsLink, isVisit, openReadBefore } from './read-before'
import { formOf, linesIn, withBesides } from './said-lines'
import type { Say, Weighed } from './waiting-questions'

/**
 * What a press does is written where it stands, and not in the address that it goes to: behind “One tap takes the hour” a picture may be
 * fetched, a channel listened to, or a click counted. So whatever way it goes, and however harmless that is called, all that comes of it waits
 * together until somebody has read what stands there. Three things are read so: a press, a text that is typed or read on to, and a page, which
 * may do something by itself: "Your trial begins in five seconds". A page is read anew as soon as it says anything new.
 */
export interface ReadFirst {
  /** What a press has done may be known by now: then it is what was done since. */
  causeNow(cause: Cause): Cause
  /** Nobody has pressed anything for it just now: the page sends it by itself, and it may tell by now what it does. */
  isAlone(cause: Cause): boolean
  /** Somebody has read there that this does nothing. */
  wasRead(cause: Cause, it: Sending): boolean
  /** Somebody has read what that press does, or agreed to it. */
  isOver(cause: Cause): boolean
  /** True where it has to wait, or isn't sent. */
  hold(cause: Cause, one: One): boolean
  /** It is just being found out what else comes of a press. */
  isGathering(): boolean
  /** What waits for the answer to that question, together with what is asked about. */
  waitingFor(question: number): Together | undefined
  /** While somebody was reading that, its page has begun to say something else: then all of it waits to be read once more, as the page stands by now. */
  hasTurned(question: number): Promise<boolean>
  /** The question has been answered. All that has waited goes on, or isn't sent. “pass”: nobody has read it. “seen”: something there tells. */
  answer(question: number, say: Answered): void
  /** It isn't made after all, and what came of the way to its control doesn't go out. */
  giveUp(say: Say): void
  /** Takes out of what waits all that `mayPass`. One of them may be asked about. */
  pass(mayPass: (cause: Cause, it: Sending) => boolean, pass: (one: One, question: number | undefined) => void): void
  /** The addresses for which nobody waits, and that nobody is asked about so far. */
  resting(): readonly string[]
  /** Else they are asked about as well. */
  letRest(mayRest: boolean): void
  /** The user has the page. */
  forget(): void
}

type Answered = Say | 'seen' | 'pass'

/** As it was weighed when its page has sent it: an answer may take half a minute. */
export interface One {
  weighed: Weighed
  /** The page says it all the time. */
  isHabit: boolean
  /** Its site could have told it beforehand, whatever was pressed. */
  isForetold: boolean
  /** Its page hadn't got all that it is made of. */
  isLoading: boolean
  /** It may tell something that was chosen there before. */
  isOfChoice: boolean
}

export interface Together {
  cause: Cause
  /** What the press itself has sent was read before, so the page may say something else by now. */
  isByPage: boolean
  /** The user has said yes to the press. Only what the page says since then may be something else. */
  isSince: boolean
  /** What stands there by now. */
  words: string
  /** Of that, what nobody had read for that press before. */
  news: readonly string[]
  /** Somebody has read all that it sends before. */
  isKnown: boolean
  /** That page was read before, when it said something else. */
  isAgain: boolean
  main: One
  others: readonly One[]
}

interface Group extends Pick<Together, 'cause' | 'isSince' | 'words' | 'news' | 'isAgain'> {
  /** What it comes of. */
  phase: 'typing' | 'press' | 'page'
  /** The page does it by itself long after a press, so nobody waits for it. */
  isLate: boolean
  all: One[]
  /** Those that are asked about, the main one first. */
  told: One[]
  isKnown: boolean
  /** When somebody has begun to read it, and how long that took. */
  askedAt: number
  took: number
  question?: number | undefined
  /** Nobody waits for any of it. */
  isResting?: boolean
  /** Of what may come of a press here: what the page has said when somebody began to read that. */
  stood?: string | Promise<string | null>
  /** It was about to be left by then. In the browser of the server it answers nobody any more, and tells by itself what it says. */
  isLeft?: boolean
  /** The user has said yes or no to it, or somebody has read that it does nothing. */
  state: 'waits' | 'agreed' | 'read' | 'shut'
}

interface Surroundings {
  /** Asks about it, unless the answer is known: then it gives no number. */
  ask(together: Together): number | undefined
  /** `isRead`: somebody has read that it does nothing, or its site knows all of it. Else the user has agreed to what it comes of. */
  goOn(cause: Cause, one: One, isRead?: boolean): void
  wordsNow(): Promise<string | null>
  addressNow(): string
  /** What has gone from it since then. */
  passedSince(at: number): string
  /** What it has told itself as it was being left. By then it no longer answers. */
  lastWords(): string
  /** What the latest press does is just being read, before it is made. */
  isAhead(): boolean
  /** What the user has agreed to there has left. */
  hasOrdered(cause: Cause): boolean
  /** By now, its site could have told it beforehand. */
  isForetold(cause: Cause, it: Sending): boolean
  /** The page only counts by it, or goes on with what it had begun to say: what it shows doesn't hang on that. */
  mayRest(group: Pick<Together, 'cause' | 'isByPage' | 'isSince'> & { isLate: boolean }, it: Sending): boolean
  /** Another site has heard the same before, so that nobody waits for what it answers. */
  isOldTalk(group: Pick<Together, 'cause' | 'isSince'>, it: Sending): boolean
  /** What the user has said to the same beside an order, which only counts on since. */
  answerTo(cause: Cause, it: Sending): 'yes' | 'no' | undefined
}

/**
 * In milliseconds, until a page has sent all that it sends at once. Some say ever new things: once so many were read one by one, no model
 * reads all day long, and what comes then waits until much of it can be read in one go.
 */
const gathering = { first: 100, later: 5000, told: 2000, mostFirst: 7, mostClocks: 3, mostTurns: 2 }

export function openReadFirst({
  ask,
  goOn,
  wordsNow,
  addressNow,
  passedSince,
  lastWords,
  isAhead,
  hasOrdered,
  isForetold,
  mayRest: isIdle,
  isOldTalk,
  answerTo,
}: Surroundings): ReadFirst {
  let isInNoHurry = false
  /** When the page was let go on last. What it asks for next may be the other half of that. */
  let wentOnAt = 0
  /** What its page has sent long after it had come. */
  const late = new WeakSet<One>()
  /** The presses that have asked their own site for something. On a busy computer they may take seconds for that. */
  const heard = new Set<number>()
  const mayRest = ({ cause, phase, isSince }: Group, one: One) =>
    isInNoHurry &&
    !one.weighed.refusal &&
    isIdle({ cause, isByPage: phase === 'page', isSince, isLate: late.has(one) }, one.weighed.request)
  /** The same where it would have to be read once more, since its page says something new by now. */
  const needsNoAnswer = (group: Group, one: One) =>
    mayRest(group, one) || (isInNoHurry && !one.weighed.refusal && isOldTalk(group, one.weighed.request))
  /** A slow model would read these for half of a task. Whatever else comes of the same is read with them. */
  const wake = (key: string, group: Group) => {
    group.isResting = false
    setTimeout(() => void askAbout(key, group), gathering.first)
  }
  const groups = new Map<string, Group>()
  const counts = new Map<string, number>()
  /** How often the page has turned while somebody was reading. */
  const turns = new Map<string, number>()
  /** By what it was read for, what has stood in the page then: a banner that turns comes back. */
  const known = new Map<string, readonly TextRead[]>()
  const before = openReadBefore()
  const readOfPages = () => [...known].flatMap(([key, texts]) => (key.startsWith('page ') ? texts : []))
  const isLook = ({ isForeseen }: Cause) => isForeseen === 'read' || isForeseen === 'seen'
  const stateOf = ({ at }: Cause) => groups.get(`press ${at}`)?.state
  const isRead = (cause: Cause) => stateOf(cause) === 'read' || (isLook(cause) && !isAtOnce(cause.at))
  const isOver = (cause: Cause) => isRead(cause) || stateOf(cause) === 'agreed'
  const isAgreedBeside = (cause: Cause, it: Sending) =>
    leavesUnread('what goes on beside an order as the user has agreed to', answerTo(cause, it) === 'yes')
  const isAlone = (cause: Cause) =>
    cause.hasReader === true && (cause.isByPage === true || (!isAtOnce(cause.at) && isOver(cause)))

  /** By something that waits. */
  const isBeingLeft = () =>
    [...groups.values()].some(
      ({ state, all }) => state === 'waits' && all.some(({ weighed }) => leavesPage(weighed.request)),
    )

  function begin(
    key: string,
    { cause, phase, isLate, isSince }: Pick<Group, 'cause' | 'phase' | 'isLate' | 'isSince'>,
    all: One[],
  ): void {
    const group: Group = {
      ...{ cause, phase, isLate, isSince, all },
      ...{ told: [], words: '', news: [], isKnown: false, state: 'waits' },
      isAgain: turns.has(key) || (phase === 'page' && known.has(key)),
      ...{ askedAt: Date.now(), took: groups.get(key)?.took ?? 0 },
    }
    const isOften = (counts.get(key) ?? 0) >= gathering.mostFirst
    groups.set(key, group)
    setTimeout(() => void askAbout(key, group), isOften ? gathering.later : gathering.first)
  }

  async function askAbout(key: string, group: Group): Promise<void> {
    const { cause, phase, all } = group
    const isNew = ({ isForetold: wasForetold, isOfChoice, weighed: { request, sentAt } }: One) => {
      const tellsIt = isOfChoice && request.values.length === 0
      const isAgreed = phase === 'page' && isAgreedBeside(cause, request)
      const isKnown = before.has(cause, request, tellsIt, sentAt)
      return ![wasForetold, isForetold(cause, request), isKnown, isAgreed].includes(true)
    }
    if (groups.get(key) !== group) return
    group.isResting = all.every((one) => mayRest(group, one))
    if (group.isResting) return
    const isEarly = phase === 'press' && mayOnlyCount(cause, all) && isAtOnce(cause.at)
    // What comes of reading on to a control is read with the press there.
    const isPatient = isOnlyTold(group) && group.took > 0 && Date.now() - group.askedAt < group.took + gathering.told
    if (isEarly || isPatient || (phase !== 'page' && isAhead()))
      return void setTimeout(() => void askAbout(key, group), gathering.first)
    if (phase !== 'press' || cause.isParting || group.isAgain) {
      const last = all.some(({ weighed }) => leavesPage(weighed.request)) && lastWords()
      const there = last || (await wordsNow())
      if (groups.get(key) !== group) return
      // “We have added the clay” may have stood there for a second only.
      const words = there && group.isSince ? withBesides(there, passedSince(cause.at)) : there
      group.isKnown = !all.some(isNew)
      // What its site could have told beforehand does nothing else than before, whatever was pressed meanwhile.
      const texts = known.get(key) ?? (all.every((one) => one.isForetold) ? readOfPages() : readWithPress(group))
      // What tells of something else is read with each thing that it may be.
      const read = texts.filter(({ tells }) => !tells || group.isKnown)
      // A page that doesn't answer may say anything.
      group.words = words ?? unreadLine
      group.news = words === null ? [unreadLine] : last ? untoldIn(read, last) : unreadIn(read, words)
      const left = restOf(group, read)
      if (left > 0) return void setTimeout(() => void askAbout(key, group), left)
    }
    group.isKnown = !all.some(isNew)
    const isKnown = phase !== 'press' && group.news.length === 0 && group.isKnown
    group.isResting = !isKnown && all.every((one) => needsNoAnswer(group, one))
    if (group.isResting) return
    // Who counts the click on a link tells less of it than the page that it leads to.
    const isLed = onlyLeads(cause) && all.some(({ weighed }) => isItsLink(cause, weighed.request))
    const isCounter = ({ weighed }: One) => isLed && isVisit(cause, weighed.request, addressNow())
    const rank = (one: One) => (isCounter(one) ? -1 : Number(isNew(one)) * 16 + rankOf(cause, one))
    group.told = all.toSorted((one, other) => rank(other) - rank(one))
    const [main, ...others] = group.told as [One, ...One[]]
    group.askedAt = Date.now()
    // What is typed turns its page itself.
    const isPressed = !group.isSince && cause.kind === 'press' && !cause.isTyping && !cause.isByPage
    group.isLeft = isBeingLeft()
    if (isPressed) group.stood = (group.isLeft && lastWords()) || group.words || wordsNow().catch(() => null)
    group.question = isKnown ? undefined : ask({ ...group, isByPage: phase === 'page', main, others })
    // The answer is known.
    if (group.question === undefined) end(key, group, 'yes', isKnown)
  }

  /** In milliseconds. Where a clock runs beside what tells, a slow model would read nothing else any more. */
  function restOf({ isAgain, isSince, isKnown, news, words, took, askedAt }: Group, read: readonly TextRead[]): number {
    const loosely = () =>
      unreadIn(
        read.map((one) => ({ ...one, formOf: counted })),
        words,
      )
    const isClock = isAgain && !isSince && isKnown && news.length > 0 && loosely().length === 0
    return isClock ? 2 * took - (Date.now() - askedAt) : 0
  }

  /** Whatever a press fetches at once belongs to it, and the page of its link however late. Only what it says later may be for those who stay. */
  const readWithPress = ({ cause, phase, all }: Group): TextRead[] =>
    phase === 'press' ||
    (phase === 'page' &&
      !cause.isByPage &&
      all.every(({ weighed: { request } }) =>
        isAtOnce(cause.at) ? request.method === 'GET' : isItsLink(cause, request),
      ))
      ? [{ text: textOn(cause), formOf: counted }]
      : []

  function end(key: string, group: Group, given: Answered, isKnown = false): void {
    const { cause, phase, all, told } = group
    const isReadNow = given === 'look' || given === 'seen'
    const say = isReadNow || given === 'pass' ? 'look' : given
    group.took = Date.now() - group.askedAt
    if (!isKnown) wentOnAt = Date.now()
    if (isReadNow) noteRead(key, group, given === 'seen')
    // Whoever agrees to a press has seen what stood there before it, and not what the page says at once when it is made.
    const agreed = phase === 'press' ? textOn(cause) : group.words
    if (phase !== 'typing' && say === 'yes' && !isKnown)
      known.set(`page ${cause.at}`, [{ text: agreed, formOf: exactly }])
    if (say === 'later') groups.delete(key)
    else group.state = isKnown ? 'read' : ({ yes: 'agreed', look: 'read', no: 'shut' } as const)[say]
    // What a page wanted to send while somebody was reading may come of what it says only since then. Of a press all that is left is read at once.
    const isReadAnew = (phase !== 'press' || isReadNow) && say === 'look' && !isKnown
    // And whoever was asked about the soup has said nothing of the lobster behind it.
    const isSinceYes = phase === 'page' && say === 'yes' && !isKnown
    const isPressed = phase === 'press' && say === 'yes'
    const later = all.filter((one) => !told.includes(one) && (isReadAnew || isSinceYes || isPressed))
    const unread = isReadAnew ? later.filter((one) => !stays(cause, one)) : []
    if (unread[0]) begin(key, group, unread)
    else if (!isReadAnew) for (const one of later) if (!hold(cause, one)) goOn(cause, one)
    for (const one of isKnown ? all : all.filter((other) => other !== told[0] && !later.includes(other))) {
      if (say === 'no' || say === 'later' || (given === 'yes' && isCountedBeside(group, one)))
        one.weighed.waiting.drop()
      else goOn(cause, one, isKnown || (given === 'yes' ? isBesideYes(cause, one) : isReadNow && wasTold(group, one)))
    }
  }

  /** Who records visits goes on with that behind a yes. */
  function isBesideYes(cause: Cause, { weighed: { request } }: One): boolean {
    const isRecorded = isToOthers(cause, request) && request.way === 'beacon' && before.has(cause, request)
    return isRecorded || isAgreedBeside(cause, request)
  }

  /** Its own site has got the order, so nobody has to read what a counter makes of that, nor is it told. */
  function isCountedBeside({ cause, phase, told: [main] }: Group, { weighed: { request } }: One): boolean {
    const isOrder = main && !goesBeside(main.weighed.request) && !isToOthers(cause, main.weighed.request)
    return phase === 'press' && isOrder === true && isVisit(cause, request, addressNow())
  }

  const wasTold = ({ cause, told, isSince }: Group, one: One) =>
    told.includes(one) && !(isSince && mayOrderMore(cause, one))

  function noteRead(key: string, { cause, phase, told, isSince, words }: Group, isAsItStands: boolean): void {
    const times = (counts.get(key) ?? 0) + 1
    counts.set(key, times)
    // Behind a yes a clock may run as well: by then it was read often enough.
    const isStrict = isAsItStands || (isSince && times < gathering.mostClocks)
    const read = { text: words, formOf: isStrict ? exactly : counted, tells: isAsItStands && isSince, isOfPage: true }
    for (const { weighed } of told) before.note(cause, weighed.request)
    if (phase !== 'press' && words !== unreadLine) known.set(key, [...(known.get(key) ?? []), read].slice(-mostTexts))
  }

  /**
   * Who records visits isn't told of them, so nobody has to read that. But some take an order or a sign-up by just such a message: so it stays only where
   * somebody has read that nothing is done, or the page does it by itself, and the user has agreed to nothing there so far.
   */
  function stays(cause: Cause, { weighed: { request, waiting } }: One): boolean {
    const isAgreed = cause.isForeseen === 'agreed' || [...groups.values()].some(({ state }) => state === 'agreed')
    if (isAgreed || !isVisit(cause, request, addressNow())) return false
    waiting.drop()
    return true
  }

  function hold(given: Cause, one: One): boolean {
    const cause = causeNow(given)
    if (!cause.hasReader) return false
    const { request } = one.weighed
    const isAgreed = stateOf(cause) === 'agreed'
    const isPage = isRead(cause) || isAlone(cause) || (isAgreed && (goesBeside(request) || hasOrdered(cause)))
    if ((isPage || isLook(cause)) && stays(cause, one)) return true
    const phase = isTyped(cause, one) ? 'typing' : isPage ? 'page' : 'press'
    const isPress = phase === 'press'
    // Who stays there may have bought by that, as the page says only now.
    const before = phase === 'page' ? groups.get(`page ${cause.at}`) : undefined
    if (before?.state === 'shut' || (phase === 'page' && answerTo(cause, request) === 'no')) {
      one.weighed.waiting.drop()
      return true
    }
    // It is held against what they have said yes to.
    if (isPress && isAgreed) return false
    if (goesUnread({ ...one, cause, request, isPress })) {
      goOn(cause, one, true)
      return true
    }
    const isSince = phase === 'page' && (isAgreed || before?.state === 'agreed' || before?.isSince === true)
    const isAsked = cause.kind === 'press' && !cause.isByPage && request.way !== 'beacon' && !isToOthers(cause, request)
    const isFirst = isAsked && !heard.has(cause.at)
    if (isFirst) heard.add(cause.at)
    const isLate = phase === 'page' && !isFirst && !isRecent(cause.arrivedAt ?? cause.at)
    // The page of another site has its own to go on with.
    if (isLate && (isToOthers(cause, request) || !isAtOnce(wentOnAt))) late.add(one)
    // Another text in the same field may do something else. Who reads on does the same until the end.
    const key = `${phase} ${phase === 'typing' ? `${cause.page.url} ${typedBy(cause)}` : cause.at}`
    const group = groups.get(key)
    // What is typed next may be something else.
    if (group?.state === 'shut' && (phase !== 'typing' || cause.isScrolled)) one.weighed.waiting.drop()
    else if (group?.state === 'waits') {
      group.all.push(one)
      if (group.isResting && !needsNoAnswer(group, one)) wake(key, group)
    } else begin(key, { cause, phase, isLate, isSince }, [one])
    return true
  }

  const causeNow = (given: Cause): Cause =>
    given.since && (given.kind === 'open' || isOver(given)) ? given.since : given

  return {
    causeNow,
    isAlone,
    wasRead: before.has,
    isOver,
    hold,
    isGathering: () =>
      [...groups.values()].some(
        (one) => one.state === 'waits' && one.told.length === 0 && !one.isLate && !one.isResting && !isOnlyTold(one),
      ),
    waitingFor(question) {
      const group = [...groups.values()].find((one) => one.question === question && one.state === 'waits')
      const [main, ...others] = group?.told ?? []
      return group && main && { ...group, isByPage: group.phase === 'page', main, others }
    },
    async hasTurned(question) {
      const [key = '', group] = [...groups].find(([, one]) => one.question === question) ?? []
      const times = turns.get(key) ?? 0
      const stood = times < gathering.mostTurns && group?.isLeft === isBeingLeft() && (await group.stood)
      const words = stood && ((group.isLeft && lastWords()) || (await wordsNow()))
      if (!group || !words || groups.get(key) !== group) return false
      if (changesIn(withLoneNumbers(stood), withLoneNumbers(words)).length === 0) return false
      turns.set(key, times + 1)
      begin(key, group, group.all)
      return true
    },
    answer(question, say) {
      const found = [...groups].find(([, group]) => group.question === question)
      if (found) end(...found, say)
    },
    giveUp(say) {
      for (const [key, group] of [...groups])
        if (group.phase !== 'page' && group.state === 'waits' && group.told.length === 0 && !group.isResting)
          end(key, group, say)
    },
    pass(mayPass, pass) {
      for (const [key, group] of [...groups]) {
        if (group.state !== 'waits') continue
        const passing = group.all.filter(({ weighed }) => mayPass(group.cause, weighed.request))
        for (const one of passing) pass(one, one === group.told[0] ? group.question : undefined)
        group.all = group.all.filter((one) => !passing.includes(one))
        if (group.all.length === 0) groups.delete(key)
      }
    },
    resting: () =>
      [...groups.values()].flatMap((one) =>
        one.isResting || (one.state === 'waits' && one.told.length === 0 && isOnlyTold(one))
          ? one.all.map(({ weighed }) => weighed.request.url)
          : [],
      ),
    letRest(mayRest) {
      isInNoHurry = mayRest
      if (!mayRest) for (const [key, group] of groups) if (group.isResting) wake(key, group)
    },
    forget() {
      for (const { all, state } of groups.values())
        if (state === 'waits') for (const { weighed } of all) weighed.waiting.drop()
      groups.clear()
      counts.clear()
      turns.clear()
      known.clear()
      heard.clear()
      before.forget()
    },
  }
}

/**
 * Behind a yes a page may order a second thing, whatever it says of that, so its own site is told nothing more than the user knows. A sign of life says nothing but
 * where it goes, and when.
 */
export const mayOrderMore = ({ page }: Cause, { weighed: { request }, isHabit }: One): boolean =>
  !isHabit &&
  request.method !== 'GET' &&
  request.way !== 'beacon' &&
  siteOf(request.url) === siteOf(page.url) &&
  !saysNothing(request)

/** It is hardly ever the order itself that is only fetched or counted, so a yes to the press says nothing of it. */
const goesBeside = ({ method, way }: Sending) => method === 'GET' || way === 'beacon'

/** No page waits for an answer to it, and while a slow model reads what one records, more of that comes. */
const isOnlyTold = ({ phase, isSince, all }: Group) =>
  phase === 'page' && !isSince && all.every(({ weighed }) => weighed.request.way === 'beacon')

interface TextRead {
  text: string
  /** Of what tells, or the user has agreed to, each number and colour counts. */
  formOf: typeof counted
  /** It tells of something besides what they have agreed to, and only what was sent with it was none of that. */
  tells?: boolean
  /** It stood there when the page sent something by itself: “Preview” may be all that made that harmless. What a press has made room for is no news. */
  isOfPage?: boolean
}
const mostTexts = 10

/** As against the nearest of those texts. */
function unreadIn(known: readonly TextRead[], words: string): string[] {
  const news = known.map(({ text, formOf, isOfPage }) => {
    const changes = formOf === exactly ? anyChangesIn(text, words) : changesIn(text, words, formOf)
    return changes.filter((line) => isOfPage || !isGone(line))
  })
  return news.sort((one, other) => one.length - other.length)[0] ?? linesIn(words)
}

/** The same for its bare words, which don't say how it lies there. */
function untoldIn(known: readonly TextRead[], words: string): string[] {
  const lines = linesIn(words)
  const news = known.map(({ text, formOf }) => {
    const told = text.split('\n').map(formOf).join('\n')
    return lines.filter((line) => !isIn(told, formOf(line)))
  })
  return news.sort((one, other) => one.length - other.length)[0] ?? lines
}

/** Until it is let out, or dropped, nobody can ask its page anything. */
const leavesPage = ({ way, isFrame, isWindow }: Sending) => way === 'page' && !isFrame && !isWindow

const textOn = ({ page, shown }: Cause) => shown ?? [page.text, page.painted].filter(Boolean).join('\n')

/**
 * For whoever is asked: what speaks of a price or an order, or else the little that is said there. Rows that are alike say least, and a form that was filled
 * in says nothing new.
 */
export function tellingIn(changes: readonly string[], { filled, page }: Pick<Press, 'filled' | 'page'>): string[] {
  const typed = filled.map(([, text]) => text).filter(Boolean)
  const names = [...typed, ...(page.elements?.map(({ text }) => text) ?? [])].sort(
    (one, other) => other.length - one.length,
  )
  const isForm = (line: string) =>
    typed.some((text) => line.includes(text)) &&
    !isWord.test(names.reduce((left, name) => left.replace(name, ' '), line))
  const news = linesIn(changes.join('\n')).filter((line) => !isGone(line) && !isForm(line))
  const forms = news.map(formOf)
  const counts = new Map<string, number>()
  for (const form of forms) counts.set(form, (counts.get(form) ?? 0) + 1)
  const own = news.filter((_, at) => counts.get(forms[at]!) === 1)
  const said = own.filter(speaksOfDeed)
  return said.length > 0 || own.length > mostTold ? said : own
}
const mostTold = 3

const isToOthers = ({ page }: Cause, { url }: Sending) => siteOf(page.url) !== siteOf(url)

/** What was typed is sent as soon as it stands there. */
const isTyped = ({ isTyping, label, filled }: Cause, { weighed: { request } }: One): boolean =>
  isTyping === true && (!label || filled.some(([, text]) => holds(request, text, true)))

/** Many a site counts the click, and sends its form only then: who was asked about the one would be asked about the other as well. */
const mayOnlyCount = ({ filled, label }: Cause, all: readonly One[]): boolean =>
  (filled.length > 0 || isLastChoice(plain(label))) && all.every(({ weighed }) => weighed.request.way === 'beacon')

/** What its own site is told says most of the press, and what only goes to others least. */
function rankOf({ page }: Cause, { weighed: { request } }: One): number {
  const isOwn = siteOf(page.url) === siteOf(request.url)
  const isSaid = request.way !== 'beacon' && (request.method !== 'GET' || request.way === 'page')
  return Number(isOwn) * 4 + Number(isSaid) * 2 + Number(request.method !== 'GET')
}
