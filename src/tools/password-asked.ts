/** What a new password is to be like: "3 passwords with 16 characters each", "a 6-digit PIN", "only lowercase letters". */

import { numberWords } from '#rules/records/amounts'
import { sayingOf, signsOf } from '#wishes/patterns'
import type { Order } from '#wishes/wish'

type Made = NonNullable<Order['tool']>
type PasswordAsked = Required<Pick<Made, 'length' | 'count' | 'lowercase' | 'uppercase' | 'numbers' | 'symbols'>>

const usualLength = 16
const usualPin = 4
const longest = 4096
const mostAtOnce = 10

const pattern = (source: string) => new RegExp(`(?<![\\p{L}\\d])(?:${source})(?![\\p{L}\\d])`, 'iu')
const counted = sayingOf('signs', 'letters', 'digits', 'places')
/** Any other number is that of a room or a year. */
const lengths = [
  pattern(`(\\d{1,4})[\\s-]*(?:(?:${sayingOf('random')}) )?(?:${counted})`),
  pattern(`(\\d{1,4})(?: (?:${sayingOf('signs')}))? (?:${sayingOf('long')})`),
  pattern(`(?:${sayingOf('lengthOf')}) (\\d{1,4})`),
  new RegExp(`(\\d{1,4})\\s?(?:${signsOf('signs')})`, 'u'),
]
/** "A 20 character password" is one. */
const several = pattern(`(\\d{1,2}) (?!${counted})(?:\\p{L}+ ){0,3}(?:${sayingOf('passwords')})`)
/** "Some passwords", "passwords for me and Ann": one would be too few. */
const some = 3
const severalNamed = pattern(sayingOf('passwords'))
const oneNamed = pattern(sayingOf('password'))
const couple = pattern(sayingOf('couple'))
/** "Two passwords", "zwölf Zeichen" */
const spelt = pattern([...numberWords].flatMap(([word, value]) => (value >= 2 ? word : [])).join('|'))
const isPin = pattern(sayingOf('pins'))
/** "A 6-digit code" */
const shortCode = pattern(`\\d{1,2}[\\s-]*(?:${sayingOf('ofDigits')})`)

type Kind = 'digits' | 'symbols' | 'capitals' | 'smallLetters' | 'letters'
const isWithout = (text: string, kind: Kind) =>
  pattern(`(?:${sayingOf('without')})(?: \\p{L}+){0,3} (?:${sayingOf(kind)})`).test(text)
const isOnlyOf = (text: string, kind: Kind) =>
  pattern(
    `(?:${sayingOf('only')})(?: \\p{L}+){0,2} (?:${sayingOf(kind)})|(?:${sayingOf(kind)})(?: (?:${sayingOf('letters')}))? only`,
  ).test(text)

export function passwordAsked(said: string): PasswordAsked {
  const text = said
    .replace(couple, '2')
    .replace(new RegExp(spelt, 'giu'), (word) => String(numberWords.get(word.toLowerCase())))
  const unsaid = severalNamed.test(text) && !oneNamed.test(text) ? some : 1
  const ofDigits = isPin.test(text) || isOnlyOf(text, 'digits') || shortCode.test(text)
  const isLower = isOnlyOf(text, 'smallLetters')
  const isUpper = isOnlyOf(text, 'capitals')
  const ofLetters = isLower || isUpper || isOnlyOf(text, 'letters')
  const given = lengths.flatMap((length) => Number(length.exec(text)?.[1]) || [])[0]
  const length = Math.min(longest, given ?? (isPin.test(text) ? usualPin : usualLength))
  const kinds = {
    lowercase: !ofDigits && !isUpper && !isWithout(text, 'smallLetters'),
    uppercase: !ofDigits && !isLower && !isWithout(text, 'capitals'),
    numbers: ofDigits || (!ofLetters && !isWithout(text, 'digits')),
    symbols: !ofDigits && !ofLetters && !isWithout(text, 'symbols'),
  }
  // Three signs have no room for one of each kind.
  for (const kind of ['symbols', 'uppercase', 'numbers'] as const) {
    if (Object.values(kinds).filter(Boolean).length > length) kinds[kind] = false
  }
  return { length, count: Math.min(mostAtOnce, Math.max(1, Number(several.exec(text)?.[1]) || unsaid)), ...kinds }
}
