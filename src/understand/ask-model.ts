import { lvAskWaitForChat76 } from '#browser/task/latest'
import { isPrivateTalk } from '#chats/private-talk'
import type { Generation } from '#core/generation'
import { late } from '#core/late'
import { isRecord } from '#core/readers'
import type { Chat } from '#core/records'
import { adapters } from '#models/ask-by-way'
import { backupModels } from '#models/backup-services'
import { timeContextLine20 } from '#models/date-and-rules'
import { isSetUp } from '#models/is-set-up'
import { routeFast76 } from '#models/propose-intent'
import type { Adapters, Answer, ModelCall, ModelMessage, ProviderFailure } from '#models/types'
import { deadline, pause, TIMED_OUT, untilStopped } from '#relay/deadline'
import { parseModelJson } from '#rules/answers/replies'
import { messageOf } from '#rules/text'
import type { UnderstandAttempt, UnderstandDiagnostics } from '#talk/latest-understanding'
import { logDescribeFirstTrace35 } from '#talk/trace'
import { type Validation, validateUnderstanding20 } from '#understand/check-understanding'
import { describeFirstExample, sortingRules, UNDERSTAND_SYS20 } from '#understand/told-to-models'
import type { Written } from '#wishes/blocks'
import { INTENT20 } from '#wishes/intents'
import { read } from '#wishes/read'
import { ordersOf } from '#wishes/sorted'

declare global {
  interface Window {
    /** For whoever measures: other times than the usual ones. */
    __understand32?: Partial<Times>
  }
}

interface Times {
  /** For the whole attempt, the router's time included. */
  deadlineMs: number
  /** What the first chain gets for itself before the second one starts. */
  fallbackAfterMs: number
  primaryCapMs: number
  correctionCapMs: number
}

const usual: Times = { deadlineMs: 55_000, fallbackAfterMs: 11_000, primaryCapMs: 45_000, correctionCapMs: 10_000 }
const routerMs = 5000

function timesNow(): Times {
  const given = window.__understand32 ?? {}
  return Object.fromEntries(
    Object.entries(usual).map(([name, ms]) => [name, given[name as keyof Times] || ms]),
  ) as Record<keyof Times, number>
}

export interface Services extends Pick<Adapters, 'relay' | 'relayLeg' | 'gemini'> {
  route: typeof routeFast76
}

interface Leg {
  name: string
  ask(services: Services, call: ModelCall, isPrivate: boolean): Promise<Answer>
  /** It may see nothing of a file, nor of the talk about it. */
  takesNoFiles?: true
}

/** The relay's own walk over its models. */
const firstChain: Leg[] = [
  {
    name: 'unified',
    ask: ({ relay }, call, fileTurn) => relay(call, { purpose: 'chat', ...(fileTurn && { fileTurn }) }),
  },
]

/** Asked one after another. `internal`: they may never put a question to the user. */
const secondChain: Leg[] = [
  {
    name: 'tokenharbor',
    takesNoFiles: true,
    ask: ({ relayLeg }, call) => relayLeg(call, { ...backupModels.tokenharbor, internal: true }),
  },
  {
    name: 'zai',
    takesNoFiles: true,
    ask: ({ relayLeg }, call) => relayLeg(call, { ...backupModels.zai, internal: true }),
  },
  { name: 'gemini', ask: ({ gemini }, call) => gemini(call, { internal: true }) },
]

export interface Question {
  prompt: string
  /** The message alone: the router gets nothing else, and every proposal is checked against it. */
  text: string
  chat: Chat
  generation: Generation
  diag: Pick<UnderstandDiagnostics, 'attempts32'>
  /** Somebody waits for an answer, so it ends sooner. */
  patience?: number
  /** Called once, when the second chain starts. */
  onProgress?: (step: 'fallback') => void
  services?: Services
}

/** What is to be done, and what the rest of the message was understood to want. */
type Sorted = Validation & { ok: true; orders: Written[] }

export type Result = (Sorted & { failReason: null }) | { ok: false; failReason: string; candidate76: unknown }

interface Race extends Question {
  services: Services
  startedAt: number
  times: Times
  /** Aborted once the race is over, whether it was won, ran out of time or was stopped: that ends every call. */
  over: AbortController
  attempts: UnderstandAttempt[]
  winner: Sorted | null
  reason: string
  candidate: unknown
}

/**
 * Lets the router and two chains of models race for the first proposal that passes the checks. All others are ended
 * then, and what they still answer counts for nothing.
 */
