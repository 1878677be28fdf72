import { listed } from '#rules/phrases'

/**
 * Times in Japanese and Korean, which write a day and its hour without a blank between them: "毎週木曜20時半", "내일 오후 3:00". The platform names them
 * in other forms than these.
 */

const months = listed(
  'january, february, march, april, may, june, july, august, september, october, november, december',
)
const weekdays = listed('sunday, monday, tuesday, wednesday, thursday, friday, saturday')
const units = [
  [/^[分분]$/u, 'minutes'],
  [/^(?:時間|시간)$/u, 'hours'],
  [/^[日일]$/u, 'days'],
] as const

/** "午後3時半", "오후 3시 30분", "3:30" */
const hour =
  /(?:(午前|오전)|(午後|오후))?\s*(?<!\d)(\d{1,2})(?::(\d\d)|\s?(?:時|시)(?!間|간)(?:(半|\s?반)|\s?(\d{1,2})\s?[分분])?)/gu
const span = /(\d+)\s?(分|분|時間|시간|日|일)\s?(?:後|뒤|후)/gu

const words = [
  ['今[夜晩]|오늘 ?(?:저녁|밤)', 'this evening'],
  ['今朝|오늘 ?아침', 'this morning'],
  ['毎朝|매일 ?아침', 'every morning'],
  ['毎晩|매일 ?(?:저녁|밤)', 'every evening'],
  ['毎日|매일', 'every day'],
  ['平日|평일', 'every weekday'],
  ['(?:毎週末|週末|주말)', 'every weekend'],
  ['(?:毎月|매월|매달) ?(\\d{1,2})[日일]', 'every month on the $1th'],
  ['毎週|매주', 'every'],
  ['明後日|あさって|모레', 'the day after tomorrow'],
  ['明日|あした|내일', 'tomorrow'],
  ['今日|きょう|오늘', 'today'],
  ['来週の?|다음 ?주', 'next'],
  ['朝|아침', 'morning'],
  ['夕方|夜|晩|저녁|밤', 'evening'],
  ...weekdays.map((name, at) => [`${'日月火水木金土'[at]}曜日?|${'일월화수목금토'[at]}요일`, name]),
  ['(?<=day )\\s*[と、・,와과]\\s*(?=\\S*day)', 'and'],
  ['(?<= )(?:に|の|에)(?= |$)', ''],
].map(([forms = '', name = '']) => [new RegExp(forms, 'gu'), ` ${name} `] as const)

/** The same in English. Null where not all of it is understood: of "매일 7:00" the hour alone would come but once. */
export function withoutBlanksInEnglish(text: string): string | null {
  if (!/[\p{Script=Hiragana}\p{Script=Hangul}\p{Script=Han}]/u.test(text)) return null
  const told = text
    .replace(span, (_, count: string, unit: string) => ` in ${count} ${units.find(([form]) => form.test(unit))![1]} `)
    .replace(/(\d{1,2})\s?[月월]\s?(\d{1,2})\s?[日일]/gu, (_, month, day) => ` ${day} ${months[Number(month) - 1]} `)
    .replace(hour, (_, am, pm, hours: string, clock = '', half = '', minutes = '0') => {
      const isHalf = half !== ''
      return ` ${hours}:${clock || (isHalf ? '30' : String(minutes).padStart(2, '0'))}${am ? ' am' : pm ? ' pm' : ''} `
    })
  const whole = words
    .reduce((text, [form, name]) => text.replace(form, name), told)
    .replace(/\s+/g, ' ')
    .trim()
  return /^[\w\s:]+$/.test(whole) ? whole : null
}
