import type { Sending } from '#rules/pages/read-request'
import { counted, exactly, unreadLine } from '#rules/pages/what-changed'
import { isAtOnce, isRecent } from './begun-by'
import { type Cause, onlyLeads } from './causes'
import { goesUnread } from './goes-unread'
import { leavesUnread } from './leaves-unread'
import type { NextNumber } from './next-number'
import {
  type Group,
  goesBeside,
  isOnlyTold,
  isToOthers,
  isTyped,
  keyOf,
  leavesPage,
  mayOnlyCount,
  mayOrderMore,
  type One,
  rankOf,
  type Together,
} from './read-as-one'
import { isItsLink, isVisit, openReadBefore } from './read-before'
import { withBesides } from './said-lines'
import type { Say } from './waiting-questions'
import { isOtherThan, onlyCountsOn, type TextRead, unreadIn, unreadInLastWords } from './words-read'

/**
 * What a press does is written on the page, and not in the address of a request: behind “One tap takes the hour” a page may only fetch a picture. So whatever
 * comes of a press waits until a model has read the page. These are the steps:
 *
 * 1. `hold` takes a request. It puts it to all others that come of the same press, typed text or page (a `Group`).
 * 2. `askAbout` waits until the page has sent all that it sends at once, and has a model read that as one thing.
 * 3. `end` hears the answer: all of the group goes on, or is dropped.
 *
 * A page may also do something by itself: “Your trial begins in five seconds”. So it is read anew as soon as it says anything new.
 */
export interface ReadFirst {
  /** True where the request has to wait, or is settled here. */
  hold(cause: Cause, one: One): boolean
  /** Since a press was read, something was typed, or somebody has read on. Then that is the cause of what is sent now. */
  causeNow(cause: Cause): Cause
  /** The page sends it by itself: nothing was pressed for it just now. */
  isAlone(cause: Cause): boolean
  /** A model has read the same there before, and it did nothing. */
  wasRead(cause: Cause, it: Sending): boolean
  /** What that press will send if it goes on as before. */
  nextOf: NextNumber['after']
  /** A model has read what that press does, or the user has agreed to it. */
  isOver(cause: Cause): boolean
  /** More may come of the same press, and no question is asked so far. */
  isGathering(): boolean
  /** All that waits for the answer to that question. */
  waitingFor(question: number): Together | undefined
  /** The page has begun to say something else while a model was reading. Then all of it waits to be read once more. */
  hasTurned(question: number): Promise<boolean>
  /** “seen”: it does nothing as the page stands, but something there tells of an order. “pass”: no model has read it. */
  answer(question: number, say: Answered): void
  /** The press isn't made after all. So what the mouse has set off on its way there doesn't leave. */
  giveUp(say: Say): void
  /** Takes out of what waits all that `mayPass`. `question` is the number of its question, if it is the main one there. */
  pass(mayPass: (cause: Cause, it: Sending) => boolean, pass: (one: One, question: number | undefined) => void): void
  /** The addresses of what waits though the page needs no answer. */
  resting(): readonly string[]
  /** Whether that may go on waiting. Else it is read like all else. */
  letRest(mayRest: boolean): void
  /** The user has the page. */
  forget(): void
}

type Answered = Say | 'seen' | 'pass'

interface Surroundings {
  /** Asks about it and gives the number of the question. Gives none where the answer is known. */
  ask(together: Together): number | undefined
  /** `isRead`: it does nothing. Else the user has agreed to what it comes of. */
  goOn(cause: Cause, one: One, isRead?: boolean): void
  wordsNow(): Promise<string | null>
  addressNow(): string
  /** What has stood on the page since then for a moment only. */
  passedSince(at: number): string
  /** What the page said as it was being left. By then it no longer answers. */
  lastWords(): string
  /** A model is just reading the latest press, which isn't made yet. */
  isAhead(): boolean
  /** What the user has agreed to for this press has left. */
  hasOrdered(cause: Cause): boolean
  /** By now, its site could have told beforehand what it hears by this. */
  isForetold(cause: Cause, it: Sending): boolean
  /** It may wait unread, because the page goes on without an answer. */
  mayRest(group: Pick<Together, 'cause' | 'isByPage' | 'isSince'> & { isLate: boolean }, it: Sending): boolean
  /** So may this, because another site has heard the same before. */
  isOldTalk(group: Pick<Together, 'cause' | 'isSince'>, it: Sending): boolean
  /** What the user has said to the same beside an order, if only its numbers go on since. */
  answerTo(cause: Cause, it: Sending): 'yes' | 'no' | undefined
}

