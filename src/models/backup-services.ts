/*
 * Sends one model call to a backup service and brings back its text and whether it was cut short.
 * Both ways in, askRelayLeg and askGemini, wait for settleSharing first, so a refusal throws
 * before a request goes out. After that they part: one tries the nodes and then the relay with
 * chat messages, the other goes through the relay bases with a question in Gemini's form. Either
 * asks again with more room when a reply ran out before saying anything.
 */
import { isRecord } from '#core/readers'
import { openChat, state } from '#core/state'
import { jsonRequest, servicesFor } from '#models/adapter-services'
import { byName } from '#models/answer-for-callers'
import { providerFailure } from '#models/failures'
import { filled, finishReply, firstChoice, messagesOf, readReply } from '#models/read-reply'
import type { AdapterServices, Answer, ModelCall, ModelMessage, ProviderFailure, RelayLegOptions } from '#models/types'
import { deadline, TIMED_OUT } from '#relay/deadline'
import type { RelayOptions } from '#relay/request'
import { PATIENCE } from '#rules/wire/patience'
import { countUse } from '#tools/permission-store'
import { toolsSays } from '#tools/says'

/** These answer when the usual services don't. */
const names = { tokenharbor: 'Token Harbor', zai: 'Z.ai', gemini: 'Gemini' }
type Backup = keyof typeof names

/** Where the two that speak like the relay are asked, and for which model. */
export const backupModels: Readonly<Record<Exclude<Backup, 'gemini'>, { route: string; model: string }>> = {
  tokenharbor: { route: '/tokenharbor/chat/completions', model: 'deepseek-v4.1-flash:free' },
  zai: { route: '/zai/chat/completions', model: 'glm-4.5-flash' },
}

const answerMs = PATIENCE.page.whole
/** Some models think until the usual room is used up, and have said nothing by then. */
const moreRoom = 4096

/** Asks Token Harbor or Z.ai, to which nodes and relay only pass the request on. */
export async function askRelayLeg(
  call: ModelCall,
  { route, model, internal, purpose }: RelayLegOptions,
  given?: Partial<AdapterServices>,
): Promise<Answer> {
  const services = servicesFor(given)
  // Whatever does not start with /zai/ counts as Token Harbor, so a further route would also be
  // asked for under Token Harbor's name and permission.
  const service = route.startsWith('/zai/') ? 'zai' : 'tokenharbor'
  await settleSharing(service, call, internal, services)
  const ask = async (room?: number) => {
    const body = {
      model,
      messages: messagesOf(call.payload),
      thinking: service === 'zai' ? { type: 'disabled' } : undefined,
      max_tokens: room,
      purpose: services.purposeFor(purpose),
    }
    const signal = call.signal ?? services.genSignal(answerMs, call.generation)
    return firstChoice(await fromNodeOrRelay(route, jsonRequest(body, services, signal), services))
  }
  let choice = await ask()
  const { content, reasoning_content: thoughts } = choice.message
  // Blank content alone does not bring a second ask: the reply must also have hit its limit or
  // hold thoughts. Blank with finish 'length' is asked again with 4096, while 'Hi' with finish
  // 'length' is kept and passed on as cut. Should the second ask fail, the catch hands back the
  // first choice.
  if (!filled(content)?.trim() && (choice.finish === 'length' || filled(thoughts))) {
    choice = await ask(moreRoom).catch(() => choice)
  }
  return {
    text: finishReply(choice.message.content, services),
    finish: choice.finish === 'length' ? 'length' : '',
  }
}

/** The relay itself is asked when no node has an answer, and also when one only reports a failure. */
async function fromNodeOrRelay(
  route: string,
  request: RelayOptions,
  { nodeFetch76, RELAY65 }: AdapterServices,
): Promise<Record<string, unknown>> {
  // Thrown if the relay cannot be reached either. It starts as 'nonode' and gives way only to a
  // node's error that carries a status, which says more than a bare network error.
  let failure = providerFailure('nonode', { code72: 'NO_NODE', nodeRouting76: true })
  try {
    const response = await nodeFetch76(route, request)
    // The await inside the try matters: a failed reading is caught below and leads on to the
    // relay, where a bare return would let the rejection out. No response also falls through to
    // the relay.
    if (response) return await readReply(response)
  } catch (error) {
    if (request.signal?.aborted) throw error
    if ((error as ProviderFailure).status) failure = error as ProviderFailure
  }
  const response = await fetch(RELAY65 + route, request).catch((error) => {
    throw request.signal?.aborted ? error : failure
  })
  return readReply(response)
}

const geminiRoute = '/gemini/v1beta/models/gemini-2.5-flash:generateContent'

