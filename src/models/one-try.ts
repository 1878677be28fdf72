import { sessionState20 } from '#kit/notices'
import { questionPlace } from '#models/earlier-messages'
import { classifyError72, isNetworkShaped72, noteCircuit85, providerFailure } from '#models/failures'
import { isProviderNotice66 } from '#models/provider-notices'
import { isProviderErrorRefusal81, isTaskRefusal } from '#models/reply-guards'
import type {
  Answer,
  Attempt,
  FailureClass,
  Leg,
  ModelCall,
  Payload,
  ProviderFailure,
  Spent,
  Walk,
} from '#models/types'
import { type StallRecord, stallArm, stallClear } from '#rules/answers/stall'
import { cut, messageOf, oneLine } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'

/** The passes end after the window; the rest of the time is kept for the last ways out. */
export const W72 = PATIENCE.page.tries
export const D72 = PATIENCE.page.turn

const mostCalls = 11
/** Once a turn has spent this on calls that gave no answer, nobody is asked anew: the user is told. */
const enough: Spent = { calls: 8, ms: 30_000 }

export function mayGoOn({ calls, ms }: Spent = { calls: 0, ms: 0 }): boolean {
  return calls < enough.calls && ms < enough.ms
}

export interface Order {
  leg: Leg
  payload: Payload
  /** Which of the two times bounds it. */
  until: typeof W72 | typeof D72
  /** Asks otherwise than the leg does by itself. */
  ask?(call: ModelCall): Promise<Answer>
  cap?: number
  /** The name that the record gets, when that is not the leg's own. */
  recordedAs?: Leg['id']
  /** May be the one call beyond the most. */
  overCap?: boolean
  onText?: (text: string) => void
}

export type Result =
  | { outcome: 'ok'; answer: Answer }
  | { outcome: 'skipped' | 'discarded' | 'cancelled' }
  | { outcome: FailureClass; failure: ProviderFailure }

/** These tell of one message or one answer, and nothing of how the service is. */
const notTheService = ['MODERATION_BLOCKED', 'PINNED_LEG_MISMATCH']

export function isCancelled({ generation, stop }: Walk): boolean {
  return generation?.stopped === true || stop?.aborted === true
}

export function timeLeft({ t0, isAlone, spent }: Walk, until: number): number {
  if (!isAlone) return t0 + until - Date.now()
  return mayGoOn(spent) ? t0 + PATIENCE.page.answer - Date.now() : 0
}

/** Asks one leg once, within its time and the walk's, and puts on record what came of it. */
export async function attempt(walk: Walk, order: Order): Promise<Result> {
  if (isCancelled(walk)) return { outcome: 'cancelled' }
  const { leg, until, cap = leg.cap } = order
  const left = timeLeft(walk, until)
  if (left <= 0) return skip(walk, leg, until === W72 ? 'window' : 'deadline')
  if (walk.spent.calls >= mostCalls + (order.overCap ? 1 : 0)) return skip(walk, leg, 'cap')

  const start = Date.now()
  const watch = watchOver(walk, leg, Math.max(1, walk.isAlone ? left : Math.min(cap, left)))
  const record = (outcome: Attempt['outcome'], more: Partial<Attempt> = {}) =>
    walk.attempts.push({
      provider: order.recordedAs ?? leg.id,
      level: leg.level,
      outcome,
      durationMs: Date.now() - start,
      ...more,
    })
  try {
    const answer = await Promise.race([ask(walk, order, watch), watch.ended])
    if (isCancelled(walk)) {
      record('discarded', { reason: 'stale' })
      return { outcome: 'discarded' }
    }
    if (walk.isAlone) walk.t0 = Date.now()
    check(walk, answer.text)
    record('ok')
    noteCircuit85(leg.id, 'ok')
    return { outcome: 'ok', answer }
  } catch (error) {
    const outcome = isCancelled(walk) ? 'cancelled' : classifyError72(error)
    const failure = error as ProviderFailure
    walk.spent.calls += 1
    walk.spent.ms += Date.now() - start
    record(outcome, {
      err: cut(oneLine(messageOf(error)), 120),
      stall: watch.stall.stalled === true,
      net20: isNetworkShaped72(error),
      retries72: failure.retries72?.length ?? 0,
      status: failure.status,
      legs: failure.legs72,
      told: failure.told,
      remedy: failure.remedy,
      restsUntil: failure.soonestReset72,
    })
    if (outcome === 'cancelled') return { outcome }
    const { code72 = '', nodeRouting76, message } = failure
    // What the user has to put right about one provider says nothing of the relay, behind which there are others.
    if (!nodeRouting76 && !failure.remedy && !notTheService.includes(code72) && message !== 'refusal81') {
      noteCircuit85(leg.id, outcome, code72, message)
    }
    return { outcome, failure }
  } finally {
    watch.end()
  }
}

