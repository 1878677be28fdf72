import { isPlainOrder } from '#rules/pages/binding-labels'
import { isLastChoice, speaksOfDeed } from '#rules/pages/deed-facts'
import { unsaidFigures } from '#rules/pages/figures'
import type { Press } from '#rules/pages/press'
import { onlyGoesOn, questionOf } from '#rules/pages/question-before-sending'
import { holds, kindOf, type Sending } from '#rules/pages/read-request'
import type { Habits } from '#rules/pages/sent-all-the-time'
import { clueOf } from '#rules/pages/shown-to-reader'
import { siteOf } from '#rules/pages/site-of'
import { isKey, plain } from '#rules/pages/site-words'
import { goesAlong, headersTold } from '#rules/pages/what-is-sent'
import { oneLine } from '#rules/text'
import type { Asked, HeldAnswered, HeldSending } from '#rules/wire/live-view-routes'
import type { Hands } from '../as-whom/who-acts'
import { askedWith } from './asked-with'
import { isAtOnce, type Presses } from './begun-by'
import { type Cause, onlyLeads, refusedOf, whatOf } from './causes'
import { coveredBy, isPress, saysOnlyWhen, type Wish, wayFor, type Yes } from './covered-by-yes'
import type { Departures, Gone, Told, Waiting } from './what-has-left'
import { countOf, isUnanswered, nameOf, type Refusals, type Refused, wayOf } from './what-was-refused'

/**
 * The questions that wait for an answer, each about something that a page wants to send.
 *
 * 1. `ask` finds out whether the latest yes holds for it as well (`covered-by-yes.ts`). If not, it becomes a question.
 * 2. The app has a model read the question, and asks the user where that finds a deed (`src/browser/run/ask-before-sending.ts`).
 * 3. `answer` lets it out, or drops it and remembers the no.
 */
export interface WaitingQuestions {
  /** Unless the latest yes holds for this, too. */
  ask(weighed: Weighed, cause: Cause, more?: Besides): void
  /** The number of the question about this. */
  about(content: string): number | undefined
  /** Ends a question without an answer, and gives all that has waited for it. */
  take(id: number): Waiting[]
  /** True where the same waits already. Then this waits with it. */
  join(weighed: Weighed): boolean
  /** The user has said yes to this, when its page had given up. */
  hasYes(weighed: Pick<Weighed, 'request' | 'content'>): boolean
  /** Lets it out by such a yes, once. False where there is none. */
  useYes(weighed: Weighed): boolean
  /** A model has read it as harmless. If it belongs to what the user has agreed to last, it leaves as a part of that. Else this gives false. */
  useLatestYes(weighed: Weighed, cause: Cause): boolean
  all(): HeldSending[]
  /** The user has said yes to this in another frame of the page, which has a gate of its own. */
  hearYes(asked: Asked, isShown?: true): void
  /** Nobody is there to answer any more. What has waited isn't sent. */
  drop(): void
  /** "again": the page had given up, so the control has to be pressed once more, which asks nothing. */
  answer(id: number, say: Say): Promise<HeldAnswered['came']>
}

/** “later”: the user has said something else, and may be asked again. “look”: a model has read that it only looks something up. */
export type Say = 'yes' | 'no' | 'later' | 'look'
/** The answers about a press that isn't made yet. “seen”: a look as the page stands now. “pass”: no model has read it, so all that it sends is asked about. */
export type SayAhead = Say | 'seen' | 'pass'

/** Something that a page wants to send. */
export interface Weighed {
  request: Sending
  /** All that is in it. */
  content: string
  waiting: Waiting
  /** Until it is answered, half a minute may go by. */
  sentAt: number
  /** What the user has refused before, if this would send it. */
  refusal?: Refused | undefined
  /** Another site would get to know by it who the user is. */
  isGivenAway?: HeldSending['isGivenAway']
}

