/*
 * Lays down how each kind of live look-up is labelled, headed and run, under the name of the kind.
 * When an entry runs, it takes its inputs, loads the module that does the work and hands back that
 * module's answer. Several entries pass the answer through orSearch first, which tries the web
 * where the look-up had no success. The `nothing` lists hold the sentences for failures and empty
 * results, each with its status.
 */
import { priceInWords } from '#rules/records/markets'
import type { WeatherKind } from '#tools/live/weather'
import type { NothingThere, ToolAnswer, ToolKind, ToolRun } from '#tools/look-ups'
import { hasService } from '#tools/outside/sources'

/**
 * Loaded when a look-up first runs, so that reading this table doesn't pull in the modules behind
 * it. Later calls get the same module again.
 */
const places = () => import('#tools/live/weather')
const prices = () => import('#tools/live/prices')
const clocks = () => import('#tools/live/clock')
const data = () => import('#tools/live/news-articles-lyrics')
const collections = () => import('#tools/live/sports-jokes-videos')

const down = (says: string): NothingThere => ({ says, status: 'unavailable' })
/**
 * Unlike `down`, this marks the sentence with `goesOn`. The words may be just the beginning of a
 * text, as in “No place was found with the name”, where the name follows.
 */
const none = (says: string): NothingThere => ({ says, goesOn: true, status: 'empty' })

const unknownPlace = [none('No place was found with the name'), none('It is not known where the user is.')]

/**
 * The weather entries differ in label and in the kind handed to the service. The alerts spread
 * this one and put their own `run` in its place.
 */
const weather = (kind: WeatherKind, label: string): ToolKind => ({
  label,
  header: '[TOOL RESULTS — WEATHER — name the place and the time of the data]',
  inputs: ['city'],
  run: async ({ city = '', before }, { signal }) => (await places()).weather(city, kind, signal, before),
  nothing: [
    down('Weather providers are unreachable right now. Try again in a minute.'),
    down('The weather service has used up its free allowance for now.'),
    ...unknownPlace,
  ],
})

const usedUp = down('The price service has used up its free allowance for now.')
const noQuote: NothingThere = { says: 'Yahoo Finance returned no quote for', goesOn: true, status: 'empty' }

/** A service that knows nothing, or refuses, doesn't end the search for an answer. */
async function orSearch(answer: ToolAnswer, words: string, run: ToolRun): Promise<ToolAnswer> {
  // A missing status counts as success: timeAt, for one, sets a status just where it fails.
  if (!answer.status || answer.status === 'success') return answer
  const searched = await (await import('#tools/search/web-tool')).toolWebSearch(words, run)
  // The search takes the place of the first answer only if it brought at least one source.
  // Otherwise the first answer stays, with its own words about what went wrong.
  return searched.sources?.length ? searched : answer
}

