import { partsOf } from '#core/parts-of-answer'
import type { Message } from '#core/records'

declare module '#core/records' {
  interface Message {
    /** What each version holds besides its text and its sources: files, pictures, cards. Of the shown one, the message does. */
    answerParts71?: Partial<Message>[]
  }
}

/** Another answer in the place of the one that stands there. That one can be paged back to, with all that it held. */
export function addAnswer(message: Message, next: Message): void {
  const { answerVersions71: texts = [message.content], answerSources71: sources = [message.sources ?? []] } = message
  message.answerParts71 ??= texts.map(() => partsOf(message))
  message.answerVersions71 = [...texts, next.content]
  message.answerSources71 = [...sources, [...(next.sources ?? [])]]
  message.answerParts71 = [...message.answerParts71, partsOf(next)]
  message.answerVersionIdx71 ??= 0
  showAnswer(message, texts.length)
}

/** False where there is no such version. */
export function showAnswer(message: Message, place: number): boolean {
  const {
    answerVersions71: texts,
    answerSources71: sources,
    answerParts71: parts,
    answerVersionIdx71: shown = 0,
  } = message
  const text = texts?.[place]
  if (text === undefined) return false
  if (parts && place !== shown) {
    const left = partsOf(message)
    for (const name of Object.keys(left)) delete message[name as keyof Message]
    Object.assign(message, parts[place])
    message.answerParts71 = parts.map((part, at) => (at === shown ? left : at === place ? {} : part))
  }
  message.answerVersionIdx71 = place
  message.content = text
  if (sources) message.sources = sources[place] ?? []
  return true
}
