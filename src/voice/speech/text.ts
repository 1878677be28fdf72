import { plainFormulas } from '#render/maths'
import { spokenLanguage } from '#rules/language/spoken'
import { textOf } from '#rules/text'
import { voiceSays } from '#voice/says'

const ones = `zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen
  seventeen eighteen nineteen`.split(/\s+/)
const tens = '_ _ twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')

function underThousand117(n: number): string {
  if (n < 20) return ones[n]!
  if (n < 100) return tens[Math.floor(n / 10)]! + (n % 10 ? `-${ones[n % 10]}` : '')
  return `${ones[Math.floor(n / 100)]} hundred${n % 100 ? ` ${underThousand117(n % 100)}` : ''}`
}

/** From a million on it stays in digits. */
export function numberToWords117(n: number): string {
  if (n < 0) return `minus ${numberToWords117(-n)}`
  if (n >= 1_000_000) return String(n)
  if (n < 1000) return underThousand117(n)
  return `${underThousand117(Math.floor(n / 1000))} thousand${n % 1000 ? ` ${underThousand117(n % 1000)}` : ''}`
}

/** "2005" as "twenty oh five". Null for what is no year from 1000 to 2099. */
export function voiceYearToken117(token: string): string | null {
  if (!/^(?:1\d|20)\d\d$/.test(token)) return null
  const first = underThousand117(Number(token.slice(0, 2)))
  const last = Number(token.slice(2))
  if (last === 0) return `${first} hundred`
  return `${first} ${last < 10 ? 'oh ' : ''}${underThousand117(last)}`
}

/** "15:05" as "three oh five p m". Null for what no clock shows. */
export function voiceTimeToken117(token: string): string | null {
  const [, hour = '', minute = ''] = /^(\d{1,2}):(\d\d)$/.exec(token) ?? []
  if (!hour || Number(hour) > 23 || Number(minute) > 59) return null
  const half = Number(hour) === 0 ? ' a m' : Number(hour) >= 12 ? ' p m' : ''
  const minutes = Number(minute)
  const past = minutes === 0 ? "o'clock" : `${minutes < 10 ? 'oh ' : ''}${underThousand117(minutes)}`
  return `${underThousand117(Number(hour) % 12 || 12)} ${past}${half}`
}

/** Null for what is too large, or no number that one says, such as "00". */
function whole(digits: string): string | null {
  const plain = digits.replaceAll(',', '')
  return /^0{2,}$/.test(plain) || Number(plain) > 999_999 ? null : numberToWords117(Number(plain))
}

function withUnit(digits: string, unit: string): string | null {
  const words = whole(digits)
  return words && `${words} ${unit}`
}

function decimal(number: string): string | null {
  const [before = '', after = ''] = number.split('.')
  const words = whole(before)
  return words && `${words} point ${[...after].map((digit) => ones[Number(digit)]).join(' ')}`
}

const grouped = String.raw`\d{1,3}(?:,\d{3})+`
const start = String.raw`(?<![\p{L}\d_])`
const end = String.raw`(?![\p{L}\d_])`

const dollars = new RegExp(`^\\$(?:${grouped}|\\d+)(?:\\.\\d\\d?)?$`)

/**
 * What is written in digits, the longest form first. Each is found once, as a whole: what can't be said in words stays
 * for the engine as it is, instead of being heard in pieces.
 */
const figures: readonly [pattern: string, say: (found: string) => string | null][] = [
  [`${start}\\d{1,2}:\\d\\d${end}`, voiceTimeToken117],
  // “$10.000” is as it is written in Chile, and no ten dollars.
  [
    '\\$\\d[\\d.,]*(?<=\\d)',
    (found) => (dollars.test(found) ? withUnit(found.slice(1).replace(/\..*/, ''), 'dollars') : null),
  ],
  // Nor is “5.000 euros” five, or “2 000 €” two.
  [`${start}\\d{1,3}(?:[. \\u00A0\\u202F’']\\d{3})+(?:,\\d+)?${end}`, () => null],
  [`${start}${grouped}(?:\\.\\d+)?${end}`, (found) => (found.includes('.') ? decimal(found) : whole(found))],
  [`${start}\\d+(?:(?:\\.\\d+){2,}|(?::\\d+)+)`, () => null],
  [`${start}\\d+\\.\\d+${end}`, decimal],
  [`(?<![\\w'-])\\d+%`, (found) => withUnit(found.slice(0, -1), 'percent')],
  [`(?<![\\w'-])\\d+(?![\\w'-])`, (found) => voiceYearToken117(found) ?? whole(found)],
]
const figure = new RegExp(figures.map(([pattern]) => `(${pattern})`).join('|'), 'gu')

