/*
 * Checks which hours and days tellFact picks for a question, with questions in several languages.
 * told wraps made-up weather for Vienna around a question and returns the German text. The tests
 * then read the ranges back out of that text, so they also depend on how it writes hours and
 * dates.
 */
import { expect, test } from 'vitest'
import { tellFact, type Weather } from '#tools/live/tell-fact'

/**
 * Gives 30 hours in a row. From 23 on the 10th, the second entry is hour 24, written as 00:00 on
 * the 11th. The month isn't carried over, so the dates must stay clear of its end.
 */
const hoursFrom = (date: string, first: number) =>
  Array.from({ length: 30 }, (_, ahead) => {
    const hour = first + ahead
    const day = String(Number(date.slice(-2)) + Math.floor(hour / 24)).padStart(2, '0')
    const time = `${date.slice(0, -2)}${day}T${String(hour % 24).padStart(2, '0')}:00`
    return { time, tempC: 3, precipProb: 10, windKmh: 8, humidity: 80, condition: 'Overcast' }
  })

const dayOn = (date: string) => ({
  ...{ date, tempMinC: 1, tempMaxC: 5, precipProb: 10, windKmh: 8, humidity: 80, condition: 'Overcast' },
})
const told = (question: string, of: string, dates: readonly string[], hour: number) => {
  const place = { name: 'Wien', region: '', countryCode: 'AT', country: 'Austria', zone: 'Europe/Vienna' }
  const fact = {
    ...{ kind: 'weather', of, located: { place, others: [] }, units: { isAmerican: false } },
    now: { place: 'Wien', temperature: 3, sky: 'Overcast' },
    ...{ days: dates.map(dayOn), hours: hoursFrom(dates[0]!, hour) },
  } as unknown as Weather
  // Months count from zero, so this is 10 June, 21:00 UTC, which is 23:00 in Vienna and still the
  // same day there.
  const now = Date.UTC(2026, 5, 10, 21)
  return tellFact(fact, { tongue: 'de', locale: 'de-AT', zone: 'Europe/Vienna', now, question })
}

test.each([
  [17, 'wetter heute abend', '17:00–22:59'],
  // Whoever asks about it once it's over wants to know how it goes on.
  [23, 'wetter heute abend', '23:00–01:59'],
  [23, 'weather this morning', ''],
])('at %i, “%s” is about the hours %s', (hour, question, hours) => {
  expect(/\d\d:00–\d\d:59/.exec(told(question, 'hourly', ['2026-06-10', '2026-06-11'], hour))?.[0] ?? '').toBe(hours)
})

test.each([
  ['Weather until Saturday', '10–13'],
  ['Wie wird das Wetter bis Samstag?', '10–13'],
  ['¿Qué tiempo hará hasta el sábado?', '10–13'],
  ["Quel temps fera-t-il jusqu'à samedi ?", '10–13'],
  ['Weather through the weekend', '10–14'],
  ['Wetter ab morgen', '11–16'],
  ['Weather from Friday to Sunday', '12–14'],
  ['Wetter von Freitag bis Sonntag', '12–14'],
  ['Weather on Saturday', '13–13'],
  ['Kühlt es morgen ab?', '11–11'],
])('on a Wednesday, the 10th, “%s” is about the days %s', (question, days) => {
  const dates = [10, 11, 12, 13, 14, 15, 16].map((day) => `2026-06-${day}`)
  // Collects the day numbers before "Juni". Just the first and last are compared, so a single day
  // reads as "13–13".
  const found = told(question, 'forecast', dates, 8).match(/\d+(?=\. Juni)/g) ?? []
  expect(`${found[0]}–${found.at(-1)}`).toBe(days)
})
