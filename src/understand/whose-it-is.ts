import { answeredNow } from '#chats/message'
import { surelyOwn } from '#chats/others-words'
import { guard } from '#core/guard'
import { askAfterTalk } from '#models/small-calls'
import { cut, oneLine } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { saysOnly } from '#wishes/answers'
import { ofSomebody } from '#wishes/pointing'
import { folded, isFiller } from '#wishes/said'

const patience = 30_000
const lately = 3
const longest = { note: 120, name: 40 }

/**
 * "Note his number 0161 496 0000", right after the plumber was spoken of: weeks later, nobody knows whose it was. Whoever has heard the talk can
 * tell, and the name has to stand there. Empty where it doesn't.
 */
export async function whoseItIs({ chat, text, generation }: Asked, note: string): Promise<string> {
  // "Anna's number 0161 …, her flat is 12" tells it already.
  if (note.length > longest.note || !ofSomebody(note.slice(0, Math.max(0, note.search(/\d/))))) return ''
  const now = chat.messages.lastIndexOf(answeredNow(chat)!)
  const before = chat.messages.slice(0, Math.max(0, now)).filter(({ role }) => role === 'user')
  const said = before.slice(-lately).map((message) => cut(oneLine(surelyOwn(message)), 300))
  if (said.length === 0) return ''
  const question = `The user has written: “${said.join('” “')}”, and now: “${text}”\n[Whose is that? Reply with the name alone, as the user has written it, or with no.]`
  const ask = () => askAfterTalk(chat, question, 'Reply with a name alone.', patience, generation.controller.signal)
  const answer = oneLine(await guard('Asking whose that is', ask, '')).replace(/^["“„«]+|["”“».!\s]+$/gu, '')
  const there = ` ${folded(said.join(' ')).replace(/[^\p{L}\p{N}]+/gu, ' ')} `
  const isName =
    /^\p{L}[\p{L}\s'’.-]*$/u.test(answer) &&
    answer.length <= longest.name &&
    !isFiller(answer) &&
    !saysOnly(answer, 'no')
  const isSaid = there.includes(` ${folded(answer).replace(/[^\p{L}\p{N}]+/gu, ' ')} `)
  return isName && isSaid && !folded(text).includes(folded(answer)) ? answer : ''
}
