/*
 * Compares the numbers in a reply with the facts that were looked up. For each fact, the numbers
 * of its kind are read from the reply and the question, with temperatures in Celsius and times in
 * minutes of a half day. Each must then lie near a known or asked one, and the verdicts on the
 * facts are merged into one.
 */
import { amountsIn, numberOf } from '#rules/records/amounts'
import { partsIn } from '#rules/time/calendar'
import { type Fact, numbersOf } from '#tools/live/tell-fact'

/** How the numbers of a reply stand to what was looked up: they are the same, there are none, or there is another one. */
export type Agreement = 'same' | 'silent' | 'other'

export function agreementOf(reply: string, facts: readonly Fact[], question: string): Agreement {
  const found = facts.map((fact): Agreement => {
    const isAmerican = fact.kind === 'weather' && fact.units.isAmerican
    const named = namedIn(reply, fact.kind, isAmerican)
    if (named.length === 0) return 'silent'
    const known = fact.kind === 'clock' ? [minuteOf(fact)] : numbersOf(fact)
    const asked = namedIn(question, fact.kind, isAmerican)
    // With a price of 75 and 100 in the question, 25 and 175 pass too.
    const all = fact.kind === 'price' ? [...known, ...asked, ...workedOut(known, asked)] : [...known, ...asked]
    return named.every((one) => all.some((other) => isNear(one, other, fact.kind))) ? 'same' : 'other'
  })
  // One fact that agrees outweighs others that don't; without facts the answer is “silent”.
  return found.find((one) => one === 'same') ?? found.find((one) => one === 'other') ?? 'silent'
}

const degree =
  /([-−]?)(\d+(?:[.,]\d+)?)\s*(?:°|degrees?|grad(?!\p{L})|grados?|degrés?|gradi|graus?|度)\s*([cf](?!\p{L}))?/giu
const time = /(?<![\d:])(\d{1,2})[:.h点](\d\d)(?!\d)/g
const halfDay = 720

function namedIn(text: string, kind: Fact['kind'], isAmerican: boolean): number[] {
  if (kind === 'price') return amountsIn(text, true).flatMap(({ of, value }) => (of === 'money' ? value : []))
  // “15:30” is 930 minutes and “3:30” is 210; modulo 720 both are 210.
  if (kind === 'clock') return Array.from(text.matchAll(time), ([, h, mi]) => (Number(h) * 60 + Number(mi)) % halfDay)
  // Without a letter the unit follows the fact: an American “50°” becomes 10.
  return Array.from(text.matchAll(degree), ([, minus, number = '', unit = isAmerican ? 'f' : 'c']) => {
    const value = numberOf(number) * (minus ? -1 : 1)
    return /f/i.test(unit) ? (value - 32) / 1.8 : value
  })
}

function minuteOf({ at, located }: Fact & { kind: 'clock' }): number {
  const { h, mi } = partsIn(at, located.place!.zone)
  return (h * 60 + mi) % halfDay
}

/** "About 92 euros", "minus 2" for −1.6, and a clock that has moved on meanwhile. */
function isNear(one: number, other: number, kind: Fact['kind']): boolean {
  const away = Math.abs(Math.abs(one) - Math.abs(other))
  // A price of 200 allows 198 to 202, a clock three minutes, a temperature one degree.
  return kind === 'price' ? away <= Math.abs(other) * 0.01 : away <= (kind === 'clock' ? 3 : 1)
}

/** "That is 25 euros short." */
const workedOut = (known: readonly number[], asked: readonly number[]) =>
  known.flatMap((one) => asked.flatMap((other) => [one + other, Math.abs(one - other)]))
