import { bindingOf } from '#rules/pages/binding-labels'
import { isChoice } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/needs-yes'
import { contentOf, holds, kindOf, type Sending } from '#rules/pages/read-request'
import { type Habits, openHabits } from '#rules/pages/sent-all-the-time'
import { siteOf } from '#rules/pages/site-of'
import { plain } from '#rules/pages/site-words'

/** What somebody has read to be a mere look-up, for one order of the user. */
export interface Looks {
  note(it: Sending, press: Pressed): void
  /**
   * The very same again, or else the same button, or another day, for the next number, as long as it may still be one. What `isByItself` nobody has
   * pressed or typed.
   */
  hold(it: Sending, press: On, isOpen: boolean, isByItself: boolean): boolean
}

interface Pressed {
  label: string
  at: number
}
type On = Pressed & Pick<Press, 'page' | 'filled'>

export function openLooks(habits: Habits): Looks {
  const all: { it: Sending; form: string; press: Pressed }[] = []
  return {
    note: (it, press) => void all.push({ it, form: formOf(it, press), press }),
    hold(it, press, isOpen, isByItself) {
      const { label, at } = press
      const form = formOf(it, press)
      const known = all.filter((one) => one.form === form && !turnsOn(one.it, it))
      const same = known.find((one) => contentOf(one.it) === contentOf(it))
      const again = isOpen ? known.find(({ press }) => press.at === at) : undefined
      // Whatever was pressed, or though nothing was: the page says it by itself.
      const own = same?.press.label === label ? again : (same ?? again)
      if (own) for (const one of [own.it, it]) habits.note(one)
      // Many a forum asks for news all day long, with a number that counts on.
      const isNextOf = isByItself && !own && countsOn(known, it)
      if (isNextOf) for (const one of known) habits.note(one.it)
      const isCount = hearsEachPress(known, it, press)
      if (isCount) all.push({ it, form, press })
      const isAlike = (other: string) => other === label || [other, label].every((one) => isChoice(plain(one)))
      return (
        Boolean(same ?? again) || isNextOf || isCount || (isOpen && known.some(({ press }) => isAlike(press.label)))
      )
    },
  }
}

/** Somebody has read it twice, and only what has changed between these has gone on since. */
function countsOn(known: readonly { it: Sending }[], it: Sending): boolean {
  const own = openHabits()
  for (const one of known) own.note(one.it)
  return known.length > 1 && own.cover(it)
}

/** Another site counts clicks: whatever was pressed so far, it was told just that. Of one other press that may be so by chance. */
function hearsEachPress(known: readonly { press: Pressed }[], it: Sending, { label, page, filled }: On): boolean {
  const others = new Set(known.map(({ press }) => press.label).filter((one) => one && one !== label))
  const isTold = filled.some(([, text]) => holds(it, text))
  return !isTold && siteOf(it.url) !== siteOf(page.url) && others.size > (bindingOf(label) ? 1 : 0)
}

/** “keep: 0” has only shown a day, and “keep: 1” may take it. */
const turnsOn = (before: Sending, now: Sending): boolean =>
  now.values.some(([name, value]) => value === '1' && before.values.some((one) => one[0] === name && one[1] === '0'))

/** One word may be what is done there, and another one something else. Numbers only say to what, as do the words of the label. */
function formOf(it: Sending, { label }: Pick<Pressed, 'label'>): string {
  const own = plain(label)
  const words = it.values.filter(([, value]) => value.match(/\p{L}+/gu)?.some((word) => !own.includes(plain(word))))
  return [kindOf(it), ...words.map(([name, value]) => `${name}=${value}`)].sort().join('\n')
}
