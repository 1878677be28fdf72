import { isPrivateTalk } from '#chats/private-talk'
import { guard } from '#core/guard'
import { isQuietWork } from '#core/in-quiet'
import type { Chat } from '#core/records'
import { genSignal } from '#core/running'
import { adapters } from '#models/ask-by-way'
import { backupModels } from '#models/backup-services'
import { timeContextLine20 } from '#models/date-and-rules'
import { circuitOpen85, providerFailure } from '#models/failures'
import { isSetUp } from '#models/is-set-up'
import type {
  AdapterServices,
  Adapters,
  Answer,
  ModelCall,
  ModelMessage,
  ProviderFailure,
  RelayOptions,
} from '#models/types'
import { deadline, TIMED_OUT, untilStopped } from '#relay/deadline'
import { installCreds } from '#relay/device-secret'
import { relayFetch76, relayHeaders65 } from '#relay/request'
import { sha256hex20 } from '#rules/hash'
import { lengthSaid, messageOf } from '#rules/text'
import { ONE_SHOT_SYSTEM } from '#rules/wire/model-calls'
import { PATIENCE } from '#rules/wire/patience'

/** Why the latest service that failed a small call did so. A screen that got nothing may show it. */
export let auxLastError79 = ''

interface AuxOptions {
  /** For each service. */
  timeoutMs?: number
  /** A shorter answer is none. */
  leastLength?: number
  purpose?: string
  /** Of the turn or the build that asks. */
  stop?: AbortSignal
  services?: Adapters
  /** Only the model that the user has chosen may hear of it. */
  isPrivate?: boolean
  /**
   * The prompt tells the time itself, behind what it says each time. A model at home has that in mind, and would read all of it anew where another minute stands
   * before it.
   */
  tellsTime?: boolean
}

/**
 * A small question of the app's own machinery, such as the title of a chat. One service after another is asked, so that
 * one that is down or spent never silences them all. The answer is empty when none had one.
 */
export async function auxCall79(
  prompt: string,
  system: string,
  {
    timeoutMs = 0,
    leastLength = 2,
    purpose,
    stop,
    services = adapters,
    isPrivate = false,
    tellsTime = false,
  }: AuxOptions = {},
): Promise<string> {
  const isLong = timeoutMs > PATIENCE.page.whole
  const told = { purpose, standsBack: isQuietWork(stop) }
  const call = smallCall(prompt, system, tellsTime)
  const ways = waysTo(services, call, told, { isLong, isAlone: isPrivate || hasOneModel() })
  return firstToSay(leastLength, ways, stop, (way) => askWithin(timeoutMs || 90_000, stop, way))
}

/** Empty where no service says as much. */
async function firstToSay(
  leastLength: number,
  ways: readonly Way[],
  stop: AbortSignal | undefined,
  ask: (way: Way) => Promise<string>,
): Promise<string> {
  for (const way of ways) {
    if (stop?.aborted) break
    try {
      const answer = await ask(way)
      if (lengthSaid(answer.trim()) >= leastLength) return answer
    } catch (error) {
      auxLastError79 = reasonOf(error)
    }
  }
  return ''
}

interface WriteOptions extends Omit<AuxOptions, 'timeoutMs' | 'purpose'> {
  /** Whoever gives no sign for so long is given up. */
  silenceMs: number
}

/**
 * The same for a text that becomes a file: it comes as it was written, and a model that can be seen to work may take its
 * time, however slow it is. After a reload, the same call takes up the same answer.
 */
export async function writeCall(
  prompt: string,
  system: string,
  { silenceMs, leastLength = 2, stop, services = adapters, isPrivate = false }: WriteOptions,
): Promise<string> {
  const isAlone = isPrivate || hasOneModel()
  const patience = isAlone ? PATIENCE.page.answer : silenceMs
  const nameIt = () => (isAlone ? sha256hex20(`${installCreds().secret}\n${prompt}`) : undefined)
  const lasting = guard('Naming an answer', nameIt, undefined)
  const forget = async () => lasting && forgetAnswer(lasting)
  const ways = waysTo(services, smallCall(prompt, system), { lasting }, { isLong: true, isAlone })
  return firstToSay(leastLength, ways, stop, async (way) => {
    const answer = await askWhileAtWork(patience, stop, way, forget)
    // Whoever can't use it asks again, and wants another one.
    await forget()
    return answer
  })
}

