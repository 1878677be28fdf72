import { guard } from '#core/guard'
import { chatWithFallbacksFor } from '#models/ask'
import type { AnsweringTurn } from '#talk/turn-record'

/**
 * Asks a model once more with a correction, and with all that the first answer rested on. The text from before stays
 * unless the new one passes the test, and Stop ends it like any other call of the turn.
 */
export async function askAgain(
  { chat, generation, question, fileContext, filesStay, toolContext }: AnsweringTurn,
  correction: string,
  accepts: (reply: string) => boolean,
): Promise<string | null> {
  if (generation.stopped) return null
  const known = { fileCtx: fileContext, filesStay, toolCtx: toolContext }
  const ask = () =>
    chatWithFallbacksFor(chat.id, question || 'Answer my request.', { ...known, generation, correction })
  const reply = await guard('Asking a model again', ask, null)
  return reply?.text && !reply.failure && accepts(reply.text) ? reply.text : null
}
