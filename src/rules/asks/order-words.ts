import { listed } from '#rules/phrases'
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

const polite = new RegExp(
  `^(?:(?:${listed(
    `ok, okay, hey, now, and, then, so, also, please, kindly, can you, could you, would you, will you, i want you to, i want to, i'd like to, i would like to,
    let's, lets, und, jetzt, dann, also, bitte, kannst du, konntest du, wurdest du, ich will, ich mochte, y, ahora, luego, entonces, por favor,
    puedes, podrias, quiero, et, maintenant, tu peux, peux-tu, pourrais-tu, ora, adesso, puoi, pode, agora, mal`,
  )
    .sort((one, other) => other.length - one.length)
    .join('|')})(?![\\w-])[\\s,]*|[请請][\\s,，]*|帮我|幫我)+`,
)
const politeEnd =
  /(?<![\s,，])[\s,，]*(?:(?<!\w)(?:please|bitte|por favor|s'il te plait|s'il vous plait|per favore|now|for me|thanks|thank you|danke|gracias|merci|jetzt|ahora|again|wieder|nochmal|noch mal|noch einmal|otra vez)|吧|一下|ください|谢谢)$/

const thanks =
  /(?<![\s,，])[\s,，]*(?:(?<!\w)(?:please|bitte|por favor|thanks|thank you|danke|gracias|merci)|ください|谢谢)$/

/** The order itself. One that names something keeps the name whole: "click on Buy now". */
export function bare(text: string, hasName: boolean = false): string {
  let said = folded(text)
    .replace(/^[¿¡\s"“„]+|(?<![\s.!?。！？"”])[\s.!?。！？"”]+$/g, '')
    .replace(/\s+/g, ' ')
  said = said.replace(polite, '')
  for (let times = 0; times < 3; times += 1) said = said.replace(hasName ? thanks : politeEnd, '')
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