/** What a model that reads the question has to know besides the request. */
export interface Besides {
  /** By its address it only shows something. */
  isShown: boolean
  /** All of it was read before. */
  isKnown?: boolean
  /** Its page was read before, when it said something else. */
  isAgain?: boolean
  /** It goes on by itself with the next ones of a row. */
  isInRow?: boolean
  /** Its page says something else each time that it was read, so the user decides. */
  isRestless?: boolean
  /** A model has just read that it belongs to what the user has agreed to. */
  isPart?: boolean
  /** The page sends it by itself, and may say something else by now. */
  isByPage: boolean
  /** The user has said yes to the press, so that only what the page says since then counts. */
  isSince: boolean
  /** All that stands there by now, where that isn't what stood there before. */
  words: string
  /** What it says by now of an order or a price, or else the little that is new there. */
  said: readonly string[]
  /** They leave together with it. */
  others: readonly Sending[]
  /** What the press will send if it goes on as before (`next-number.ts`). */
  next?: readonly (readonly string[])[]
}

export const alone: Besides = { isShown: false, isByPage: false, isSince: false, words: '', said: [], others: [] }

interface Question extends HeldSending, Wish {
  asked: Asked
  /** What waits for the same answer, and was read with it. */
  others: readonly Sending[]
  /** As it is kept should nobody say yes. */
  refused: Refused
  sentAt: number
  /** Its copies: a page that gets no answer sends the same again. */
  waiting: Waiting[]
}

type Agreed = Pick<Question, 'request' | 'content' | 'told' | 'waiting'>

interface Surroundings {
  departures: Departures
  refusals: Refusals
  presses: Presses
  habits: Habits
  hands: Hands
  /** There is a new question. */
  onNews(): void
}

/** One count for all pages, so that no two questions have the same number. */
let lastId = 0
/** Goes on after a number that no other page gives. */
export function countFrom(id: number = lastId): void {
  lastId = id
}
export function nextId(): number {
  lastId += 1
  return lastId
}

