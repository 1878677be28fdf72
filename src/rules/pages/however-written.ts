import { bytesOf } from '#rules/media/base64'
import { fromBytes } from '#rules/media/bytes'
import { inflated, type Room, textIn } from '#rules/media/unpacked'
import { isKey } from '#rules/pages/site-words'
import { safely } from '#rules/text'
import { remembered } from '#rules/worked-out-once'

/**
 * What a text says, however programs have written it: packed, in bytes, or in few signs, also several times over, and also where only a part of it is. What is
 * made up says nothing in any of these ways.
 */
export const plainly = (text: string): string => (text.length < longest.known ? readBefore(text) : read(text, 0))
const readBefore = remembered((text) => read(text, 0), 5000)

function read(text: string, times: number): string {
  if (times > mostTimes || !/[^\p{L}\s]|\p{Ll}\p{Lu}/u.test(text)) return text
  // What somebody signs in with may say something as well, and is no key without its last part.
  const [, signed] = /^(?:Bearer )?eyJ[\w-]+\.(eyJ[\w-]+)\.[\w-]*$/.exec(text) ?? []
  if (signed) return fromLetters(signed).replace(/[\w-]{8,}/g, (part) => (isKey(part) ? '…' : part))
  const inLetters = safely(() => decodeURIComponent(withoutSigns(text)), text)
  if (inLetters !== text) return read(inLetters, times + 1)
  const isPack = isWhole.test(text) && text.length < longest.whole
  const found = isPack ? saidIn(text) : undefined
  if (found !== undefined) return read(found, times + 1)
  let left = mostParts
  return text.replace(
    isPack ? /[a-z\d+/]{8,}=*|[a-z\d+/]{2,7}==?$/gi : /[\w+/-]{8,}=*|(?<=\s)[\w+/-]{2,7}==?(?![^\s,;])/g,
    (part) => {
      if (part === text || !/\d|\p{Ll}\p{Lu}/u.test(part) || left === 0) return part
      left -= 1
      return read(part, times + 1)
    },
  )
}
const [mostTimes, mostParts] = [5, 300]
/** In letters. With few signs only short texts are written, and longer ones would take long. */
const longest = { whole: 100_000, few: 100, known: 500 }
const isWhole = /^(?:(?:0x|\\x|%x)?[\w+/:\s-]{8,}=*|[\w+/-]{2,7}==?|\d+(?:\D{1,2}\d+){7,}|(?:[\\%]x[\da-f]{2}){4,})$/i

/** As web pages and programs may write any letter: “&#114;” and “\u0072”. */
const withoutSigns = (text: string) =>
  text.replace(/&#(\d{2,6});|&#x([\da-f]{2,5});|\\u([\da-f]{4})/gi, (signs, number, ...hex) =>
    safely(() => String.fromCodePoint(number ? Number(number) : Number.parseInt(hex[0] ?? hex[1], 16)), signs),
  )

function saidIn(text: string): string | undefined {
  for (const reading of readingsOf(text)) {
    const words = reading.replace(/\0+/g, '')
    if (words !== text && isSaid(words, text)) return words
  }
  return undefined
}

/** By chance a few bytes are letters now and then, ten hardly ever, and a number is one. What fills up its end, or data around it, proves how it was written. */
function isSaid(words: string, text: string): boolean {
  if (!/^[^\p{C}\ufffd]+$/u.test(words.replace(/\s/g, ''))) return false
  if (/^[\d\s-]+$/.test(text)) return /^(?=.*(?:\p{L}{4}|\p{Lo}{2}))[\p{L}\s.,!?'’-]+$/u.test(words)
  if ((/=$/.test(text) && text.length % 4 === 0) || /^(?:\{".*\}|\[.*\]|[\s!-~]{10,})$/s.test(words)) return true
  return (
    words.length > 9 ? /\p{L}{4}|\p{Lo}{2}/u : /^(?=.*(?:\p{L}{3}|\p{Lo}{2}))[\p{L}\p{N}\s.,:;=/#@&|+()!?'’_-]+$/u
  ).test(words)
}

/** All that a text may say that looks like a key. */
function* readingsOf(text: string): Generator<string> {
  yield fromHex(text.replace(/0x|[\\%]x|[\s:-]/gi, ''))
  const bytes = safely(() => bytesOfText(text), new Uint8Array())
  yield safely(() => textIn(bytes), '')
  yield (hasWord(bytes) && JSON.stringify(fromBytes(bytes))) || ''
  yield inflated(bytes)
  yield lettersIn(text.split(/\D+/).map(Number))
  const signs = text.replace(/=+$/, '')
  if (signs.length > longest.few || !/\d/.test(signs)) return
  const isOfOneSize = signs === signs.toLowerCase()
  for (const few of fewSigns) yield fromFewSigns(isOfOneSize && few.length < 37 ? signs.toUpperCase() : signs, few)
}

/** Three letters in a row, or one of another script: without any, numbers alone may be anything. */
function hasWord(bytes: Uint8Array): boolean {
  let row = 0
  for (const byte of bytes) {
    row = (byte | 32) > 96 && (byte | 32) < 123 ? row + 1 : byte > 0xe0 && byte < 0xf0 ? 3 : 0
    if (row > 2) return true
  }
  return false
}

const bytesOfText = (text: string) => bytesOf(text.replaceAll('-', '+').replaceAll('_', '/'))
/** As many write drawings and orders in letters and digits alone. */
export const fromLetters = (text: string, room?: Room): string => safely(() => textIn(bytesOfText(text), room), text)

export const fromHex = (text: string): string =>
  /^(?:[\da-f]{2}){4,}$/i.test(text)
    ? new TextDecoder().decode(Uint8Array.from(text.match(/../g)!, (pair) => Number.parseInt(pair, 16)))
    : ''

/** [106, 111, 105, 110 …] is “join now”, as programs write it that send bytes. A few numbers may be those of seats. Empty for all else. */
export function lettersIn(list: object): string {
  const bytes = Object.values(list) as unknown[]
  const isByte = (one: unknown): one is number => Number.isInteger(one) && Number(one) > 31 && Number(one) < 256
  const isRow = bytes.length > 7 && bytes.every(isByte) && Object.keys(list).every((key, at) => key === `${at}`)
  const text = isRow ? new TextDecoder().decode(Uint8Array.from(bytes as number[])) : ''
  return /^(?=.*\p{L}{4})[^\p{C}\ufffd]+$/u.test(text) ? text : ''
}

const [digits, capitals] = ['0123456789', 'ABCDEFGHIJKLMNOPQRSTUVWXYZ']
const small = capitals.toLowerCase()
/** With so few signs programs write any text. Each stands for its place there. */
const fewSigns = [
  `${capitals}234567`,
  `${digits}${capitals.slice(0, 22)}`,
  `${digits}${capitals}`,
  ...[digits + capitals + small, digits + small + capitals, capitals + small + digits],
  (digits + capitals + small).replace(/[0OIl]/g, ''),
]
function fromFewSigns(text: string, signs: string): string {
  const places = Array.from(text, (sign) => signs.indexOf(sign))
  if (places.includes(-1)) return ''
  const number = places.reduce((sum, place) => sum * BigInt(signs.length) + BigInt(place), 0n)
  const size = Math.log2(signs.length)
  // What only fills up the last sign.
  const rest = Number.isInteger(size) ? (text.length * size) % 8 : 0
  const hex = (number >> BigInt(rest)).toString(16)
  return fromHex(hex.length % 2 === 0 ? hex : `0${hex}`)
}