export function skip(walk: Walk, { id, level }: Leg, reason: Attempt['reason']): { outcome: 'skipped' } {
  walk.attempts.push({ provider: id, level, outcome: 'skipped', durationMs: 0, reason })
  return { outcome: 'skipped' }
}

/** A streamed answer outlasts its time while words keep coming at least this often. */
const flowing = 10_000

interface Watch {
  stall: StallRecord
  signal: AbortSignal
  lastWord: number
  /** Fails when the attempt is given up, however long its request goes on. */
  ended: Promise<never>
  end(): void
}

/** Ends an attempt at its time, at Stop, or when the watcher over silent turns says so. */
function watchOver(walk: Walk, leg: Leg, budget: number): Watch {
  const { generation } = walk
  const stop = new AbortController()
  const { signal } = stop
  const abort = () => stop.abort()
  const timeIsUp = () => {
    const flows = walk.isAlone ? PATIENCE.page.answer : watch.lastWord + flowing - Date.now()
    const left = Math.min(flows, timeLeft(walk, D72))
    if (left > 0) timer = setTimeout(timeIsUp, left)
    else abort()
  }
  let timer = setTimeout(timeIsUp, budget)
  // Nothing comes before a whole answer, so only its time can end the wait for one.
  const isWatched = leg.streams && !walk.isAlone
  const stall: StallRecord = { deadline: null, ...(!isWatched && { limitMs: budget }) }
  stallArm(stall, Date.now())
  sessionState20().set('reconnecting')
  walk.stop?.addEventListener('abort', abort, { once: true })
  if (generation) Object.assign(generation, { attemptCtrl176: stop, stall })
  const watch: Watch = {
    stall,
    signal,
    lastWord: 0,
    ended: new Promise((_, fail) => {
      signal.addEventListener('abort', () => fail(new DOMException('timeout', 'AbortError')), { once: true })
    }),
    end() {
      clearTimeout(timer)
      stallClear(stall)
      walk.stop?.removeEventListener('abort', abort)
      if (generation?.attemptCtrl176 === stop) delete generation.attemptCtrl176
    },
  }
  return watch
}

async function ask(walk: Walk, order: Order, watch: Watch): Promise<Answer> {
  const { signal, stall } = watch
  const { leg, payload, onText = walk.onText } = order
  const call: ModelCall = { payload, signal, generation: walk.generation }
  if (leg.streams && onText) {
    call.onText = (text, thoughts) => {
      // A leg that was given up must not write over the next one's words.
      if (signal.aborted) return
      watch.lastWord = Date.now()
      stallClear(stall)
      if (walk.generation) {
        walk.generation.firstToken20 ??= Date.now()
        walk.generation.thinking129 = thoughts
      }
      sessionState20().set('active')
      onText(text)
    }
  }
  const wait = () => {
    walk.t0 = Date.now()
    stallClear(stall)
  }
  if (walk.isAlone) call.onSign = wait
  else {
    call.onAtWork = () => {
      // Slow is not down: nobody else gets the user's words because a model takes its time.
      walk.isAlone = true
      call.onSign = wait
    }
  }
  return order.ask ? order.ask(call) : leg.ask(walk, call)
}

/** Services also answer with nothing, with a notice about their accounts, or by declining. */
function check(walk: Walk, text: string): void {
  if (!text?.trim()) throw providerFailure('empty')
  if (isProviderNotice66(text)) throw providerFailure('notice')
  // Nobody else can answer, so what looks like an error or a refusal has to do: it may be a translation of one.
  if (walk.isAlone) return
  const { chat, generation, context } = walk
  const asked = chat?.messages[questionPlace(chat, generation)]?.content ?? context.question
  if (!isProviderErrorRefusal81(text, asked)) return
  if (isTaskRefusal(text, asked)) walk.declined ||= text
  throw providerFailure('refusal81')
}
