import { guard } from '#core/guard'
import { chatWithFallbacksFor } from '#models/ask'
import type { AnsweringTurn } from '#turn/context'

/**
 * Asks a model once more with a correction. The text from before stays unless the new one passes the test,
 * and Stop ends it like any other call of the turn.
 */
export async function askAgain(
  { chat, generation, text }: AnsweringTurn,
  correction: string,
  accepts: (reply: string) => boolean,
): Promise<string | null> {
  if (generation.stopped) return null
  const ask = () => chatWithFallbacksFor(chat.id, `${text || 'Answer my request.'}\n\n${correction}`, { generation })
  const reply = await guard('Asking a model again', ask, null)
  return reply?.text && !reply.failure && accepts(reply.text) ? reply.text : null
}
