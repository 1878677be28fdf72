/*
 * Turns loosely typed wishes into the body of one streamed Messages request. The effort is
 * resolved first, and an unknown word throws before anything is built. It then picks the thinking
 * setting and, unless it is off, is sent along in `output_config`. Optional fields that are empty
 * are left out.
 */
import type { WireMessage } from '#rules/wire/messages-history'
import { DS_EFFORTS, dsErr, type Effort } from '#rules/wire/provider-routes'

/** What each effort is good for. */
export const DS_EFFORT_COPY: Readonly<Record<Effort, string>> = {
  off: 'simple tasks',
  low: 'routine or latency-sensitive',
  high: 'the default balance',
  max: 'hardest quality-first',
}

export const DS_DEFAULT_MODEL = 'deepseek-flash'
export const DS_MAX_TOKENS_CAP = 256_000
export const DS_DEFAULT_MAX_TOKENS = 256_000

export interface ToAsk {
  model?: string
  effort?: string
  maxTokens?: number
  messages?: WireMessage[]
  system?: string
  temperature?: number
  stopSequences?: string[]
  tools?: unknown[]
}

/** One request in the Messages form. Always streamed. */
export interface MessagesBody {
  model: string
  stream: true
  max_tokens: number
  messages: WireMessage[]
  system?: string
  thinking: { type: 'enabled' | 'disabled'; budget_tokens?: number }
  output_config?: { effort: Effort }
  temperature?: number
  stop_sequences?: string[]
  tools?: unknown[]
}

const thinking: Record<Effort, MessagesBody['thinking']> = {
  off: { type: 'disabled' },
  low: { type: 'enabled' },
  high: { type: 'enabled', budget_tokens: 1024 },
  max: { type: 'enabled', budget_tokens: 1024 },
}

export function buildDeepSeekBody(wanted: ToAsk = {}): MessagesBody {
  const { model, messages = [], system, temperature, stopSequences, tools } = wanted
  const effort = effortOf(wanted.effort)
  if (!effort) {
    const message = `Unknown reasoning effort: ${wanted.effort}. The efforts are ${DS_EFFORTS.join(', ')}.`
    throw dsErr('UNSUPPORTED_REASONING_EFFORT', message)
  }
  // Spreading false or an empty string adds no key, so unset fields vanish. The thinking entry is
  // copied, so changing a body leaves the shared table alone; `messages` is passed on as the same
  // array.
  return {
    model: String(model || DS_DEFAULT_MODEL),
    stream: true,
    max_tokens: mostTokens(wanted.maxTokens),
    messages,
    ...(typeof system === 'string' && system && { system }),
    thinking: { ...thinking[effort] },
    ...(effort !== 'off' && { output_config: { effort } }),
    ...(typeof temperature === 'number' && { temperature }),
    ...(Array.isArray(stopSequences) && stopSequences.length > 0 && { stop_sequences: [...stopSequences] }),
    ...(Array.isArray(tools) && tools.length > 0 && { tools: [...tools] }),
  }
}

/** Undefined for a word that is none. */
export function effortOf(word: unknown): Effort | undefined {
  // A missing or empty word counts as off. "medium" matches nothing and gives undefined, on which
  // `buildDeepSeekBody` throws.
  return DS_EFFORTS.find((effort) => effort === String(word || 'off'))
}

function mostTokens(wanted: unknown): number {
  // Written as `!(wanted > 0)` so that NaN gets the default too. 300,000 is cut to 256,000.
  if (typeof wanted !== 'number' || !(wanted > 0)) return DS_DEFAULT_MAX_TOKENS
  return Math.min(DS_MAX_TOKENS_CAP, Math.floor(wanted))
}