/** Asks Gemini, which has a form of its own for questions and answers. */
export async function askGemini(
  call: ModelCall,
  { internal, purpose }: Pick<RelayLegOptions, 'internal' | 'purpose'> = {},
  given?: Partial<AdapterServices>,
): Promise<Answer> {
  const services = servicesFor(given)
  await settleSharing('gemini', call, internal, services)
  const question = geminiQuestion(messagesOf(call.payload), services.purposeFor(purpose))
  const signal = call.signal ?? services.genSignal(0, call.generation)
  let failure = providerFailure('empty')
  if (question.contents.length === 0) throw failure
  for (const base of services.relayBases76()) {
    try {
      const { text, finish } = await askBase(base + geminiRoute, question, services, signal)
      return { text: finishReply(text, services), finish }
    } catch (error) {
      failure = error as ProviderFailure
      // Another base would ask the same model again.
      if (signal?.aborted || ['empty', 'notice'].includes(failure.message)) break
    }
  }
  throw failure
}

/**
 * Two tries on one base, with 2048 and then 4096 tokens. Text is returned even when cut, with
 * finish 'length'. A cut reply without text goes to the second try; an empty one that was not cut
 * ends the loop, and 'empty' then also keeps askGemini from trying further bases.
 */
async function askBase(address: string, question: object, services: AdapterServices, signal?: AbortSignal) {
  for (const maxOutputTokens of [2048, moreRoom]) {
    // Each try gets the whole of answerMs again. The catch asks timedOut before limit.met runs,
    // and so tells this limit from a stop by the caller.
    const limit = deadline(answerMs, signal)
    const request = jsonRequest({ ...question, generationConfig: { maxOutputTokens } }, services, limit.signal)
    const reply = await fetch(address, request)
      .then(readReply)
      .catch((error) => {
        throw limit.timedOut() ? providerFailure(TIMED_OUT) : error
      })
      .finally(limit.met)
    const { text, isCut } = geminiAnswer(reply)
    if (text) return { text, finish: isCut ? 'length' : '' }
    if (!isCut) break
  }
  throw providerFailure('empty')
}

/**
 * System messages leave the talk for one instruction, blank ones dropped and the rest joined by an
 * empty line. 'assistant' becomes 'model'. With system messages alone, contents is empty and
 * askGemini throws without a fetch.
 */
function geminiQuestion(messages: ModelMessage[], purpose: string) {
  const system = messages.filter(({ role, content }) => role === 'system' && content.trim())
  const parts = (text: string) => [{ text }]
  return {
    contents: messages
      .filter(({ role }) => role !== 'system')
      .map(({ role, content }) => ({ role: role === 'assistant' ? 'model' : 'user', parts: parts(content) })),
    purpose,
    ...(system.length > 0 && {
      systemInstruction: { parts: parts(system.map(({ content }) => content).join('\n\n')) },
    }),
  }
}

/**
 * A missing candidate, content or parts list ends as empty text and not as a TypeError. Parts
 * 'Hel' and 'lo' give 'Hello'.
 */
function geminiAnswer({ candidates }: Record<string, unknown>): { text: string; isCut: boolean } {
  const candidate: unknown = Array.isArray(candidates) ? candidates[0] : undefined
  const { content, finishReason } = isRecord(candidate) ? candidate : {}
  const parts: unknown[] = isRecord(content) && Array.isArray(content.parts) ? content.parts : []
  const text = parts.map((part) => (isRecord(part) && filled(part.text)) || '').join('')
  return { text: text.trim(), isCut: finishReason === 'MAX_TOKENS' }
}

/** A conversation goes to a backup service only with the user's leave, which small calls never ask for. */
async function settleSharing(
  service: Backup,
  { payload, generation }: ModelCall,
  internal: boolean | undefined,
  { PERM_LOCKED6, permsLoad6, permsSave6, permAsk6, now }: AdapterServices,
): Promise<void> {
  const store = permsLoad6()
  // An 'always' rule is looked at here for internal calls alone; for others permAsk6 decides. This
  // path counts and saves the use itself.
  if (PERM_LOCKED6.includes(service) || (internal && store.rules[service] === 'always')) {
    countUse(store, service, now())
    permsSave6(store)
    return
  }
  if (internal) throw refusal('internal call: backup not pre-allowed', 'PERM_INTERNAL')
  const name = names[service]
  const words = toolsSays(state.chats[generation?.chatId ?? ''] ?? openChat())
  const shared = messagesOf(payload)
    .map(({ content }) => content)
    .join('\n')
  const isAllowed = await permAsk6(
    service,
    words('permission.talk', { name }),
    words('permission.talkDetail', { name }),
    undefined,
    {
      shared,
      chatId: generation?.chatId,
    },
  )
  if (!isAllowed) throw refusal('sharing not allowed', 'PERM_DENIED')
}

function refusal(message: string, code: string): ProviderFailure {
  return Object.assign(providerFailure(message), { code })
}

/**
 * Wraps bare messages as a call without a generation, so the permission question carries no chat
 * id.
 */
export function providerRelayChat76(
  route: string,
  model: string,
  messages: ModelMessage[],
  signal?: AbortSignal,
  internal?: boolean,
  purpose?: string,
  services?: Partial<AdapterServices>,
): Promise<string> {
  return byName(askRelayLeg({ payload: messages, signal }, { route, model, internal, purpose }, services))
}
