import { contentOf, isMomentOf, kindOf, type Sending, unpack } from '#rules/pages/read-request'
import { openHabits } from '#rules/pages/sent-all-the-time'
import { siteOf } from '#rules/pages/site-of'
import { headersTold } from '#rules/pages/what-is-sent'
import { plainAddress } from '#rules/safety/reach'
import type { HeldAnswered } from '#rules/wire/live-view-routes'
import { openHands } from '../as-whom/who-acts'
import { openAhead } from './ask-ahead'
import { openPresses } from './begun-by'
import { type Cause, isAboutCookies, type KeptAway, refusedOf, typedBy } from './causes'
import { openStrangers, saysPhrase, tellsWhoIsShown } from './given-away'
import { openLeaveOrAsk } from './leave-or-ask'
import { leavesUnread } from './leaves-unread'
import { cookieIn, openOwnTalk } from './own-talk'
import { mayOrderMore, type One, type Together } from './read-as-one'
import { openReadFirst } from './read-first'
import { openRefusedAgain } from './refused-again'
import type { PageAround, RequestGate } from './request-gate'
import { tellingIn } from './telling-lines'
import { type Besides, countFrom, openQuestions, type Say, type SayAhead, type Weighed } from './waiting-questions'
import { type Out, openDepartures, type Waiting } from './what-has-left'
import { openRefusals } from './what-was-refused'

/** In milliseconds, until the browser has told where the page is now. */
const settlingMs = 250
/** In milliseconds. Some pages go on loading for as long as they are open, so nobody waits longer for the rest. */
const mostComing = 4000
const mostPassed = 100

/**
 * Decides what becomes of each request of a page. This is its way, from “the page asks” to “it leaves”:
 *
 * 1. `weigh`: it is dropped where the page is being closed or the user has refused it, and it leaves where it comes of nothing that the assistant did.
 * 2. `weighAfterPress`: all else comes of a press. What would tell another site who the user is goes straight to the user (`askToGive`).
 * 3. `hold`: it waits until a model has read what the press does, together with all that comes of the same press (`read-first.ts`).
 * 4. `goOn`: what the model has read as harmless leaves. The user is asked about the rest (`leave-or-ask.ts`, `waiting-questions.ts`).
 */
