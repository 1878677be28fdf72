import { holdsWords, type SearchWord, searchForm, searchWords, wholeWords } from '#rules/language/words'
import { addDays, type Day, weekdayOf } from '#rules/time/calendar'
import { timeWords } from '#rules/time/time-words'

/** The platform knows how each of them calls its days. */
const languages = listedLanguages('en de es fr it pt nl da sv nb fi pl cs ro hu tr ru uk el ar he hi id vi th zh ja ko')

function listedLanguages(codes: string): string[] {
  return codes.split(' ')
}

interface Named {
  words: SearchWord[]
  /** 1 to 7 for a day of the week; 0 and less for today and the days before it. */
  day: number
}

let names: Named[] | undefined

function allNames(): Named[] {
  const found = new Map<string, number>()
  for (const language of languages) {
    for (const weekday of ['long', 'short'] as const) {
      // "Mon" and "Mar" are other words too; of Chinese and Japanese, both forms are in use.
      if (weekday === 'short' && language !== 'zh') continue
      const form = new Intl.DateTimeFormat(language, { weekday, timeZone: 'UTC' })
      // The first of January 2024 was a Monday.
      for (let day = 1; day <= 7; day += 1) {
        const name = form.format(Date.UTC(2024, 0, day))
        found.set(name, day)
        if (withoutAccents.includes(language)) found.set(name.normalize('NFD').replace(/\p{M}/gu, ''), day)
      }
    }
  }
  for (const [name, day] of latestDays()) found.set(name, day)
  return Array.from(found, ([name, day]) => ({ words: wholeWords(searchWords(searchForm(name))), day }))
}

/** "El sabado" and "venerdi", as many write them. */
const withoutAccents = ['es', 'it', 'pt']

/** What today, yesterday and the day before it are called. "Ma" is today in Hungarian, and elsewhere a name or the beginning of "many". */
export function latestDays(): [name: string, day: number][] {
  const inBooks = languages.flatMap((language) => {
    const form = new Intl.RelativeTimeFormat(language, { numeric: 'auto' })
    // "Kemarin dulu" begins like "kemarin". Where no word is known for it, it would be "2 days ago".
    return [-2, 0, -1].map((day): [string, number] => [form.format(day, 'day'), day])
  })
  return [...inBooks, ...typedDays()].filter(([name]) => !/\d/.test(name) && (name.length > 2 || !/[a-z]/i.test(name)))
}

/** "Heut" and "2day" stand in no book. */
const typedDays = () =>
  Array.from(timeWords).flatMap(([form, words]): [string, number][] => {
    const [day, ...others] = words
    const isLatest = day?.sense === 'day' && (day.value === 0 || day.value === -1)
    return isLatest && others.length === 0 ? [[form, day.value!]] : []
  })

/** The latest day that a text calls by its name, in any of many languages: "on Friday", "gestern", "周五". */
export function pastDayIn(text: string, today: Day): Day | null {
  names ??= allNames()
  const form = searchForm(text)
  const named = names.find(({ words }) => holdsWords(form, words))
  if (!named) return null
  if (named.day <= 0) return addDays(today, named.day)
  const back = (weekdayOf(today) - named.day + 7) % 7
  // On a Tuesday, "last Tuesday" is a week ago.
  return addDays(today, back === 0 && isOfLastWeek(text, named) ? -7 : -back)
}

const isOfLastWeek = (text: string, { words }: Named): boolean =>
  (text.match(ofLastWeek) ?? []).some((part) => holdsWords(searchForm(part), words))
const ofLastWeek =
  /(?<!\p{L})(?:last|letzte[nrs]?|vorige[nrs]?|vergangene[nrs]?)\s\p{L}+|\p{L}+\s(?:pasado|passad[oa]|dernier|scors[oa])(?!\p{L})|上(?:个|個)?(?:周|星期|週|礼拜)./giu
