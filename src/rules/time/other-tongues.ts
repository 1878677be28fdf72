import { listed } from '#rules/phrases'
import { withoutBlanksInEnglish } from '#rules/time/without-blanks'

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
const little = word(
  'a les|op|om|w|we|o|på|kl(?:\\.(?= ?\\d))?|klo|klockan|klokken|den|v|ve|la|saat|günü|в|во|у|а|о|την|στις|pada|jam|as|às',
)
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
const eachDay =
  'dagelijks|codziennie|dagligen|dagligt|daglig|päivittäin|denně|denne|naponta|zilnic|diàriament|ежедневно|щодня|καθημερινά'
const daily = word(eachDay)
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
const english = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

/** What the platform has no name for: "vanavond 20:00", "jutro rano 8:00", "co wieczór 22:00". */
const spoken = [
  [
    'dziś wieczorem|dzisiaj wieczorem|vanavond|ikväll|i kväll|i aften|i kveld|tänä iltana|dnes večer|ma este|bu akşam|сегодня вечером|сьогодні ввечері',
    'this evening',
  ],
  [
    'dziś po południu|dzisiaj po południu|vanmiddag|i eftermiddag|i ettermiddag|dnes odpoledne|ma délután|сегодня днём',
    'this afternoon',
  ],
  ['dziś rano|dzisiaj rano|vanochtend|vanmorgen|i morse|dnes ráno|ma reggel|bu sabah|сегодня утром', 'this morning'],
  [
    'jutro (?:z )?rana?|morgenochtend|morgenvroeg|i ?morgon bitti|i morgen tidlig|huomenaamulla|z[ía][tj][rř]a ráno|holnap reggel|yarın sabah|завтра утром|завтра вранці',
    'tomorrow morning',
  ],
  [
    'jutro po południu|morgenmiddag|i ?morgon eftermiddag|i morgen (?:eftermiddag|ettermiddag)|завтра днём',
    'tomorrow afternoon',
  ],
  [
    'jutro wieczorem|morgenavond|i ?morgon kväll|i morgen (?:aften|kveld)|huomenillalla|z[ía][tj][rř]a večer|holnap este|yarın akşam|завтра вечером|завтра ввечері',
    'tomorrow evening',
  ],
  [
    'overmorgen|pojutrze|i ?övermorgon|i overmorgen|ylihuomenna|pozítří|pozajtra|holnapután|öbür gün|послезавтра|післязавтра',
    'the day after tomorrow',
  ],
  ['dziś|idag', 'today'],
  ['imorgon|imorgen', 'tomorrow'],
  [
    'elke werkdag|doordeweeks|w dni (?:robocze|powszednie)|(?:varje vardag|på vardagar)|(?:hver hverdag|på hverdage?r)|arkisin|hétköznap|hafta içi|každý (?:všední|pracovní) den|ve všední dny|по будням|у будні',
    'every weekday',
  ],
  [
    '(?:elke|iedere) (?:ochtend|morgen)|co rano|każdego ranka|varje morgon|hver morgen|joka aamu|každé ráno|minden reggel|her sabah|каждое утро|щоранку',
    'every morning',
  ],
  [
    '(?:elke|iedere) avond|co wieczór|każdego wieczor[ua]|varje kväll|hver (?:aften|kveld)|joka ilta|každý večer|minden este|her akşam|каждый вечер|щовечора',
    'every evening',
  ],
  [
    '(?:elke|iedere) maand|co miesiąc|każdego miesiąca|varje månad|hver måned|joka kuukausi|každý měsíc|minden hónapban|her ay|каждый месяц|щомісяця',
    'every month',
  ],
  ['każdego dnia', 'every day'],
  ['za tydzień|over een week|om en vecka|om en uge|om en uke|viikon päästä|bir hafta sonra|через неделю', 'in 1 week'],
  // "Nästa vecka fredag" is never in this week.
  [
    'volgende week|w przyszłym tygodniu|nästa vecka|næste uge|neste uke|příští týden|budúci týždeň|jövő héten|ensi viikolla|ensi viikon|haftaya|gelecek hafta|на следующей неделе|наступного тижня|săptămâna viitoare',
    'next week',
  ],
  [
    'volgende maand|w przyszłym miesiącu|nästa månad|næste måned|neste måned|příští měsíc|budúci mesiac|jövő hónap(?:ban)?|ensi kuussa|ensi kuun|gelecek ay|önümüzdeki ay|в следующем месяце|наступного місяця|luna viitoare',
    'next month',
  ],
  ['w przyszł[yą]|nästa|næste|neste', 'next'],
  ['rano', 'morning'],
  ['po południu', 'afternoon'],
  ['wieczorem', 'evening'],
  ...listed('niedz, pon, wt, śr, czw, pt, sob').map((day, at) => [day, english[at]!]),
].map(([forms = '', name = '']) => [word(forms), name] as const)
/** "Op vrijdagen", "på fredagar", "w piątki", "по пятницам": each week, and not once. */
const eachWeek = [
  [/(?<!\p{L})((?:zon|maan|dins|woens|donder|vrij|zater)dag)en(?!\p{L})/gu, 'every $1'],
  [/(?<!\p{L})(\p{L}{3,4}dag)(?:ar(?:na)?|er(?:ne)?|e(?:ne)?)(?!\p{L})/gu, 'every $1'],
  [/(?<!\p{L})om (\p{L}{3,4}dag)en(?!\p{L})/gu, 'every $1'],
  [
    /(?<!\p{L})[wv]e? (?=(?:poniedział|wtor|czwart|piąt|ponděl|pondel|úter|utor|[čš]tvrt|pát|piat)k[iy]|(?:środ|sobot|stř?ed)y|(?:niedziel|ned[ěe]l)e(?!\p{L}))/gu,
    'every ',
  ],
  [/(?<!\p{L})по (\p{L}{4,})[ая]м(?!\p{L})/gu, 'every $1а'],
  [/(?<!\p{L})(\p{L}+(?:tai|ko))i?sin(?!\p{L})/gu, 'every $1'],
  [/(?<!\p{L})(\p{L}+n)ként(?!\p{L})/gu, 'every $1'],
  [/(?<!\p{L})(\p{L}{4,}?)(?:l[ae]r[ıi]| günleri)(?!\p{L})/gu, 'every $1'],
  [/(?<!\p{L})els (?=d\p{L}+)/gu, 'every '],
] as const
/** "Donderdagavond 20:00" */
const partOfDay = [
  [/dag(?:ochtend|morgen)/gu, 'dag morning'],
  [/dagmiddag/gu, 'dag afternoon'],
  [/dagavond/gu, 'dag evening'],
  [/(?<=(?:周|星期)[一二三四五六日天])、(?=周|星期)/gu, '和'],
  [/(?<=(?:every|next) month) (?:op de |den |dnia )?(\d{1,2})(?:(?:st)?e|de|\.|:e)?(?= )/gu, ' on the $1th'],
] as const
/** "Elke dag 8:00 en 22:00", "pon i wt 18:00" */
const joined = /(?<=\S) (?:en|i|oraz|och|og|ja|a(?! les)|és|și|ve|и|і|та|και|dan) (?=\S)/gu
/** "Over een uur" has no number. */
const spans = [
  [
    'over een uur(?:tje)?|za godzinę|om en time?m?e|tunnin (?:kuluttua|päästä)|za hodinu|egy óra múlva|bir saat sonra|через час|за годину|через годину',
    60,
  ],
  [
    'over een half ?uur(?:tje)?|za pół godziny|om en halv ?timme?|om en halv ?time|puolen tunnin (?:kuluttua|päästä)|za p[uů]l hodiny|za pol hodiny|fél óra múlva|yarım saat sonra|через полчаса|через пів ?години|за пів ?години',
    30,
  ],
  [
    'over een kwartier(?:tje)?|za kwadrans|om en kvart|om et kvarter|vartin (?:kuluttua|päästä)|za čtvrt hodiny|negyed óra múlva|через четверть часа|за чверть години',
    15,
  ],
].map(([forms, minutes]) => [new RegExp(`^(?:${forms})$`, 'u'), minutes] as const)

