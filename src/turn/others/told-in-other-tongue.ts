import { inQuiet } from '#core/in-quiet'
import { state } from '#core/state'
import { save } from '#core/storage'
import { askAfterTalk, remembersTalk } from '#models/small-calls'
import { tellingOf, toldTongue } from '#rules/language/languages'
import { bare, countWords, finderIn } from '#rules/language/words-in-a-row'
import { cut, oneLine } from '#rules/text'
import { findMessage } from '#talk/send-label'
import type { AnsweringTurn } from '#talk/turn-record'
import { writtenIn } from '#turn/others/of-own-words'
import { filesBefore, originsInWords } from '#turn/others/whose-word'
import { turnSays } from '#turn/says'
import { wantsWords } from '#wishes/answers'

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
    const shown = state.chats[chat.id] === chat ? findMessage(chat, answer.id20) : null
    return shown?.content === answer.content && !shown.whence ? shown : null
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
