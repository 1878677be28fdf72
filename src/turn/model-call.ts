import { late } from '#core/late'
import type { AnsweringTurn, Outcome, Turn } from '#turn/context'
import { showTyping, streamPainter } from '#turn/progress'

/** Asks a model, whose words appear as they come. */
export async function askModel(started: Turn): Promise<Outcome> {
  const turn = started as AnsweringTurn
  showTyping()
  turn.answer = { role: 'assistant', content: '', steps: [], ts: Date.now() }
  turn.answer.content =
    (await late.chatWithFallbacksFor?.(turn.text, turn.chat, turn.generation, streamPainter(turn.generation))) ?? ''
  turn.partial = turn.generation.partial ?? ''
  return 'next'
}
