/*
 * Puts questions through the look-ups and checks the text that comes back, while a fake world
 * behind a local relay plays the outside services. Before each test the world is made anew, the
 * user is placed in Vienna's time zone and nothing is known about them. A test then changes single
 * services with `says` or `page`; such a change stays until the test ends, so the order of the
 * steps within a test matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { state } from '#core/state'
import { lookUpsFor } from '#tools/look-up-requests'
import { runTools } from '#tools/run'
import { reachLocalRelay } from '../../../tests/support/local-relay'
import { type OutsideWorld, outsideWorld } from '../../../tests/support/outside-world'

let world: OutsideWorld

beforeEach(async () => {
  world = await outsideWorld()
  reachLocalRelay(world.settings)
  late.permAsk6 = async () => true
  state.longTerm.tz = 'Europe/Vienna'
  state.facts = []
})
afterEach(() => void vi.unstubAllGlobals())

/**
 * The text joins all sections, but the status is that of the first one alone, and undefined if
 * there was no section.
 */
const answerTo = async (question: string) => {
  const { sections } = await runTools(lookUpsFor(question))
  return { text: sections.map(({ content }) => content).join('\n'), status: sections[0]?.status }
}

// The fake finance service gives 201.50 for currencies as it does for Apple. That is why 50
// dollars make 50 × 201.5 = 10,075 euros and 5k make 1,007,500: the arithmetic is tested, not a
// real rate.
test.each([
  [
    'Will it rain in Graz tomorrow?',
    /Graz, Styria, Austria:[\s\S]*Measured: .*12:00[\s\S]*\(tomorrow, \w+\): -2.1 to 2.2°C, Snow, 75% chance of snow, wind up to 11 km\/h/,
  ],
  ['Regnet es heute Abend in Wien?', /Vienna, Austria[\s\S]*Next hours:\n- /],
  ['Weather in Paris, Texas', /Paris, Texas, United States/],
  ['Weather in Paris Texas', /Paris, Texas, United States/],
  ['Weather in Paris, TX', /Paris, Texas, United States/],
  ['Wetter in Wien, Österreich', /Vienna, Austria/],
  ['¿Qué tiempo hace en París?', /Paris, Île-de-France, France/],
  ['Weather in Springfield', /Springfield, Missouri[\s\S]*Other places of this name: Springfield, Massachusetts/],
  ['Wie spät ist es in Tokio?', /Now in Tokyo, Japan: .*\(Asia\/Tokyo\)/],
  ['Wie steht der Bitcoin?', /BTC price: \$67,890\.5 USD = 60,000 EUR \(24h: -1\.23%\).*Price of \w+day, /],
  ['How much is bitcoin in zloty?', /BTC price: \$67,890\.5 USD = 255,000 PLN = 60,000 EUR/],
  [
    'What is the share price of Apple?',
    /AAPL \(NMS\): USD 201\.50, up 0\.80% on the day\. Quote from Yahoo Finance, at \w+day/,
  ],
  ['How much is 50 dollars in euros?', /50 USD = 10,075 EUR/],
  ['5k usd in eur', /5,000 USD = 1,007,500 EUR/],
])('"%s" is answered', async (question, expected) => {
  expect(await answerTo(question)).toEqual({ text: expect.stringMatching(expected), status: 'success' })
})

test('"here" is where the user lives, and a town that nobody knows is asked for', async () => {
  expect((await answerTo('Will it rain here tomorrow?')).text).toContain('It is not known where the user is.')
  // Two facts name a home and the later one holds, so Graz wins over Madrid. The sister's Porto
  // does not fit the pattern for a home, and “with a cat” has to be cut off the town.
  state.facts = ['The user lives in Madrid', 'The user has a sister in Porto', 'The user lives in Graz with a cat']
  expect((await answerTo('Will it rain here tomorrow?')).text).toContain('Graz, Styria')
})

test('“And skiing?” names no town, so the one from before is meant', async () => {
  const { text } = await runTools([{ type: 'weather', city: 'skiing', before: 'Graz' }])
  expect(text).toMatch(/Graz, Styria[\s\S]*No place was found with the name “skiing”\./)
})

test('an American reads Fahrenheit, and the Springfield at hand is meant', async () => {
  state.longTerm.tz = 'America/Chicago'
  expect((await answerTo('Weather in Graz')).text).toMatch(/Temperature: 38°F[\s\S]*6 mph[\s\S]*33 to 41°F/)
})

