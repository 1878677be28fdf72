import { listed } from '#rules/phrases'

/**
 * Times in Japanese and Korean, which write a day and its hour without a blank between them: "毎週木曜20時半", "내일 오후 3:00". The platform names them
 * in other forms than these. This is the one place that reads them, or "오전 12시" would be noon here and midnight there.
 */

const months = listed(
  'january, february, march, april, may, june, july, august, september, october, november, december',
)
const weekdays = listed('Sunday, Monday, Tuesday, Wednesday, Thursday, Friday, Saturday')

/** What an hour is on a clock of 24 hours, by the part of the day before it. */
const partsOfDay: readonly (readonly [forms: string, hour: (said: number) => number | null])[] = [
  ['午前|早朝|明け方|未明|朝|오전|새벽|아침', (said) => said % 12],
  ['お?昼|낮|점심', (said) => (said < 6 ? said + 12 : said)],
  ['午後|夕方|오후|저녁', (said) => (said % 12) + 12],
  // "밤 12시" ends the day, and "深夜1時" is in the next one.
  ['真?夜中|深夜|夜|晩|한밤중?|밤', (said) => (said > 4 && said < 12 ? said + 12 : null)],
]
const anyPart = partsOfDay.map(([forms]) => forms).join('|')
const isPart = partsOfDay.map(([forms]) => new RegExp(`^(?:${forms})$`, 'u'))

const korean = listed('한, 두, 세, 네, 다섯, 여섯, 일곱, 여덟, 아홉, 열, 열한, 열두')
const han = '零一二三四五六七八九'
/** "오후 세 시", "十時三十分". "一時的" and "한시라도" are no hours, and "十分に" is enough. */
const inWords = new RegExp(
  [
    `(?:(?<![\\p{Script=Hangul}${han}十])|(?<=${anyPart}))(${korean.toReversed().join('|')}|[${han}十]{1,3})`,
    `(?=\\s?(?:[時시](?=$|[\\s\\d、。,.!?)半반に의のかまごで${han}十에까부쯤경이])|(?:時間|分|日|시간|분|일)\\s?半?반?\\s?[後뒤후]))`,
    `|(?<=時)([${han}十]{1,3})(?=分)`,
  ].join(''),
  'gu',
)

/** "十五" and "열한" */
export function figureOf(said: string): string {
  if (korean.includes(said)) return String(korean.indexOf(said) + 1)
  const [tens, ones] = said.includes('十') ? said.split('十') : ['零', said]
  return String(10 * han.indexOf(tens || '一') + han.indexOf(ones || '零'))
}

/** "午後3時半", "오후 3시 30분", "3:30" */
const hour = new RegExp(
  `(?:(${anyPart})の?\\s?)?(?<![\\d:])(\\d{1,2})(?::(\\d\\d)|\\s?[時시](?![間간즌험]|리즈)(?:\\s?([半반])|\\s?(\\d{1,2})\\s?[分분])?)(?:에|に|の)?`,
  'gu',
)

function clockIn(_: string, part = '', said: string, figures = '', half = '', minutes = '0'): string {
  const row = isPart.findIndex((forms) => forms.test(part))
  const clock = (hours: number) => `${hours}:${half ? '30' : (figures || minutes).padStart(2, '0')}`
  if (row < 0 || Number(said) > 12) return ` ${clock(Number(said))} `
  const hours = partsOfDay[row]![1](Number(said))
  // "5:00" alone may be in the afternoon, "05:00" isn't.
  return hours === null ? ` evening ${clock(Number(said))} ` : ` ${clock(hours).padStart(5, '0')} `
}

const monthsNamed: Readonly<Record<string, string>> = {
  ...{ 今: 'this month', 来: 'next month', 再来: 'the month after next' },
  ...{ 이번: 'this month', 다음: 'next month', 다다음: 'the month after next' },
}

