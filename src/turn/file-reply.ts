import { carriesAnswer } from '#chats/messages/row-parts'
import type { Chat, Message } from '#core/records'
import { asUnseen, composeFileAnswer65 } from '#files/answer-from-files'
import { atDesk } from '#files/desk/call'
import { filesSays } from '#files/says'
import { noteFor } from '#files/tables/note-of-figures'
import { unreadLine } from '#files/tell-what-came'
import { isGreetingReply, isPlumbingReply } from '#models/reply-guards'
import { constraints85 } from '#rules/answers/wanted-form'
import type { AnsweringTurn } from '#talk/turn-record'
import { farFrom } from '#turn/others/had-read'
import { filesBefore } from '#turn/others/whose-word'
import { fileCalled } from '#understand/place-read'

declare module '#core/records' {
  interface Message {
    /** The answer without what the app has put around it: a model that reads that later would write it by itself. */
    bareText?: string
    /** Before it stands how its files were read. */
    tellsReading?: true
  }
}

/** An answer from files says what was read for it, and its figures are checked. One that was to have a form keeps it. */
export async function composeFileReply(turn: AnsweringTurn): Promise<void> {
  const { answer, chat, text, readable, failed, fileContext, generation, unseen } = turn
  const reply = answer.content
  const isPlain = !answer.failure && !carriesAnswer(answer, chat) && !isGreetingReply(reply) && !isPlumbingReply(reply)
  if (!reply || !isPlain || constraints85(text)) return
  // Who has seen the picture needs no word on how it was read.
  const isSeen = generation.pictures?.length && readable.every(({ dataUrl }) => dataUrl)
  const isComposed = readable.length > 0 && fileContext && !isSeen && !turn.answered
  const told = turn.figures ? [turn.toolContext, fileContext, text].join('\n') : ''
  if (isComposed) {
    const files = unseen ? readable.map(asUnseen) : readable
    const sent = readable.map(({ name }): string | undefined => fileCalled(name))
    const isFar = farFrom(turn, reply)
    const others = filesBefore(turn).flatMap(({ of, text }) =>
      sent.includes(of.name) || isFar(text) ? [] : (of.name ?? []),
    )
    answer.content = await composeFileAnswer65(text, files, reply, told, chat, others)
    answer.tellsReading = true
  } else if (told && !turn.answered) await remarkOnFigures(answer, told, chat)
  if (unseen) {
    const { unseenLine } = await import('#turn/look-at-pictures')
    answer.content += `\n\n${unseenLine(turn)}`
  }
  // No model knows of them, and would ask which file is meant.
  for (const file of failed) answer.content += `\n\n${unreadLine(file, filesSays(chat))}`
  if (answer.content !== reply) answer.bareText = reply.trim()
}

/** A later question about a table gets its answer as it is, and a word only where a number in it is made up. */
async function remarkOnFigures(answer: Message, told: string, chat: Chat): Promise<void> {
  const found = await atDesk('checkFigures', [answer.content, [], told])
  if (found.bad.length > 0) answer.content += `\n\n${noteFor(chat, found)}`
}
