/** A part of a file, by its lines. */
export interface TextPart {
  /** As it is called in the answer. */
  label: string
  /** The first and the last of them, counted from 1, in a text of so many lines. */
  linesOf(count: number): readonly [first: number, last: number]
}

const number = String.raw`(\d{1,6})`
const line = '(?:lines?|zeilen?|l[ií]neas?|lignes?)'
const the = '(?:the |die |das |las? |los |les? )?'

const lastHalf =
  '(?:bottom|second|last|lower) half|(?:untere|zweite|letzte)n? hälfte|(?:segunda|última) mitad|(?:deuxième|seconde|dernière) moitié|[后後下]半(?:部分)?'
const firstHalf = '(?:top|first|upper) half|(?:obere|erste)n? hälfte|primera mitad|première moitié|[前上]半(?:部分)?'

const forms: readonly (readonly [words: string, part: (one: number, other: number) => TextPart])[] = [
  [lastHalf, () => ({ label: 'the bottom half', linesOf: (count) => [Math.floor(count / 2) + 1, count] })],
  [firstHalf, () => ({ label: 'the top half', linesOf: (count) => [1, Math.ceil(count / 2)] })],
  [
    `(?:first|top) ${number} ${line}|ersten? ${number} ${line}|primer[ao]s ${number} ${line}|${number} premi[èe]res ${line}|前${number}行`,
    (most) => ({ label: `the first ${most} lines`, linesOf: (count) => [1, Math.min(most, count)] }),
  ],
  [
    `(?:last|bottom) ${number} ${line}|letzten? ${number} ${line}|[úu]ltim[ao]s ${number} ${line}|${number} derni[èe]res ${line}|(?:最后|最後|后|後)${number}行`,
    (most) => ({ label: `the last ${most} lines`, linesOf: (count) => [Math.max(1, count - most + 1), count] }),
  ],
  [
    `${line} ${number} ?(?:to|-|–|until|bis|a|à) ?${number}|第?${number}行?[到至-]第?${number}行`,
    (from, to) => ({
      label: `lines ${from} to ${to}`,
      linesOf: (count) => [Math.max(1, Math.min(from, to)), Math.min(Math.max(from, to), count)],
    }),
  ],
  [`${line} ${number}|第${number}行`, (at) => ({ label: `line ${at}`, linesOf: () => [at, at] })],
]

const patterns = forms.map(
  ([words, part]) =>
    [new RegExp(`(?<!\\p{Script=Latin})${the}(?:${words})(?![\\p{Script=Latin}\\d])`, 'iu'), part] as const,
)

/** The part that a text names, as in "the bottom half of bot.js", and the text without it. */
export function partIn(text: string): { part: TextPart; rest: string } | null {
  for (const [pattern, part] of patterns) {
    const found = pattern.exec(text)
    if (!found) continue
    const [one = 0, other = 0] = found.slice(1).filter(Boolean).map(Number)
    return { part: part(one, other), rest: text.slice(0, found.index) + text.slice(found.index + found[0].length) }
  }
  return null
}
