import type { Habits } from '#rules/pages/habits'
import { contentOf, kindOf, type Sending } from '#rules/pages/sending'

/** What somebody has read to be a mere look-up, for one order of the user. */
export interface Looks {
  note(it: Sending, press: Pressed): void
  /** The same again, or the same button for the next number. */
  hold(it: Sending, press: Pressed): boolean
}

interface Pressed {
  label: string
  at: number
}

export function openLooks(habits: Habits): Looks {
  const all: { it: Sending; form: string; press: Pressed }[] = []
  return {
    note: (it, press) => void all.push({ it, form: formOf(it), press }),
    hold(it, { label, at }) {
      const form = formOf(it)
      const known = all.filter((one) => one.form === form)
      const again = known.find(({ press }) => press.at === at)
      // Nobody has pressed anything since: the page says it by itself.
      if (again) for (const one of [again.it, it]) habits.note(one)
      return (
        again !== undefined || known.some((one) => one.press.label === label || contentOf(one.it) === contentOf(it))
      )
    },
  }
}

/** One word may be what is done there, and another one something else. Numbers only say to what. */
const formOf = (it: Sending) =>
  [kindOf(it), ...it.values.flatMap(([name, value]) => (/\p{L}/u.test(value) ? `${name}=${value}` : []))]
    .sort()
    .join('\n')