test('another service stands in, a false reading is never shown, and failures are told as what they are', async () => {
  // No town has 75 °C, so this reading must be dropped and the weather come from elsewhere.
  world.says('forecast', { current: { temperature_2m: 75 } })
  expect((await answerTo('Weather in Graz')).text).toContain('Light rain')
  expect((await answerTo('Will it rain in Vienna tomorrow?')).text).toMatch(
    /\(tomorrow, \w+\): -1 to 4°C, Light rain, 70% chance of rain/,
  )
  for (const name of ['forecast', 'wttr', 'coingecko', 'finance'] as const) world.says(name, { status: 429 })
  expect(await answerTo('Will it rain in Madrid tomorrow?')).toMatchObject({ status: 'unavailable' })
  expect((await answerTo('Wie steht der Bitcoin?')).text).toContain('used up its free allowance')
  expect((await answerTo('AAPL stock price')).text).toContain('1. The lakes are frozen')
  // Until here a web search could stand in for the missing quote. With the searches refused as
  // well, the answer has to say that the price service's allowance is spent.
  for (const name of ['tavily', 'duckduckgo', 'wikipedia'] as const) world.says(name, { status: 429 })
  expect((await answerTo('TSLA stock price')).text).toContain('price service has used up its free allowance')
  expect(await answerTo('Weather in Nowhereville')).toMatchObject({ status: 'empty' })
})

test('a company whose name looks like a symbol is found by its name', async () => {
  const chart = { result: [{ meta: { symbol: 'BMW.DE', currency: 'EUR', regularMarketPrice: 81.5 } }] }
  // A chart is given for BMW.DE alone and any other symbol gets a 404, so the price can be reached
  // only by searching for the name first.
  world.says('finance', ({ path }) => {
    if (path.includes('/search')) return { quotes: [{ symbol: 'BMW.DE', quoteType: 'EQUITY' }] }
    return path.endsWith('/BMW.DE') ? { chart } : { status: 404 }
  })
  expect(await answerTo('BMW-Aktie')).toEqual({ text: expect.stringContaining('BMW.DE: EUR 81.50'), status: 'success' })
})

test('a warning is no forecast, pence are no pounds, and little money is not nothing', async () => {
  expect((await answerTo('Is there a storm warning for Graz?')).text).toContain('1. The lakes are frozen')
  for (const name of ['places', 'tavily', 'duckduckgo', 'wikipedia'] as const) world.says(name, { status: 503 })
  expect(await answerTo('Is there a storm warning for Vienna?')).toMatchObject({ status: 'unavailable' })
  const costs = (currency: string, regularMarketPrice: number) =>
    world.says('finance', { chart: { result: [{ meta: { symbol: 'LAKE', currency, regularMarketPrice } }] } })
  // GBp means pence: 432.1 of them are 4.321 pounds, shown as 4.32.
  costs('GBp', 432.1)
  expect((await answerTo('AAPL stock price')).text).toContain('LAKE: GBP 4.32.')
  // Rounded to two places this would read 0.00, so small amounts must keep their digits.
  costs('USD', 0.0000615)
  expect((await answerTo('1 yen in dollars')).text).toMatch(/USD 0\.0000615\..* 1 JPY = 0\.0000615 USD/)
})

test('a league table comes only whole, from a page where all sums are right', async () => {
  // The sums are right in each row: wins and losses make 20 games, 30 goals less 20 are 10, and
  // points are three times the wins. Club T, the last, has 1 win, 19 losses and 60 - 57 = 3
  // points.
  const rows = Array.from({ length: 20 }, (_, at) => {
    return `<tr><td>${[at + 1, `Club ${String.fromCharCode(65 + at)}`, 20, 20 - at, 0, at, 30, 20, 10, 60 - 3 * at].join('</td><td>')}</td></tr>`
  })
  const table = (shown: string[]) => `<table>${shown.join('')}</table>`
  // This page lacks the first row, so its 19 clubs must be passed over for the whole table on the
  // next page.
  world.page('https://lakes.example/frozen', table(rows.slice(1)))
  world.page('https://skating.example/lakes', table(rows))
  const request = [{ type: 'web_search', q: 'Premier League table' }]
  const { text } = await runTools(request)
  expect(text).toContain(
    '[PAGE — https://skating.example/lakes]\n[VALIDATED TABLE — 20 ROWS]\nLeague table (20 teams):',
  )
  expect(text).toContain('20. Club T — P20 W1')
  // Now both pages are incomplete, and neither may be presented as validated.
  world.page('https://skating.example/lakes', table(rows.slice(2)))
  expect((await runTools(request)).text).not.toContain('VALIDATED')
})

test('a film is the one that was asked about, or none', async () => {
  // The film database has to be among the settings, because movie() writes “From Wikipedia:” only
  // where that service exists.
  reachLocalRelay({ ...world.settings, ...world.also('films') })
  const ask = async (q: string) => (await runTools([{ type: 'movie', q }])).text
  expect(await ask('The Lake')).toMatch(/1\. \*\*The Lake\*\* \(2024\)[\s\S]*- IMDB: 7\.4/)
  expect(await ask('Lake Two')).toMatch(/No match for "Lake Two"[\s\S]*From Wikipedia:\n1\. Lake Example/)
  // With all three searches empty no article is found, and movie() gets as far as its last answer,
  // which names the similar titles.
  world.says('wikipedia', { query: { search: [] } })
  world.says('tavily', { results: [] })
  world.says('duckduckgo', {})
  expect(await ask('Lake Three')).toContain('(NOT the one you asked about): The Lake.')
})
