import { changed } from '#chats/changed'
import type { Press } from '#chats/row-parts'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { tookTooLong, translateLong74 } from '#models/translate'
import { detectSourceLang76, sameLanguage76 } from '#rules/languages'
import { messageOf } from '#rules/text'

/**
 * A text in the language that the user has chosen, or in the device's. Without a call to any service where it is in that
 * language already. Null when there is nothing but code; a failure is thrown in words for the user.
 */
export async function translateForUser(text: string): Promise<NonNullable<Message['translation20']> | null> {
  const plain = text.replace(/```[\s\S]*?```/g, '').trim()
  if (!plain) return null
  const lang = (state.translationLanguage76 || navigator.language || 'en').slice(0, 2) || 'en'
  if (sameLanguage76(plain, lang)) return { text: plain, lang, same: true }
  const provider = state.providersConfig20?.translator.provider === 'google' ? 'google' : 'bing'
  const { text: translated } = await translateLong74(plain, lang, provider, { from: detectSourceLang76(plain) })
  return { text: translated, lang }
}

/** A second press hides what the first one has brought, a failure included. */
export async function translateMessage({ element, message, chat }: Press): Promise<void> {
  if (message.translation20) {
    delete message.translation20
    changed(chat)
    return
  }
  const button = element as HTMLButtonElement
  button.disabled = true
  try {
    const translation = await translateForUser(message.content)
    if (!translation) return
    message.translation20 = translation
  } catch (error) {
    message.translation20 = { error: reasonOf(error) }
  } finally {
    button.disabled = false
  }
  changed(chat)
}

function reasonOf(error: unknown): string {
  if (tookTooLong(error)) return 'Translation is taking a while — try again.'
  return messageOf(error) || 'Translation is unavailable right now.'
}
