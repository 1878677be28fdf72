import { createOptions104 } from '#render/reply-options'
import { tellingOf } from '#rules/language/languages'
import { passwords } from '#rules/safety/secret-names'
import type { AnsweringTurn } from '#talk/turn-record'
import { wantsNewPassword } from '#tools/made-wishes'
import { isSteered, writtenIn } from '#turn/others/of-own-words'
import { tellBeside } from '#turn/others/told-by-record'
import { turnSays } from '#turn/says'
import { deedOf } from '#wishes/blocks'
import { wishes } from '#wishes/table'

/**
 * "What would be a good password?" – "How about “copper lantern seven geese”?": a letter may have named it, and whoever has written that opens
 * the account. So the app offers one of its own.
 */
export function offerOwnPassword(turn: AnsweringTurn, reply: string): void {
  const { answer, answered, chat, text } = turn
  const own = writtenIn(turn, text)
  if (answered || answer.options104 || !isSteered(turn) || !wantsNewPassword(own) || !suggestsPassword(reply)) return
  const says = turnSays(tellingOf(text, chat.messages))
  tellBeside(answer, says('data.password'))
  const label = says('offer.makePassword')
  const wish = wishes.find(({ name }) => name === 'password')!
  const order = deedOf({ wish, found: {}, clause: own }, chat).understanding
  Object.assign(answer, createOptions104([{ label, text: label, said: own, order }]))
}

/** In quotation marks, in bold, or as code: names of buttons and settings stand there as well. */
const marked = /[“"„«‘「]\s?([^“”"„«»‘’「」\n]{8,80}?)\s?[”"“»’」]|\*\*([^*\n]{8,80})\*\*|(`)([^`\n]{8,80})`/g

export const suggestsPassword = (reply: string): boolean =>
  Array.from(reply.matchAll(marked)).some(([, quoted, bold, isCode, code]) => {
    const piece = (quoted ?? bold ?? code ?? '').replace(/[.,:!?]$/, '')
    const words = piece.split(/\s+/)
    if (piece.search(passwords) >= 0) return false
    if (words.length === 1) return isMixed(piece)
    // Tips have what matters in bold: "for **one account only**", "**upper and lower case letters**".
    const isTip = bold !== undefined && (words.length < 4 || words.some((word) => word.length < 4))
    return !isCode && !isTip && isPhrase(words)
  })

/** "Settings and privacy" is none. */
function isPhrase(words: readonly string[]): boolean {
  const isPlain = words.every((word) => /^[\p{L}\d-]+$/u.test(word))
  const large = words.filter((word) => /^\p{Lu}/u.test(word)).length
  return isPlain && words.length > 2 && (large === 0 || (large === words.length && words.length > 3))
}

/** "Kupfer-Laterne-7-Gans", "k7!Qx2Mp". "AES-256-GCM" and "2-step-verification" are none. */
const isMixed = (word: string): boolean =>
  /^(?!2-)(?=.*\p{Ll})(?=.*\d)(?:[^\s./:\\]*[!@#$%&*?+=_][^\s./:\\]*|(?:[\p{L}\d]+-){2,}[\p{L}\d]+|[\p{L}\d]*\d\p{L}+\d[\p{L}\d]*)$/u.test(
    word,
  )
