import { toldTongue } from '#rules/language/languages'
import { listed } from '#rules/phrases'
import { twoDigits } from '#rules/time/calendar'

interface Tongue {
  code: string
  hours: readonly string[]
  lead: string
  before: Readonly<Record<string, number>>
  behind: string
}

/**
 * “Om half elf” and “kwadrans po drugiej” have their hours in an order that the tables of `time-words.ts` don't hold. Each language has its twelve hours, what
 * leads to one, and the minutes that other words before it add.
 */
const tongues: readonly Tongue[] = [
  {
    code: 'nl',
    hours: listed('een|één, twee, drie, vier, vijf, zes, zeven, acht, negen, tien, elf, twaalf'),
    lead: 'om',
    before: {
      ...{ 'tien voor half': -40, 'vijf voor half': -35, half: -30, 'vijf over half': -25, 'tien over half': -20 },
      ...{ 'kwart voor': -15, 'tien voor': -10, 'vijf voor': -5, 'vijf over': 5, 'tien over': 10, 'kwart over': 15 },
    },
    behind: "uur|'s|vandaag|vanavond|morgen|en|of|tot|op|in|bij",
  },
  {
    code: 'sv',
    hours: listed('ett, två, tre, fyra, fem, sex, sju, åtta, nio, tio, elva, tolv'),
    lead: 'klockan|kl\\.?',
    before: { halv: -30, 'kvart i': -15, 'tio i': -10, 'fem i': -5, 'fem över': 5, 'tio över': 10, 'kvart över': 15 },
    behind: 'idag|ikväll|imorgon|på|i|och|eller|till',
  },
  {
    code: 'pl',
    hours: listed(
      'pierwsz, drug|drugi, trzeci, czwart, piąt, szóst, siódm, ósm, dziewiąt, dziesiąt, jedenast, dwunast',
    ).map((hour) => `(?:${hour})(?:a|ą|ej)`),
    lead: 'o|o godzinie|godz\\.',
    before: { 'wpół do': -30, 'za kwadrans': -15, 'kwadrans po': 15 },
    behind: 'rano|wieczorem|w|we|i|lub|do|po|na',
  },
]

const languages = tongues.map(({ code, hours, lead, before, behind }) => ({
  code,
  hours: hours.map((hour) => new RegExp(`^(?:${hour})$`, 'iu')),
  before,
  told: new RegExp(
    `(?<![\\p{L}\\d])((?:${lead}) )?(?:(${Object.keys(before).join('|')}) )?(?:(${hours.join('|')})|(\\d{1,2}))(?=$|[.,;:!?)\\n](?!\\d)| (?:${behind})(?!\\p{L}))`,
    'giu',
  ),
}))

/** The same text with “10:30” in their place. What a model has written of them tells no language itself. */
export function withHoursInFigures(text: string, tongue: string | null = toldTongue(text)): string {
  return languages.reduce(
    (left, { code, hours, before, told }) =>
      left.replace(told, (whole, lead: string = '', minutes: string = '', word: string = '', figure: string = '') => {
        // “Half 8” is another hour in English, and “o 9” a ninth in Portuguese.
        if (!(lead || minutes) || (figure && tongue !== code)) return whole
        const hour = figure ? Number(figure) : hours.findIndex((one) => one.test(word)) + 1
        const all = hour * 60 + (before[minutes.toLowerCase()] ?? 0)
        return hour > 24 ? whole : `${lead}${Math.floor(all / 60) || 12}:${twoDigits(all % 60)}`
      }),
    text,
  )
}