export function openRequestGate({
  addressNow = () => '',
  wordsNow = async () => null,
  lastWords = () => '',
  isLoading = () => false,
  onNews = () => undefined,
  firstId,
  refusals = openRefusals(),
  isBeat = () => false,
  mayHangUp = () => false,
  keptBefore = [],
}: PageAround = {}): RequestGate {
  countFrom(firstId)
  const hands = openHands()
  const habits = openHabits()
  const presses = openPresses(habits, addressNow, keptBefore)
  const departures = openDepartures()
  const refusedAgain = openRefusedAgain(refusals, habits, hands, onNews)
  const questions = openQuestions({ departures, refusals, presses, habits, hands, onNews })
  const ahead = openAhead({ questions, presses, refusals, mayHangUp, reader: () => readFirst })
  const ownTalk = openOwnTalk({ presses, habits, departures, addressNow, isBeat })
  const leaveOrAsk = openLeaveOrAsk({ questions, departures, refusedAgain, presses, habits, addressNow })
  const { goOn, askOnce } = leaveOrAsk
  const readFirst = openReadFirst({
    mayRest: ownTalk.mayRest,
    isOldTalk: ownTalk.isOldTalk,
    ask: askTogether,
    goOn,
    wordsNow,
    addressNow,
    passedSince: (at) => passed.flatMap((one) => (one.at >= at ? one.words : [])).join('\n'),
    lastWords,
    isAhead: ahead.isOnWay,
    hasOrdered: ({ at }) => departures.hasOrdered(at),
    isForetold: ownTalk.isForetold,
    answerTo: (cause, it) => (ownTalk.hasNothingOf(cause, it) ? habits.answerTo(it, hands.order()) : undefined),
  })
  let strangers = openStrangers()
  /** What has stood in the page for a moment only. */
  let passed: readonly { at: number; words: string }[] = []
  /** The page is being closed. */
  let isOver = false
  /** The task is over. */
  let isAtRest = false
  /** When that press was made to which the user has said no. Its page (`isHere`) believes all the same that it counts, and may tell the next one. */
  let denied: { at: number; isHere: boolean } | undefined
  /** So many requests wait in `settle`. */
  let settling = 0

  function weigh(request: Sending, waiting: Waiting): void {
    if (isOver) return void waiting.drop()
    const content = contentOf(request)
    const away = hands.areUsers() ? null : strangers.hear(request, addressNow())
    if (away === 'counted') return void waiting.drop()
    const weighed: Weighed = {
      request,
      content,
      waiting,
      sentAt: Date.now(),
      ...(away && { isGivenAway: strangers.isGuess() ? 'perhaps' : true }),
    }
    if (questions.join(weighed)) return
    const cause = presses.causeOf(request)
    const isPressed = cause !== null && !cause.isByPage
    // The user may have pressed something a moment before the assistant got the page back.
    const isUsers = !isPressed && hands.mayHaveBegun(request)
    const refusal = refusedAgain.find(request, content, !isPressed && !isUsers, cause)
    if (refusal && !(cause && refusedAgain.isMeantAnew(refusal, request, cause)))
      return void refusedAgain.stay(refusal, waiting, cause)
    if (cause && !isUsers) return void weighAfterPress(cause, { ...weighed, refusal })
    if (questions.useYes(weighed)) return
    const isTheirs = leavesUnread('what the user does', isUsers || hands.areUsers())
    if (leavesUnread('what a page sends before the assistant looks at it', !isTheirs)) habits.note(request)
    void waiting.letOut()
  }

  function weighAfterPress(cause: Cause, weighed: Weighed): void {
    const { request } = weighed
    if (denied && tellsRefused(request, denied)) return void weighed.waiting.drop()
    const mayGoOn = isAtRest && !weighed.refusal && isOwnTalk(cause, request)
    if (leavesUnread('what a page goes on with once its task is over', mayGoOn)) return void weighed.waiting.letOut()
    // Called for what it notes: how the numbers of such messages go on shows only where each of them was heard.
    habits.answerTo(request, hands.order())
    const isHabit = ownTalk.isHabitual(request)
    const one = {
      ...{
        weighed,
        isHabit,
        isForetold: ownTalk.isForetold(cause, request),
        isOfSite: ownTalk.isOfSite(cause, request),
      },
      ...{ isLoading: isLoading(request), isOfChoice: presses.tellsChoice(request) },
    }
    if (isHabit) habits.note(request)
    if (weighed.isGivenAway) return void settle(cause, weighed, () => askToGive(cause, one))
    presses.hear(cause, request)
    const isToOther = siteOf(request.url) !== siteOf(addressNow()) && !request.isNeeded
    if (cause.isByPage && one.isLoading && isToOther && saysPhrase(request)) void holdOnceCome(cause, one)
    else hold(cause, one)
  }

  /** It tells when the refused press was made, or the page says it all the time, and now with another number: a lamp is on. */
  const tellsRefused = (it: Sending, { at, isHere }: { at: number; isHere: boolean }) =>
    it.values.some(([, value]) => isMomentOf(value, at)) ||
    (isHere && it.method !== 'GET' && habits.hasBegun(it) && !habits.foretell(it))

  function hold(cause: Cause, one: One): void {
    const answered = answeredBefore(cause, one)
    if (answered) return void goOn(cause, one, answered === 'read')
    if (readFirst.hold(cause, one)) return
    // No model was to read this press. Then the user is asked about all but what is only fetched.
    const isFetched = leavesUnread(
      'what is only fetched by a press that nobody was to read',
      !cause.hasReader && one.weighed.request.method === 'GET',
    )
    goOn(cause, one, one.isForetold || isFetched)
  }

  /**
   * Some requests stop their whole page until they are answered (`isLost` is there for these). None can wait for a model: the browser fails it, and presses its
   * control once more after the answer. Here it comes the second time.
   */
  function answeredBefore(cause: Cause, { weighed }: One): 'read' | 'agreed' | undefined {
    if (weighed.waiting.isLost?.() !== false) return undefined
    if (leaveOrAsk.takeRead(weighed.content)) return 'read'
    const isAgreed = cause.isForeseen === 'agreed' && !readFirst.isGathering()
    return isAgreed || questions.hasYes(weighed) ? 'agreed' : undefined
  }

  /**
   * A page that is still loading tells another site a few words. They may be the name of the user, which a part of a page must not tell. That shows only once
   * the page has come: it says whom it greets.
   */
  async function holdOnceCome(cause: Cause, one: One): Promise<void> {
    const end = Date.now() + mostComing
    while (isLoading() && Date.now() < end) await new Promise((goOn) => setTimeout(goOn, settlingMs / 5))
    const isLate = isLoading()
    const text = await wordsNow()
    if (hands.areUsers()) return void one.weighed.waiting.letOut()
    const headings = text?.split('\n').filter((line) => line.startsWith('# '))
    const isTheirs =
      isLate ||
      text === null ||
      tellsWhoIsShown(one.weighed.request, { url: addressNow(), text, headings: headings ?? [] })
    hold(cause, isTheirs ? { ...one, isLoading: false } : one)
  }

  /** Another site would learn who the user is. No model can tell from the page what that site makes of it, so the user decides. */
  function askToGive(cause: Cause, { weighed, isHabit }: One): void {
    const { request, waiting } = weighed
    // The page tells its own site the same, and this is a copy for others. What an answer has led on is no copy.
    const isNeedless = !request.isLedOn && strangers.isNeedless(typedBy(cause))
    if (isNeedless || (isHabit && !cause.isTyping)) return void waiting.drop()
    const letOut: Waiting['letOut'] = (out) => {
      // Only a yes of the user holds for what is typed next. That a model found nothing of theirs in this request doesn't.
      if (out?.isDeed !== false) strangers.meet(request.url)
      return waiting.letOut(out)
    }
    askOnce(cause, { ...weighed, waiting: { ...waiting, letOut } })
  }

  /** Waits a moment before the user is asked: the question names the page, and the browser may tell of a new address only now. */
  function settle(cause: Cause, weighed: Weighed, ask: () => void): void {
    settling += 1
    setTimeout(() => {
      settling -= 1
      if (!hands.areUsers()) return ask()
      refusals.add(refusedOf(cause, weighed.request, weighed.content, habits))
      weighed.waiting.drop()
    }, settlingMs)
  }

  /** One question for all that comes of the same press. Gives its number, or nothing where the answer is known. */
  function askTogether(together: Together): number | undefined {
    const { cause, main } = together
    askOnce(cause, main.weighed, besidesOf(together))
    return questions.about(main.weighed.content)
  }

  /** The answer to such a question holds for all that was told with it. */
  async function answerTogether(id: number, given: SayAhead, together: Together): Promise<HeldAnswered['came']> {
    const { cause, isByPage, isSince, main, others } = together
    const say = sayOf(given)
    const isLook = say === 'look'
    // While the model was reading, the page has begun to say something else. So it is read once more.
    if (isLook && given !== 'pass' && (await readFirst.hasTurned(id))) {
      // The first of these waits there already. Its copies, which have joined the question since, have to be brought there.
      const [, ...copies] = questions.take(id)
      for (const waiting of copies) readFirst.hold(cause, { ...main, weighed: { ...main.weighed, waiting } })
      return 'dropped'
    }
    const isRead = !isSince || ((given === 'look' || given === 'seen') && !mayOrderMore(cause, main))
    if (isLook && given !== 'pass' && isByPage)
      for (const { weighed } of [main, ...others]) habits.note(weighed.request)
    const copies = isLook ? questions.take(id) : []
    for (const waiting of copies) goOn(cause, { ...main, weighed: { ...main.weighed, waiting } }, isRead, !isRead)
    const came = isLook ? 'out' : await questions.answer(id, say)
    readFirst.answer(id, given)
    // The page had given up waiting, but has sent the same once more by itself, and that has left in its place.
    return came === 'again' && !questions.hasYes(main.weighed) ? 'out' : came
  }

  /** The page goes on with what it has said before anything was pressed, be it with other numbers. */
  const isOwnTalk = (cause: Cause, it: Sending) =>
    ownTalk.isForetold(cause, it) ||
    (readFirst.isAlone(cause) && (readFirst.wasRead(cause, it) || (headersTold(it).length === 0 && habits.hasSaid(it))))

  /** No model will read this any more. If it went on waiting, the page would tell the user that the connection is lost. */
  function passOwnTalk(): void {
    readFirst.pass(isOwnTalk, ({ weighed }, question) => {
      const copies = question === undefined ? [weighed.waiting] : questions.take(question)
      for (const waiting of copies) void waiting.letOut()
    })
  }

  function leave(isPress = true): void {
    if (isPress) denied = undefined
    passOwnTalk()
    presses.leave()
    hands.use(isPress)
    departures.forget()
    questions.drop()
    readFirst.forget()
    leaveOrAsk.beginOrder()
  }

  /** Once something was refused, what its page stores for its site is remembered: the next page may send it from there, be it tomorrow. */
  function noteKept({ text, isCookie }: Pick<KeptAway, 'text' | 'isCookie'>): void {
    const url = addressNow()
    if (!isCookie && refusals.all().length > 0 && /^https?:/.test(url))
      refusals.noteKept(contentOf(unpack('request', 'POST', url, text)))
  }

  const saysAnything = (away: KeptAway) =>
    away.isCookie === true && headersTold({ url: addressNow(), news: [cookieIn(away)] }).length > 0

  return {
    begin(press) {
      const { order = '' } = press
      isAtRest = false
      leaveOrAsk.begin()
      ahead.begin(press)
      presses.begin(press)
      if (order !== hands.order()) {
        strangers = openStrangers()
        leaveOrAsk.beginOrder()
      }
      strangers.learn(press.filled, press.page.elements)
      hands.assist(order, press.page.url)
      refusedAgain.forgetTold()
      departures.begin()
    },
    aim: () => ahead.aim(false),
    touch(shown) {
      leaveOrAsk.reach()
      ahead.aim(true)
      return presses.touch(shown)
    },
    latest: presses.latest,
    comeOf: presses.comeOf,
    foresee: ahead.ask,
    leave,
    rest() {
      isAtRest = true
      passOwnTalk()
    },
    end() {
      isOver = presses.latest() !== undefined
      leave()
    },
    part: presses.part,
    arrive(at) {
      if (denied) denied.isHere = false
      presses.arrive(at)
      hands.renew(at)
      refusedAgain.forgetTold()
    },
    learn: habits.learn,
    said: habits.all,
    keep(text, isCookie) {
      presses.keep(text, isCookie)
      noteKept({ text, ...(isCookie && { isCookie }) })
    },
    pass(words) {
      passed = [...passed, { at: Date.now(), words }].slice(-mostPassed)
    },
    kept: presses.kept,
    cookiesUnread: () =>
      presses.kept().filter((away) => !readFirst.isOver(away.cause) && presses.cookiesOf(away.cause).includes(away)),
    cookiesSince: (told) =>
      presses.kept().filter((away) => !told.includes(away) && !isAboutCookies(away.cause) && saysAnything(away)),
    ask: presses.ask,
    overhear(read) {
      if (hands.areUsers() || !presses.isUntouched()) return
      const request = read()
      // What was refused may have been stopped on its way, and is no habit.
      if (!refusals.findAlike(contentOf(request), kindOf(request))) habits.note(request)
    },
    weigh,
    isOpen: (request) => !hands.areUsers() && presses.causeOf(request) !== null,
    bringsFile: () => presses.bringsFile() || hands.hasUserPressed(),
    isAgreedTo() {
      const { isForeseen, at = 0 } = presses.latest() ?? {}
      return isForeseen === 'agreed' && !presses.isUntouched() && !departures.ofPress(at)
    },
    resting: readFirst.resting,
    letRest: readFirst.letRest,
    isWeighing: () => settling > 0 || readFirst.isGathering(),
    held: () => questions.all().map(ahead.told),
    hearYes: questions.hearYes,
    stayed: refusedAgain.told,
    sent: departures.all,
    hasSaidMore: leaveOrAsk.hasSaidMore,
    async answer(id, given) {
      if (ahead.isAbout(id)) {
        if (given === 'yes') denied = undefined
        return ahead.answer(given)
      }
      const say = sayOf(given)
      const isOfPress = questions.all().some((one) => one.id === id && !one.isGivenAway)
      const { at } = presses.latest() ?? {}
      if (isOfPress && (say === 'yes' || say === 'no')) denied = say === 'no' && at ? { at, isHere: true } : undefined
      const together = readFirst.waitingFor(id)
      const came = refusedAgain.answer(id, say)
      const answered = came ?? (await (together ? answerTogether(id, given, together) : questions.answer(id, say)))
      if (say === 'no') presses.kept().forEach(noteKept)
      return answered
    },
  }
}

