import { postAssistant20 } from '#chats/post'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { createOptions104 } from '#render/reply-options'
import { tellingOf } from '#rules/language/languages'
import { permFor105 } from '#rules/records/item-rules'
import { shorten } from '#rules/text'
import { scheduleSays } from '#schedule/says'
import type { Deed } from '#wishes/wish'

/**
 * Whether a scheduled task has to leave a change alone, as the user has ruled for it, and tells so in its chat. What waits
 * for a yes is a button there: pressed, the user orders it, also hours later.
 */
export async function holdBack(deed: Deed, { ofTask }: Partial<Message>, chat: Chat): Promise<boolean> {
  const { text, understanding } = deed
  // Whoever works on a page can do anything there.
  const changes = deed.changes ?? (understanding.intent === 'browser_lifecycle' ? 'at once' : null)
  const rule = ofTask && changes ? permFor105(state.perms105, ofTask, 'write') : 'allow'
  if (rule === 'allow' || (rule === 'ask' && changes === 'with a yes')) return false
  const says = scheduleSays(tellingOf(text, chat.messages))
  const what = shorten(text, 200)
  if (rule === 'deny') await postAssistant20(chat, says('change.denied', { what }))
  else {
    const yes = { label: says('change.yes'), text, said: text, order: understanding, isYes: true }
    await postAssistant20(chat, says('change.asks', { what }), createOptions104([yes]))
  }
  return true
}
