import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { pinnedModel76 } from '#models/catalogue'
import { isRoomKnown, noteContext } from '#models/long-talks/room-for-talk'
import { pickedModel76 } from '#models/picked-model'
import { withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { relayHeaders65 } from '#relay/request'
import { recordOf } from '#rules/record'

const patienceMs = 4000
/** Servers that don't tell, by the model that was asked for. */
const silent = new Set<string>()

/**
 * Of a model that hasn't answered yet nobody here knows how much it takes at once. A file is soon more, and a server at home
 * drops the beginning of it, with all instructions, without a word: so it is asked before the first file goes there.
 */
export async function learnRoom(chat: Chat): Promise<void> {
  const model = pinnedModel76() || pickedModel76(chat)
  if (isRoomKnown(model) || silent.has(model)) return
  const ask = async () => {
    const address = `${RELAY65}/sight?model=${encodeURIComponent(model)}`
    const response = await withTimeout(fetch(address, { headers: relayHeaders65() }), patienceMs)
    const { context } = recordOf(response.ok ? await response.json() : null)
    if (typeof context === 'number') noteContext(model, context)
    else if (response.ok) silent.add(model)
  }
  await guard('Asking how much a model takes', ask, undefined)
}
