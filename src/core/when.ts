import { userZone } from '#core/zone'
import { tongueOf } from '#rules/language/languages'
import { safely } from '#rules/text'
import type { StoredRule } from '#rules/time/schedule'
import { dayInWords, type Listener, momentInWords, whenInWords } from '#rules/time/when-words'

/** Whoever has said this hears times in the same language, and all else of the app is English. */
export function listener(said = ''): Listener {
  const tongue = tongueOf(said)
  const [own = ''] = navigator.languages
  const usual = tongue === 'en' ? 'en-GB' : tongue
  return { now: Date.now(), zone: userZone(), locale: own.startsWith(tongue) ? own : usual }
}

/** When something comes: "tomorrow at 9:00", "every Monday at 18:30". Empty for what has no time. */
export function whenOf(rules: StoredRule | null | undefined | readonly (StoredRule | null)[], said?: string): string {
  // What was stored long ago may be no rule at all.
  return safely(() => whenInWords([rules ?? null].flat(), listener(said)), '')
}

export function momentOf(at: number, said?: string): string {
  return momentInWords(at, listener(said))
}

export const dayWordsOf = (at: number, said?: string): string => dayInWords(at, listener(said))
