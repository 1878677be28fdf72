import { placeOf } from '#rules/pages/browser-address'
import type { Habits } from '#rules/pages/sent-all-the-time'
import { siteOf } from '#rules/pages/site-of'
import { isAtOnce, type Presses } from './begun-by'
import { type Cause, whatOf } from './causes'
import type { One } from './read-as-one'
import type { RefusedAgain } from './refused-again'
import { alone, type Besides, nextId, type WaitingQuestions, type Weighed } from './waiting-questions'
import type { Departures, Gone } from './what-has-left'

/**
 * The last steps of a request's way. Either a model has read what it belongs to, or no model was to read it.
 *
 * 1. `goOn`: what was read as harmless leaves by `letOutRead`, unless the user has refused it before. All else comes to `askOnce`.
 * 2. `askOnce`: the user is asked, unless they have answered the same already.
 */
export interface LeaveOrAsk {
  /** Another thing is done in the page. */
  begin(): void
  /** The control of the latest press is reached only now. */
  reach(): void
  /** The user has given another order, or has the page. */
  beginOrder(): void
  /** `isRead`: a model has read it as harmless. `isPart`: it belongs to what the user has agreed to. */
  goOn(cause: Cause, one: One, isRead?: boolean, isPart?: boolean): void
  askOnce(cause: Cause, weighed: Weighed, more?: Besides): void
  /** The same was read as harmless when its page had given up waiting. True once: the control was pressed again for it. */
  takeRead(content: string): boolean
  /** For this order of the user, a site has heard more after a press than `Departures` lists. */
  hasSaidMore(): boolean
}

interface Surroundings {
  questions: WaitingQuestions
  departures: Departures
  refusedAgain: RefusedAgain
  presses: Presses
  habits: Habits
  addressNow(): string
}

/** In milliseconds. So long after its answer, and after the press itself, the same request counts as a copy and not as a second order. */
const copies = 3000

export function openLeaveOrAsk(given: Surroundings): LeaveOrAsk {
  const { questions, departures, refusedAgain, presses, habits, addressNow } = given
  let reachedAt = 0
  let hasSaidMore = false
  /**
   * Some requests stop their whole page until they are answered, so the browser fails them while a model still reads. By their content, those that were
   * harmless.
   */
  const readAndLost = new Set<string>()

  function goOn(cause: Cause, one: One, isRead = false, isPart = false): void {
    const { weighed, isHabit } = one
    const { request, content, waiting, refusal } = weighed
    if (request.isAhead) return void waiting.letOut()
    // Many pages fetch a link before it is followed, and then once more: the second request gets the answer of the first. That doesn't hold for what a page
    // says
    // all the time, nor for what the next page asks for.
    const hasLedOn = !cause.isKept && placeOf(addressNow()) !== placeOf(cause.page.url)
    const copied = waiting.answerWith && !isHabit && !hasLedOn && !cause.isByPage ? copiedBy(weighed) : undefined
    if (copied) return void departures.follow(copied, waiting)
    // What the user has refused stays refused, however harmless another button makes it look.
    const isAnswered = refusal?.order !== undefined || questions.hasYes({ request, content })
    if (isAnswered || !isRead) askOnce(cause, weighed, isPart ? { ...alone, isPart } : alone)
    else letOutRead(cause, one)
  }

  function letOutRead(cause: Cause, { weighed, isHabit }: One): void {
    const { request, content, waiting, sentAt } = weighed
    if (waiting.isLost?.()) readAndLost.add(content)
    // The page sends this by itself, or had begun to before the press.
    if (cause.isByPage || (!isAtOnce(cause.at, sentAt) && habits.hasBegun(request))) habits.note(request)
    const isNews = request.method !== 'GET' || !departures.ofPress(cause.at)
    // Where the user has agreed to this press, it leaves as a part of that, and the report tells what its site has answered.
    if (!isHabit && isNews && questions.useLatestYes(weighed, cause)) return
    if (request.method === 'GET' || isHabit) return void waiting.letOut()
    hasSaidMore ||= siteOf(cause.page.url) === siteOf(request.url)
    if (cause.isByPage || request.way === 'beacon') return void waiting.letOut()
    void departures.send(waiting, content, { ...whatOf(request, cause), id: nextId(), weight: 'look', question: '' })
  }

  function askOnce(cause: Cause, weighed: Weighed, more?: Besides): void {
    const { request, waiting } = weighed
    if (staysToo(cause, weighed)) return
    if (questions.join(weighed)) return
    const begunBy = presses.begunBy(cause, request)
    const copied = copiedBy(weighed)
    if (copied) return void departures.follow(copied, waiting)
    questions.ask(weighed, begunBy, more)
  }

  /** The user has refused the press, and the page tries to send it by another way. This may be a mere sign of life, so it isn't refused for good. */
  function staysToo(cause: Cause, { request, content, waiting }: Weighed): boolean {
    const refusal = presses.refusedAs(cause, request, content)
    if (!refusal) return false
    refusedAgain.stay({ ...refusal, content }, waiting, cause)
    return true
  }

  /** The latest press has sent the same already, and one yes lets out one thing. */
  function copiedBy({ content, sentAt }: Weighed): Gone | undefined {
    const before = departures.deed(content)
    return before?.answeredAt && sentAt - Math.max(before.answeredAt, reachedAt) > copies ? undefined : before
  }

  return {
    begin: () => readAndLost.clear(),
    reach() {
      reachedAt = Date.now()
    },
    beginOrder() {
      hasSaidMore = false
    },
    goOn,
    askOnce,
    takeRead: (content) => readAndLost.delete(content),
    hasSaidMore: () => hasSaidMore,
  }
}
