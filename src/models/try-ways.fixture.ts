import { state } from '#core/state'
import type { Adapters, Answer, LegId, ModelCall } from '#models/types'
import { savedChat } from '../../tests/support/saved-state'

/** A text, a failure, silence, or an answer that takes its time. */
export type Reply = string | Error | Partial<Answer & { after: number }>

export interface Scripted extends Adapters {
  asked: { leg: LegId; call: ModelCall; options: unknown }[]
}

/** Services that say what a test wants: for each leg a reply, or one after another, and one for all the rest. */
export function scripted(replies: Partial<Record<LegId, Reply | Reply[]>>, rest: Reply = ''): Scripted {
  const asked: Scripted['asked'] = []
  const answer = (leg: LegId, call: ModelCall, options: unknown): Promise<Answer> => {
    const own = replies[leg] ?? rest
    const before = asked.filter((one) => one.leg === leg).length
    asked.push({ leg, call, options })
    return perform(Array.isArray(own) ? (own[before] ?? rest) : own, call)
  }
  const streamed = ({ onText }: ModelCall) => (onText ? '-stream' : '')
  return {
    asked,
    custom: (call, options) => answer('custom', call, options),
    vault: (call, options) => answer('vault87', call, options),
    relay: (call, options) => answer(`unified${streamed(call)}` as LegId, call, options),
    pollinations: (call, options) => answer(`pollinations${streamed(call)}` as LegId, call, options),
    relayLeg: (call, options) => answer(options.route.startsWith('/zai') ? 'zai' : 'tokenharbor', call, options),
    gemini: (call, options) => answer('gemini', call, options),
    keyless: (call, leg) => answer(leg, call, undefined),
  }
}

async function perform(reply: Reply, { onText }: ModelCall): Promise<Answer> {
  if (reply === 'silence') return new Promise(() => {})
  if (reply instanceof Error) throw reply
  const { after = 0, text = '', ...more } = typeof reply === 'string' ? { text: reply } : reply
  if (after) await new Promise((wake) => setTimeout(wake, after))
  if (text) onText?.(text)
  return { text, ...more }
}

/** A chat in which the user has just said something. */
export function says(chatId: string, words: string): void {
  state.chats[chatId] = savedChat(chatId, [words])
  state.currentChatId ??= chatId
}