/** What means the same in any text: dates, days of the week, tomorrow, and hours. */
function inAnyText(text: string): string {
  return (
    text
      .replace(inWords, (_, one: string | undefined, minutes: string) => figureOf(one ?? minutes))
      .replace(
        /(?:(\d{4}) ?[年년] ?)?(\d{1,2}) ?[月월] ?(\d{1,2}) ?[일日](?:에|に|の)?/gu,
        (_, year = '', month, day) => ` ${day} ${months[month - 1]} ${year} `,
      )
      .replace(
        /(?:(再?来|今)月|(다?다음|이번) ?달)[の의]?\s?(\d{1,2}) ?[日일](?:에|に|の)?/gu,
        (_, ja, ko, day) => ` the ${day}th of ${monthsNamed[ja ?? ko]} `,
      )
      .replace(/([일월화수목금토])요일(?:에)?|([日月火水木金土])曜日?(?:に|の)?/gu, (_, ko = '?', ja = '?') => {
        return ` ${weekdays[Math.max('일월화수목금토'.indexOf(ko), '日月火水木金土'.indexOf(ja))]} `
      })
      // On a Wednesday, "next Friday" may be in two days, and this never is.
      .replace(/(?:(再?)来週の?|(다?)다음 ?주)\s*((?:\w+day[\s、,・と와과]*)+)/gu, (_, ja, ko, days) =>
        ja || ko ? ` ${days} the week after next ` : ` ${days} next week `,
      )
      // "今夜8時", "매일 아침 7시"
      .replace(/([今毎])([夜晩朝])(?=\s?\d)/gu, '$1日$2')
      .replace(hour, clockIn)
      .replace(/정오(?=에|까지|부터|[\s,.]|$)|正午/gu, ' 12:00 ')
      .replace(/明後日|(?:내일 ?)?모레/gu, ' the day after tomorrow ')
      // 明日香 is a woman's name.
      .replace(/내일|明日(?![香葉菜美奈])/gu, ' tomorrow ')
  )
}

/** “토요일 오후 3시 반”, “11月5日の午後3時”: the same times as they are told in English, with all else in its place. */
export function withTimesOfEast(text: string): string {
  return /[\p{Script=Hangul}\p{Script=Hiragana}\p{Script=Katakana}]|[来今]月/u.test(text) ? inAnyText(text) : text
}

const span = /(\d+)\s?(分|분|時間|시간|日|일)\s?([半반])?\s?(?:後|뒤|후)(?:에|に)?/gu

function spanIn(_: string, count: string, unit: string, half = ''): string {
  if (/[日일]/u.test(unit)) return ` in ${count} days `
  const isHours = /間|간/u.test(unit)
  if (isHours && half) return ` in ${Number(count) * 60 + 30} minutes `
  return ` in ${count} ${isHours ? 'hours' : 'minutes'} `
}

const each = /(\d+)\s?(分|분|時間|시간|日|일|週間?|주|か月|개월|달)\s?(?:ごとに?|おきに?|마다)/gu
const units: Readonly<Record<string, string>> = {
  ...{ 分: 'minutes', 분: 'minutes', 時: 'hours', 시: 'hours', 日: 'days', 일: 'days', 週: 'weeks', 주: 'weeks' },
  ...{ か: 'months', 개: 'months', 달: 'months' },
}
const eachIn = (_: string, count: string, unit: string) => ` every ${count} ${units[unit[0]!]} `

/** "다음 주부터 매일" begins with what stands behind it in English. */
const fromDay = /^(.+?)\s?(?:부터|から)\s?((?:매|평일|격주|毎|平日|隔週).*)$/u

/** "월수금 7시", "월, 목 10시" */
const severalDays = /(?<!\p{L})[월화수목금토일](?:[\s,·]*[월화수목금토일]){1,6}(?=\s|$)/gu
const daysIn = (days: string) => Array.from(days.replace(/[\s,·]/g, ''), (day) => `${day}요일`).join(', ')