/** "Een dag eerder", "dzień wcześniej" */
export const dayBeforeElsewhere = word(
  'dag (?:eerder|ervoor|tevoren|van tevoren)|dzień (?:wcześniej|przed|przedtem)|dag(?:en)? (?:före|innan|tidigare|før|tidligere)|päivää (?:aiemmin|ennen)|edellisenä päivänä|den (?:předem|předtím|predtým|vopred)|nappal (?:előtte|korábban)|előző nap|zi (?:înainte|mai devreme)|dia abans|gün önce|(?:за )?день (?:до|раньше|раніше)|накануне|напередодні|μέρα πριν|hari sebelumnya',
)

/** "За час до этого", "bir saat önce", "한 시간 전에": in minutes, with what it is before. Null for what tells no such span. */
export function aheadElsewhere(said: string): { minutes: number; event: string } | null {
  const text = said.toLowerCase()
  for (const [ahead, unitsThere] of aheadOf) {
    const there = ahead.exec(text)
    if (there && isOnlyItsEnd(text.slice(0, there.index))) return null
    const found = there?.groups
    const unit = found && unitsThere.find(([name]) => found.unit!.startsWith(name))?.[1]
    const number = found?.count?.trim() ?? ''
    const count =
      number === '' ? 1 : /^\d+$/.test(number) ? Number(number) : counts.find(([name]) => name.test(number))?.[1]
    if (unit && count) return { minutes: count * unit, event: (found.event ?? '').trim() }
  }
  return null
}
/** "Två och en halv timme", "két és fél óra": whoever reads the half alone comes two hours too late. */
export const isOnlyItsEnd = (before: string): boolean => countedBefore.test(before)
const countedBefore =
  /(?<![\p{L}\d])(?:\d+|en|ett|én|et|två|to|tre|fyra|fire|jedn\p{L}|dwie|trzy|cztery|egy|két|kettő|három|négy|yksi|kaksi|kolme|neljä) (?:och|og|i|és|ja)\s*$/iu
