import type { Chat } from '#core/records'
import { validDay } from '#memory/days'
import { isSure } from '#understand/branches/records'
import { dayAheadIn } from '#understand/days-ahead'
import { parseDuePhrase191 } from '#understand/due-dates'

/**
 * The day that a message names. What it says in plain words counts first, since models reckon badly; a month alone
 * names no day, so the user is asked.
 */
export async function dueIn(
  chat: Chat,
  message: string,
  title: string,
  proposed: string | undefined,
  what: { kind: string; thing: string },
): Promise<string> {
  const ahead = dayAheadIn(message)
  const said = ahead.date || validDay(proposed ?? '') || parseDuePhrase191(title).date
  if (said) return said
  const ambiguous = ahead.ambiguous ?? parseDuePhrase191(title).ambiguous
  if (!ambiguous) return ''
  const { month, label, candidate } = ambiguous
  const question = `You mentioned "${month}" — shall I set the ${what.thing} to ${label}?`
  return (await isSure(chat, what.kind, question, `Yes, ${label}`, 'No date')) ? candidate : ''
}
