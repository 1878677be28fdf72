import type { Message } from '#core/records'

/** Stays with a message, whichever of its answers it shows. */
const lasting: ReadonlySet<string> = new Set<keyof Message>([
  ...(['role', 'ts', 'id', 'id20', 'hidden71', '_chat70', 'replyTo', 'reactions105', 'vote63'] as const),
  ...(['content', 'sources', 'answerVersions71', 'answerSources71', 'answerParts71', 'answerVersionIdx71'] as const),
])

/** What an answer holds besides its text and its sources: files, pictures, cards. */
export function partsOf(message: Message): Partial<Message> {
  return Object.fromEntries(Object.entries(message).filter(([name]) => !lasting.has(name)))
}
