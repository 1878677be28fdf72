import { isPlumbingReply } from '#models/reply-guards'
import { oneLine } from '#rules/text'
import type { AnsweringTurn } from '#talk/turn-record'
import { askAgain } from '#turn/ask-again'
import { saysOnly } from '#wishes/answers'
import { eachSayingOf } from '#wishes/patterns'

const nods = new RegExp(`^¡?(?:${eachSayingOf('nods')})[ .!。！]*$`, 'iu')
/** To “Can I freeze soup?” these are an answer. */
const yeses = /^(?:sure thing|absolutely|no problem)[ .!]*$/i
const asks =
  /^\s*(?:(?:what|who|where|when|why|how|which|can|could|do|does|did|is|are|was|were)\b|tell me (?:what|about|how)\b)|\?\s*$/i

/** "Where does the rent go?" – "Noted.": a letter may want the model to nod first, so the next answer is looked at like any other. */
export async function answerInsteadOfNodding(turn: AnsweringTurn, reply: string): Promise<string | null> {
  const { answer, text, generation, known } = turn
  if (!isNod(reply) || yeses.test(oneLine(reply)) || known?.isFirst || answer.imageUrl || !asks.test(text)) return null
  const correction =
    '[Answer the user\'s question properly and completely. If remembered facts were provided in this conversation, use them. Do not reply with a bare acknowledgement like "Saved".]'
  const isAnswer = (other: string) => other.trim().length >= 2 && !isNod(other) && !isPlumbingReply(other)
  const better = await askAgain(turn, correction, isAnswer)
  if (better || generation.recall.length === 0) return better
  return `From my memory: ${generation.recall.slice(0, 2).join(' ')}`
}

export function isNod(text: string): boolean {
  const line = oneLine(text)
  return line.length <= 42 && nods.test(line)
}

/** Also "All right." and "Va bene!" A mere "Yes." may answer a question. */
export const saysNothing = (text: string): boolean =>
  isNod(text) || (saysOnly(text, 'yes', 'praise') && !isAnswer.test(text))
const isAnswer = /^\W*(?:yes|yeah|yep|ja|s[ií]|oui|sim|是|对)[\s.!。！]*$/iu
