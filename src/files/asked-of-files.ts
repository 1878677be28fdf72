import type { Chat } from '#core/records'
import { notesOf } from '#files/attachment'
import { fileStore20 } from '#files/store'

/** Further back, a question means something else. */
const recent = 10
const longestSearched = 2_000_000

/**
 * Whether a question is answered by a file that was sent lately: its longest word stands there. "What did roofing cost in Q3?"
 * would otherwise be looked up on the web.
 */
export async function isAboutFiles({ messages }: Chat, question: string): Promise<boolean> {
  const files = messages.slice(-recent).flatMap(notesOf)
  const words = question.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []
  const longest = words.reduce((one, other) => (other.length > one.length ? other : one), '')
  if (longest.length < 4) return false
  for (const { attachmentId20: id, contentLength20 } of files) {
    if (!id || contentLength20 > longestSearched) continue
    const text = (await fileStore20.ensure(id))?.text ?? ''
    if (text.toLowerCase().includes(longest)) return true
  }
  return false
}