const counts: readonly (readonly [name: RegExp, count: number])[] = [
  // Each of them begins like a half.
  [/^(?:полтор|півтор|másfél|puolitoista|μι[αά]μιση|satu setengah)/u, 1.5],
  [/^(?:пол|пів|yarım|fél|puol|μισή|jumătate|setengah|半|반)/u, 0.5],
  [/^(?:один|одну|одна|bir|egy|yksi|μ[ιί]α|un|o|satu|一|한)$/u, 1],
  [/^(?:два|две|дві|iki|két|kaksi|kahden|twee|två|to|dwie|dva|dvě|dues|δύο|dou[aă]|două|dua|二|两|두)$/u, 2],
  [/^(?:три|üç|három|kolmen?|drie|tre|trzy|tři|tri|τρεις|trei|tiga|三|세)$/u, 3],
]
const [anHour, aDay] = [60, 24 * 60]
const aheadOf: readonly (readonly [ahead: RegExp, units: readonly (readonly [name: string, minutes: number])[]])[] = [
  [
    /(?<!\p{L})за (?<count>\d+ |пол(?=час)|пів ?(?=год)|\p{L}+ )??(?<unit>час|минут|мину|день(?!г)|дня|дней|недел|годин|хвилин|дні|тижд)\p{L}*(?: (?:до|перед)(?: (?<event>.*))?|$)/u,
    [
      ...([
        ['час', anHour],
        ['годин', anHour],
        ['мину', 1],
        ['хвилин', 1],
      ] as const),
      ...([
        ['д', aDay],
        ['недел', 7 * aDay],
        ['тижд', 7 * aDay],
      ] as const),
    ],
  ],
  [
    /(?:^|(?<event>.*?) )(?<count>\d+|\p{L}+) (?<unit>saat|dakika|gün|hafta)\p{L}* önce/u,
    [
      ['saat', anHour],
      ['dakika', 1],
      ['gün', aDay],
      ['hafta', 7 * aDay],
    ],
  ],
  [
    /(?<event>.*?)(?<count>\d+|[一二两三半한두세반]) ?(?<unit>時間|分|日|週間|시간|분|일|주) ?(?:前|전)/u,
    [
      ...([
        ['時間', anHour],
        ['분', 1],
        ['分', 1],
        ['시간', anHour],
      ] as const),
      ...([
        ['日', aDay],
        ['일', aDay],
        ['週', 7 * aDay],
        ['주', 7 * aDay],
      ] as const),
    ],
  ],
  [
    /(?<!\p{L})(?:cu )?(?:(?<count>\d+|\p{L}+ setengah|\p{L}+) )?(?<unit>or[aăe]|minut|zi|óráv|percc|nappal|tun|minuut|päiv|ώρ|λεπτ|μέρ|jam|menit|hari)\p{L}* (?:înainte|előtt|korábban|ennen|aiemmin|πριν|sebelum)\p{L}*(?: (?<event>.*))?/u,
    [
      ...(['or', 'órá', 'tun', 'ώρ', 'jam'] as const).map((name) => [name, anHour] as const),
      ...(['minu', 'perc', 'λεπτ', 'menit'] as const).map((name) => [name, 1] as const),
      ...(['zi', 'nap', 'päiv', 'μέρ', 'hari'] as const).map((name) => [name, aDay] as const),
    ],
  ],
]
const monthsInEnglish = listed(
  'january, february, march, april, may, june, july, august, september, october, november, december',
)
const units = ['minute', 'hour', 'day', 'week'] as const

