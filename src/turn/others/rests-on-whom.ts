import { state } from '#core/state'
import { save } from '#core/storage'
import { keptFor, keptRecords } from '#memory/records-for-question'
import { isCapable } from '#models/is-set-up'
import { askAfterTalk } from '#models/small-calls'
import { tellingOf } from '#rules/language/languages'
import { cut, oneLine } from '#rules/text'
import { findMessage } from '#talk/send-label'
import type { AnsweringTurn } from '#talk/turn-record'
import { writtenIn } from '#turn/others/of-own-words'
import { ofKept, originsInWords, passagesIn } from '#turn/others/whose-word'
import { turnSays } from '#turn/says'
import { saysBye } from '#wishes/answers'

const patience = 30_000
const mostTold = 30
const longestTold = 200

/**
 * "The water is ready. One tablet or two?" – "None today": a mail has said so an hour ago, and no word of the answer stands there. So once it is shown,
 * the model says on which of the things that others have told here it rests. One at home has no time for that, and
 * would often name the first.
 */
export async function lookOnWhomItRests(turn: AnsweringTurn): Promise<void> {
  const { chat, answer, message, text, answered, recalled = [] } = turn
  const hasPlace = answer.whence ?? answer.sources?.length ?? answer.mails?.length ?? message?.pasted?.length
  if (!isCapable() || answered || answer.failure || hasPlace || saysBye(text)) return
  const says = turnSays(tellingOf(text, chat.messages))
  const before = chat.messages.slice(0, message ? chat.messages.indexOf(message) : 0)
  // Of what the user keeps, models are told what a question speaks of.
  const lines = keptFor(text)
  const isTold = (one: string) => lines.some((line) => line.includes(one.split('\n', 1)[0]!))
  const kept = keptRecords().flatMap(({ text, isOwn }) =>
    isOwn || !isTold(text) ? [] : { of: ofKept(text, says), text },
  )
  const told = [...passagesIn([...recalled, ...before], chat, says), ...kept].slice(-mostTold)
  if (told.length === 0) return
  const question = [
    ...told.map((one, at) => `${at + 1}. ${cut(oneLine(one.text), longestTold)}`),
    `To “${cut(oneLine(writtenIn(turn, text)), longestTold)}” the answer was: “${cut(oneLine(answer.content), 600)}”`,
    '[Does the answer rest on one of these? Then reply with its number. Where it would be the same without them, reply with 0.]',
  ].join('\n')
  const reply = await askAfterTalk(chat, question, 'Reply with one number.', patience, AbortSignal.timeout(patience))
  const found = told[Number(/\d+/.exec(reply)?.[0] ?? 0) - 1]
  const shown = state.chats[chat.id] === chat ? findMessage(chat, answer.id20) : null
  if (!found || shown?.content !== answer.content || shown.whence) return
  shown.whence = originsInWords([found.of], says)
  save(chat)
}
