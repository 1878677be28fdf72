import { keepBrought } from '#chats/composer'
import { guard } from '#core/guard'
import { isAnswering } from '#core/running'
import { openChat } from '#core/state'
import { addChat } from '#turn/first-chat'
import { start } from '#turn/send'
import { isQuestion } from '#wishes/answers'

export type PanelAnswer = { ok: true; chatId: string } | { ok: false; error: 'empty' | 'busy' | 'failed' }

/** Sends what was typed in the browser extension's side panel. The reply goes back there as well. */
export async function sendPanelText78(typed: string): Promise<PanelAnswer> {
  const text = typed.trim()
  if (!text) return { ok: false, error: 'empty' }
  const send = (): PanelAnswer => {
    const { id: chatId } = openChat() ?? addChat(text)
    if (isAnswering(chatId)) return { ok: false, error: 'busy' }
    keepBrought(shownIn(text))
    void start({ chatId, text, files: [], fresh: false, fromPanel: true })
    return { ok: true, chatId }
  }
  return guard('Sending from the side panel', send, { ok: false, error: 'failed' })
}

/**
 * The panel doesn't tell what was pasted there. Whoever asks something beside several other lines shows these, as a mail, and so
 * it is with what stands in quotation marks.
 */
function shownIn(text: string): string[] {
  const lines = text.split(/\n+/).filter((line) => line.trim())
  const others = lines.filter((line) => !isQuestion(line))
  const isLetter = text.split(/\s+/).length > 25
  if (lines.length > 2 && (isLetter || others.length < lines.length)) return others
  return Array.from(text.matchAll(/[“„«"]([^“”„«»"]{12,})[”“»"]/g), ([, quoted = '']) => quoted)
}
