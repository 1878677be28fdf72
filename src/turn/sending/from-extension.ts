import { pastedIn } from '#browser/extension-panel'
import { keepBrought } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { isAnswering } from '#core/running'
import { openChat } from '#core/state'
import { addChat } from '#turn/first-chat'
import { start } from '#turn/sending/send'
import { isQuestion } from '#wishes/answers'
import { says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

export type PanelAnswer = { ok: true; chatId: string } | { ok: false; error: 'empty' | 'busy' | 'failed' }

/** Sends what was typed in the browser extension's side panel. The reply goes back there as well. */
export async function sendPanelText78(typed: string, options?: unknown): Promise<PanelAnswer> {
  const text = typed.trim()
  if (!text) return { ok: false, error: 'empty' }
  const send = (): PanelAnswer => {
    const { id: chatId } = openChat() ?? addChat(text)
    if (isAnswering(chatId)) return { ok: false, error: 'busy' }
    keepBrought(pastedIn(options) ?? shownIn(text))
    void start({ chatId, text, whose: 'typed', files: [], fresh: false, fromPanel: true })
    return { ok: true, chatId }
  }
  return guard('Sending from the side panel', send, { ok: false, error: 'failed' })
}

/**
 * For panels that don't tell what was pasted. Whoever asks something beside several other lines shows these, as a mail, and so it
 * is with a letter in one piece, with what stands in quotation marks, and with all that stands beside "Is this a scam?"
 */
function shownIn(text: string): string[] {
  const lines = text.split(/\n+/).filter((line) => line.trim())
  const others = lines.filter((line) => !isQuestion(line))
  const isLetter = text.split(/\s+/).length > 25
  if (lines.length > 2 && (isLetter || others.length < lines.length)) return others
  const letters = lines.filter(isTold)
  if (lines.some((line) => !letters.includes(line) && isQuestion(line)) && letters.length > 0) return letters
  const sentences = lines.flatMap(sentencesOf)
  const isPointing = (sentence: string) => isQuestion(sentence) && !isToldAsOrder(sentence) && says(sentence, 'it')
  if (sentences.some(isPointing)) return sentences.filter((sentence) => !isQuestion(sentence))
  return Array.from(text.matchAll(/[“„«"]([^“”„«»"]{12,})[”“»"]/g), ([, quoted = '']) => quoted)
}

const sentencesOf = (line: string): string[] =>
  line.split(/(?<=[.!?])\s+|(?<=[。！？])/).filter((sentence) => /\p{L}/u.test(sentence))

/** "Your account is closed. Remind me to pay" tells something, while "Remind me at 8. And add milk" only orders. */
function isTold(line: string): boolean {
  const sentences = sentencesOf(line)
  return sentences.length > 1 && !sentences.every((sentence) => isQuestion(sentence) || isToldAsOrder(sentence))
}
