import { catalogue, type Told as Heard, tongueFor } from '#core/says'
import { userZone } from '#core/zone'
import { agoInWords } from '#rules/records/devices'
import { timesInEnglish } from '#rules/says'
import { safely } from '#rules/text'
import type { StoredRule } from '#rules/time/schedule'
import {
  dayInWords,
  type Listener,
  momentInWords,
  type Told,
  whenInWords,
  withDaysLeftOut,
} from '#rules/time/when-words'

/** The words around times, and for what is new of something that is watched. */
export const timeSays = catalogue('rules', timesInEnglish)

/** How times, days and numbers are written for whoever has said this: as in the sentences around them. */
export function localeOf(said: Heard = ''): string {
  const tongue = tongueFor(said)
  const [own = ''] = navigator.languages
  const usual = tongue === 'en' ? 'en-GB' : tongue
  return own.startsWith(tongue) ? own : usual
}

export const listener = (said: Heard = ''): Listener => ({ now: Date.now(), zone: userZone(), locale: localeOf(said) })

const told = (said: Heard = ''): Told => ({ ...listener(said), say: timeSays(said) })

/** When something comes: "tomorrow at 9:00", "every Monday at 18:30". Empty for what has no time. */
export function whenOf(rules: StoredRule | null | undefined | readonly (StoredRule | null)[], said?: Heard): string {
  // What was stored long ago may be no rule at all.
  return safely(() => whenInWords([rules ?? null].flat(), told(said)), '')
}

/** The same of what was just ordered, with the days on which it isn't to come. */
export const whenOrdered = (rules: readonly (StoredRule | null)[], said?: Heard): string =>
  withDaysLeftOut(whenOf(rules, said), rules[0]?.skips ?? [], told(said))

/** The same with the date of what comes once, for whoever reads it on another day: "on Friday 6 November at 9:00". */
export const datesOrdered = (rules: readonly (StoredRule | null)[], said?: Heard): string =>
  withDaysLeftOut(
    safely(() => whenInWords(rules, { ...told(said), isDated: true }), ''),
    rules[0]?.skips ?? [],
    told(said),
  )

export function momentOf(at: number, said?: Heard): string {
  return momentInWords(at, told(said))
}

/** How long ago something was: "3 min ago", "gestern". */
export function agoOf(at: number, said?: string): string {
  const tongue = tongueFor(said)
  if (tongue === 'en') return agoInWords(at, Date.now())
  const minutes = Math.max(0, Math.floor((Date.now() - at) / 60_000))
  const form = new Intl.RelativeTimeFormat(tongue, { numeric: 'auto' })
  if (minutes < 60) return form.format(-minutes, 'minute')
  return minutes < 1440
    ? form.format(-Math.floor(minutes / 60), 'hour')
    : form.format(-Math.floor(minutes / 1440), 'day')
}

export const dateWordsOf = (at: number, said?: Heard): string => dayInWords(at, { ...told(said), isDated: true })

export const dayWordsOf = (at: number, said?: string): string => dayInWords(at, told(said))
