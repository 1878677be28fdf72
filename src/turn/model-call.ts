/*
 * Runs one model call for a turn and writes the result onto its answer. Tools are offered before
 * the call and taken back after it, and the text is painted while it arrives. On failure only the
 * failure is noted beside the words; the bookkeeping is for replies that succeeded.
 */
import { watchForStandIn } from '#assistant/stand-in'
import { guard } from '#core/guard'
import type { Message } from '#core/records'
import { studyNotesContext91 } from '#memory/notes/study-for-question'
import { chatWithFallbacksFor } from '#models/ask'
import { termsToKeep } from '#models/told-of-surroundings'
import type { AnsweringTurn, Outcome } from '#talk/turn-record'
import { afterChatTurn156 } from '#turn/expensive-models'
import { nodeTurnOfferFor86 } from '#turn/node-offer'
import { offerTools, painterFor, takeToolsBack, wordsOf } from '#turn/tool-calls'

/** Asks a model, whose words appear as they come. */
export async function askModel(turn: AnsweringTurn): Promise<Outcome> {
  // A turn that was answered without a model must not be overwritten.
  if (turn.answered) return 'next'
  const { chat, message, text, generation, question, fileContext, filesStay, toolContext, answer, understanding } = turn
  generation.nodeOffer86 = (await nodeTurnOfferFor86(turn)) ?? undefined
  // Set up before the call, but used only after a reply without failure.
  const noteStandIn = watchForStandIn(chat)
  await offerTools(turn)
  const reply = await chatWithFallbacksFor(chat.id, question || 'Summarize attachments.', {
    fileCtx: fileContext,
    filesStay,
    toolCtx: toolContext,
    onText: painterFor(turn),
    generation,
    study: studyNotesContext91(understanding, [text, ...askedBefore(chat.messages, message)]) + termsToKeep(text),
  })
  takeToolsBack(turn)
  answer.content = wordsOf(reply)
  turn.isUnwritten = reply.isUnwritten
  if (reply.failure) answer.failure = reply.failure
  else {
    noteStandIn(answer, generation)
    guard('Counting the answering model', () => afterChatTurn156(chat, generation, reply.text), undefined)
  }
  return 'next'
}

/** The newest first. */
function askedBefore(messages: readonly Message[], message: Message | null): string[] {
  // A message that isn't in the list gives -1, raised to 0 below so that nothing counts as
  // earlier; slice(0, -1) would take nearly the whole chat. With no message, all of them count.
  const place = message ? messages.indexOf(message) : messages.length
  return messages
    .slice(0, Math.max(0, place))
    .flatMap(({ role, content = '' }) => (role === 'user' ? content : []))
    .reverse()
}
