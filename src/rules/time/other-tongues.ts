import { listed } from '#rules/phrases'

/**
 * Times in languages that the tables of `time-words.ts` don't hold: "elke zondag 19:00", "jutro 8:00", "om 20 minuter". The
 * platform knows how they name days and spans, and only "every" has to be told.
 */

const word = (forms: string) => new RegExp(`(?<![\\p{L}\\p{N}])(?:${forms})(?![\\p{L}\\p{N}])`, 'giu')

const each: Readonly<Record<string, string>> = {
  nl: 'elke|iedere',
  pl: 'co|każdy|każdą|każde|w każdy|w każdą',
  sv: 'varje',
  da: 'hver|hvert',
  nb: 'hver|hvert',
  fi: 'joka',
  cs: 'každý|každou|každé',
  sk: 'každý|každú|každé',
  hu: 'minden',
  ro: 'fiecare|în fiecare',
  ca: 'cada|tots els',
  tr: 'her',
  ru: 'каждый|каждую|каждое',
  uk: 'кожен|кожну|кожної',
  el: 'κάθε',
  id: 'setiap',
  pt: 'toda|todo|todas as|todos os',
}
const little = word('op|om|w|we|o|på|kl|klockan|klokken|v|ve|o|la|saat|в|во|а|о|στις|pada|jam|as|às|a les')
const days: Readonly<Record<string, string>> = {
  nl: 'dag',
  pl: 'dzień',
  sv: 'dag',
  da: 'dag',
  nb: 'dag',
  fi: 'päivä',
  cs: 'den',
  sk: 'deň',
  hu: 'nap',
  ro: 'zi',
  ca: 'dia|dies',
  tr: 'gün',
  ru: 'день',
  uk: 'день',
  el: 'μέρα',
  id: 'hari',
}
const daily = word(
  'dagelijks|codziennie|dagligen|dagligt|daglig|päivittäin|denně|denne|naponta|zilnic|diàriament|ежедневно|щодня|καθημερινά',
)
/** "Om de dag 8:00": without it, that is "at 8:00" alone. */
const alternate = [
  [
    word(
      'om de (?:andere |twee )?dag(?:en)?|co drugi dzień|varannan dag|hver anden dag|annenhver dag|hver andre dag|joka toinen päivä|každý druhý d(?:en|eň)|obden|minden második nap|másnaponta|kétnaponta|(?:o dată )?la două zile|dia sí,? dia no|gün aşırı|iki günde bir|каждый второй день|кожен другий день|μέρα παρά μέρα|dua hari sekali',
    ),
    'every other day',
  ],
  [
    word(
      'om de (?:andere |twee )?we(?:ek|ken)|tweewekelijks|co drugi tydzień|varannan vecka|hver anden uge|annenhver uke|hver andre uke|joka toinen viikko|každý druhý týd(?:en|eň)|minden második héten|kéthetente|iki haftada bir|раз в две недели|dua minggu sekali',
    ),
    'every other week',
  ],
] as const
/** "Een dag eerder", "dzień wcześniej" */
export const dayBeforeElsewhere = word(
  'dag (?:eerder|ervoor|tevoren|van tevoren)|dzień (?:wcześniej|przed|przedtem)|dag(?:en)? (?:före|innan|tidigare|før|tidligere)|päivää (?:aiemmin|ennen)|edellisenä päivänä|den (?:předem|předtím|predtým|vopred)|nappal (?:előtte|korábban)|előző nap|zi (?:înainte|mai devreme)|dia abans|gün önce|(?:за )?день (?:до|раньше|раніше)|накануне|напередодні|μέρα πριν|hari sebelumnya',
)
const english = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']
const monthsInEnglish = listed(
  'january, february, march, april, may, june, july, august, september, october, november, december',
)
const units = ['minute', 'hour', 'day', 'week'] as const

interface Tongue {
  /** All of its forms, each in a group of its own, with what they are in English. */
  forms: RegExp
  names: readonly string[]
  relative: Intl.RelativeTimeFormat
}

function tongueOf(language: string): Tongue {
  const relative = new Intl.RelativeTimeFormat(language, { numeric: 'auto' })
  const weekday = new Intl.DateTimeFormat(language, { weekday: 'long', timeZone: 'UTC' })
  const near = (['today', 'tomorrow'] as const).map((name, ahead) => [relative.format(ahead, 'day'), name] as const)
  // "Niedziela" is "w niedzielę", and "segunda-feira" just "segunda".
  const named = english.map((name, day) => {
    const [own = ''] = weekday
      .format(Date.UTC(2023, 0, 1 + day))
      .toLowerCase()
      .split('-')
    return [/[aаяий]$/u.test(own) ? `${own.slice(0, -1)}\\p{L}{1,2}` : own, name] as const
  })
  const day = days[language] ? [[days[language], 'day'] as const] : []
  // Behind a day, a month may have another ending: "26 stycznia".
  const date = new Intl.DateTimeFormat(language, { day: 'numeric', month: 'long', timeZone: 'UTC' })
  const months = monthsInEnglish.map((name, month) => {
    const own = date.formatToParts(Date.UTC(2023, month, 1)).find(({ type }) => type === 'month')!.value
    return [own.toLowerCase(), name] as const
  })
  const forms = [...near, ...named, ...months, [each[language]!, 'every'] as const, ...day]
  return { forms: word(forms.map(([form]) => `(${form})`).join('|')), names: forms.map(([, name]) => name), relative }
}

let tongues: readonly Tongue[] | undefined

/** The same time in English, as each language that has words for it tells it. */
export function* inEnglish(text: string): Generator<string> {
  const plain = text.trim().toLowerCase()
  // Most texts have no number, and so neither an hour nor a span.
  if (plain.length > longestOfDays || !/\d/.test(plain) || !/\p{L}/u.test(plain)) return
  tongues ??= Object.keys(each).map(tongueOf)
  const [count] = /^\D+(\d+)\D+$/.exec(plain)?.slice(1) ?? []
  for (const { relative } of count ? tongues : []) {
    const unit = units.find((one) => relative.format(Number(count), one).toLowerCase() === plain)
    if (unit) yield `in ${count} ${unit}s`
  }
  const daysTold = alternate
    .reduce((text, [forms, name]) => text.replace(forms, name), plain)
    .replace(daily, 'every day')
  for (const { forms, names } of tongues) {
    const told = daysTold.replace(forms, (_, ...found: unknown[]) => names[found.findIndex(Boolean)]!)
    // Who has said "завтра в восемь" doesn't mean nine, which is the hour of a day that is named alone.
    const isTime = plain.length <= longest || told.startsWith('every ')
    if (told !== plain && isTime) yield told.replace(little, 'at').replace(/\bat (?!\d)/g, '')
  }
}
const longest = 40
/** "W każdy poniedziałek, wtorek, czwartek i piątek 15:45" */
const longestOfDays = 80