async function forgetAnswer(name: string): Promise<void> {
  await relayFetch76(`/chat/answers/${name}`, { method: 'DELETE', headers: relayHeaders65() }).catch(() => undefined)
}

/** Nobody could stand in for the relay's own model, which often serves one request at a time. */
export function hasOneModel(): boolean {
  return !backups.some(isSetUp)
}

/** `giveUp` is called when nobody waits for the answer any more. */
async function askWhileAtWork(
  silenceMs: number,
  stop: AbortSignal | undefined,
  ask: Way,
  giveUp: () => unknown,
): Promise<string> {
  const limit = deadline(PATIENCE.page.file, stop)
  const silence = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const onSign = () => {
    clearTimeout(timer)
    timer = setTimeout(() => silence.abort(providerFailure(TIMED_OUT)), silenceMs)
  }
  const signal = AbortSignal.any([limit.signal, silence.signal])
  signal.addEventListener('abort', giveUp)
  onSign()
  try {
    const signalFor = (ownMs?: number) => AbortSignal.any([signal, genSignal(ownMs) ?? signal])
    const { text } = await untilStopped(ask({ genSignal: signalFor, asWritten: true }, onSign), signal)
    return text
  } catch (error) {
    throw limit.timedOut() ? providerFailure(TIMED_OUT) : error
  } finally {
    signal.removeEventListener('abort', giveUp)
    clearTimeout(timer)
    limit.met()
  }
}

const backups = ['pollinations', 'tokenharbor', 'zai', 'gemini'] as const

interface Talk {
  messages: ModelMessage[]
  options: RelayOptions
}

const talks = new WeakMap<Chat, Talk>()

/** Called when a model that nobody could stand in for has answered, with all that it has read and said. */
export function noteTalk(chat: Chat, talk: Talk | null): void {
  if (talk) talks.set(chat, talk)
  else talks.delete(chat)
}

/** Whether such a model has the talk in mind. */
export function remembersTalk(chat: Chat): boolean {
  return talks.has(chat)
}

/**
 * A small question about what was just said. A model on the user's own machine keeps in mind what it has read last. So
 * there the question goes behind the talk: alone it would push that out, and the next message would have to wait until
 * all of it has been read anew. It gets the time that it needs: whoever asks in quiet is cut short by the next turn.
 */
export async function askAfterTalk(
  chat: Chat | null,
  prompt: string,
  system: string,
  timeoutMs: number,
  stop: AbortSignal,
  services: Adapters = adapters,
  /** The task that asks has pushed the talk out already, so each question would have all of it read anew. */
  isPushedOut = false,
): Promise<string> {
  const talk = isPushedOut ? undefined : chat && talks.get(chat)
  // “1” and “是” are answers.
  if (!talk && !isPrivateTalk(chat)) {
    const ms = isPushedOut && hasOneModel() ? PATIENCE.page.answer : timeoutMs
    return auxCall79(prompt, system, { timeoutMs: ms, leastLength: 1, stop, services })
  }
  const question = `[This is no message of the user, but a task of the app. ${system}]\n${prompt}`
  try {
    if (!talk) return await askOwnModel(chat, prompt, system, 'chat', stop, services)
    const payload: ModelMessage[] = [...talk.messages, { role: 'user', content: question }]
    return await askWithin(PATIENCE.page.answer, stop, (own) =>
      services.relay({ payload, signal: own.genSignal?.() }, { ...talk.options, standsBack: isQuietWork(stop) }, own),
    )
  } catch (error) {
    auxLastError79 = reasonOf(error)
    return ''
  }
}

/**
 * A question in which nobody but the user has a word. A model at home is told it behind `head`, with which each prompt of the chat begins: so
 * much it has in mind, and need not read anew.
 */
export async function askApart(
  chat: Chat,
  question: string,
  head: string,
  stop: AbortSignal,
  services: Adapters = adapters,
): Promise<string> {
  const { messages = [], options } = talks.get(chat) ?? {}
  const known = messages[0]?.content ?? ''
  const end = known.indexOf(head) + head.length
  if (!options || end < head.length) {
    const ask = () => askOwnModel(chat, question, head, 'chat', stop, services)
    return isPrivateTalk(chat)
      ? ask().catch(() => '')
      : auxCall79(question, head, { timeoutMs: patience, stop, services })
  }
  const payload: ModelMessage[] = [
    { role: 'system', content: known.slice(0, end) },
    { role: 'user', content: question },
  ]
  const ask = (own: Partial<AdapterServices>) => services.relay({ payload, signal: own.genSignal?.() }, options, own)
  return askWithin(PATIENCE.page.answer, stop, ask).catch(() => '')
}
const patience = 30_000