function voiceFigures(text: string): string {
  return text.replace(figure, (found: string, ...groups: unknown[]) => {
    const place = groups.findIndex((group) => group !== undefined)
    return figures[place]![1](found) ?? found
  })
}

const ABBREV117: Readonly<Record<string, string>> = {
  'dr.': 'Doctor',
  'mr.': 'Mister',
  'mrs.': 'Missus',
  'ms.': 'Miss',
  'st.': 'Saint',
  'ave.': 'Avenue',
  'blvd.': 'Boulevard',
  'rd.': 'Road',
  'e.g.': 'for example',
  'i.e.': 'that is',
  'vs.': 'versus',
  'etc.': 'and so on',
  'approx.': 'approximately',
  'no.': 'number',
  'a.m.': 'a m',
  'p.m.': 'p m',
  'u.s.': 'U S',
  'u.k.': 'U K',
}
const abbreviation = new RegExp(
  `(?<![\\w'-])(?:${Object.keys(ABBREV117)
    .map((written) => written.replaceAll('.', '\\.'))
    .join('|')})`,
  'gi',
)
/** "No." is an answer, and "20 ms." no lady: these are short for something only with what belongs to them behind. */
const name = /^\s\p{Lu}/u
const behind: Readonly<Record<string, RegExp>> = {
  ...{ 'no.': /^\s?\d/, 'dr.': name, 'mr.': name, 'mrs.': name, 'ms.': name, 'st.': name },
}

function spellOut(text: string): string {
  return text.replace(abbreviation, (found: string, at: number) => {
    const written = found.toLowerCase()
    const next = at + found.length
    return (behind[written]?.test(text.slice(next, next + 2)) ?? true) ? ABBREV117[written]! : found
  })
}

/** Marks for the eye, in this order. Each pattern stops at the next opening mark: hostile text costs no more. */
const marks: readonly (readonly [RegExp, string])[] = [
  [/^#{1,6}[ \t]+/gm, ''],
  [/!\[([^[\]]*)\]\([^()]*\)/g, '$1'],
  [/\[([^[\]]+)\]\([^()]*\)/g, '$1'],
  [/`([^`]*)`/g, '$1'],
  [/(\*\*|__)(?!\s)((?:(?!\1).)+)\1/g, '$2'],
  [/(^|[^*\p{L}\d_])\*([^*\n]+)\*/gu, '$1$2'],
  [/(^|[^\p{L}\d_])_([^_\n]+)_(?![\p{L}\d])/gu, '$1$2'],
  [/^> ?/gm, ''],
  [/^[ \t]*[-*_]{3,}[ \t]*$/gm, ''],
  [/\|/g, ' '],
  [/\[\d+\]/g, ''],
  [/\(\s*sources?:[^()]*\)/gi, ''],
]

/**
 * The spoken form of a reply in a call, and of an episode's script: one line of prose. Numbers, times and abbreviations
 * become words in English alone, whose rules these are; in any other language the speech engine knows better.
 */
export function prepareSpokenText117(text: unknown, language?: string): string {
  const [before = '', ...rest] = textOf(text).split('```')
  const prose = [before, ...rest.filter((_, place) => place % 2 === 1)].join(' ')
  const spokenIn = language?.split('-')[0] || spokenLanguage(prose)
  const says = voiceSays({ tongue: spokenIn })
  // A voice reads no English words within another language.
  const pointer = ` ${says.tongue === spokenIn ? says('codeIsInChat') : ''} `
  const withPointers = before + rest.map((part, place) => (place % 2 === 0 ? pointer : part)).join('')
  const bare = marks.reduce((line, [mark, kept]) => line.replace(mark, kept), plainFormulas(withPointers))
  const said = spokenIn === 'en' ? voiceFigures(spellOut(bare)) : bare
  return said.replace(/[ \n\t\r]+/g, ' ').trim()
}
