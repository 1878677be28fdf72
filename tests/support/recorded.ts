/*
 * Holds answers for outside services, keyed by service name, so that tests get replies in a
 * familiar form without the web. Some entries are plain objects, built once when the module loads,
 * so the dates in `wttr` stay those of that moment. Others are functions that get the path,
 * method, query or body of the request and build the answer anew, often with what was asked put
 * back into it. The small helpers above them make dates and the list of towns that `places`
 * searches.
 */
import type { OutsideName } from '#rules/wire/outside'
import type { Answer, AskedOutside } from './outside-world'

export type Recorded = string | readonly unknown[] | { readonly [name: string]: unknown }

const day = 86_400_000
/**
 * The date in UTC, whatever the time zone of the machine. Whoever wants the date of another place
 * has to shift `time` first, as `forecast` does.
 */
const dateOf = (time: number) => new Date(time).toISOString().slice(0, 10)

/**
 * Every town gets the same coordinates, so tests can tell them apart by name, region, country,
 * zone or population, but not by position. `also` lists further names under which a town is found.
 */
const town = (
  name: string,
  admin1: string,
  [country_code, country]: [string, string],
  timezone: string,
  population: number,
  also?: string[],
) => ({ name, admin1, country_code, country, timezone, population, latitude: 47.06667, longitude: 15.45, also })
const us: [string, string] = ['US', 'United States']

/**
 * Paris and Springfield are there twice, so that one name can bring several results. They come in
 * the order of this list: for Paris, the one in France before the one in Texas.
 */
const places = [
  town('Graz', 'Styria', ['AT', 'Austria'], 'Europe/Vienna', 222_326),
  town('Vienna', 'Vienna', ['AT', 'Austria'], 'Europe/Vienna', 1_691_468, ['Wien']),
  town('London', 'England', ['GB', 'United Kingdom'], 'Europe/London', 8_961_989, ['Londres']),
  town('Berlin', 'Berlin', ['DE', 'Germany'], 'Europe/Berlin', 3_426_354),
  town('Munich', 'Bavaria', ['DE', 'Germany'], 'Europe/Berlin', 1_260_391, ['München']),
  town('New York', 'New York', us, 'America/New_York', 8_804_190),
  town('Madrid', 'Madrid', ['ES', 'Spain'], 'Europe/Madrid', 3_255_944),
  town('Tokyo', 'Tokyo', ['JP', 'Japan'], 'Asia/Tokyo', 9_733_276, ['Tokio', '東京', '东京']),
  town('Paris', 'Île-de-France', ['FR', 'France'], 'Europe/Paris', 2_138_551),
  town('Paris', 'Texas', us, 'America/Chicago', 24_782),
  town('Springfield', 'Missouri', us, 'America/Chicago', 166_810),
  town('Springfield', 'Massachusetts', us, 'America/New_York', 154_341),
]

