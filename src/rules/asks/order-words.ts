import { withoutWish } from '#rules/asks/politeness'
import { anyOf, listed } from '#rules/phrases'
import { textOf } from '#rules/text'

/** An order is compared without accents, capitals and what is only polite, and quoted with all of them. */

/** Without accents, in small letters: phones leave out much of both. */
export function folded(text: string): string {
  const plain = text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .normalize('NFC')
  return plain.toLowerCase().replace(/[’‘`]/g, "'").replaceAll('ß', 'ss')
}

/** “Now open it again for me” orders the same as “Open it”. */
const joins = anyOf(
  `and, then, now, so, also, let's, lets, und, jetzt, dann, mal, y, ahora, luego, entonces, et, maintenant, ora, adesso, agora`,
)
const begins = new RegExp(`^(?:${joins.source}(?!-)[\\s,]*)+`)
const ends =
  /(?<![\s,，])[\s,，]*(?:(?<!\w)(?:now|for me|jetzt|ahora|again|wieder|nochmal|noch mal|noch einmal|otra vez)|吧|一下|ください)$/

/** The order itself. One that names something keeps the name whole: "click on Buy now". */
export function bare(text: string, hasName: boolean = false): string {
  let said = folded(text)
    .replace(/^[¿¡\s"“„]+|(?<![\s.!?。！？"”])[\s.!?。！？"”]+$/g, '')
    .replace(/\s+/g, ' ')
  for (let times = 0; times < 3; times += 1) {
    said = withoutWish(said).replace(begins, '')
    if (!hasName) said = said.replace(ends, '')
  }
  return said.trim()
}

/** A part of the order with its own capitals and accents. */
export function asWritten(text: string, part: string): string {
  const whole = textOf(text).normalize('NFC').replace(/\s+/g, ' ')
  /** Where in the text each sign of the folded one comes from. */
  const places: number[] = []
  let plain = ''
  for (let at = 0; at < whole.length; at += 1) {
    const sign = folded(whole[at]!)
    for (let count = 0; count < sign.length; count += 1) places.push(at)
    plain += sign
  }
  const start = plain.lastIndexOf(part)
  return start < 0 ? part : whole.slice(places[start], places[start + part.length] ?? whole.length)
}

export function isOf(list: string): (word: string) => boolean {
  const words = new Set(listed(list))
  return (word) => words.has(word)
}