export function openQuestions(given: Surroundings): WaitingQuestions {
  const { departures, refusals, presses, habits, hands, onNews } = given
  let questions: Question[] = []
  /** One press may send several things. So the latest yes may hold for more than one of them. */
  let latestYes: Yes | null = null
  /** By their questions, when the presses were made that the user had agreed to. */
  const agreedPresses = new Map<string, number>()
  /** By content: the user has said yes, but the page had given up waiting. Such a yes lets out the same once, for the same order of the user. */
  const unusedYeses = new Map<string, Told & { order: string; content: string }>()
  /** With headers, cookies and files: these may say something else the second time. */
  const wholeOf = ({ request, content }: Pick<Weighed, 'request' | 'content'>) =>
    [withoutKeys(content), request.files, ...goesAlong(request)].join('\n')
  const unusedYes = (whole: string) => {
    const yes = unusedYeses.get(whole)
    return yes?.order === hands.order() ? yes : undefined
  }

  /**
   * It only counts the click: the page sends such messages all the time, and this one says nothing of what was pressed or typed. An order would have to say
   * that.
   */
  const onlyCounts = (it: Sending, { label, filled }: Press): boolean =>
    it.way === 'beacon' &&
    habits.kinds().includes(kindOf(it)) &&
    ![label, ...filled.map(([, text]) => text)].some((text) => holds(it, text))

  const agreedIn = (wish: Wish) => coveredBy(latestYes, wish, { departures, hands })

  /** The user has said yes to the same when the page had given up: the number of that question. Not if this has another price, day or hour. */
  function takeYes(
    weighed: Pick<Weighed, 'request' | 'content'>,
    asked: Asked,
    { at, page }: Cause,
  ): number | undefined {
    const whole = wholeOf(weighed)
    const yes = unusedYes(whole)
    unusedYeses.delete(whole)
    // Two requests may differ by a key alone, and be about two pictures with a “Delete” below each. So the control has to be the only one of its name.
    const isAgain = yes?.question === questionOf(asked) && countOf(asked.label, page.elements) < 2
    const isSame = yes?.content === weighed.content || yes?.pressedAt === at || isAgain
    return yes && isSame && unsaidFigures(asked.lines, yes.question).length === 0 ? yes.id : undefined
  }

  /** From the moment of the question it counts as refused, until there is a yes. If the user has refused it before, that no goes on, with its control. */
  function refusedUntilYes({ request, content, refusal }: Weighed, cause: Cause, isOpen: boolean): Refused {
    const refused = { ...refusedOf(cause, request, content, habits), ...(isOpen && { isOpen: true as const }) }
    if (refusal?.order === undefined) return refused
    const labels = [refusal, cause].flatMap(({ label, either }) => either ?? label)
    return { ...refused, order: refusal.order, either: [...new Set(labels)] }
  }

  /** What the user should hear of earlier: the same has left already, or they have refused it before. */
  function historyOf(
    { request, content, refusal }: Weighed,
    { question, pressedAt }: Told,
    { isSince }: Besides,
  ): Pick<HeldSending, 'before' | 'declined'> {
    // The same press asks the same question again. It may want to buy a second thing without saying which.
    const isSecond = latestYes?.pressedAt === pressedAt && latestYes.question === question
    const sameAt = isSecond ? pressedAt : (agreedPresses.get(question) ?? 0)
    const same = departures.before(content)
    // If it has waited for that yes as well, it is the next of several things, and not the same once more.
    const isNext = !same && isSecond && latestYes?.others.includes(request)
    // What the page adds by itself after a yes isn't the same once more either.
    const gone = same ?? (isSince ? undefined : departures.ofPress(sameAt))
    const before = gone && { before: isNext ? ('next' as const) : fateOf(gone) }
    if (refusal?.order === undefined) return { ...before }
    return refusal.order === hands.order() ? { before: 'denied' } : { ...before, declined: nameOf(refusal) }
  }

  /** What the page wants, as the user would be asked about it. `isAgreedBefore`: they have said yes to just that, when the page had given up. */
  function wishFor(
    { request, content }: Weighed,
    cause: Cause,
    pressed: Cause,
    { isShown, isKnown, isPart, isSince, words, said, others }: Besides,
  ): { wish: Wish; isAgreedBefore: boolean } {
    // After a yes to the press, only a price or an order is something new.
    const news = latestYes?.pressedAt === cause.at && !isSince ? said.filter(speaksOfDeed) : said
    const known = askedWith(request, pressed, news, words)
    const early = cause.isParting ? known.lines.filter((line) => said.includes(line)) : []
    const asked = {
      ...known,
      ...(early.length > 0 && { early }),
      ...(cause.either && { label: cause.label }),
    }
    const yes = takeYes({ request, content }, asked, cause)
    const told: Told = {
      ...whatOf(request, cause),
      ...{ id: yes ?? nextId(), weight: 'deed', question: questionOf(asked) },
      ...(request.method === 'GET' && asked.does === 'acts' && { isLink: true }),
      ...(isShown && { isShown }),
    }
    const { headings = [] } = pressed.page
    const isCount = onlyCounts(request, pressed)
    const isOneOfMany = cause.hasReader && (others.length > 0 || departures.hasOrdered(cause.at))
    const wish = {
      ...{ request, content, told, asked, headings },
      ...((isKnown || isPart) && { isKnown: true as const }),
      ...(isOneOfMany && { isOneOfMany: true as const }),
      ...(isCount && { isCount: true as const }),
    }
    return { wish, isAgreedBefore: yes !== undefined }
  }

  /** What a model hears that reads this before the user is asked. Without `isOpen` the user is asked in any case (`isSure`). */
  function forReader(
    request: Sending,
    pressed: Cause,
    isOpen: boolean,
    { isShown, isKnown, isAgain, isByPage, isSince, isInRow, words, others, next = [] }: Besides,
  ): Partial<HeldSending> {
    const isCount = (one: Sending) => onlyCounts(one, pressed)
    const isToOthers = ({ way, url }: Sending) => way === 'beacon' && siteOf(url) !== siteOf(pressed.page.url)
    const clue = clueOf(request, isSince ? withoutWords(pressed) : pressed, others, words)
    // The model has to know what the user has agreed to, to tell whether this belongs to it.
    const agreed = isSince && latestYes ? [`Agreed to before: ${latestYes.asked.lines.join(' / ')}`] : []
    return {
      clue: [isInRow ? clue.replace(/^(?=Sent: )/m, goesOn) : clue, ...next.map(toldNext), ...agreed].join('\n'),
      ...(!isOpen && { isSure: true }),
      ...(isOpen && isShown && { isShown }),
      ...(isKnown && { isKnown }),
      ...(isOpen && isByPage && { isByPage }),
      ...(isSince ? { isSince } : isAgain && { changes: 1 }),
      ...([request, ...others].every((one) => headersTold(one).length === 0 && habits.hasBegun(one)) && {
        hasBegun: true,
      }),
      ...(pressed.isPictured && !isByPage && { isPictured: true }),
      // Only a link, or the page itself, merely asks for another page. A form does so too, but may take a seat by that.
      ...((isByPage || onlyLeads(pressed)) &&
        [request, ...others.filter((one) => !isCount(one))].every(isPage) && { isPage: true }),
      ...([request, ...others].every(isCount) && { isCount: true }),
      ...([request, ...others].every(saysOnlyWhen) && { saysOnlyWhen: true }),
      ...([request, ...others].every((one) => isToOthers(one) || (isPage(one) && onlyLeads(pressed))) && {
        isRecorded: true,
      }),
    }
  }

  /**
   * One yes lets out one request, and its copies get the same answer. On the server that is the first one that still waits. In the user's own Chrome copies
   * can't be answered, and a page only listens to its latest request, so that is taken. False when the page has given up on all of them.
   */
  async function letOutOne({ request, waiting, content, told }: Agreed): Promise<boolean> {
    refusals.allow(content)
    // The question was about a press, which may now be made. No request has left by that.
    if (isPress(request)) return (await Promise.all(waiting.map((press) => press.letOut()))).every(Boolean)
    while (waiting.length > 0) {
      const next = waiting.at(-1)!.answerWith ? waiting.shift()! : waiting.pop()!
      const gone = await departures.send(next, content, told)
      if (!gone) continue
      for (const copy of waiting) departures.follow(gone, copy)
      return true
    }
    unusedYeses.set(wholeOf({ request, content }), { ...told, content, order: hands.order() })
    return false
  }

  /** If the page has given up on this request, it may have sent the same anew since. Then the yes lets out that one. */
  async function letOutNext(one: Agreed): Promise<void> {
    if (await letOutOne(one)) return
    const whole = wholeOf(one)
    const isAnew = (other: Question) => wholeOf(other) === whole && other.told.pressedAt === one.told.pressedAt
    const next = questions.find(isAnew)
    if (!next) return
    questions = questions.filter((other) => other !== next)
    unusedYeses.delete(whole)
    await letOutNext(next)
  }

  async function letOut(one: Question): Promise<boolean> {
    const { told, question, asked, request, content, others } = one
    const { pressedAt, isShown } = told
    const values = new Set(request.values.map(([, value]) => value))
    if (!one.isMore)
      latestYes = {
        ...{ pressedAt, question, asked, others, values, ways: [wayFor(request, content)] },
        ...(isShown && { isShown }),
      }
    const [isOut] = await Promise.all([letOutOne(one), letOutAlike()])
    return isOut
  }

  async function letOutAlike(): Promise<void> {
    const alike: Question[] = []
    for (const one of questions.filter(({ isMore, isSince }) => !isMore && !isSince)) {
      const agreed = agreedIn(one)
      if (agreed === 'all') alike.push(one)
      else if (agreed) one.isMore = true
    }
    questions = questions.filter((other) => !alike.includes(other))
    await Promise.all(alike.map(letOutOne))
  }

  async function letOutAsLook({ request, content, sentAt, told, waiting }: Question): Promise<boolean> {
    if (!isAtOnce(told.pressedAt, sentAt)) habits.note(request)
    refusals.allow(content)
    const look = { ...told, weight: 'look', question: '' } as const
    const areOut = await Promise.all(waiting.map((copy) => departures.send(copy, content, look)))
    return areOut.some(Boolean)
  }

  /** Remembers the answer for messages that go beside an order: the user isn't asked about each of them (`answerTo`). */
  function noteAnswer({ request, others, isMore, isByPage }: Question, say: 'yes' | 'no'): void {
    if (isMore || isByPage) for (const it of [request, ...others]) habits.noteAnswer(it, say, hands.order())
  }

  /** Drops the other questions of that press as well, if they are about the same. The page may have worded it anew meanwhile. */
  function refuse(one: Question): void {
    const refused = { ...one.refused, order: hands.order() }
    presses.refuse(refused)
    refusals.add(refused)
    const isSame = ({ refused, question, content }: Question) =>
      refused.at === one.refused.at && (question === one.question || wayOf(content) === wayOf(one.content))
    questions.filter(isSame).forEach(dropCopies)
    questions = questions.filter((other) => !isSame(other))
  }

  return {
    ask(weighed, cause, besides = alone) {
      const { request, content, waiting, refusal } = weighed
      const { label, either } = cause
      // Either of two presses may have begun it. The surroundings of the latest one tell of both.
      const pressed = either ? { ...cause, label: either[1] } : cause
      const { wish, isAgreedBefore } = wishFor(weighed, cause, pressed, besides)
      const { told, asked, headings } = wish
      // A yes can't be for something that the page has only said since. So a model reads that first.
      const isNews = besides.isSince && besides.words !== ''
      const agreed = isAgreedBefore ? 'all' : isNews ? null : agreedIn(wish)
      if (agreed === 'all') {
        // The page may go on sending the same, as one does that tells its whole state all the time. After this yes, that counts as an order again.
        if (!isPress(request)) habits.agree(request)
        if (isAgreedBefore) return void letOutNext({ request, content, told, waiting: [waiting] })
        return void (isPress(request) ? waiting.letOut() : departures.send(waiting, content, told))
      }
      // A refusal without an answer only had to wait, and the user has never said no to it.
      const isRefused = refusal !== undefined && !isUnanswered(refusal)
      // The control is called an order and nothing else, such as “Buy now”. Then the user is asked, whatever a model reads there.
      // Once they have said yes to it, most of what else comes of it is no order.
      const isAgreed = latestYes?.pressedAt === told.pressedAt
      const mayOrder = request.method !== 'GET' && !isPress(request) && !besides.isByPage && !isAgreed
      const isOrder = mayOrder && isPlainOrder(pressed.label)
      // So they are where another site would learn who they are: the page can't tell what that site makes of it.
      const isOpen = !isRefused && !isOrder && !besides.isRestless && weighed.isGivenAway !== true
      const refused = refusedUntilYes(weighed, cause, isOpen && besides.isShown)
      // The answer is kept for the next ones (`noteAnswer`), so whoever gives it has to know that.
      const isRepeated = (agreed !== null || besides.isByPage) && [request, ...besides.others].some(habits.holdsForNext)
      questions.push({
        ...{ request, told, id: told.id, label, question: told.question, asked, headings, content, refused },
        ...{ others: besides.others, waiting: [waiting], sentAt: weighed.sentAt },
        ...(either && { either }),
        ...(agreed && { isMore: true as const }),
        ...(weighed.isGivenAway && { isGivenAway: weighed.isGivenAway }),
        ...forReader(request, pressed, isOpen, { ...besides, isInRow: isRepeated || besides.isInRow === true }),
        ...(isRepeated && { isRepeated }),
        ...(isOpen && !weighed.isGivenAway && !isNamesake(label)
          ? { kind: `${label} ${kindOf(request)}`, isForAll: true }
          : { kind: kindOf(request) }),
        ...(!agreed && historyOf(weighed, told, besides)),
      })
      refusals.add(refused)
      onNews()
    },
    about: (content) => questions.find((one) => one.content === content)?.id,
    take(id) {
      const one = questions.find((other) => other.id === id)
      questions = questions.filter((other) => other !== one)
      if (one) refusals.allow(one.content)
      return one?.waiting ?? []
    },
    join({ content, request, waiting }) {
      const isSame = ({ besides, files }: Sending) => besides === request.besides && files === request.files
      const same = questions.find((one) => one.content === content && isSame(one.request))
      same?.waiting.push(waiting)
      return same !== undefined
    },
    hasYes: (weighed) => unusedYes(wholeOf(weighed)) !== undefined,
    useYes({ request, content, waiting }) {
      const whole = wholeOf({ request, content })
      const yes = unusedYes(whole)
      if (yes?.content !== content) return false
      const { order, content: _, ...told } = yes
      void departures.send(waiting, content, told)
      return unusedYeses.delete(whole)
    },
    useLatestYes(weighed, cause) {
      const { request, content, waiting } = weighed
      if (latestYes?.pressedAt !== cause.at) return false
      const { wish } = wishFor(weighed, cause, cause, alone)
      // If nothing has left since the yes, this is what the user has agreed to.
      if (agreedIn(wish) !== 'all' && departures.ofPress(cause.at)) return false
      habits.agree(request)
      void departures.send(waiting, content, wish.told)
      return true
    },
    all: () =>
      questions.map(({ request, told, content, headings, refused, others, waiting, sentAt, ...shown }) => shown),
    hearYes(asked, isShown) {
      // The press is made only now, and what this page sends is told by that moment as well.
      if (isShown && asked.way === 'press') {
        presses.touch()
        presses.foresee('agreed')
      }
      const pressedAt = presses.latest()?.at
      if (pressedAt === undefined) return
      // One yes lets out each kind of request once, also if the first one has left from another frame.
      const { ways, values } = latestYes?.pressedAt === pressedAt ? latestYes : { ways: [], values: new Set<string>() }
      const yes: Yes = { pressedAt, question: questionOf(asked), asked, others: [], ways, values, isOfFrame: true }
      latestYes = { ...yes, ...(isShown && { isShown }) }
      if (isShown) agreedPresses.set(yes.question, pressedAt)
      void letOutAlike()
    },
    drop() {
      unusedYeses.clear()
      agreedPresses.clear()
      for (const one of questions.splice(0)) {
        // It may be a mere look-up, and the user hasn't said no. So it isn't kept as refused.
        if ((one.isForAll || one.refused.isOpen) && one.refused.order === undefined) refusals.allow(one.content)
        dropCopies(one)
      }
    },
    async answer(id, say) {
      const one = questions.find((other) => other.id === id)
      if (!one) return 'dropped'
      questions = questions.filter((other) => other !== one)
      if (say === 'yes' || say === 'no') noteAnswer(one, say)
      if (say === 'yes') {
        // What a page sends by itself goes on saying the same, and the yes holds for that too. For a press, the next one like it is a new order.
        if (!one.isByPage) habits.agree(one.request)
        return (await letOut(one)) ? 'out' : 'again'
      }
      if (say === 'look' && (!one.isSure || one.isMore)) {
        if (await letOutAsLook(one)) return 'out'
        // The page had given up. The press isn't made once more where another page has come, which may have a button of the same name, or where it was only
        // recorded.
        return presses.isUntouched() || one.request.way === 'beacon' ? 'dropped' : 'again'
      }
      if (say === 'no') refuse(one)
      dropCopies(one)
      return 'dropped'
    },
  }
}