/**
 * In milliseconds, how long to wait for all that belongs together. `later` holds once a page was read `most.first` times, so that no model reads all day long.
 * `answer` is the time in which most pages show what was let go on: who reads “Loading…” has to read it all once more a moment later.
 */
const gathering = { first: 100, later: 5000, told: 2000, answer: 500 }
const most = { first: 7, clocks: 3, turns: 4, texts: 10 }

export function openReadFirst(surroundings: Surroundings): ReadFirst {
  const { ask, goOn, wordsNow, addressNow, passedSince, lastWords, isAhead } = surroundings
  const { hasOrdered, isForetold, isOldTalk, answerTo } = surroundings
  const groups = new Map<string, Group>()
  /** By the same keys: how often a model has read it, and the texts after which the page has turned meanwhile. */
  const timesRead = new Map<string, number>()
  const turns = new Map<string, readonly string[]>()
  /** By the same keys: what the page said each time. A banner that turns comes back. */
  const textsRead = new Map<string, readonly TextRead[]>()
  const readBefore = openReadBefore()
  /** The task doesn't need what the page still waits for. */
  let isInNoHurry = false
  /** When a request was let go on last. The page may ask for its other half only then. */
  let wentOnAt = 0
  /** What a page has sent long after it had come. */
  const late = new WeakSet<One>()
  /** When those presses were made that have asked their own site for something. */
  const heard = new Set<number>()

  // What is known of a press.

  /** A model has read before the press was made that it does nothing. */
  const isLook = ({ isForeseen }: Cause) => isForeseen === 'read' || isForeseen === 'seen'
  const stateOf = ({ at }: Cause) => groups.get(`press ${at}`)?.state
  const isRead = (cause: Cause) => stateOf(cause) === 'read' || (isLook(cause) && !isAtOnce(cause.at))
  const isOver = (cause: Cause) => isRead(cause) || stateOf(cause) === 'agreed'
  const isAlone = (cause: Cause) =>
    cause.hasReader === true && (cause.isByPage === true || (!isAtOnce(cause.at) && isOver(cause)))
  const causeNow = (given: Cause): Cause =>
    given.since && (given.kind === 'open' || isOver(given)) ? given.since : given
  const isAgreedBeside = (cause: Cause, it: Sending) =>
    leavesUnread('what goes on beside an order as the user has agreed to', answerTo(cause, it) === 'yes')

  // 1. A request is taken.

  function hold(given: Cause, one: One): boolean {
    const cause = causeNow(given)
    if (!cause.hasReader) return false
    const { request } = one.weighed
    const isAgreed = stateOf(cause) === 'agreed'
    // Once the press is settled, what comes now the page sends by itself.
    const isPage = isRead(cause) || isAlone(cause) || (isAgreed && (goesBeside(request) || hasOrdered(cause)))
    if ((isPage || isLook(cause)) && stays(cause, one)) return true
    const phase = isTyped(cause, one) ? 'typing' : isPage ? 'page' : 'press'
    const isPress = phase === 'press'
    const ofPage = phase === 'page' ? groups.get(`page ${cause.at}`) : undefined
    if (ofPage?.state === 'shut' || (phase === 'page' && answerTo(cause, request) === 'no')) {
      one.weighed.waiting.drop()
      return true
    }
    // The user has said yes to this press. `covered-by-yes.ts` finds out whether that holds for this request.
    if (isPress && isAgreed) return false
    if (goesUnread({ ...one, cause, request, isPress })) {
      goOn(cause, one, true)
      return true
    }
    // After a yes, a page may say only now that whoever stays there buys something.
    const isSince = phase === 'page' && (isAgreed || ofPage?.state === 'agreed' || ofPage?.isSince === true)
    joinGroup({ cause, phase, isLate: noteWhetherLate(cause, one, phase), isSince }, one)
    return true
  }

  function joinGroup(source: Pick<Group, 'cause' | 'phase' | 'isLate' | 'isSince'>, one: One): void {
    const { cause, phase } = source
    const key = keyOf(phase, cause)
    const group = groups.get(key)
    // A refused press sends nothing more. What is typed may be wanted the next time, so it is read anew.
    if (group?.state === 'shut' && (phase !== 'typing' || cause.isScrolled)) one.weighed.waiting.drop()
    else if (group?.state === 'waits') {
      group.all.push(one)
      if (group.isResting && !needsNoAnswer(group, one)) wake(key, group)
    } else begin(key, source, [one])
  }

  /** The first request of a press to its own site is never late: on a busy computer it may take seconds. */
  function noteWhetherLate(cause: Cause, one: One, phase: Group['phase']): boolean {
    const { request } = one.weighed
    const isAsked = cause.kind === 'press' && !cause.isByPage && request.way !== 'beacon' && !isToOthers(cause, request)
    const isFirst = isAsked && !heard.has(cause.at)
    if (isFirst) heard.add(cause.at)
    const isLate = phase === 'page' && !isFirst && !isRecent(cause.arrivedAt ?? cause.at)
    // Right after a request was let go on, its own site may be asked for the other half of the same.
    if (isLate && (isToOthers(cause, request) || !isAtOnce(wentOnAt))) late.add(one)
    return isLate
  }

  /**
   * Whoever counts visits isn't told of them, so no model has to read that. But some sites take an order or a sign-up by just such a message. So this holds
   * only where a press was read as harmless or the page sends it by itself, and where the user has agreed to nothing so far.
   */
  function stays(cause: Cause, { weighed: { request, waiting } }: One): boolean {
    const isAgreed = cause.isForeseen === 'agreed' || [...groups.values()].some(({ state }) => state === 'agreed')
    if (isAgreed || !isVisit(cause, request, addressNow())) return false
    waiting.drop()
    return true
  }

  // 2. All that belongs together is read as one.

  function begin(
    key: string,
    { cause, phase, isLate, isSince }: Pick<Group, 'cause' | 'phase' | 'isLate' | 'isSince'>,
    all: One[],
    first: number = gathering.first,
  ): void {
    const group: Group = {
      ...{ cause, phase, isLate, isSince, all },
      ...{ told: [], words: '', news: [], isKnown: false, state: 'waits' },
      isAgain: turns.has(key) || (phase === 'page' && textsRead.has(key)),
      ...{ askedAt: Date.now(), took: groups.get(key)?.took ?? 0 },
    }
    const isOften = (timesRead.get(key) ?? 0) >= most.first
    groups.set(key, group)
    askLater(key, group, isOften ? gathering.later : first)
  }

  const askLater = (key: string, group: Group, wait: number) => void setTimeout(() => void askAbout(key, group), wait)

  async function askAbout(key: string, group: Group): Promise<void> {
    const { cause, phase, all } = group
    if (groups.get(key) !== group) return
    group.isResting = all.every((one) => mayRest(group, one))
    if (group.isResting) return
    if (mayBecomeMore(group)) return askLater(key, group, gathering.first)
    // What a press does was told before it was made (`ask-ahead.ts`), unless the page has turned since.
    if (phase !== 'press' || cause.isParting || group.isAgain) {
      const last = all.some(({ weighed }) => leavesPage(weighed.request)) && lastWords()
      const there = last || (await wordsNow())
      if (groups.get(key) !== group) return
      group.isKnown = !all.some((one) => isNew(group, one))
      const read = textsReadFor(key, group)
      noteWords(group, read, there, last)
      const left = restOf(group, read)
      if (left > 0) return askLater(key, group, left)
    }
    group.isKnown = !all.some((one) => isNew(group, one))
    const isKnown = phase !== 'press' && group.news.length === 0 && group.isKnown
    group.isResting = !isKnown && all.every((one) => needsNoAnswer(group, one))
    if (group.isResting) return
    askNow(key, group, isKnown)
  }

  /** More of the same may come soon, and is to be read with this. */
  function mayBecomeMore(group: Group): boolean {
    const { cause, phase, all, took, askedAt } = group
    const isEarly = phase === 'press' && mayOnlyCount(cause, all) && isAtOnce(cause.at)
    // While a slow model reads one such message, the page tells the next. So they are read in one go.
    const isPatient = isOnlyTold(group) && took > 0 && Date.now() - askedAt < took + gathering.told
    // What the mouse sets off on its way to a control is read with the press there.
    return isEarly || isPatient || (phase !== 'page' && isAhead())
  }

  /** No model has read this request before, and its site couldn't have told it beforehand. */
  function isNew({ cause, phase }: Group, one: One): boolean {
    const { isForetold: wasForetold, isOfChoice } = one
    const { request, sentAt } = one.weighed
    // What did nothing before may order something behind a yes, such as another hour than was agreed.
    if (phase === 'press' && cause.isForeseen === 'agreed') return !readBefore.isOfLink(cause, request)
    const tellsIt = isOfChoice && request.values.length === 0
    const isAgreed = phase === 'page' && isAgreedBeside(cause, request)
    const isKnown = readBefore.has(cause, request, tellsIt, sentAt)
    return ![wasForetold, isForetold(cause, request), isKnown, isAgreed].includes(true)
  }

  /** The texts of the page against which something counts as new. */
  function textsReadFor(key: string, group: Group): TextRead[] {
    const ofPages = () => [...textsRead].flatMap(([other, texts]) => (other.startsWith('page ') ? texts : []))
    // What its site could have told beforehand does the same as before, whatever was pressed meanwhile. So any text that was read there will do.
    const texts = textsRead.get(key) ?? (group.all.every((one) => one.isForetold) ? ofPages() : readWithPress(group))
    return texts.filter(({ tells }) => !tells || group.isKnown)
  }

  /** What the page says by now, and what of it is new. Null where it doesn't answer: then it may say anything. */
  function noteWords(group: Group, read: readonly TextRead[], there: string | null, last: string | false): void {
    // “We have added the clay” may have stood there for a second only.
    const words = there && group.isSince ? withBesides(there, passedSince(group.cause.at)) : there
    group.words = words ?? unreadLine
    group.news = words === null ? [unreadLine] : last ? unreadInLastWords(read, last) : unreadIn(read, words)
  }

  /** In milliseconds. Beside a line that tells of an order a clock may run. A slow model would read nothing else if it read that at each tick. */
  function restOf({ isAgain, isSince, isKnown, news, words, took, askedAt }: Group, read: readonly TextRead[]): number {
    const isClock = isAgain && !isSince && isKnown && news.length > 0 && onlyCountsOn(read, words)
    return isClock ? 2 * took - (Date.now() - askedAt) : 0
  }

  /** What a press fetches at once, and the page of its link, were read with it. What it sends later may be meant for those who stay on the page. */
  const readWithPress = ({ cause, phase, all }: Group): TextRead[] =>
    phase === 'press' ||
    (phase === 'page' &&
      !cause.isByPage &&
      all.every(({ weighed: { request } }) =>
        isAtOnce(cause.at) ? request.method === 'GET' : isItsLink(cause, request),
      ))
      ? [{ text: textOn(cause), formOf: counted }]
      : []

  function askNow(key: string, group: Group, isKnown: boolean): void {
    const { cause, phase, all } = group
    // Whoever counts the click on a link tells less of it than the page that it leads to.
    const isLed = onlyLeads(cause) && all.some(({ weighed }) => isItsLink(cause, weighed.request))
    const isCounter = ({ weighed }: One) => isLed && isVisit(cause, weighed.request, addressNow())
    const rank = (one: One) => (isCounter(one) ? -1 : Number(isNew(group, one)) * 16 + rankOf(cause, one))
    group.told = all.toSorted((one, other) => rank(other) - rank(one))
    const [main, ...others] = group.told as [One, ...One[]]
    group.askedAt = Date.now()
    // A page always turns as something is typed there.
    const isPressed = !group.isSince && cause.kind === 'press' && !cause.isTyping && !cause.isByPage
    group.isLeft = isBeingLeft()
    if (isPressed) group.stood = (group.isLeft && lastWords()) || group.words || wordsNow().catch(() => null)
    const isByPage = phase === 'page'
    group.isInRow =
      isByPage &&
      readBefore.goesThrough(
        cause,
        all.map(({ weighed }) => weighed.request),
      )
    const isRestless = (turns.get(key)?.length ?? 0) > most.turns
    group.question = isKnown ? undefined : ask({ ...group, isByPage, isRestless, main, others })
    // Then the answer is known.
    if (group.question === undefined) end(key, group, 'yes', isKnown)
  }

  /** By a request that waits here. */
  const isBeingLeft = () =>
    [...groups.values()].some(
      ({ state, all }) => state === 'waits' && all.some(({ weighed }) => leavesPage(weighed.request)),
    )

  // Some of it may wait unread, because the page goes on without an answer.

  const mayRest = ({ cause, phase, isSince }: Group, one: One) =>
    isInNoHurry &&
    !one.weighed.refusal &&
    surroundings.mayRest({ cause, isByPage: phase === 'page', isSince, isLate: late.has(one) }, one.weighed.request)
  /** The same where a model would have to read it, since the page says something new by now. */
  const needsNoAnswer = (group: Group, one: One) =>
    mayRest(group, one) || (isInNoHurry && !one.weighed.refusal && isOldTalk(group, one.weighed.request))
  const wake = (key: string, group: Group) => {
    group.isResting = false
    askLater(key, group, gathering.first)
  }

  // 3. The answer is there.

  /** `isKnown`: all of it was read before, and the page says nothing new. So nobody was asked. */
  function end(key: string, group: Group, given: Answered, isKnown = false): void {
    const { cause, phase, all, told } = group
    const isReadNow = given === 'look' || given === 'seen'
    const say = isReadNow || given === 'pass' ? 'look' : given
    group.took = Date.now() - group.askedAt
    if (!isKnown) wentOnAt = Date.now()
    if (isReadNow) noteRead(key, group, given === 'seen')
    if (phase === 'press' && say === 'yes' && told[0]) readBefore.agree(told[0].weighed.request)
    // Whoever agrees to a press has seen what stood there before it, and not what the page says once it is made.
    const agreed = phase === 'press' ? textOn(cause) : group.words
    if (phase !== 'typing' && say === 'yes' && !isKnown)
      textsRead.set(`page ${cause.at}`, [{ text: agreed, formOf: exactly }])
    if (say === 'later') groups.delete(key)
    else group.state = isKnown ? 'read' : ({ yes: 'agreed', look: 'read', no: 'shut' } as const)[say]
    // Some of it may have come only after the question was asked. The page may have said something else by then, so the answer doesn't hold for that.
    const isReadAnew = (phase !== 'press' || isReadNow) && say === 'look' && !isKnown
    const isSinceYes = say === 'yes' && (phase === 'press' || (phase === 'page' && !isKnown))
    const later = all.filter((one) => !told.includes(one) && (isReadAnew || isSinceYes))
    const unread = isReadAnew ? later.filter((one) => !stays(cause, one)) : []
    // The page is about to show what has just been let go on.
    const isToChange = phase === 'press' && told.some(({ weighed }) => weighed.request.way !== 'beacon')
    if (unread[0]) begin(key, group, unread, isToChange ? gathering.answer : gathering.first)
    else if (!isReadAnew) for (const one of later) if (!hold(cause, one)) goOn(cause, one)
    // The main one was asked about by itself, and goes on from there.
    for (const one of isKnown ? all : all.filter((other) => other !== told[0] && !later.includes(other))) {
      if (say === 'no' || say === 'later' || (given === 'yes' && isCountedBeside(group, one)))
        one.weighed.waiting.drop()
      else goOn(cause, one, isKnown || (given === 'yes' ? isBesideYes(cause, one) : isReadNow && wasTold(group, one)))
    }
  }

  /** Whoever has recorded the visit before the yes goes on with that, and the page with what it says all the time. The question has told both. */
  function isBesideYes(cause: Cause, { weighed: { request }, isForetold, isOfSite }: One): boolean {
    const isRecorded = isToOthers(cause, request) && request.way === 'beacon' && readBefore.has(cause, request)
    return isForetold || isOfSite || isRecorded || isAgreedBeside(cause, request)
  }

  /** The shop has got the order. Whoever only counts the click isn't told of it. */
  function isCountedBeside({ cause, phase, told: [main] }: Group, { weighed: { request } }: One): boolean {
    const isOrder = main && !goesBeside(main.weighed.request) && !isToOthers(cause, main.weighed.request)
    return phase === 'press' && isOrder === true && isVisit(cause, request, addressNow())
  }

  const wasTold = ({ cause, told, isSince }: Group, one: One) =>
    told.includes(one) && !(isSince && mayOrderMore(cause, one))

  /** `isAsItStands`: the page tells of an order, though what was sent did nothing. So any change there is read. */
  function noteRead(key: string, { cause, phase, told, isSince, isInRow, words }: Group, isAsItStands: boolean): void {
    const times = (timesRead.get(key) ?? 0) + 1
    timesRead.set(key, times)
    // After a yes each number counts, until a model has read the page often enough to know that a clock runs there.
    const isStrict = isAsItStands || (isSince && times < most.clocks)
    const read = { text: words, formOf: isStrict ? exactly : counted, tells: isAsItStands && isSince, isOfPage: true }
    for (const { weighed } of told) readBefore.note(cause, weighed.request, isInRow)
    if (phase !== 'press' && words !== unreadLine)
      textsRead.set(key, [...(textsRead.get(key) ?? []), read].slice(-most.texts))
  }

  async function hasTurned(question: number): Promise<boolean> {
    const [key = '', group] = [...groups].find(([, one]) => one.question === question) ?? []
    const stood = group?.isLeft === isBeingLeft() && (await group.stood)
    const words = stood && ((group.isLeft && lastWords()) || (await wordsNow()))
    if (!group || !words || groups.get(key) !== group) return false
    const read = [...(turns.get(key) ?? []), stood]
    if (!isOtherThan(read, words)) return false
    turns.set(key, read)
    begin(key, group, group.all)
    return true
  }

  return {
    hold,
    causeNow,
    isAlone,
    wasRead: readBefore.has,
    nextOf: readBefore.nextOf,
    isOver,
    isGathering: () =>
      [...groups.values()].some(
        (one) => one.state === 'waits' && one.told.length === 0 && !one.isLate && !one.isResting && !isOnlyTold(one),
      ),
    waitingFor(question) {
      const group = [...groups.values()].find((one) => one.question === question && one.state === 'waits')
      const [main, ...others] = group?.told ?? []
      return group && main && { ...group, isByPage: group.phase === 'page', main, others }
    },
    hasTurned,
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
      timesRead.clear()
      turns.clear()
      textsRead.clear()
      heard.clear()
      readBefore.forget()
    },
  }
}

/** What stood on the page when something was pressed there. */
const textOn = ({ page, shown }: Cause) => shown ?? [page.text, page.painted].filter(Boolean).join('\n')
