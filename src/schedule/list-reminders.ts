import { lastSaid } from '#chats/messages/latest-answer'
import { calendars } from '#connectors/changes/there-to-change'
import type { Chat } from '#core/records'
import { timeIn, timesIn } from '#rules/asks/reminder-asks'
import { spanOfList } from '#schedule/day-asked-for'
import { isQuestion } from '#wishes/answers'
import { is, says, said as words } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/** "Which reminders do I have in March?", and neither "Can I get a reminder at 9?" nor "Should I stop those of Monday?" */
export const asksOfSpan = (clause: string, chat?: Chat) =>
  goesOnFromDay(clause, chat) ||
  (isQuestion(clause) &&
    says(clause, 'planned') &&
    !says(clause, 'put', 'take', 'move', 'mend', 'stop', 'make', 'becomes') &&
    !timeIn(clause)?.said.clock &&
    spanOfList(clause) !== null)

/** "What do I have tomorrow?" With a calendar connected, a model looks there too. */
export function isOfReminders(clause: string): boolean {
  const { marks } = words(clause)
  const hasCalendar = calendars().length > 0
  // "What's coming up?" names no day.
  const isOfAll = marks.has('planned') && marks.has('agenda') && !hasCalendar
  return isOfAll || (spanOfList(clause) !== null && (marks.has('planned') || !hasCalendar))
}

/** What the user had said before this message. */
function saidBeforeLast(chat: Chat | undefined, clause: string): string {
  const said = chat?.messages.flatMap(({ role, content }) => (role === 'user' ? content : [])) ?? []
  return said.at(said.at(-1)?.includes(clause) ? -2 : -1) ?? ''
}
const asksOfDay = (text: string): boolean => isQuestion(text) && says(text, 'agenda') && spanOfList(text) !== null

/** "And Thursday?", "und nächste Woche?", right after what is planned for tomorrow was shown */
const goesOnFromDay = (clause: string, chat?: Chat): boolean =>
  (lastSaid(chat)?.listsDay === true || asksOfDay(saidBeforeLast(chat, clause))) &&
  (isQuestion(clause) || is(words(clause).pieces[0], 'and')) &&
  words(clause).pieces.every((piece) => is(piece, 'and', 'little', 'time', 'when', 'agenda', 'planned', 'end')) &&
  calendars().length === 0 &&
  !timeIn(clause)?.said.clock &&
  spanOfList(clause) !== null

/**
 * "What's on tomorrow?" "Remind me at ten to mow the lawn, then": an hour of that day, and not of tonight. So it may be behind "the plumber rings
 * tomorrow".
 */
export function isOfDayBefore(clause: string, chat?: Chat): boolean {
  const [only, ...others] = timesIn(clause).map(({ said }) => said)
  if (!only?.clock || others.length > 0 || Object.keys(only).length > 1) return false
  const before = saidBeforeLast(chat, clause)
  const isOrder = !isQuestion(before) && (isToldAsOrder(before) || says(before, 'remind', 'alarm'))
  return !isOrder && timesIn(before).some(({ said }) => Boolean(said.plusDays || said.weekdays || said.date))
}
