import { answerText } from '#chats/messages/answer-text'
import type { Press } from '#chats/messages/row-parts'
import { holdsOthersWords } from '#chats/others-words'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { tookTooLong, translateLong74 } from '#models/translate'
import { stretches } from '#rules/answers/fences'
import { detectSourceLang76, sameLanguage76 } from '#rules/language/languages'
import { messageOf } from '#rules/text'

/**
 * A text in the language that the user has chosen, or in the device's. Without a call to any service where it is in that
 * language already. Code stays as it is; null when there is nothing else, a failure is thrown in words for the user.
 */
export async function translateForUser(
  text: string,
  isOwn: boolean = false,
): Promise<NonNullable<Message['translation20']> | null> {
  const code: string[] = []
  const pieces = stretches(text).map((piece) => (piece.fenced ? `[[${code.push(piece.text)}]]` : piece.text))
  const plain = pieces.join('').replace(codeMark, '').trim()
  if (!plain) return null
  const lang = (state.translationLanguage76 || navigator.language || 'en').slice(0, 2) || 'en'
  if (sameLanguage76(plain, lang)) return { text: plain, lang, same: true }
  const provider = state.providersConfig20?.translator.provider === 'google' ? 'google' : 'bing'
  const from = detectSourceLang76(plain)
  const { text: translated } = await translateLong74(pieces.join('').trim(), lang, provider, { from, isOwn })
  return { text: withCode(translated, code), lang }
}

/** Stands for a block of code on its way through the translator, which may put blanks into it. */
const codeMark = /[^\S\n]*\[\s*\[\s*(\d+)\s*\]\s*\][^\S\n]*/g

/** Code that the translator has lost follows at the end. */
function withCode(text: string, code: string[]): string {
  const left = new Set(code)
  const whole = text.replace(codeMark, (mark, number) => {
    const block = code[Number(number) - 1]
    if (!block) return mark
    left.delete(block)
    return `\n${block}\n`
  })
  return [whole.trim(), ...left].join('\n\n')
}

/** A second press hides what the first one has brought, a failure included. */
export async function translateMessage({ element, message, chat }: Press): Promise<void> {
  if (message.translation20) {
    delete message.translation20
    save(chat)
    return
  }
  const button = element as HTMLButtonElement
  button.disabled = true
  try {
    const isOwn = !holdsOthersWords(chat)
    const translation = await translateForUser(answerText(message), isOwn)
    if (!translation) return
    message.translation20 = translation
  } catch (error) {
    message.translation20 = { error: reasonOf(error) }
  } finally {
    button.disabled = false
  }
  save(chat)
}

function reasonOf(error: unknown): string {
  if (tookTooLong(error)) return 'Translation is taking a while — try again.'
  return messageOf(error) || 'Translation is unavailable right now.'
}