export async function understandAttempt32(question: Question): Promise<Result> {
  if (Date.now() < slow.until) return { ok: false, failReason: 'slow', candidate76: null }
  const race: Race = {
    ...question,
    services: question.services ?? { ...adapters, route: routeFast76 },
    startedAt: Date.now(),
    times: timesNow(),
    over: new AbortController(),
    attempts: [],
    winner: null,
    reason: 'empty-response',
    candidate: null,
  }
  const { over, generation } = race
  logDescribeFirstTrace35(generation.trace35, 'A', {
    promptVersion: 'UNDERSTAND_SYS20',
    promptHasDescribeFirst: UNDERSTAND_SYS20.includes('describe_first'),
    promptHasDescribeFirstExample: UNDERSTAND_SYS20.includes(describeFirstExample),
  })
  const endWith = (reason: string) => () => {
    race.reason = reason
    over.abort()
  }
  const stop = endWith('stopped')
  const timer = setTimeout(endWith('timeout'), Math.min(race.patience ?? Infinity, race.times.deadlineMs))
  generation.controller.signal.addEventListener('abort', stop, { once: true })
  if (generation.controller.signal.aborted) stop()
  try {
    // Who can't read a few lines in time has no chance with a hundred times as many.
    if ((await askRouter(race)) === 'slow' && secondFor(race).length === 0) endWith('slow')()
    if (!isOver(race)) await untilStopped(Promise.all([runChain(race, firstChain), runSecondChain(race)]), over.signal)
  } catch (error) {
    if (!isOver(race)) throw error
  } finally {
    clearTimeout(timer)
    generation.controller.signal.removeEventListener('abort', stop)
    over.abort()
  }
  noteSpeed(race)
  if (race.winner) return { ...race.winner, failReason: null }
  return { ok: false, failReason: race.reason, candidate76: race.candidate }
}

const mostMisses = 2
const rest = 1_800_000
const slow = { misses: 0, until: 0 }

/**
 * Many a model on the user's own machine never gets through the long question in time. Where no other could, the next
 * messages are answered at once instead of a minute later.
 */
function noteSpeed(race: Race): void {
  const { winner, reason } = race
  if (winner || reason !== 'timeout' || secondFor(race).length > 0) slow.misses = 0
  else slow.misses += 1
  if (slow.misses >= mostMisses) slow.until = Date.now() + rest
}

/** The question tells what was said last, and with it what stood in a mail or a file. */
const secondFor = ({ chat }: Race) =>
  secondChain.filter(({ name, takesNoFiles }) => isSetUp(name) && !(takesNoFiles && isPrivateTalk(chat)))
const isOver = ({ over }: Race) => over.signal.aborted
const since = (race: Race) => Date.now() - race.startedAt

/** Small talk is settled here, without a long call. */
async function askRouter(race: Race): Promise<'asked' | 'slow'> {
  const limit = deadline(routerMs, race.over.signal)
  const note = (outcome: UnderstandAttempt['outcome'], failure?: Partial<UnderstandAttempt>) =>
    record(race, {
      provider: 'route-fast',
      attempt: 0,
      startedMs: 0,
      elapsedMs: since(race),
      outcome,
      responseLen: 0,
      ...failure,
    })
  try {
    const proposal = await untilStopped(race.services.route(race.text, limit.signal), limit.signal)
    if (isOver(race)) return 'asked'
    if (proposal === 'slow') return proposal
    // It sees the message alone, and an answer to something looks like small talk. Where a word speaks for an order, a
    // closer look is worth its time.
    const { sure, likely } = read(race.text, race.chat)
    if (!proposal || isAwaited(race.chat) || sure.length + likely.length > 0) note('ROUTER_UNSURE')
    else note(check(race, proposal) === 'OK' ? 'ROUTER_OK' : 'ROUTER_REJECTED')
  } catch (error) {
    note('ROUTER_ERROR', signsOf(error))
    if (limit.timedOut()) return 'slow'
  } finally {
    limit.met()
  }
  return 'asked'
}

const isAwaited = ({ id }: Chat) => Boolean(lvAskWaitForChat76(id) || late.lvCodeWaitMarker107?.())

async function runSecondChain(race: Race): Promise<void> {
  // Whoever has a single model would only wait here for nobody.
  if (secondFor(race).length === 0) return
  await pause(race.times.fallbackAfterMs, race.over.signal).catch(() => null)
  const there = secondFor(race)
  if (isOver(race) || there.length === 0) return
  race.onProgress?.('fallback')
  await runChain(race, there)
}

async function runChain(race: Race, legs: Leg[]): Promise<void> {
  const { primaryCapMs, correctionCapMs } = race.times
  for (const [index, leg] of legs.entries()) {
    if (isOver(race)) return
    const verdict = await ask(race, leg, index + 1, race.prompt, primaryCapMs)
    if (verdict !== 'bad-json' || isOver(race)) continue
    await ask(race, { ...leg, name: `${leg.name}-correction` }, index + 101, corrected(race.prompt), correctionCapMs)
  }
}

