import { placeOf } from '#rules/pages/browser-address'
import type { Press } from '#rules/pages/press'
import { contentOf, holds, kindOf, type Sending, unpack } from '#rules/pages/read-request'
import { openHabits, type Said } from '#rules/pages/sent-all-the-time'
import { siteOf } from '#rules/pages/site-of'
import { headersTold } from '#rules/pages/what-is-sent'
import { plainAddress } from '#rules/safety/reach'
import type { Asked, HeldAnswered, HeldSending, SentSending, StayedSending } from '#rules/wire/live-view-routes'
import type { Shown } from '../act/press'
import { openHands } from '../as-whom/who-acts'
import { openAhead } from './ask-ahead'
import { isAtOnce, openPresses } from './begun-by'
import { type Cause, isAboutCookies, type KeptAway, onlyLeads, refusedOf, typedBy, whatOf } from './causes'
import { openStrangers, saysPhrase, tellsWhoIsShown } from './given-away'
import { leavesUnread } from './leaves-unread'
import { isVisit, namesPlace } from './read-before'
import { mayOrderMore, type One, openReadFirst, type Together, tellingIn } from './read-first'
import { openRefusedAgain } from './refused-again'
import {
  alone,
  type Besides,
  countFrom,
  nextId,
  openQuestions,
  type Say,
  type SayAhead,
  type Weighed,
} from './waiting-questions'
import { type Gone, type Out, openDepartures, type Waiting } from './what-has-left'
import { openRefusals, type Refusals } from './what-was-refused'

/**
 * Decides what a page may send, and keeps what may change something until the user has answered. How a page is made to wait is
 * each browser's own affair: this serves the one of the server, and the extension in the user's Chrome.
 */
export interface RequestGate {
  /** Before each thing that the assistant does: what the page sends from then on comes of it. */
  begin(press: Press): void
  /** The mouse is about to be brought to its control: what the page sends until it is there may not be all that comes of the press. */
  aim(): void
  /** Right before it reaches its control, which may be seconds later. Gives what that shows by then, and nobody has read. */
  touch(shown?: Shown): string
  /** What was pressed there last. */
  latest(): Cause | undefined
  /** The page is a window that this has opened. */
  comeOf(cause: Cause | undefined): void
  /** The user does something there: nothing waits, and what has waited is not sent. Only a press begins what the page sends. */
  leave(isPress?: boolean): void
  /** Nobody works there any more who could read what the page wants to send. What it says by itself goes on. */
  rest(): void
  /** The page is about to be closed. What the assistant has begun there, and the page says only now, nobody has agreed to. */
  end(): void
  /** The page is to believe that it is left: its last word is about what was pressed and has sent nothing so far. */
  part(): void
  /** What the page has sent by itself before anybody could listen. */
  learn(own: readonly Said[]): void
  /** The page has put this into the storage of its site, where its next page finds it, or into a cookie, which goes along with all that is sent. */
  keep(text: string, isCookie?: boolean): void
  /** This has stood in the page, and is gone. */
  pass(words: string): void
  /** All of that, for whoever has another gate for the next page. */
  kept(): readonly KeptAway[]
  /** What presses say by a cookie, though nobody has read what they do. */
  cookiesUnread(): readonly KeptAway[]
  /** Those that were set since these were told. */
  cookiesSince(told: readonly KeptAway[]): readonly KeptAway[]
  /** The page asks for this just now. Where its worker answers, that may send it later. */
  ask(request: Sending): void
  /** This has left the page without a question, while nobody kept watch. It is only read where it says what the page does by itself. */
  overhear(read: () => Sending): void
  /** Another document has come, just now or at that time. What it sends before anybody has pressed there is its own affair. */
  arrive(at?: number): void
  /** Lets it out, drops it, or keeps it until the user has answered. */
  weigh(request: Sending, waiting: Waiting): void
  /** Somebody may still say no to this, be it that the page sends it by itself behind a press that was read or agreed to. */
  isOpen(request: Sending): boolean
  /** A file that is asked for now is one that somebody has pressed something for. */
  bringsFile(): boolean
  /** A page that is asked for now is what the user has agreed to with the latest press, of which nothing else has come. */
  isAgreedTo(): boolean
  /** The addresses to which the page wants to send something for which nobody waits. */
  resting(): readonly string[]
  /** Whoever reads can do without that, or asks for it as well. */
  letRest(mayRest: boolean): void
  /** Whether something has to wait for an answer is just being found out. */
  isWeighing(): boolean
  held(): HeldSending[]
  /** The user has said yes to this in another frame of the page, which has a gate of its own. With `isShown`, to the press itself. */
  hearYes(asked: Asked, isShown?: true): void
  /**
   * Asks about the latest press before it is made, since what it leaves in the browser may be sent by any later page, or by none that one could
   * hold. Then its question is the one in `held` that `isAhead`. Else it is let out at once. `news` has come up since somebody has read it.
   */
  foresee(press: Waiting, news?: string): void
  stayed(): StayedSending | undefined
  /** The latest that the user was asked about, and those that fill a cart. */
  sent(): SentSending[]
  /** For this order of the user, the site has heard more after a press than `sent` lists. */
  hasSaidMore(): boolean
  /** "again": the page had given up, so the control has to be pressed once more, which asks nothing. */
  answer(id: number, say: SayAhead): Promise<HeldAnswered['came']>
}

