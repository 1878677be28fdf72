import type { Habits } from '#rules/pages/habits'
import { contentOf, kindOf, type Sending } from '#rules/pages/sending'

/** What somebody has read to be a mere look-up, for one order of the user. */
export interface Looks {
  note(it: Sending, press: Pressed): void
  /** The very same again, or else the same button for the next number, as long as it may still be one. */
  hold(it: Sending, press: Pressed, isOpen: boolean): boolean
}

interface Pressed {
  label: string
  at: number
}

export function openLooks(habits: Habits): Looks {
  const all: { it: Sending; form: string; press: Pressed }[] = []
  return {
    note: (it, press) => void all.push({ it, form: formOf(it), press }),
    hold(it, { label, at }, isOpen) {
      const form = formOf(it)
      const known = all.filter((one) => one.form === form)
      const same = known.find((one) => contentOf(one.it) === contentOf(it))
      const again = isOpen ? known.find(({ press }) => press.at === at) : undefined
      // Whatever was pressed, or though nothing was: the page says it by itself.
      const own = same?.press.label === label ? again : (same ?? again)
      if (own) for (const one of [own.it, it]) habits.note(one)
      return Boolean(same ?? again) || (isOpen && known.some(({ press }) => press.label === label))
    },
  }
}

/** One word may be what is done there, and another one something else. Numbers only say to what. */
const formOf = (it: Sending) =>
  [kindOf(it), ...it.values.flatMap(([name, value]) => (/\p{L}/u.test(value) ? `${name}=${value}` : []))]
    .sort()
    .join('\n')
