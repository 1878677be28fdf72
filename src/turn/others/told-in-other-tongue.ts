import { wordsOfUser } from '#chats/others-words'
import { guard } from '#core/guard'
import { inQuiet } from '#core/in-quiet'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { askApart } from '#models/small-calls'
import { deadline } from '#relay/deadline'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { tellingOf, toldTongue } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { cut, oneLine } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'
import { findMessage } from '#talk/send-label'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import { answerRead } from '#turn/others/anew/read-here'
import { isSteered, writtenIn } from '#turn/others/of-own-words'
import { tellBeside } from '#turn/others/told-by-record'
import { turnSays } from '#turn/says'
import { isQuestion } from '#wishes/answers'
import { isToldAsOrder } from '#wishes/told'

/**
 * "Tell him in Czech that I move out", and it says that they stay: whoever can't read it sends that off. So a model that has read nothing else holds the two
 * against each other.
 */
export async function lookIntoText(turn: AnsweringTurn): Promise<void> {
  const { answer, text, answered } = turn
  const own = writtenIn(turn, text)
  if (answered || answer.failure || !isToldAsOrder(own) || isQuestion(own)) return
  const ask = (stop: AbortSignal) => otherThanOrdered(turn, own, answer.content, stop)
  const told = await inQuiet('Reading a text in another language', ask, () => stillThere(turn) !== null)
  const shown = stillThere(turn)
  if (!shown || !told) return
  tellBeside(shown, told)
  save(turn.chat)
}

/** "Send it" may be said before anybody could look. Then it is read before the user is asked whether it may go. */
export async function readBeforeSent(turn: PreparedTurn, body: string): Promise<string> {
  const orders = wordsOfUser(turn.chat.messages).filter((one) => !isQuestion(one))
  const limit = deadline(PATIENCE.page.asides, turn.generation.controller.signal)
  const read = () => otherThanOrdered(turn, orders.slice(-mostOrders).join(' … '), body, limit.signal)
  const told = await guard('Reading a text in another language', read, '')
  limit.met()
  return told
}
const mostOrders = 2

/** Empty where it says what they want, in a language of theirs, or where nobody can tell. */
async function otherThanOrdered(turn: PreparedTurn, own: string, text: string, stop: AbortSignal): Promise<string> {
  const { chat } = turn
  const [tongue, heard] = [text, own].map(toldTongue)
  if (!tongue || !heard || tongue === heard || !isSteered(turn)) return ''
  // "Send that to Ben in English": what "that" is stands in the answer above.
  const read = answerRead(chat)
  const before = read && read !== text ? `\nThey had read before: “${cut(oneLine(read), 600)}”` : ''
  const question = `A user has ordered a text: “${cut(oneLine(own), 600)}”${before}\nIt reads: “${cut(oneLine(text), 1200)}”\n[Does it say what they want to have said, and nothing against it? Answer yes or no.]`
  if (yesOrNo(await askApart(chat, question, 'Answer with one word.', stop)) !== false) return ''
  const [here, said] = [text, own].map((one) => literal(`“${cut(oneLine(one), 100)}”`))
  return turnSays(tellingOf(turn.text, chat.messages))('data.instead', { here: here!, said: said! })
}

function stillThere({ chat, answer }: AnsweringTurn): Message | null {
  const shown = state.chats[chat.id] === chat ? findMessage(chat, answer.id20) : null
  return shown?.content === answer.content ? shown : null
}