/** Without keys: many a page makes a new one each time it tries, and no question shows them. */
const withoutKeys = (content: string) =>
  content.replace(/(?<==)\S+$/gm, (value) => (isKey(value) || /^0\.\d{6,}$/.test(value) ? '…' : value))

/** “The seventh photo books” holds for who only waits, too. */
const goesOn = 'Sent again and again by itself, with the next number each time, or the next picture\n'
const toldNext = (lines: readonly string[]) =>
  `Sent next, if it goes on as before: ${oneLine(lines.join(' / ')).replace(/^Sent: /, '')}`

const withoutWords = ({ kind, label, filled, page: { url } }: Cause): Press => ({
  ...{ kind, label, filled, around: '', page: { url, text: '' } },
})
const isPage = ({ way, method }: Sending) => way === 'page' && method === 'GET'
function dropCopies({ waiting }: Question): void {
  for (const copy of waiting) copy.drop()
}

/** Another control may have the same name and do something else: the next “Next” may order, and “10:00” may be that of another day. */
const isNamesake = (label: string) => label !== '' && (onlyGoesOn(label) || isLastChoice(plain(label)))

const fateOf = ({ status, isTaken }: Gone): NonNullable<HeldSending['before']> =>
  isTaken ? 'taken' : status ? 'refused' : 'unclear'
