import { r6ResolveModel20 } from '#agents/agent-model'
import { guard } from '#core/guard'
import { isTemporary } from '#core/temporary'
import { pinnedModel76 } from '#models/catalogue'
import { unifiedModelLeg76 } from '#models/is-set-up'
import { pickedModel76 } from '#models/picked-model'
import type { NodeOffer } from '#models/types'
import { relayBases76 } from '#relay/nodes'
import { PROVIDER } from '#rules/wire/models-by-service'
import type { AnsweringTurn } from '#talk/turn-record'
import { voiceCallStyle } from '#voice/call/state'

/** A plain question may be answered by a node, which goes on when this page is closed. Null when it is to be answered here. */
export function nodeTurnOfferFor86(turn: AnsweringTurn): Promise<NodeOffer | null> {
  return guard('Looking for a node', () => offerFor(turn), null)
}

async function offerFor(turn: AnsweringTurn): Promise<NodeOffer | null> {
  const { chat, message, order, readable, fileContext, reading, dispatch, plainChat } = turn
  // The relay itself comes last.
  const node = relayBases76().slice(0, -1).find(Boolean)
  const { intent, search } = reading?.understanding ?? {}
  const isPlain =
    order.fresh && plainChat && !dispatch.handled && (intent === 'chat' || intent === 'question') && !search?.query
  // Of a temporary chat, nothing may stay anywhere.
  const isBound = chat.build || isTemporary(chat) || readable.length > 0 || fileContext.trim() || voiceCallStyle()
  if (!node || !message?.id20 || !isPlain || isBound) return null
  const pinned = pinnedModel76()
  const model = pinned || (await modelOfAgent(turn)) || pickedModel76(chat)
  if (model && ['custom', PROVIDER, null].includes(unifiedModelLeg76(model))) return null
  return { turnMsgId20: message.id20, model, pin: Boolean(pinned), node }
}

async function modelOfAgent({ chat }: AnsweringTurn): Promise<string> {
  const choice = await r6ResolveModel20(chat)
  return (choice?.via === 'hook' && choice.model) || ''
}
