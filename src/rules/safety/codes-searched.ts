import { escapePattern } from '#rules/phrases'
import { bookings, lookedUp, unspaced } from '#rules/safety/secret-names'
import { has, isYear } from '#rules/safety/secret-shapes'
import { namesSecret, secretsIn } from '#rules/safety/told-secrets'

/**
 * Of a query, what `text` tells as a password, as a code that opens something or as the number of a booking goes: “your booking code is K7QX2M”. By its
 * number people look up a flight, a part, a parcel, a town and an error, so these stay. `own`: what the user has written stays, too.
 */
export function withoutCodesOf(text: string, query: string, own: string): string {
  const isTold = (code: string) =>
    Array.from(text.matchAll(asWritten(code)))
      .slice(0, mostPlaces)
      .some(({ 0: shown, index }) => isCodeAt(text, index, shown, query))
  const codes = (query.match(eachWord) ?? []).filter((word) => word.length > 3 && mayBeCode.test(word) && !isYear(word))
  const told = codes.filter((code) => !asWritten(code).test(own) && isTold(code))
  if (told.length === 0) return query
  return told
    .reduce((left, code) => left.replaceAll(code, ' '), query)
    .replace(/\s+[#*]*(?=\s|$)/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
}
const mostPlaces = 50
/** “K7QX2M”, “4821” and “XKWQTR”, as no hotel is called */
export const mayBeCode = /\d|(?<![A-Z])(?=[A-Z]*[B-DF-HJ-NP-TV-XZ]{3})[A-Z]{6}(?![A-Z])/
const eachWord = new RegExp(
  `\\d{2,4}(?: \\d{2,4})+|(?:(?!${unspaced})[\\p{L}\\d.!#$%&*+=@^_~-])*(?!${unspaced})[\\p{L}\\d]`,
  'gu',
)
/** “417 882 903” is searched for as 417882903. */
const asWritten = (code: string) => {
  const signs = Array.from(code.replace(/[ -]/g, ''), escapePattern)
  return new RegExp(`(?<![A-Za-z\\d])${signs.join('[ -]?')}(?![A-Za-z\\d])`, 'giu')
}

function isCodeAt(text: string, at: number, shown: string, query: string): boolean {
  const before = text.slice(Math.max(0, at - farthest), at)
  // “The safe is a Lakelock 5830E”, and “Lakelock 5830E test”. “Booking number 4711” is nothing's name.
  const [name = ''] = /[\p{L}\d-]{2,40} $/u.exec(before) ?? []
  if (name && query.includes(name + shown) && !namesSecret(query) && !has(bookings, query)) return false
  const around = before + text.slice(at, at + shown.length + farthest)
  return isOfBooking(shown, before) || secretsIn(around).some((secret) => secret.includes(shown))
}
const farthest = 150

/** “Reserved: the Makita DHP484Z” and “your booking for flight BA1394” name something else behind it. */
function isOfBooking(code: string, before: string): boolean {
  const name = Array.from(before.matchAll(bookings)).at(-1)
  const between = name ? before.slice(name.index + name[0].length) : ''
  return name !== undefined && !ofTravel.test(code) && toNumber.test(between) && !has(lookedUp, between)
}
/** A train, a town or a flight */
const ofTravel = /^(?:.{1,4}|\d{5}|(?:[A-Z]{2,3}|[A-Z]\d|\d[A-Z])\d{3,4})$/
/** “Is confirmed under no. …”, without another name, and without another word where no blanks part them */
const toNumber = new RegExp(
  `^(?!.*${unspaced}{4})\\.?(?:[^\\p{Lu}\\d.,:;!?،，、：。।！？\\n]|(?<!\\p{L})(?:\\p{L}{1,4}\\.(?=[ º])|(?:N[ro]?|PNR|ID|Number|Code|Reference|Nummer)(?!\\p{L}))){0,45}[:：]?\\s*$`,
  'u',
)
