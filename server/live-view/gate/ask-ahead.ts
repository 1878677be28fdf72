import type { Press } from '#rules/pages/press'
import { aPress, contentOf, type Sending, unpack } from '#rules/pages/read-request'
import type { HeldAnswered, HeldSending } from '#rules/wire/live-view-routes'
import type { Presses } from './begun-by'
import { typedBy } from './causes'
import type { ReadFirst } from './read-first'
import { linesIn } from './said-lines'
import { tellingIn } from './telling-lines'
import { alone, type SayAhead, type WaitingQuestions } from './waiting-questions'
import type { Waiting } from './what-has-left'
import type { Refusals } from './what-was-refused'

/**
 * The question about a press that isn't made yet. What a press leaves in the browser, such as a cookie, may be sent later by a way that nobody can hold. So a
 * model reads first what the press does.
 */
export interface Ahead {
  /** Something else is done there, so the question is taken back. */
  begin(press: Omit<Press, 'page'>): void
  /** A model is reading the latest press, or the page is being scrolled to its control, or the mouse is on its way there. */
  isOnWay(): boolean
  /** The mouse sets out for the control, or has come there. */
  aim(isThere: boolean): void
  /** Asks about the latest press, or lets it out at once where no model reads there. `news`: what has come up since it was read. */
  ask(press: Waiting, news?: string): void
  isAbout(question: number): boolean
  told(one: HeldSending): HeldSending
  answer(say: SayAhead): Promise<HeldAnswered['came']>
}

interface Surroundings {
  questions: WaitingQuestions
  presses: Presses
  refusals: Refusals
  /** The press may end something that its site is listening to. */
  mayHangUp(): boolean
  reader(): Pick<ReadFirst, 'causeNow' | 'giveUp' | 'nextOf'>
}

/** In milliseconds, until what a press does is asked about before it is made. On a busy computer it takes long to read on to its control. */
const longestWay = 15_000
/** The same until it is made. */
const longestAim = 5000

export function openAhead({ questions, presses, refusals, mayHangUp, reader }: Surroundings): Ahead {
  let ahead: number | undefined
  /** How often the page has said something else once the press was read. */
  let changes = 0
  /** When the page began to be scrolled to the control. */
  let onWaySince = 0
  let aimedAt = 0
  return {
    begin(press) {
      if (ahead !== undefined) void questions.answer(ahead, 'later')
      ahead = undefined
      changes = 0
      aimedAt = 0
      onWaySince = press.isFurtherOn && press.hasReader ? Date.now() : 0
    },
    isOnWay: () => ahead !== undefined || Date.now() - onWaySince < longestWay || Date.now() - aimedAt < longestAim,
    aim(isThere) {
      aimedAt = isThere ? 0 : Date.now()
    },
    ask(waiting, news = '') {
      onWaySince = 0
      if (news) changes += 1
      const latest = presses.latest()
      const cause = latest && reader().causeNow(latest)
      // Links are read too: a script of the page may do something else in their place.
      const isToRead = cause?.hasReader && (cause.kind === 'press' || cause.kind === 'code')
      if (!isToRead || !URL.canParse(cause.page.url)) return void waiting.letOut()
      // The press is written down like a request, by a method that no page can use. So a no to it holds for this control alone.
      const request = {
        ...unpack('request', aPress, cause.page.url, ''),
        values: [['', typedBy(cause) ?? cause.label], ...(news ? [['now', news]] : [])],
      } as Sending
      const content = contentOf(request)
      const weighed = { request, content, waiting, sentAt: Date.now(), refusal: refusals.find(content) }
      // After a yes, the user has seen all that stood there then. Only `news` is left to read.
      const isSince = cause.isForeseen === 'agreed'
      const since = isSince && { isSince, words: news, said: tellingIn(linesIn(news), cause) }
      questions.ask(weighed, cause, { ...alone, isShown: true, next: reader().nextOf(cause), ...since })
      ahead = questions.about(content)
      // The second time the mouse is on the control already, and what the page sends may come of that.
      presses.await(ahead !== undefined && changes === 0)
    },
    isAbout: (question) => question === ahead,
    told: (one) =>
      one.id === ahead
        ? { ...one, isAhead: true, ...(changes && { changes }), ...(mayHangUp() && { mayHangUp: true }) }
        : one,
    // The press counts from now on, however long the answer has taken.
    async answer(say) {
      const one = questions.all().find(({ id }) => id === ahead)
      ahead = undefined
      presses.await(false)
      if (!one) return 'dropped'
      const { id, asked } = one
      const isRead = say === 'look' || say === 'seen'
      if (say !== 'yes' && say !== 'pass' && !isRead) {
        reader().giveUp(say)
        return questions.answer(id, say)
      }
      const isPress = asked?.way === 'press'
      if (isPress) presses.touch()
      // A yes still holds if something harmless has come up since.
      const isAgreed = say === 'yes' || presses.latest()?.isForeseen === 'agreed'
      if (isPress && say !== 'pass') presses.foresee(isAgreed ? 'agreed' : say === 'seen' ? 'seen' : 'read')
      // No request has left by this, so nothing is noted as sent.
      if (say !== 'yes') for (const press of questions.take(id)) await press.letOut()
      const came = say === 'yes' ? await questions.answer(id, say) : 'out'
      if (say === 'yes' && isPress) questions.hearYes(asked, true)
      return came
    },
  }
}
