import { guard } from '#core/guard'
import { isAnswering } from '#core/running'
import { openChat } from '#core/state'
import { addChat } from '#turn/first-chat'
import { start } from '#turn/send'

export type PanelAnswer = { ok: true; chatId: string } | { ok: false; error: 'empty' | 'busy' | 'failed' }

/** Sends what was typed in the browser extension's side panel. The reply goes back there as well. */
export async function sendPanelText78(typed: string): Promise<PanelAnswer> {
  const text = typed.trim()
  if (!text) return { ok: false, error: 'empty' }
  const send = (): PanelAnswer => {
    const { id: chatId } = openChat() ?? addChat(text)
    if (isAnswering(chatId)) return { ok: false, error: 'busy' }
    void start({ chatId, text, files: [], fresh: false, fromPanel: true })
    return { ok: true, chatId }
  }
  return guard('Sending from the side panel', send, { ok: false, error: 'failed' })
}