const corrected = (prompt: string) =>
  `[UNDERSTAND_TURN20-CORRECTION]\nYour previous reply was not valid JSON. Reply with ONLY the JSON object described by the system instructions - no other text, no preamble, no markdown fences.\n${prompt}`

/** Asks one leg once. What comes of it is told, kept as the reason so far, and ends the race when it is an understanding. */
async function ask(race: Race, leg: Leg, attempt: number, prompt: string, cap: number): Promise<string> {
  const startedMs = since(race)
  const limit = deadline(Math.min(cap, race.times.deadlineMs - startedMs), race.over.signal)
  const payload: ModelMessage[] = [
    { role: 'system', content: `${sortingRules()}\n${timeContextLine20()}` },
    { role: 'user', content: prompt },
  ]
  const note = (outcome: UnderstandAttempt['outcome'], more: Partial<UnderstandAttempt> = {}) => {
    const entry = {
      provider: leg.name,
      attempt,
      startedMs,
      elapsedMs: since(race) - startedMs,
      outcome,
      responseLen: 0,
    }
    logDescribeFirstTrace35(race.generation.trace35, 'B', {
      provider: leg.name,
      outcome,
      responseLen: more.responseLen ?? 0,
    })
    return record(race, { ...entry, ...more })
  }
  const keep = (reason: string) => {
    if (!isOver(race)) race.reason = reason
    return reason
  }
  try {
    const { text } = await untilStopped(
      leg.ask(race.services, { payload, signal: limit.signal }, isPrivateTalk(race.chat)),
      limit.signal,
    )
    if (!text.trim()) throw new Error('empty')
    const entry = note('RECEIVED', { responseLen: text.length })
    if (isOver(race)) return 'late'
    const proposal = proposalIn(text, race.text)
    logDescribeFirstTrace35(race.generation.trace35, 'C', {
      parsed: proposal !== null,
      reason: proposal ? '' : 'bad-json',
    })
    entry.parse = proposal === null ? 'bad-json' : check(race, proposal)
    return entry.parse === 'OK' ? 'OK' : keep(entry.parse)
  } catch (error) {
    const message = messageOf(error)
    if (message === 'empty') {
      note('EMPTY_RESPONSE')
      return keep('empty-response')
    }
    const isLate = message === TIMED_OUT || (limit.signal.aborted && !race.generation.stopped)
    note(isLate ? 'PROVIDER_TIMEOUT' : 'PROVIDER_ERROR', signsOf(error))
    return keep(isLate ? 'timeout' : 'provider-error')
  } finally {
    limit.met()
  }
}

/**
 * Of an answer that was cut short, the reader finds some inner record: that is no proposal, and is asked for again. What
 * a question wants is the question, so a small model may leave that out.
 */
function proposalIn(text: string, message: string): unknown {
  const found = parseModelJson(text)
  const isPiece = !isRecord(found) || (!('intent' in found || 'orders' in found) && /"(?:intent|orders)"/.test(text))
  if (isPiece) return null
  return found.intent === 'question' && !found.what_user_wants ? { ...found, what_user_wants: message } : found
}

/** The first proposal that holds wins the race; the latest other one is kept as a trace of what was meant. */
function check(race: Race, proposal: unknown): string {
  const { text, chat, generation } = race
  const { orders: _, ...rest } = proposal as Record<string, unknown>
  const { intent } = rest
  const orders = ordersOf(proposal)
  // Whoever orders all that is wanted need not say what else the message is.
  const isMore = INTENT20.some((one) => one === intent) && intent !== 'clarify'
  const proposed = orders.length > 0 ? { what_user_wants: text, ...rest, intent: isMore ? intent : 'chat' } : rest
  const verdict = validateUnderstanding20(proposed, text, chat, generation.trace35)
  const { ok, reason } = verdict
  logDescribeFirstTrace35(generation.trace35, 'D', { intent: typeof intent === 'string' ? intent : '', ok, reason })
  if (!ok) {
    race.candidate = proposal
    return reason
  }
  race.winner = { ...verdict, orders }
  race.over.abort()
  return 'OK'
}

function record(race: Race, entry: UnderstandAttempt): UnderstandAttempt {
  race.attempts.push(entry)
  race.diag.attempts32 = race.attempts
  return entry
}

function signsOf(error: unknown): Pick<UnderstandAttempt, 'code' | 'net20'> {
  const { code72, code } = error as Partial<ProviderFailure> & { code?: unknown }
  return { code: code72 || String(code ?? ''), net20: netShaped32(error) }
}

/** The request never reached a host. A host that was slow or answered badly shows that the line was there. */
export function netShaped32(error: unknown): boolean {
  const { name, code72 } = (error ?? {}) as Partial<ProviderFailure>
  return name === 'TypeError' || name === 'NetworkError' || code72 === 'NO_NODE'
}
