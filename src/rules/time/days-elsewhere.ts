import { isUnlisted, toldTongue } from '#rules/language/languages'
import { listed } from '#rules/phrases'
import { inAnyCase } from '#rules/time/other-tongues'
import { withTimesOfEast } from '#rules/time/without-blanks'
import { remembered } from '#rules/worked-out-once'

/** A text with its days and hours as they are told in English, and how a part of that was written. */
interface InEnglish {
  text: string
  asWritten: (part: string) => string
}

/** “Во вторник в 8:00”, “perjantaina klo 8.20”, “金曜日の19時”: a letter may be in any language. The platform knows what each calls its days. */
export const timesInEnglish: (text: string) => InEnglish = remembered((written) => {
  const eastern = withTimesOfEast(written)
  if (eastern !== written) return { text: eastern, asWritten: (part) => pieceWith(part, written) }
  const tongue = isUnlisted(written) ? toldTongue(written) : null
  if (!tongue) return { text: written, asWritten: (part) => part }
  const swapped: [own: string, english: string][] = []
  const { forms, names } = daysIn(tongue)
  const text = written.replace(forms, (own, ...found: unknown[]) => {
    const place = found.findIndex(Boolean)
    const english = `${names[place]}${found[names.length] ? ' at ' : ''}`
    swapped.push([own, english])
    return english
  })
  return { text, asWritten: (part) => swapped.reduce((left, [own, english]) => left.replace(english, () => own), part) }
}, 30)

/** “飲み会は Saturday 10:00” stands there as “飲み会は土曜日10時”. */
function pieceWith(part: string, written: string): string {
  const words = part.match(/[\p{Script=Han}\p{Script=Hangul}\p{Script=Hiragana}\p{Script=Katakana}]+/gu) ?? []
  const pieces = written.split(/[,，、]/).filter((piece) => words.some((word) => piece.includes(word)))
  return pieces.length > 0 ? pieces.join('、').trim() : part
}

const days = listed('Sunday, Monday, Tuesday, Wednesday, Thursday, Friday, Saturday')
const months = listed(
  'January, February, March, April, May, June, July, August, September, October, November, December',
)

/** “Tirsdag kl. 17” is one time. */
const beforeHour = 'kl\\.?|klockan|klokken|klo|om|o|v|ve|в|о|στις|la|saat|pukul'

const daysIn = remembered((tongue: string) => {
  // Ukrainian has the letters of Russian.
  const each = (tongue === 'ru' ? ['ru', 'uk'] : [tongue]).flatMap(namesIn)
  return {
    forms: new RegExp(
      `(?<![\\p{L}\\p{M}])(?:${each.map(([own]) => `(${own})`).join('|')})(?![\\p{L}\\p{M}])( (?:${beforeHour}) ?(?=\\d))?`,
      'giu',
    ),
    names: each.map(([, name]) => name),
  }
})

function namesIn(tongue: string): (readonly [form: string, english: string])[] {
  const date = new Intl.DateTimeFormat(tongue, { day: 'numeric', month: 'long', timeZone: 'UTC' })
  const weekday = new Intl.DateTimeFormat(tongue, { weekday: 'long', timeZone: 'UTC' })
  const tomorrow = new Intl.RelativeTimeFormat(tongue, { numeric: 'auto' }).format(1, 'day')
  return [
    ...days.map((name, day) => [inAnyCase(weekday.format(Date.UTC(2023, 0, 1 + day))), name] as const),
    // Behind a day, a month may have another ending: “26 stycznia”.
    ...months.map((name, month) => {
      const own = date.formatToParts(Date.UTC(2023, month, 1)).find(({ type }) => type === 'month')!.value
      // “Tháng 1” isn't that of “tháng 11”.
      return [`(?<=\\d\\.? )${own}(?!\\d)`, name] as const
    }),
    [tomorrow, 'tomorrow'],
  ]
}
