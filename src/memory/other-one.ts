import { latestAnswer } from '#chats/latest-answer'
import type { Chat } from '#core/records'

const other = /(?<!\p{L})(?:other|ander\p{L}{1,2}|otr[oa]|autre|altr[oa]|outr[oa])(?!\p{L})|另/iu

/** "The other dentist" is any but the one that the last answer has told of. */
export function otherThanLast<T>(
  found: readonly T[],
  nameOf: (one: T) => string,
  name: string,
  chat: Chat,
): readonly T[] {
  const told = other.test(name) ? (latestAnswer(chat)?.content ?? '') : ''
  const others = told ? found.filter((one) => !nameOf(one) || !told.includes(nameOf(one))) : []
  return others.length > 0 ? others : found
}