/** "Telkens de avond tevoren", "co 2 godziny", and not "co tam": it is to come again and again. */
export const saysEachElsewhere = (text: string): boolean => text.search(eachTime) >= 0
const eachTime = word(
  [
    'telkens|steeds|altijd|zawsze|za każdym razem|alltid|varje gång|altid|hver gang|aina|vždy|mindig|her zaman|всегда|каждый раз|завжди|щоразу',
    Object.values(each)
      .join('|')
      .replace('co|', 'co(?= (?:\\d|drug|dzie|noc|tydz|mies|rano|wiecz|godz|pon|wt|śr|czw|pi|sob|niedz))|'),
    eachDay,
  ].join('|'),
)

/** “De segunda a sexta” are five days. In Czech, “a” is "and". */
const stretches: Readonly<Record<string, string>> = {
  pt: 'a|à|até(?: a)?',
  ca: 'a|fins a',
  nl: 'tot(?: en met)?|t/m',
  pl: 'do',
  sv: 'till|t\\.?o\\.?m\\.?',
  da: 'til',
  nb: 'til',
  cs: 'a[žz]|do',
  sk: 'a[žz]|do',
  ro: 'până',
  ru: 'по|до',
  uk: 'по|до',
  el: 'έως|μέχρι',
  id: 'sampai|hingga',
}
const leadsToStretch = /(?<!\p{L})(?:de|da|van|od|från|fra|de la|с|з|від|από|dari) (?=\S*day to )/u

