import { isRecord } from '#core/readers'
import { servicesFor } from '#models/adapter-services'
import { byName } from '#models/answer-for-callers'
import { providerFailure } from '#models/failures'
import { cleaned, messagesOf } from '#models/read-reply'
import type { AdapterServices, Answer, KeylessLeg, ModelCall } from '#models/types'
import { textOf } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'

interface PublicService {
  /** The setting that holds its address. */
  base: 'OSTREL' | 'BROKEN' | 'CA' | 'PX'
  /** Each stands for one free model, and ends with the name that the prompt has there. */
  routes: readonly string[]
  /** Where the answer may stand. Only the first place that holds anything is looked at. */
  places: readonly string[]
  /** Also an answer that is no text. */
  takesAnything?: true
}

const publicServices: Readonly<Record<KeylessLeg, PublicService>> = {
  ostrel: {
    base: 'OSTREL',
    routes: ['/ai/anonymous/chat?prompt', '/ai/nova?prompt', '/ai/unlimited?text'],
    places: ['result.reply', 'result.text', 'result.message', 'reply', 'text'],
    takesAnything: true,
  },
  broken: {
    base: 'BROKEN',
    routes: ['/api/ai/openai?q', '/api/ai/pollinations?q', '/api/ai/nvidia/gpt-oss?q', '/api/ai/nvidia/llama?q'],
    places: ['data.answer', 'data.text', 'answer', 'response', 'result.text', 'text', 'data'],
  },
  curious: {
    base: 'CA',
    routes: ['/ai_kimi?prompt', '/google_gemini?prompt', '/ai_chat?prompt', '/ai_qwen?prompt'],
    places: ['response', 'data', 'result.text', 'text', 'answer'],
  },
  prexzy: {
    base: 'PX',
    routes: ['/ai/gemini?prompt', '/ai/qwen?prompt', '/ai/mistral?prompt', '/ai/askgpt5?prompt', '/ai/chatbot?prompt'],
    places: ['response', 'data.response', 'result.text', 'text', 'answer', 'data'],
  },
}

const longestPrompt = 12_000

/**
 * Asks a public service that wants no key. The whole prompt travels in the address, so one that is too long for that
 * is declined with an empty answer, as is every prompt while the deployment names no such service.
 */
export async function askKeyless(call: ModelCall, leg: KeylessLeg, given?: Partial<AdapterServices>): Promise<Answer> {
  const services = servicesFor(given)
  const service = publicServices[leg]
  const base = services[service.base]
  const prompt = messagesOf(call.payload)
    .map(({ content }) => content)
    .join('\n\n')
  if (!base || prompt.length > longestPrompt) return { text: '' }
  const query = new URLSearchParams([['', prompt]])
  let status = 0
  for (const route of service.routes) {
    try {
      const signal = call.signal ?? services.genSignal(PATIENCE.page.keyless[leg], call.generation)
      const response = await fetch(`${base}${route}${query}`, { signal, credentials: 'omit' })
      if (!response.ok) status = response.status
      const answer = response.ok ? answerIn(await response.json(), service) : ''
      if (answer) return { text: cleaned(answer, services) }
    } catch (error) {
      if (call.signal?.aborted || call.generation?.controller.signal.aborted) throw error
    }
  }
  throw providerFailure(leg, { status })
}

function answerIn(reply: unknown, { places, takesAnything }: PublicService): string {
  const found = places.map((place) => valueAt(reply, place)).find(Boolean)
  const text = takesAnything ? textOf(found) : found
  return typeof text === 'string' && text.trim().length > 1 ? text : ''
}

function valueAt(reply: unknown, place: string): unknown {
  return place.split('.').reduce((value, name) => (isRecord(value) ? value[name] : undefined), reply)
}

type Keyless = (prompt: string, signal?: AbortSignal, services?: Partial<AdapterServices>) => Promise<string>

const named =
  (leg: KeylessLeg): Keyless =>
  (prompt, signal, services) =>
    byName(askKeyless({ payload: prompt, signal }, leg, services))

export const providerOstrel: Keyless = named('ostrel')
export const providerBroken: Keyless = named('broken')
export const providerCurious: Keyless = named('curious')
export const providerPrexzy: Keyless = named('prexzy')