/** Weather, prices and whatever else changes by the day. */
export const liveKinds: Readonly<Record<string, ToolKind>> = {
  weather: weather('now', 'Checking the weather…'),
  'weather-forecast': weather('forecast', 'Checking the forecast…'),
  'weather-hourly': weather('hourly', 'Checking the hourly forecast…'),
  'weather-alerts': {
    ...weather('alerts', 'Checking weather alerts…'),
    // Without a city there is nothing to put into the search, so the answer of the service stands
    // as it is.
    async run({ city = '' }, run) {
      const answer = await (await places()).weather(city, 'alerts', run.signal)
      // The service knows those of one country. Elsewhere their own services stand on the web.
      return city ? orSearch(answer, `weather warning ${city} today`, run) : answer
    },
  },
  clock: {
    label: 'Looking at the clock there…',
    header: '[TOOL RESULTS — TIME]',
    inputs: ['city'],
    run: async ({ city = '' }, { signal }) => (await clocks()).timeAt(city, signal),
    nothing: [down('The service that knows the time zones of places could not be reached.'), ...unknownPlace],
  },
  crypto: {
    label: ({ coin }) => (coin ? 'Checking crypto prices…' : 'Checking trending crypto…'),
    header: '[TOOL RESULTS — CRYPTO PRICES]',
    inputs: ['coin', 'input', 'q'],
    // Without a coin this asks for what is trending, and a failure there may be made up for by a
    // search. For a named coin the answer is handed back even if it failed.
    async run({ coin = '', input, q }, run) {
      const answer = await (await prices()).crypto(coin, run.signal, input, q)
      return coin ? answer : orSearch(answer, 'trending cryptocurrencies today', run)
    },
    nothing: [down('Crypto providers are unreachable right now. Try again in a minute.'), usedUp],
  },
  share: {
    label: 'Checking the share price…',
    header: '[TOOL RESULTS — SHARE PRICE — name the time of the price]',
    inputs: ['q'],
    // The words for the search come from priceInWords, not from `q` as it stands.
    run: async ({ q = '' }, run) => orSearch(await (await prices()).share(q, run.signal), priceInWords(q), run),
    nothing: [
      down('The price service could not be reached.'),
      usedUp,
      noQuote,
      none('No share was found with the name'),
    ],
  },
  exchange: {
    label: 'Checking the exchange rate…',
    header: '[TOOL RESULTS — EXCHANGE RATE — name the time of the rate]',
    inputs: ['q', 'input'],
    // With “USD EUR” as `q`, a failed look-up leads to a search for “USD EUR exchange rate”.
    run: async ({ q = '', input = '' }, run) =>
      orSearch(await (await prices()).exchange(q, input, run.signal), `${q} exchange rate`, run),
    nothing: [usedUp, noQuote],
  },
  github: {
    label: 'Loading GitHub…',
    header: '[TOOL RESULTS — GITHUB]',
    inputs: ['input'],
    run: async ({ input = '' }, { signal }) => (await data()).github(input, signal),
    nothing: [
      down('Could not load GitHub data.'),
      down('GitHub answers no more questions for now: its hourly allowance is used up.'),
    ],
  },
  news: {
    label: 'Fetching the news…',
    header: '[TOOL RESULTS — NEWS — cite the URLs you use]',
    inputs: ['cat'],
    // The whole `run` is handed on here, not just its signal.
    run: async ({ cat = '' }, run: ToolRun) => (await data()).news(cat, run),
    nothing: [none('No articles returned.')],
  },
  movie: {
    label: 'Looking up movie info…',
    header: '[TOOL RESULTS — MOVIE — metadata only]',
    inputs: ['q'],
    run: async ({ q = '' }, run) =>
      orSearch(await (await import('#tools/live/movies')).movie(q, run.signal), `${q} film`, run),
    nothing: [],
  },
  wiki: {
    label: 'Searching Wikipedia…',
    header: '[TOOL RESULTS — WIKIPEDIA]',
    inputs: ['q'],
    run: async ({ q = '' }, { signal }) => (await data()).wiki(q, signal),
    nothing: [],
  },
  lyrics: {
    label: 'Finding lyrics…',
    header: '[TOOL RESULTS — LYRICS]',
    inputs: ['title', 'artist'],
    run: async ({ title = '', artist = '' }, run) =>
      orSearch(await (await data()).lyrics(title, artist, run.signal), `${title} ${artist} lyrics`, run),
    nothing: [none('Lyrics providers could not find')],
  },
  sports: {
    label: 'Loading live sports…',
    header: '[TOOL RESULTS — SPORTS]',
    inputs: ['q'],
    // The service gets no question, just the signal. `q` matters only for the search after a
    // failure, and “live scores” stands in where it is empty.
    run: async ({ q = '' }, run) => orSearch(await (await collections()).sports(run.signal), q || 'live scores', run),
    nothing: [down('Sports providers are unreachable right now. Try again in a minute.')],
  },
  youtube: {
    label: 'Searching YouTube…',
    header: '[TOOL RESULTS — YOUTUBE — give the links]',
    inputs: ['q'],
    run: async ({ q = '' }, run) => (await collections()).videos(q, run),
    nothing: [],
  },
  joke: {
    // A function, so the service is looked for at the time of asking and not once when the table
    // is built.
    isThere: () => hasService('ostrel'),
    label: 'Finding a joke…',
    header: '[TOOL RESULTS — JOKE — tell this one, in the language of the user]',
    inputs: [],
    run: async (_, { signal }) => (await collections()).joke(signal),
    nothing: [down('The joke provider is unreachable right now. Try again in a minute.')],
  },
  fact: {
    // One of the two services is enough for a fact, while a joke needs “ostrel”.
    isThere: () => hasService('ostrel') || hasService('broken'),
    label: 'Finding a fact…',
    header: '[TOOL RESULTS — FACT — tell this one, in the language of the user]',
    inputs: [],
    run: async (_, { signal }) => (await collections()).fact(signal),
    nothing: [down('The fact provider is unreachable right now. Try again in a minute.')],
  },
  download: {
    isThere: () => hasService('ostrel'),
    label: 'Resolving download…',
    header: '[TOOL RESULTS — DOWNLOAD]',
    inputs: ['url'],
    run: async ({ url = '' }, { signal }) => (await collections()).download(url, signal),
    nothing: [down('Download providers failed or rate-limited. Try again later or paste a different URL.')],
  },
}
