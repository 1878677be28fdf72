import type { Payload } from '#models/types'
import { repeatsFrom } from '#rules/language/repetition'

/**
 * Small models come to say the same again and again until their limit, which takes a slow one a quarter of an hour. The
 * answer without that, or null when it has none.
 */
export function withoutLoop(text: string, payload: Payload, isWhole: boolean): string | null {
  const start = repeatsFrom(text, isWhole ? atLimit : whileWritten)
  return start < 0 || wantsIt.test(questionOf(payload)) ? null : text.slice(0, start).trimEnd()
}

/** An answer that has run into its limit is suspicious; one that is still being written gets more patience. */
const atLimit = { length: 300, copies: 4 }
const whileWritten = { length: 2000, copies: 8 }

/** "Write 'I must not talk' a hundred times." */
const wantsIt =
  /\b(?:\d{2,}|hundred|hundert|cien|thousand|tausend|mil) ?(?:x|times|mal|veces|fois|lines|copies)\b|(?<!not )repeat|wiederhol|repite|重复/i

function questionOf(payload: Payload): string {
  return typeof payload === 'string' ? payload : (payload.findLast(({ role }) => role === 'user')?.content ?? '')
}

export const loopNote = 'I began to repeat myself here, so I stopped.'
