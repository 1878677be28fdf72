/** Letters that are heard alike, in this order. */
const alike: readonly (readonly [RegExp, string])[] = [
  [/ph|v/g, 'f'],
  [/ai|ay|ey/g, 'ei'],
  [/y/g, 'i'],
  [/h/g, ''],
  [/ck|c/g, 'k'],
  [/z/g, 's'],
  [/(.)\1/g, '$1'],
]

const soundOf = (name: string) =>
  alike.reduce((sound, [letters, one]) => sound.replace(letters, one), name.toLowerCase())

/**
 * Names that were written in two ways though they sound the same, such as Meier and Meyer: only the user knows which is
 * right. The first word of a sentence need not be a name.
 */
export function uncertainNames105(text: string): [first: string, later: string][] {
  const names = Array.from(text.matchAll(/(?<=[^\s.!?:…]["”’)]?\s+)\p{Lu}[\p{L}-]{2,}/gu), ([name]) => name)
  const met = Array.from(new Set(names))
  return met.flatMap((later, place) => {
    const first = met.slice(0, place).find((one) => soundOf(one) === soundOf(later))
    return first ? [[first, later] as [string, string]] : []
  })
}
