import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { reminderNamed } from '#schedule/reminders-here'
import { folded } from '#wishes/said'

/**
 * What one message does to one reminder is told in one line, with what is true at the end: “I won't remind you again” and “I will remind you tomorrow”
 * deny each other. What was said to the letter goes too.
 */
export function tellOnce(chat: Chat, line: Message): void {
  const isBefore = (one: Message) =>
    one !== line && one.role === 'assistant' && one.turnId177 !== undefined && one.turnId177 === line.turnId177
  const former = chat.messages.filter((one) => isBefore(one) && (isSaidAgain(one, line) || isOfSame(one, line)))
  if (former.length === 0) return
  // A model goes on from all that it has ordered.
  const ordered = [...former, line].flatMap((one) => one.ordered ?? [])
  if (ordered.length > 0) line.ordered = ordered.join('\n')
  chat.messages = chat.messages.filter((one) => !former.includes(one))
  save(chat)
}

/** Also where it was set anew, once it had come. Of two hours of one thing, and of two days that are skipped, each has its own line. */
function isOfSame(before: Message, line: Message): boolean {
  const [was, now] = [before, line].map(({ reminderId }) => reminderNamed(reminderId))
  if (!now || before.isListed || line.isListed || (before.isSkip && line.isSkip)) return false
  if (was && [now.localId, now.extra?.insteadOf].includes(was.localId)) return true
  const name = was?.text ?? before.untimed ?? ''
  return (!was || Boolean(was.done || was.delivered)) && isSameName(name, now.text)
}

/** "Take my paracetamol" is over, and "Paracetamol" comes tomorrow. */
function isSameName(name: string, other: string = ''): boolean {
  const [one, next] = [contentWords104(name), contentWords104(other)]
  const shared = wordsShared(name, other)
  return folded(name) === folded(other) || (shared > 0 && shared === Math.min(one.size, next.size))
}

/** Two photos come back with the same words, and each is there. */
function isSaidAgain(before: Message, line: Message): boolean {
  const [was, now] = [before, line].map(({ id, id20, ts, ordered, ...all }) => JSON.stringify(all))
  return was === now
}
