import { latestAnswer } from '#chats/latest-answer'
import type { Chat } from '#core/records'
import { folded } from '#wishes/said'

const other = /(?<!\p{L})(?:other|ander\p{L}{1,2}|otr[oa]|autre|altr[oa]|outr[oa])(?!\p{L})|另/iu
const isYear = (number: number) => number > 1900 && number < 2100

/** "The small guest list" is the one for 8 people, and "the old bill" that of 2019. */
const bySize: readonly [said: RegExp, isOf: (number: number) => boolean, wantsMost: boolean][] = [
  [/(?<!\p{L})(?:small|little|short|klein|kurz|petit|pequen|piccol|小)/u, (number) => !isYear(number), false],
  [/(?<!\p{L})(?:big|large|long|gro(?:ß|ss)|lang|grand|gran(?!\p{L})|大)/u, (number) => !isYear(number), true],
  [/(?<!\p{L})(?:old|alt[en]|viei?l|vieux|ancien|viej|antigu|vecchi|velh|旧)/u, isYear, false],
  [/(?<!\p{L})(?:new|neue|nouve|nuev|nuov|nov[oa](?!\p{L})|新)/u, isYear, true],
]

/** Of several that a name fits, those that are meant by how it tells them apart; all of them where it doesn't. */
export function thoseToldApart<T>(
  found: readonly T[],
  nameOf: (one: T) => string,
  name: string,
  chat: Chat,
): readonly T[] {
  // "The other dentist" is any but the one that the last answer has told of.
  const told = other.test(name) ? (latestAnswer(chat)?.content ?? '') : ''
  const others = told ? found.filter((one) => !nameOf(one) || !told.includes(nameOf(one))) : []
  const left = others.length > 0 ? others : found
  const [, isOf, wantsMost] = bySize.find(([said]) => said.test(folded(name))) ?? []
  const numbers = left.map((one) => (nameOf(one).match(/\d+/g) ?? []).map(Number).filter((number) => isOf?.(number)))
  if (!isOf || left.length < 2 || numbers.some(({ length }) => length !== 1)) return left
  const wanted = (wantsMost ? Math.max : Math.min)(...numbers.flat())
  return left.filter((_, at) => numbers[at]![0] === wanted)
}
