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

/** The question about a press that isn't made yet. */
export interface Ahead {
  /** Something is done there, in place of what was asked about. */
  begin(press: Omit<Press, 'page'>): void
  /** What the latest press does is just being read, or somebody reads on to its control, or brings the mouse there. */
  isOnWay(): boolean
  /** The mouse is brought to its control, or has come there. */
  aim(isThere: boolean): void
  /** Lets it out at once where nobody reads first. `news` has come up since somebody has read it. */
  ask(press: Waiting, news?: string): void
  isAbout(question: number): boolean
  told(one: HeldSending): HeldSending
  answer(say: SayAhead): Promise<HeldAnswered['came']>
}

interface Surroundings {
  questions: WaitingQuestions
  presses: Presses
  refusals: Refusals
  reader(): Pick<ReadFirst, 'causeNow' | 'giveUp'>
}

/** In milliseconds, until what a press does is asked about before it is made. On a busy computer it takes long to read on to its control. */
const longestWay = 15_000
/** The same until it is made. */
const longestAim = 5000

export function openAhead({ questions, presses, refusals, reader }: Surroundings): Ahead {
  let ahead: number | undefined
  /** So often it was read, and something else has stood there then. */
  let changes = 0
  /** When somebody began to read on to its control. */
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
      // A link as well: a script of its page may do something else in its place.
      const isToRead = cause?.hasReader && (cause.kind === 'press' || cause.kind === 'code')
      if (!isToRead || !URL.canParse(cause.page.url)) return void waiting.letOut()
      // No page ever asks for anything so, and a no holds for this control alone.
      const request = {
        ...unpack('request', aPress, cause.page.url, ''),
        values: [['', typedBy(cause) ?? cause.label], ...(news ? [['now', news]] : [])],
      } as Sending
      const content = contentOf(request)
      const weighed = { request, content, waiting, sentAt: Date.now(), refusal: refusals.find(content) }
      // Whoever has said yes to it has read all that stood there then.
      const isSince = cause.isForeseen === 'agreed'
      const since = isSince && { isSince, words: news, said: tellingIn(linesIn(news), cause) }
      questions.ask(weighed, cause, { ...alone, isShown: true, ...since })
      ahead = questions.about(content)
      // The second time the mouse is on it already.
      presses.await(ahead !== undefined && changes === 0)
    },
    isAbout: (question) => question === ahead,
    told: (one) => (one.id === ahead ? { ...one, isAhead: true, ...(changes && { changes }) } : one),
    // It is made now, whatever the answer has taken.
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
      // What has come up since a yes takes nothing of it back.
      const isAgreed = say === 'yes' || presses.latest()?.isForeseen === 'agreed'
      if (isPress && say !== 'pass') presses.foresee(isAgreed ? 'agreed' : say === 'seen' ? 'seen' : 'read')
      // A look-up that was read is nothing that has left the page.
      if (say !== 'yes') for (const press of questions.take(id)) await press.letOut()
      const came = say === 'yes' ? await questions.answer(id, say) : 'out'
      if (say === 'yes' && isPress) questions.hearYes(asked, true)
      return came
    },
  }
}