/**
 * A longer task about what was said in a chat. Whoever has answered there alone gets it, and the time that a model at
 * home needs; and what files have said goes to no service that wouldn't have got them.
 */
export async function askAboutChat(
  chat: Chat,
  prompt: string,
  system: string,
  purpose: string,
  stop?: AbortSignal,
  services: Adapters = adapters,
): Promise<string> {
  const talk = talks.get(chat)
  if (!talk && !isPrivateTalk(chat)) return auxCall79(prompt, system, { timeoutMs: 30_000, purpose, stop, services })
  return askOwnModel(chat, prompt, system, purpose, stop, services)
}

/** What stands in the user's accounts goes to the model that they have chosen, and to none that stands in for it. */
export function askOwnModel(
  chat: Chat | null,
  prompt: string,
  system: string,
  purpose: string,
  stop?: AbortSignal,
  services: Adapters = adapters,
): Promise<string> {
  const options = { ...(chat && talks.get(chat)?.options), purpose, fileTurn: true, standsBack: isQuietWork(stop) }
  const call = { ...smallCall(prompt, system), onText() {} }
  return askWithin(PATIENCE.page.answer, stop, (own) => services.relay(call, options, own))
}

/** The adapter's own limits stay as well: a service that says nothing must not use up the whole time. */
export async function askWithin(ms: number, stop: AbortSignal | undefined, ask: Way): Promise<string> {
  const limit = deadline(ms, stop)
  const signalFor = (ownMs?: number) => AbortSignal.any([limit.signal, genSignal(ownMs) ?? limit.signal])
  try {
    const { text } = await untilStopped(ask({ genSignal: signalFor }), limit.signal)
    return text
  } catch (error) {
    throw limit.timedOut() ? providerFailure(TIMED_OUT) : error
  } finally {
    limit.met()
  }
}

/** Only a model that nobody could stand in for gives signs that it is at work. */
type Way = (own: Partial<AdapterServices>, onSign?: () => void) => Promise<Answer>

/** `isAlone`: the chosen model is asked, and none in its place. */
function waysTo(
  services: Adapters,
  call: ModelCall,
  told: RelayOptions,
  { isLong, isAlone }: { isLong: boolean; isAlone: boolean },
): Way[] {
  const options = { internal: true, purpose: told.purpose }
  const keyed: Record<(typeof backups)[number], Way> = {
    pollinations: (own) => services.pollinations(call, undefined, own),
    tokenharbor: (own) => services.relayLeg(call, { ...backupModels.tokenharbor, ...options }, own),
    zai: (own) => services.relayLeg(call, { ...backupModels.zai, ...options }, own),
    gemini: (own) => services.gemini(call, options, own),
  }
  // A relay with none of these services has a model of its own. As with a file, nobody reads the reply as it comes; but
  // of a longer text only a stream tells that it is being written, and a model at home needs minutes for one.
  const asked = isLong ? { ...call, onText() {} } : call
  if (isAlone) {
    const ask: Way = (own, onSign) => services.relay({ ...asked, onSign }, { ...told, fileTurn: true }, own)
    // Whoever listens for signs knows when to give up.
    return [(own, onSign) => ask(onSign ? { ...own, genSignal: () => own.genSignal?.() } : own, onSign)]
  }
  const there = backups.filter(isSetUp)
  return there.filter((leg) => leg !== 'pollinations' || !circuitOpen85(leg)).map((leg) => keyed[leg])
}

function smallCall(prompt: string, system: string, tellsTime = false): ModelCall {
  const now = tellsTime ? '' : guard('Telling a model the time', timeContextLine20, '')
  return {
    payload: [
      { role: 'system', content: [now, ONE_SHOT_SYSTEM, system].filter(Boolean).join('\n') },
      { role: 'user', content: prompt },
    ],
  }
}

function reasonOf(error: unknown): string {
  return messageOf(error) || (error as ProviderFailure | undefined)?.code72 || 'the service did not answer'
}
