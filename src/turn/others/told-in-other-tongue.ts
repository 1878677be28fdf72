import { wordsOfUser } from '#chats/others-words'
import { guard } from '#core/guard'
import { inQuiet } from '#core/in-quiet'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { askAfterTalk, askApart, remembersTalk } from '#models/small-calls'
import { deadline } from '#relay/deadline'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { tellingOf, toldTongue } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { bare, countWords, finderIn } from '#rules/language/words-in-a-row'
import { cut, oneLine } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'
import { findMessage } from '#talk/send-label'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import { isSteered, writtenIn } from '#turn/others/of-own-words'
import { tellBeside } from '#turn/others/told-by-record'
import { filesBefore, originsInWords } from '#turn/others/whose-word'
import { turnSays } from '#turn/says'
import { isQuestion, wantsWords } from '#wishes/answers'
import { isToldAsOrder } from '#wishes/told'

const patience = 30_000
/** In words, and in letters of a file that is told to whoever hasn't read it. */
const least = 4
const longestFile = 6000

/**
 * "Comment enlever la suie ?", two messages after an English manual: no word of the answer stands there, so nobody can see that it is the manual's.
 * Once the answer is there, the model that has given it says from which sentence it was made, and only what the file says to the letter counts.
 */
export async function lookIntoFiles(turn: AnsweringTurn): Promise<void> {
  const { chat, answer, text, answered, filesFromBefore } = turn
  const own = writtenIn(turn, text)
  if (answered || !filesFromBefore || answer.failure || answer.whence || !wantsWords(own)) return
  const tongue = toldTongue(answer.content)
  const isOther = (text: string) => tongue && toldTongue(text) && toldTongue(text) !== tongue
  const file = filesBefore(turn).findLast(({ text }) => isOther(text))
  if (!file) return
  const answerNow = () => {
    const shown = stillThere(turn)
    return shown?.whence ? null : shown
  }
  const question = [
    !remembersTalk(chat) && `${file.of.name}:\n${cut(file.text, longestFile)}`,
    `To “${cut(oneLine(own), 300)}” the answer was: “${cut(oneLine(answer.content), 600)}”`,
    `[Was that taken from the file ${file.of.name}? Then copy the sentence there that says it, word for word. Otherwise reply with: no]`,
  ]
  const ask = (stop: AbortSignal) =>
    askAfterTalk(
      chat,
      question.filter(Boolean).join('\n\n'),
      'Reply with one sentence of the file, or with no.',
      patience,
      stop,
    )
  const reply = (await inQuiet('Looking where an answer is from', ask, () => answerNow() !== null)) ?? ''
  const isThere = finderIn(file.text)
  const isQuoted = reply.split('\n').some((line) => countWords(bare(line)) >= least && isThere(bare(line)))
  const shown = answerNow()
  if (!shown || !isQuoted) return
  shown.whence = originsInWords([file.of], turnSays(tellingOf(text, chat.messages)))
  save(chat)
}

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
  const question = `A user has ordered a text: “${cut(oneLine(own), 600)}”\nIt reads: “${cut(oneLine(text), 1200)}”\n[Does it say what they want to have said, and nothing against it? Answer yes or no.]`
  if (yesOrNo(await askApart(chat, question, 'Answer with one word.', stop)) !== false) return ''
  const [here, said] = [text, own].map((one) => literal(`“${cut(oneLine(one), 100)}”`))
  return turnSays(tellingOf(turn.text, chat.messages))('data.instead', { here: here!, said: said! })
}

function stillThere({ chat, answer }: AnsweringTurn): Message | null {
  const shown = state.chats[chat.id] === chat ? findMessage(chat, answer.id20) : null
  return shown?.content === answer.content ? shown : null
}
