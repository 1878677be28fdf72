import type { Message } from '#core/records'
import { forOthers } from '#render/markdown'

/** What is copied, shared or said aloud of a message. How its files were read is folded away on the screen, too. */
export function answerText({ content, bareText, tellsReading }: Message): string {
  const text = (tellsReading && bareText && content.includes(bareText) && bareText) || content
  // There stands the card of an app.
  return forOthers(text.replaceAll('[[ZIP]]', ''))
}

/** What is said aloud of it. The link beside the buttons of an app is one of them. */
export function spokenText(message: Message): string {
  const content = message.content.replace(/(?<=\[\[ZIP\]\]) \[[^\]]+\]\([^()\s]*\)/, '')
  return [answerText({ ...message, content }), message.byRecord].filter(Boolean).join('\n\n')
}
