import { expect, test } from 'vitest'
import { tellFact, type Weather } from '#tools/live/tell-fact'

const hoursFrom = (date: string, first: number) =>
  Array.from({ length: 30 }, (_, ahead) => {
    const hour = first + ahead
    const day = String(Number(date.slice(-2)) + Math.floor(hour / 24)).padStart(2, '0')
    const time = `${date.slice(0, -2)}${day}T${String(hour % 24).padStart(2, '0')}:00`
    return { time, tempC: 3, precipProb: 10, windKmh: 8, humidity: 80, condition: 'Overcast' }
  })

test.each([
  [17, 'wetter heute abend', '17:00–22:59'],
  // Whoever asks about it once it's over wants to know how it goes on.
  [23, 'wetter heute abend', '23:00–01:59'],
  [23, 'weather this morning', ''],
])('at %i, “%s” is about the hours %s', (hour, question, hours) => {
  const days = ['2026-06-10', '2026-06-11'].map((date) => ({
    ...{ date, tempMinC: 1, tempMaxC: 5, precipProb: 10, windKmh: 8, humidity: 80, condition: 'Overcast' },
  }))
  const place = { name: 'Wien', region: '', countryCode: 'AT', country: 'Austria', zone: 'Europe/Vienna' }
  const fact = {
    kind: 'weather',
    of: 'hourly',
    located: { place, others: [] },
    units: { isAmerican: false },
    now: { place: 'Wien', temperature: 3, sky: 'Overcast' },
    ...{ days, hours: hoursFrom('2026-06-10', hour) },
  } as unknown as Weather
  const told = tellFact(fact, {
    tongue: 'de',
    locale: 'de-AT',
    zone: 'Europe/Vienna',
    now: Date.UTC(2026, 5, 10, 21),
    question,
  })
  expect(/\d\d:00–\d\d:59/.exec(told)?.[0] ?? '').toBe(hours)
})
