import { state } from '#core/state'
import { userZone } from '#core/zone'
import { findMeant } from '#memory/find-record'
import { isOpen } from '#memory/lists/to-dos'
import { listFacts76 } from '#memory/memory'
import { isSecretNote, liveNotes } from '#memory/notes/notes'
import { beforeWhat, timeIn } from '#rules/asks/reminder-asks'
import { addDays, DAY_MS, dayOf, dayText } from '#rules/time/calendar'
import { withoutSince } from '#rules/time/periods'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { purpose } from '#schedule/before-event'
import { dayAheadIn } from '#understand/days-ahead'
import { saying } from '#wishes/patterns'
import { is, said } from '#wishes/said'

interface Told {
  text: string
  /** As 2027-04-10, reckoned from the day on which it was told. */
  day: string
}

/** "I've got the dentist on Thursday", told on Monday, and a note that names its day. */
export function daysTold(): Told[] {
  const notes = liveNotes(state.notes74).filter((note) => !isSecretNote(note) && !note.text.includes('\n'))
  const told = [
    ...listFacts76().map(({ text, date }) => ({ text, at: date })),
    ...notes.flatMap(({ text, at }) => (isSaying(text) ? [] : { text, at })),
  ]
  return told.flatMap(({ text, at }) => {
    const day = dayAheadIn(withoutSince(text), at ?? Date.now()).date
    return day ? { text, day } : []
  })
}

/** "Tomorrow is another day – Scarlett", "Never put off till tomorrow what you can do today": of no such day anything is planned. */
const isSaying = (text: string): boolean =>
  /^["“„«]|\s[–—-]\s*\p{L}+(?:\s\p{L}+){0,2}[.\s]*$/u.test(text) || ofAnyDay.test(text) || toAnybody.test(text)
const ofAnyDay = saying('anotherDay')
const toAnybody = saying('you')

/**
 * "Remind me two days before the hen do": the user has told when that is, though there is no reminder for it. At the hour at which all comes that
 * names none. Undefined where no day is known, or several are.
 */
export function dayBeforeTold(message: string): string | undefined {
  const { minutes = 0, event = '' } = beforeWhat(message) ?? {}
  // "Three days before the party I want to be reminded …"
  const wish = said(event).pieces.find((piece) => is(piece, 'own', 'aim', 'remind', 'begs', 'urges'))
  const [name = ''] = event.slice(0, wish?.start || undefined).split(purpose)
  const days = (minutes * 60_000) / DAY_MS
  if (!name || !days || !Number.isInteger(days)) return undefined
  const due = state.tracked104.list.filter(isOpen).flatMap(({ title, due }) => (due ? { text: title, day: due } : []))
  const all = [...daysTold(), ...due].map(({ text, day }) => ({ id: text, title: text, day }))
  const [day, ...others] = new Set(findMeant(all, name).map((one) => one.day))
  const date = day && others.length === 0 ? dayOf(day) : null
  const time = date && timeIn(dayText(addDays(date, -days)))
  const { at } = (time && ruleArgumentsOf(time, Date.now(), userZone())) || {}
  return typeof at === 'string' ? at : undefined
}