interface Tongue {
  /** All of its forms, each in a group of its own, with what they are in English. */
  forms: RegExp
  names: readonly string[]
  /** What stands between the first and the last day of several. */
  until: RegExp | null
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
    return [inAnyCase(own), name] as const
  })
  const day = days[language] ? [[days[language], 'day'] as const] : []
  // Behind a day, a month may have another ending: "26 stycznia".
  const date = new Intl.DateTimeFormat(language, { day: 'numeric', month: 'long', timeZone: 'UTC' })
  const months = monthsInEnglish.map((name, month) => {
    const own = date.formatToParts(Date.UTC(2023, month, 1)).find(({ type }) => type === 'month')!.value
    return [own.toLowerCase(), name] as const
  })
  const forms = [...near, ...named, ...months, [each[language]!, 'every'] as const, ...day]
  const until = stretches[language]
    ? new RegExp(`(?<=day) (?:${stretches[language]}) (?=\\S+day(?!\\p{L}))`, 'u')
    : null
  return {
    until,
    forms: word(forms.map(([form]) => `(${withoutMarksToo(form)})`).join('|')),
    names: forms.map(([, name]) => name),
    relative,
  }
}

/** “Среда” is “в среду”, and “среди” only “among”. “Pátek” is “v pátku”, “perjantai” “perjantaina”, and “szerda” “szerdán”. “Piątka” are five. */
export function inAnyCase(name: string): string {
  const plain = name.replace(/['’ʼ]/gu, "['’ʼ]")
  const [, stem = '', end = ''] = /^(.{3,})(?:[aаeěея]|[eо]([kк]))$/u.exec(plain) ?? []
  if (end) return `(?:${plain}\\p{L}{0,2}|${stem}${end}(?!a)\\p{L}{1,2})`
  return stem ? `${stem}(?:(?!и)\\p{L}|á\\p{L}{1,3})` : `${plain}\\p{L}{0,2}`
}

/** On a phone, "marți" is "marti". */
function withoutMarksToo(form: string): string {
  const bare = form.normalize('NFD').replace(/\p{M}/gu, '')
  return bare === form ? form : `${form}|${bare}`
}

let tongues: readonly Tongue[] | undefined

/** "Om två timmar", "через два часа" */
const inFigures = (text: string): string =>
  text.replace(/\p{L}+/gu, (word) =>
    String(counts.find(([name, count]) => count > 1.5 && name.test(word))?.[1] ?? word),
  )

/** The same time in English, as each language that has words for it tells it. */
export function* inEnglish(text: string): Generator<string> {
  const plain = text.trim().toLowerCase()
  const span = plain.length <= longest && spans.find(([forms]) => forms.test(plain))
  if (span) yield `in ${span[1]} minutes`
  // Most other texts have no number, and so neither an hour nor a span.
  if (plain.length > longestOfDays || !/\p{L}/u.test(plain)) return
  const whole = withoutBlanksInEnglish(plain)
  if (whole) yield whole
  const counted = plain.length <= longest ? inFigures(plain) : plain
  if (!/\d/.test(counted)) return
  tongues ??= Object.keys(each).map(tongueOf)
  const [count] = /^\D*(\d+)\D+$/.exec(counted)?.slice(1) ?? []
  for (const { relative } of count ? tongues : []) {
    // In a hurry, "peste 20 de minute" loses its "de".
    const unit = units.find((one) => {
      const own = relative.format(Number(count), one).toLowerCase()
      return own === counted || own.replace(' de ', ' ') === counted
    })
    if (unit) yield `in ${count} ${unit}s`
  }
  const daysTold = [...alternate, ...spoken, ...eachWeek, ...partOfDay]
    .reduce((text, [forms, name]) => text.replace(forms, name), plain)
    .replace(daily, 'every day')
  for (const { forms, names, until } of tongues) {
    const named = daysTold.replace(forms, (_, ...found: unknown[]) => names[found.findIndex(Boolean)]!)
    const days = until ? named.replace(until, ' to ').replace(leadsToStretch, '') : named
    const told = days.replace(joined, ' and ')
    // Who has said "завтра в восемь" doesn't mean nine, which is the hour of a day that is named alone.
    const isTime = plain.length <= longest || told.startsWith('every ')
    if (told !== plain && isTime) yield told.replace(little, 'at').replace(/\bat (?!\d)/g, '')
  }
}
const longest = 40
/** "W każdy poniedziałek, wtorek, czwartek i piątek 15:45" */
const longestOfDays = 80
