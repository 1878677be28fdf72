import type { Chat, Message } from '#core/records'
import { corrected } from '#rules/asks/corrections'
import { wholeTime } from '#rules/asks/reminder-asks'
import { type Reminder, reminderNamed } from '#schedule/mirror'
import { folded, is, type Mark, said, says } from '#wishes/said'
import type { Order } from '#wishes/wish'

/** What is said right after a reminder was set may only put it right: "actually no, 10", "no, I meant Hanna". */

export const lastAnswer = (chat?: Chat): Message | undefined =>
  chat?.messages.findLast(({ role }) => role === 'assistant')

/** The reminder that "it" means: the one that was set or told last. */
export function spokenOf(chat?: Chat): Reminder | undefined {
  const { reminderId, id20 = '' } = lastAnswer(chat) ?? {}
  return reminderNamed(reminderId ?? /^due-(.+)-\d+$/.exec(id20)?.[1])
}

const justSet = (chat?: Chat) => (lastAnswer(chat)?.reminderId ? spokenOf(chat) : undefined)

/** What the words alone put right. */
export function putRight(clause: string, chat?: Chat): Order['reminderOrder'] | null {
  const last = justSet(chat)
  if (!last) return null
  const text = last.text ? corrected(last.text, clause) : null
  if (text !== null) return { wants: 'reword', task: last.localId, text }
  const when = timeBehindNo(clause)
  return when ? { wants: 'change', task: last.localId, when } : null
}

const slips: readonly Mark[] = ['no', 'mend']

/** "Ach nee, doch um 10" */
function timeBehindNo(clause: string): string | null {
  const { text, pieces } = said(clause)
  const isBefore = (at: number) => is(pieces[at], ...slips, 'little', 'please', 'end') || sigh.test(pieces[at]!.text)
  let at = 0
  while (at < pieces.length - 1 && isBefore(at)) at += 1
  const isSlip = pieces.slice(0, at).some((piece) => is(piece, ...slips))
  const when = text.slice(pieces[at]?.start ?? 0)
  return isSlip && wholeTime(when) ? when : null
}
const sigh = /^(?:a[ch]+|oh|uh|eh|h?mm?)$/i

/**
 * The reminder in whose place a model's order belongs. Many a model writes a second one for "actually no, 10" or "it's Hanna I
 * need to ring", and the wrong one would come as well. "And again at 10" wants another.
 */
export function replacedBy(thing: string, message: string, chat?: Chat): Reminder | undefined {
  const last = justSet(chat)
  const { pieces } = said(message)
  // "No, eleven then"
  const isMore = pieces.slice(0, -1).some((piece) => is(piece, 'and', 'again'))
  if (!last || last.done || isMore || !says(message, ...slips, 'not', 'move', 'take')) return undefined
  const [old, wanted] = [wordsOf(last.text), wordsOf(thing)]
  const shared = wanted.filter((word) => old.includes(word))
  if (shared.length === wanted.length || shared.length === old.length) return last
  const isAnother = says(message, 'remind', 'alarm', 'time', 'put')
  return shared.length > 0 && !isAnother && says(message, ...slips, 'not') ? last : undefined
}

const wordsOf = (text = ''): string[] => folded(text).match(/\p{Script=Han}|[\p{L}\p{N}]{3,}/gu) ?? []