/** What whoever reads the question has to know beside the request itself. */
function besidesOf(together: Together): Besides {
  const { cause, isByPage, isSince, isAgain, isKnown, isInRow, isRestless, words, news, main, others } = together
  const { request } = main.weighed
  const told = isByPage || cause.isScrolled || cause.isParting ? tellingIn(news, cause) : []
  // The page sends this as it is left, and neither the page nor the request has a word about it. Then only its address says what it does.
  const isMute = cause.isParting && told.length === 0 && request.values.length === 0
  return {
    isShown: isByPage || request.method === 'GET' || request.way === 'beacon',
    isKnown,
    isAgain,
    ...(isInRow && { isInRow }),
    ...(isRestless && { isRestless }),
    isByPage,
    isSince,
    words: isSince ? news.join('\n') : isByPage || cause.isParting || isAgain ? words : '',
    said: isMute ? [plainAddress(request.url)] : told,
    others: others.map((one) => one.weighed.request),
  }
}

const sayOf = (given: SayAhead): Say => (given === 'seen' || given === 'pass' ? 'look' : given)

/** Whether the latest press may be made at once. Else a model reads first what comes of it. */
export function mayBeMade(gate: Pick<RequestGate, 'foresee'>, news: string): boolean {
  let isFree = false
  const letOut = async (out?: Out) => {
    out?.hear(0)
    isFree = true
    return true
  }
  gate.foresee({ letOut, drop: () => undefined }, news)
  return isFree
}