const words = [
  ['어제|昨日', 'yesterday'],
  ['매시간|매 시간|毎時間?', 'every hour'],
  ['(?:매년|毎年)', 'every year on'],
  ['(?:매달|매월|毎月) ?(?:마지막 날|말일|末日)', 'on the last day of every month'],
  ['(?:매달|매월) ?첫 ?(?:번째|째)', 'every first'],
  ['(?:매달|매월) ?(?:둘째|두 ?번째)', 'every second'],
  ['(?:매달|매월) ?(?:셋째|세 ?번째)', 'every third'],
  ['(?:매달|매월) ?(?:넷째|네 ?번째)', 'every fourth'],
  ['(?:매달|매월) ?마지막(?=\\s*\\S*day)', 'every last'],
  ['(?:来週|다음 ?주)(?=\\s*$)', 'next week'],
  ['일주일 ?[뒤후]에?', 'in 7 days'],
  ['사흘 ?[뒤후]에?', 'in 3 days'],
  ['이틀 ?[뒤후]에?', 'in 2 days'],
  ['今[夜晩]|오늘 ?(?:저녁|밤)', 'this evening'],
  ['今朝|오늘 ?아침', 'this morning'],
  ['毎朝|매일 ?아침', 'every morning'],
  ['毎晩|매일 ?(?:저녁|밤)', 'every evening'],
  ['毎日|매일', 'every day'],
  ['平日|평일', 'every weekday'],
  ['(?:毎週末|週末|주말)(?:마다)?', 'every weekend'],
  ['(?:毎月|매월|매달) ?(\\d{1,2})[日일]', 'every month on the $1th'],
  ['隔週の?|격주 ?', 'every other'],
  ['毎週|매주', 'every'],
  ['今週の?|이번 ?주', 'this'],
  ['真夜中|자정', 'midnight'],
  ['あさって', 'the day after tomorrow'],
  ['あした', 'tomorrow'],
  ['今日|きょう|오늘', 'today'],
  ['来週の?|다음 ?주', 'next'],
  ['朝|아침', 'morning'],
  ['夕方|夜|晩|저녁|밤', 'evening'],
  ['(?<=\\d:\\d\\d)\\s*(?:から|부터)\\s*(?=\\d+:\\d\\d\\s*(?:まで|까지))', 'to'],
  ['(\\d+:\\d\\d\\s+to\\s+\\d+:\\d\\d)\\s*(?:まで|까지)', 'from $1'],
  ['(?<=day )\\s*(?:から|부터)\\s*(?=\\S*day)', 'to'],
  ['(?<=day )\\s*(?:まで|까지)', ''],
  ['(\\S+day)\\s+(?:ごとに?|마다)', 'every $1'],
  ['(?<=:\\d\\d )\\s*[と、와과]\\s*(?=\\d)', 'and'],
  ['(?<=day )\\s*[と、・,와과]\\s*(?=\\S*day)', 'and'],
  ['(?<= )(?:に|の|에)(?= |$)', ''],
].map(([forms = '', name = '']) => [new RegExp(forms, 'gu'), ` ${name} `] as const)

/** The same in English. Null where not all of it is understood: of "매일 7:00" the hour alone would come but once. */
export function withoutBlanksInEnglish(text: string): string | null {
  if (!/[\p{Script=Hiragana}\p{Script=Hangul}\p{Script=Han}]/u.test(text)) return null
  const told = inAnyText(
    text
      .replace(fromDay, '$2 from $1')
      .replace(severalDays, daysIn)
      .replace(/(?:半時間|반 ?시간)(?= ?[後뒤후])/gu, '30分')
      .replace(inWords, (_, one) => figureOf(one))
      .replace(span, spanIn)
      .replace(each, eachIn),
  )
  const whole = words
    .reduce((text, [form, name]) => text.replace(form, name), told)
    .replace(/\s+/g, ' ')
    .trim()
  return /^[\w\s:]+$/.test(whole) ? whole : null
}