interface Surroundings {
  /** Where the page is now. */
  addressNow?(): string
  /** What it says just now, with its windows. Null where it doesn't answer. */
  wordsNow?(): Promise<string | null>
  /** What it has told as it was being left, if anything. */
  lastWords?(): string
  /** It hasn't got all that it says, or hadn't when it asked for this. */
  isLoading?(request?: Sending): boolean
  /** There is something new to tell. */
  onNews?(): void
  /** Of numbers that no other page gives. */
  firstId?: number
  refusals?: Refusals
  /** Its pages fetch it again and again by themselves. */
  isBeat?(request: Sending): boolean
  /** By the pages before. */
  keptBefore?: readonly KeptAway[]
}

/** In milliseconds, until the browser has told where the page is now. */
const settlingMs = 250
/** Some pages come bit by bit for as long as they are open. What they tell by then is read. */
const mostComing = 4000
const mostPassed = 100
/** So long after its answer, and after the press itself, a page may send a second time what was answered already. */
const copies = 3000

/**
 * A request is weighed in this order: does it pass by something that the user has refused (`weigh`)? Has somebody read it, with what comes of the same
 * press (`read-first.ts`)? Was it answered already, or does a yes hold for it (`askOnce`)?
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
  keptBefore = [],
}: Surroundings = {}): RequestGate {
  countFrom(firstId)
  const hands = openHands()
  const habits = openHabits()
  const presses = openPresses(habits, addressNow, keptBefore)
  const departures = openDepartures()
  const refusedAgain = openRefusedAgain(refusals, habits, hands, onNews)
  const questions = openQuestions({ departures, refusals, presses, habits, hands, onNews })
  /** When somebody has reached the control of the latest press. */
  let reachedAt = 0
  const ahead = openAhead({ questions, presses, refusals, reader: () => readFirst })
  let strangers = openStrangers()
  // A cookie goes along with whatever the page says all the time.
  const isHabitual = (it: Sending) => headersTold(it).length === 0 && habits.foretell(it)
  const hasNothingOf = (cause: Cause, it: Sending) =>
    headersTold(it).length === 0 &&
    !presses.takesAlong(cause, it) &&
    !cause.filled.some(([, text]) => holds(it, text, cause.isTyping))
  const isForetold = (cause: Cause, it: Sending) => isHabitual(it) && hasNothingOf(cause, it)
  /** That cookies were refused goes along with all that a page asks for from then on. */
  const isOfRefusal = (line: string) =>
    presses.kept().some((away) => away.isCookie && isAboutCookies(away.cause) && cookieIn(away) === line)
  /**
   * Some take an order by a message that no page hears an answer to, or begin one a while after a link was followed. So it has to name the page where somebody
   * is, as whoever counts visits does. What is fetched may be all that comes of a press.
   */
  const mayRest: Parameters<typeof openReadFirst>[0]['mayRest'] = ({ cause, isByPage, isSince, isLate }, it) => {
    // Somebody has read what refusing them does, and its site may as well not hear of it.
    if (/^(?:read|seen)$/.test(cause.isForeseen ?? '') && !isByPage && it.way !== 'page' && isAboutCookies(cause))
      return true
    const isFetched = it.method === 'GET' && headersTold(it).every(isOfRefusal) && isBeat(it)
    // What a press asks for has left by then, and the page has asked for this all the time. Where something is missed there, it is read after all.
    if (isFetched && !isSince && !isAtOnce(cause.at)) return true
    // A basket may be ordered by leaving the page.
    const hasOrdered = departures.hasOrdered(cause.at) || (it.way === 'beacon' && departures.hasDeeds())
    // A counter that hears of each press takes no order, as long as anything else may have done so.
    const isCounter = !isByPage && !isSince && isVisit(cause, it, addressNow())
    if ((isSince || !isByPage) && !hasOrdered && !isCounter) return false
    if (it.way === 'beacon') return namesPlace(cause, it, addressNow())
    const isOfPage = cause.isByPage === true || onlyLeads(cause)
    // What a page shows it has asked for by then, unless it leads on. Where something is missed there, it is read after all. An order may be begun so late.
    if (isByPage && isLate && !isSince && cause.isForAnswer && it.way !== 'page') return true
    return isByPage && (isSince || isOfPage) && isFetched
  }
  /** What goes to its own site has to go on until one knows how it counts. Else each beat would be read. */
  const isOldTalk: Parameters<typeof openReadFirst>[0]['isOldTalk'] = ({ cause, isSince }, it) =>
    !isSince && it.way !== 'page' && siteOf(it.url) !== siteOf(cause.page.url) && habits.hasSaid(it)
  const readFirst = openReadFirst({
    mayRest,
    isOldTalk,
    ask: askTogether,
    goOn,
    wordsNow,
    addressNow,
    passedSince: (at) => passed.flatMap((one) => (one.at >= at ? one.words : [])).join('\n'),
    lastWords,
    isAhead: ahead.isOnWay,
    hasOrdered: ({ at }) => departures.hasOrdered(at),
    isForetold,
    answerTo: (cause, it) => (hasNothingOf(cause, it) ? habits.answerTo(it, hands.order()) : undefined),
  })
  let passed: readonly { at: number; words: string }[] = []
  let isOver = false
  let isAtRest = false
  let hasSaidMore = false
  /** So many wait for the address that their page has now. */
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
    // The assistant has got the page back a moment after they have pressed something there.
    const isUsers = !isPressed && hands.mayHaveBegun(request)
    const refusal = refusedAgain.find(request, content, !isPressed && !isUsers, cause)
    if (refusal && !(cause && refusedAgain.isMeantAnew(refusal, request, cause)))
      return void refusedAgain.stay(refusal, waiting, cause)
    if (cause && !isUsers) return void weighAfter(cause, { ...weighed, refusal })
    if (questions.useYes(weighed)) return
    const isTheirs = leavesUnread('what the user does', isUsers || hands.areUsers())
    if (leavesUnread('what a page sends before the assistant looks at it', !isTheirs)) habits.note(request)
    void waiting.letOut()
  }

  function weighAfter(cause: Cause, weighed: Weighed): void {
    const { request } = weighed
    const mayGoOn = isAtRest && !weighed.refusal && isOwnTalk(cause, request)
    if (leavesUnread('what a page goes on with once its task is over', mayGoOn)) return void weighed.waiting.letOut()
    // Each of them counts, also one that goes another way.
    habits.answerTo(request, hands.order())
    const isHabit = isHabitual(request)
    const one = {
      ...{ weighed, isHabit, isForetold: isForetold(cause, request) },
      ...{ isLoading: isLoading(request), isOfChoice: presses.tellsChoice(request) },
    }
    if (isHabit) habits.note(request)
    if (weighed.isGivenAway) return void settle(cause, weighed, () => askToGive(cause, one))
    presses.hear(cause, request)
    const isToOther = siteOf(request.url) !== siteOf(addressNow()) && !request.isNeeded
    if (cause.isByPage && one.isLoading && isToOther && saysPhrase(request)) void holdOnceCome(cause, one)
    else hold(cause, one)
  }

  /** What a page stands still for can't wait for whoever reads it. It has failed then, and goes when its control is pressed for it once more. */
  const readAndLost = new Set<string>()
  function answerNow(cause: Cause, { weighed }: One): 'read' | 'agreed' | undefined {
    if (weighed.waiting.isLost?.() !== false) return undefined
    if (readAndLost.delete(weighed.content)) return 'read'
    const isAgreed = cause.isForeseen === 'agreed' && !readFirst.isGathering()
    return isAgreed || questions.hasYes(weighed) ? 'agreed' : undefined
  }

  function hold(cause: Cause, one: One): void {
    const answered = answerNow(cause, one)
    if (answered) return void goOn(cause, one, answered === 'read')
    if (readFirst.hold(cause, one)) return
    // Where nobody reads what is done, the user is only asked about what tells its site something.
    const isAsking = leavesUnread(
      'what is only fetched by a press that nobody was to read',
      !cause.hasReader && one.weighed.request.method === 'GET',
    )
    goOn(cause, one, one.isForetold || isAsking)
  }

  /** While a page is still coming nobody knows whose name it tells others, and that isn't one of its parts. */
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

  /** Whoever reads the page can't know what another site makes of who the user is. Who only counts visits gets nothing of it. */
  function askToGive(cause: Cause, { weighed, isHabit }: One): void {
    const { request, waiting } = weighed
    // What is led on is no copy.
    const isNeedless = !request.isLedOn && strangers.isNeedless(typedBy(cause))
    if (isNeedless || (isHabit && !cause.isTyping)) return void waiting.drop()
    const letOut: Waiting['letOut'] = (out) => {
      // Whoever has read that it is none of theirs knows nothing of what is typed next.
      if (out?.isDeed !== false) strangers.meet(request.url)
      return waiting.letOut(out)
    }
    askOnce(cause, { ...weighed, waiting: { ...waiting, letOut } })
  }

  /** Many pages fetch a link ahead before it is followed. What a page says all the time, or asks for once it has come, is none of that. */
  function goOn(cause: Cause, one: One, isRead = false, isPart = false): void {
    const { weighed, isHabit } = one
    const { request, content, waiting, refusal } = weighed
    if (request.isAhead) return void waiting.letOut()
    const hasLedOn = !cause.isKept && placeOf(addressNow()) !== placeOf(cause.page.url)
    const copied = waiting.answerWith && !isHabit && !hasLedOn && !cause.isByPage ? copiedBy(weighed) : undefined
    if (copied) return void departures.follow(copied, waiting)
    // What the user has said no to stays so, however harmless another button makes it look.
    const isAnswered = refusal?.order !== undefined || questions.hasYes({ request, content })
    if (isAnswered || !isRead) askOnce(cause, weighed, isPart ? { ...alone, isPart } : alone)
    else letOutRead(cause, one)
  }

  function letOutRead(cause: Cause, { weighed, isHabit }: One): void {
    const { request, content, waiting, sentAt } = weighed
    if (waiting.isLost?.()) readAndLost.add(content)
    // So it does with what it had begun to say before the press.
    if (cause.isByPage || (!isAtOnce(cause.at, sentAt) && habits.hasBegun(request))) habits.note(request)
    const isNews = request.method !== 'GET' || !departures.ofPress(cause.at)
    // It goes on with what the user has agreed to.
    if (!isHabit && isNews && questions.useLatestYes(weighed, cause)) return
    if (request.method === 'GET' || isHabit) return void waiting.letOut()
    hasSaidMore ||= siteOf(cause.page.url) === siteOf(request.url)
    if (cause.isByPage || request.way === 'beacon') return void waiting.letOut()
    void departures.send(waiting, content, { ...whatOf(request, cause), id: nextId(), weight: 'look', question: '' })
  }

  /** The browser may tell of a new address a moment after what the new page asks for, and the page send more beside it. */
  function settle(cause: Cause, weighed: Weighed, goOn: () => void): void {
    settling += 1
    setTimeout(() => {
      settling -= 1
      if (!hands.areUsers()) return goOn()
      refusals.add(refusedOf(cause, weighed.request, weighed.content, habits))
      weighed.waiting.drop()
    }, settlingMs)
  }

  /** Whoever can read is asked first, also where by its address it only shows something. */
  function askTogether({
    cause,
    isByPage,
    isSince,
    words,
    news,
    isKnown,
    isAgain,
    main: { weighed },
    others,
  }: Together): number | undefined {
    const told = isByPage || cause.isScrolled || cause.isParting ? tellingIn(news, cause) : []
    // “Save” may only be how a page was left, and then its address alone tells what that does.
    const isMute = cause.isParting && told.length === 0 && weighed.request.values.length === 0
    const said = isMute ? [plainAddress(weighed.request.url)] : told
    const more = {
      isShown: isByPage || weighed.request.method === 'GET' || weighed.request.way === 'beacon',
      isKnown,
      isAgain,
      isByPage,
      isSince,
      words: isSince ? news.join('\n') : isByPage || cause.isParting || isAgain ? words : '',
      said,
      others: others.map((one) => one.weighed.request),
    }
    askOnce(cause, weighed, more)
    return questions.about(weighed.content)
  }

  /** What the latest press has sent already, and this only says once more: one yes is for one of them. */
  function copiedBy({ content, sentAt }: Weighed): Gone | undefined {
    const before = departures.deed(content)
    return before?.answeredAt && sentAt - Math.max(before.answeredAt, reachedAt) > copies ? undefined : before
  }

  /** The user is asked, unless the answer is known. */
  function askOnce(cause: Cause, weighed: Weighed, more?: Besides): void {
    const { request, waiting } = weighed
    if (staysToo(cause, weighed)) return
    // Many pages fetch a link ahead as soon as it is pointed at.
    if (questions.join(weighed)) return
    const begunBy = presses.begunBy(cause, request)
    const copied = copiedBy(weighed)
    if (copied) return void departures.follow(copied, waiting)
    questions.ask(weighed, begunBy, more)
  }

  /** What was refused there goes by no other way. It may as well be a sign of life, so it isn't refused for good. */
  function staysToo(cause: Cause, { request, content, waiting }: Weighed): boolean {
    const refusal = presses.refusedAs(cause, request, content)
    if (!refusal) return false
    refusedAgain.stay({ ...refusal, content }, waiting, cause)
    return true
  }

  const saysAnything = (away: KeptAway) =>
    away.isCookie === true && headersTold({ url: addressNow(), news: [cookieIn(away)] }).length > 0

  /** What has come of a no may go out with the next page, be it the next day. */
  function noteKept({ text, isCookie }: Pick<KeptAway, 'text' | 'isCookie'>): void {
    const url = addressNow()
    if (!isCookie && refusals.all().length > 0 && /^https?:/.test(url))
      refusals.noteKept(contentOf(unpack('request', 'POST', url, text)))
  }

  /** What a page has asked for or told before anything was pressed it goes on with by itself, be it with other numbers. */
  const isOwnTalk = (cause: Cause, it: Sending) =>
    isForetold(cause, it) ||
    (readFirst.isAlone(cause) && (readFirst.wasRead(cause, it) || (headersTold(it).length === 0 && habits.hasSaid(it))))

  /** Nobody will read it any more, and the page would tell the user that it has lost its connection. */
  function passOwnTalk(): void {
    readFirst.pass(isOwnTalk, ({ weighed }, question) => {
      const copies = question === undefined ? [weighed.waiting] : questions.take(question)
      for (const waiting of copies) void waiting.letOut()
    })
  }

  function leave(isPress = true): void {
    passOwnTalk()
    presses.leave()
    hands.use(isPress)
    departures.forget()
    questions.drop()
    readFirst.forget()
    hasSaidMore = false
  }

  /** What somebody has read of a press, or of a page, holds for all that was told with it. */
  async function answerTogether(id: number, given: SayAhead, together: Together): Promise<HeldAnswered['came']> {
    const { cause, isByPage, isSince, main, others } = together
    const say = sayOf(given)
    const isLook = say === 'look'
    if (isLook && given !== 'pass' && (await readFirst.hasTurned(id))) {
      // What has joined its question waits for the next one.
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
    // The page had given up and sent it once more by itself, which has gone in its place.
    return came === 'again' && !questions.hasYes(main.weighed) ? 'out' : came
  }

  return {
    begin(press) {
      const { order = '' } = press
      isAtRest = false
      readAndLost.clear()
      ahead.begin(press)
      presses.begin(press)
      if (order !== hands.order()) {
        strangers = openStrangers()
        hasSaidMore = false
      }
      strangers.learn(press.filled, press.page.elements)
      hands.assist(order, press.page.url)
      refusedAgain.forgetTold()
      departures.begin()
    },
    aim: () => ahead.aim(false),
    touch(shown) {
      reachedAt = Date.now()
      ahead.aim(true)
      return presses.touch(shown)
    },
    latest: presses.latest,
    comeOf: presses.comeOf,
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
    learn: habits.learn,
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
      // It may also have been stopped on its way.
      if (!refusals.findAlike(contentOf(request), kindOf(request))) habits.note(request)
    },
    arrive(at) {
      presses.arrive(at)
      hands.renew(at)
      refusedAgain.forgetTold()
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
    foresee: ahead.ask,
    stayed: refusedAgain.told,
    sent: departures.all,
    hasSaidMore: () => hasSaidMore,
    async answer(id, given) {
      if (ahead.isAbout(id)) return ahead.answer(given)
      const say = sayOf(given)
      const together = readFirst.waitingFor(id)
      const came = refusedAgain.answer(id, say)
      const answered = came ?? (await (together ? answerTogether(id, given, together) : questions.answer(id, say)))
      if (say === 'no') presses.kept().forEach(noteKept)
      return answered
    },
  }
}

/** As it is told where it goes along. */
const cookieIn = ({ text }: KeptAway) => text.replace(/;.*/s, '').replace('=', ': ')

const sayOf = (given: SayAhead): Say => (given === 'seen' || given === 'pass' ? 'look' : given)

/** Whether the latest press may be made at once. Else somebody reads first what comes of it. */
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
