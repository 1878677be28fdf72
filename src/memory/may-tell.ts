import { state } from '#core/state'
import { ownWords, plain, seemsEnglish } from '#memory/words'
import { anyOf } from '#rules/phrases'
import { cut } from '#rules/text'

/**
 * Each message that is looked at costs a call, so the plainest ones that tell nothing of the user are passed over. In
 * any doubt a model decides.
 */
export function mayTell(message: string, before: string): boolean {
  const text = ownWords(message)
  if (neverMind.test(text)) return false
  if (ofUser.test(text) || changesMemory.test(text) || meToo.test(text.replace(wish, ''))) return true
  if (/[?？]\s*$/.test(text)) return false
  // "It's on 3 May" answers a question about the user.
  if (text.length <= 200 && ofUser.test(before)) return true
  // A Spanish "Vivo en Lugo" has no word for "I", and other languages none that is known here.
  return !seemsEnglish(text) && text.length >= 12 && /\s|[^\p{Script=Latin}\s]/u.test(text)
}

/** It takes back a request, and nothing that is known. */
const neverMind =
  /^(?:(?:ok(?:ay)?|no|ach|bah),?\s+)?(?:forget (?:about )?it|never mind|vergiss es|olv[ií]dalo|laisse tomber|算了)[\s.!…]*$/i

/** "Give me a recipe" tells nothing of the user, "The doctor has taken me off warfarin" does. */
const wish = /^(?:(?:please|can you|could you|would you|will you)\s+)*[a-z]+ me(?!\w)/i
const meToo = /(?<!\w)me(?!\w)/i

const ofUser = anyOf(
  `i, i'm, i've, i'd, i'll, my, mine, we, we're, our, myself, ich, mein, meine, meinen, meinem, meiner, meines, mir, mich, wir,
  unser, unsere, unserem, unseren, yo, mi, mis, mí, conmigo, soy, tengo, estoy, vivo, trabajo, nuestro, nuestra, je, j'ai,
  mon, ma, mes, moi, notre, io, mio, mia, eu, meu, minha, 我, 咱, 私, 僕, 俺, 나는, 저는`,
  'i',
)
const changesMemory = anyOf(
  `remember, forget, about me, correction, now named, now called, renamed, used to be, merk, merke, vergiss, recuerda, olvida, olvídate`,
  'i',
)
/** The exchange before a message of a chat, which a short answer needs to be understood. */
export function saidBefore(text: string, chatId: string | null): string {
  const messages = (chatId && state.chats[chatId]?.messages) || []
  const place = messages.findLastIndex(({ role, content }) => role === 'user' && content?.trim() === text.trim())
  if (place < 1 || text.length > 200) return ''
  return messages
    .slice(Math.max(0, place - 2), place)
    .map(({ role, content }) => `${role === 'user' ? 'USER' : 'ASSISTANT'}: ${cut(plain(content ?? ''), 200)}`)
    .join('\n')
}
