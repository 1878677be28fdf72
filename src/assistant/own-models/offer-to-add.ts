import { met } from '#assistant/own-models/asked-question'
import { vaultProvider87 } from '#assistant/own-models/own-models'
import { cut } from '#rules/text'
import type { Understanding } from '#wishes/intents'

const refusal =
  /(?:can['’]?t|cannot|unable to|don['’]?t have|do not have|won['’]?t be able to|isn['’]?t possible)[^.]{0,160}(?:key|api|connect|access|model|service)/i

/** Whoever wants a model that one can add with a key is not told that there is no way. */
export function vaultRefusalFix176(
  reply: string,
  understanding: Understanding,
  { handled }: { handled: boolean },
): string {
  const { modelAsk87: ask } = understanding
  const service = ask?.service?.trim() ?? ''
  const isLong = reply.length >= 400
  if (handled || isLong || ask?.action !== 'use' || met.has(understanding) || !vaultProvider87(service)) return reply
  if (!refusal.test(reply)) return reply
  const model = cut(ask.model ?? '', 120) || 'that model'
  return `I can add ${model} from ${service} for you through the vault. Say the word and I will walk you through it — your key goes on the card I show next, never in the chat.`
}