/** How each service answers, in the form that it really has. What a test wants to hear it says itself. */
export const recorded: Partial<Record<OutsideName, Answer | ((asked: AskedOutside) => Answer)>> = {
  // The result is the same for any words; only `query` repeats what was asked.
  search: ({ query }) => ({
    query: query.q,
    number_of_results: 0,
    results: [
      {
        url: 'https://lakes.example/frozen',
        title: 'The lakes are frozen',
        content: 'All twelve lakes froze over on Monday night.',
        engine: 'duckduckgo',
        score: 4,
        category: 'general',
      },
    ],
    answers: [],
    suggestions: [],
    unresponsive_engines: [],
  }),

  // Knows one path only. Any other gets status 404 with the error as ready text instead of an
  // object.
  tavily: ({ path, body }) => {
    if (path !== '/search') return { status: 404, text: '{"detail":{"error":"Not found"}}' }
    // `images` is filled only if the request asks for it with `include_images`, and is otherwise
    // an empty list, not absent.
    return {
      query: body.query,
      answer: null,
      images: body.include_images
        ? [{ url: 'https://lakes.example/ice.jpg', description: 'A frozen lake under a clear sky' }]
        : [],
      results: [
        {
          title: 'The lakes are frozen',
          url: 'https://lakes.example/frozen',
          content: 'All twelve lakes froze over on Monday night, three weeks earlier than last year.',
          score: 0.91,
          raw_content: null,
        },
        {
          title: 'Skating on the lakes',
          url: 'https://skating.example/lakes',
          content: 'Skating is allowed from Wednesday on, where the ice is 15 cm thick.',
          score: 0.74,
          raw_content: null,
        },
      ],
      response_time: 0.8,
      request_id: '0d1f6c2e',
    }
  },

  // One service with several paths, so the order of the checks decides. A path that none of them
  // takes ends at the last line, which tells the remaining credits.
  firecrawl: ({ path, method, body }) => {
    if (path === '/v2/search') {
      return {
        success: true,
        data: {
          web: [
            {
              url: 'https://lakes.example/frozen',
              title: 'The lakes are frozen',
              description: 'On Monday night.',
              position: 1,
            },
          ],
        },
      }
    }
    if (path === '/v2/scrape') {
      return {
        success: true,
        data: {
          markdown: '# The lakes are frozen',
          metadata: { title: 'The lakes', sourceURL: body.url, statusCode: 200 },
        },
      }
    }
    // A crawl takes two steps: the POST gives the id `c1`, and a later request for `/v2/crawl/c1`
    // hears how it stands.
    if (path === '/v2/crawl' && method === 'POST')
      return { success: true, id: 'c1', url: 'https://api.firecrawl.dev/v2/crawl/c1' }
    // Any id is `completed` at the first look, so a caller that asks repeatedly is done after one
    // round. The slash at the end keeps the bare `/v2/crawl` out of this case.
    if (path.startsWith('/v2/crawl/'))
      return { success: true, status: 'completed', total: 2, completed: 2, data: [{}, {}] }
    if (path === '/v2/extract') return { success: true, data: { lakes: 12 } }
    return { success: true, data: { remainingCredits: 480, planCredits: 500 } }
  },

  // `q` and `num` come back as they were sent, but `num` has no effect on the one result.
  serper: ({ body }) => ({
    searchParameters: { q: body.q, type: 'search', num: body.num },
    organic: [
      { title: 'The lakes are frozen', link: 'https://lakes.example/frozen', snippet: 'On Monday night.', position: 1 },
    ],
  }),

  // Looks at nothing in the request, so each one gets the same single result.
  exa: () => ({
    requestId: 'e1',
    results: [
      {
        id: 'https://lakes.example/frozen',
        title: 'The lakes are frozen',
        url: 'https://lakes.example/frozen',
        text: 'On Monday night.',
      },
    ],
  }),

  duckduckgo: {
    Abstract: '',
    AbstractSource: 'Wikipedia',
    AbstractText: 'Lake Example is the largest of twelve lakes.',
    AbstractURL: 'https://en.wikipedia.org/wiki/Lake_Example',
    Heading: 'Lake Example',
    RelatedTopics: [
      {
        FirstURL: 'https://duckduckgo.com/Twelve_Lakes',
        Text: 'Twelve Lakes - A landscape in the north.',
        Icon: {},
        Result: '',
      },
      {
        Name: 'Other uses',
        Topics: [{ FirstURL: 'https://duckduckgo.com/Lake_(song)', Text: 'Lake, a song', Icon: {}, Result: '' }],
      },
    ],
    Type: 'A',
  },

  wikipedia: {
    batchcomplete: '',
    query: {
      searchinfo: { totalhits: 1 },
      search: [
        {
          ns: 0,
          title: 'Lake Example',
          pageid: 7,
          size: 4200,
          wordcount: 600,
          snippet: 'The <span class="searchmatch">lake</span> covers 12 km² &amp; freezes in winter.',
          timestamp: '2026-11-03T10:00:00Z',
        },
      ],
    },
  },

  places: ({ query }) => {
    // Without a name this is `undefined`, which equals no town's name, so nothing is found.
    const name = query.name?.toLowerCase()
    // The whole name must match, regardless of case: `wien` finds Vienna through `also`, while
    // `vien` finds nothing.
    const results = places.filter((place) =>
      [place.name, ...(place.also ?? [])].some((known) => known.toLowerCase() === name),
    )
    // Without a match, `results` is absent rather than empty, since spreading `false` adds
    // nothing. Callers have to cope with the missing field.
    return { ...(results.length > 0 && { results }), generationtime_ms: 0.6 }
  },

  forecast: () => {
    // By the clocks of the place, as the real one says it.
    const today = Date.now() + 3_600_000
    // Seven days from the shifted date: at 23:30 UTC on the 3rd it is already the 4th there, and
    // the list begins with the 4th.
    const days = [0, 1, 2, 3, 4, 5, 6].map((ahead) => dateOf(today + ahead * day))
    // Two days of hours, beginning at midnight of today and not at the present hour. Entry 30 is
    // tomorrow at `06:00`, since 30 / 24 rounds down to 1 and leaves 6.
    const hours = Array.from(
      { length: 48 },
      (_, hour) => `${dateOf(today + Math.floor(hour / 24) * day)}T${String(hour % 24).padStart(2, '0')}:00`,
    )
    // The lists in `daily` and `hourly` belong together by index, so each needs as many values as
    // its `time`: 7 and 48. The hourly values follow from the index, which lets a test work them
    // out: hour 13 has 3 degrees and a 65 percent chance of rain, hour 30 has 0 degrees and 50
    // percent.
    return {
      latitude: 47.06,
      longitude: 15.44,
      utc_offset_seconds: 3600,
      timezone: 'Europe/Vienna',
      current: {
        time: `${dateOf(today)}T12:00`,
        interval: 900,
        temperature_2m: 3.4,
        apparent_temperature: 0.9,
        relative_humidity_2m: 81,
        wind_speed_10m: 9.7,
        weather_code: 61,
        precipitation: 0.3,
      },
      daily: {
        time: days,
        weather_code: [61, 71, 3, 0, 1, 2, 45],
        temperature_2m_max: [5.1, 2.2, 3.3, 4.4, 5.5, 6.6, 1.1],
        temperature_2m_min: [0.4, -2.1, -3.2, -4.3, -1.4, 0.5, -0.6],
        precipitation_probability_max: [90, 75, 20, 0, 5, 10, 15],
        precipitation_sum: [4.2, 3.1, 0, 0, 0, 0, 0.1],
        wind_speed_10m_max: [14, 11, 9, 8, 12, 16, 5],
      },
      hourly: {
        time: hours,
        temperature_2m: hours.map((_, hour) => hour % 10),
        relative_humidity_2m: hours.map(() => 80),
        precipitation_probability: hours.map((_, hour) => (hour * 5) % 100),
        weather_code: hours.map(() => 3),
        wind_speed_10m: hours.map(() => 8),
      },
    }
  },

  wttr: {
    current_condition: [
      { temp_C: '3', FeelsLikeC: '1', humidity: '81', windspeedKmph: '10', weatherDesc: [{ value: 'Light rain' }] },
    ],
    nearest_area: [{ areaName: [{ value: 'Graz' }], country: [{ value: 'Austria' }] }],
    weather: [0, 1, 2].map((away) => ({
      date: dateOf(Date.now() + away * day),
      mintempC: '-1',
      maxtempC: '4',
      hourly: ['10', '70', '40'].map((chanceofrain) => ({ chanceofrain, weatherDesc: [{ value: 'Light rain ' }] })),
    })),
  },

  alerts: {
    type: 'FeatureCollection',
    features: [
      {
        properties: {
          event: 'Winter Storm Warning',
          severity: 'Severe',
          headline: 'Winter Storm Warning until Thursday 6 AM',
          description: 'Heavy snow expected.',
          instruction: 'Travel only in an emergency.',
          effective: '2026-12-23T06:00:00-06:00',
          expires: '2026-12-24T06:00:00-06:00',
          areaDesc: 'Cook, IL',
        },
      },
    ],
  },

  // The address asked for returns inside `html`; title and author are the same for every video.
  youtube: ({ query }) => ({
    title: 'Skating for beginners',
    author_name: 'Ann Lake',
    author_url: 'https://www.youtube.com/@annlake',
    type: 'video',
    provider_name: 'YouTube',
    html: `<iframe src="${query.url}"></iframe>`,
  }),

  github: ({ path }) => {
    // Has to come before the next check, as the path of a readme may begin with `/repos/` too and
    // would get the repository instead.
    if (path.endsWith('/readme'))
      return { text: '# lakes\n\nMeasures the ice of lakes.', headers: { 'Content-Type': 'text/plain' } }
    // What follows the prefix becomes the name, so `/repos/ann/lakes` gives `ann/lakes` in both
    // `full_name` and `html_url`.
    if (path.startsWith('/repos/')) {
      return {
        full_name: path.slice('/repos/'.length),
        description: 'Measures the ice of lakes',
        stargazers_count: 1234,
        forks_count: 56,
        language: 'TypeScript',
        html_url: `https://github.com/${path.slice('/repos/'.length)}`,
      }
    }
    // Whatever is left counts as a user: `/users/ann` gives `ann`. The prefix is cut by length and
    // not checked.
    const login = path.slice('/users/'.length)
    return {
      login,
      name: 'Ann Lake',
      bio: 'Ice',
      public_repos: 12,
      followers: 345,
      html_url: `https://github.com/${login}`,
    }
  },

  // One entry for each id between the commas, all with the same prices: `bitcoin,ethereum` gives
  // two. Without `ids` there is still one, under an empty key, because splitting an empty string
  // gives one empty part.
  coingecko: ({ query }) => {
    return Object.fromEntries(
      (query.ids ?? '')
        .split(',')
        .map((id) => [
          id,
          { usd: 67890.5, eur: 60000, pln: 255000, usd_24h_change: -1.234, last_updated_at: 1_798_000_000 },
        ]),
    )
  },

  // Search and chart share one answer, and the caller reads the half it needs. The chart's symbol
  // is the last part of the path, decoded, so a path that ends in `%5EGSPC` gives `^GSPC`. The
  // symbol in `quotes` is fixed, and only its `shortname` follows the query.
  finance: ({ path, query }) => ({
    quotes: [{ symbol: 'AAPL', shortname: `${query.q} Inc.`, quoteType: 'EQUITY', exchDisp: 'NASDAQ' }],
    chart: {
      result: [
        {
          meta: {
            symbol: decodeURIComponent(path.split('/').at(-1)!),
            exchangeName: 'NMS',
            currency: 'USD',
            regularMarketPrice: 201.5,
            regularMarketChangePercent: 0.8,
            chartPreviousClose: 199.9,
            regularMarketTime: 1_798_000_000,
          },
        },
      ],
      error: null,
    },
  }),

  films: {
    data: {
      items: [
        {
          title: 'The Lake',
          releaseDate: '2024-05-01',
          cover: { url: 'https://films.example/lake.jpg' },
          imdbRatingValue: '7.4',
          genre: 'Drama',
          countryName: 'Finland',
        },
      ],
    },
  },

  lyrics: { lyrics: 'Over the lake the ice is blue,\nunder the ice the lake is too,\nand I skate home to you.' },
}
