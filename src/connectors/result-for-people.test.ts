/*
 * Pins down, word for word, what people read of a service's answer or failure. Tables of rows feed
 * the error lines, the four formatters and `inWords`, and a closing sweep throws misshapen answers
 * at the formatters. The error lines and the formatters are picked by the module number in a row,
 * so one answer can be held against different modules. Since whole texts are compared, a changed
 * word or separator in a shape fails here.
 */
import { describe, expect, test } from 'vitest'
import { errLine112, errLine113, errLine114 } from '#connectors/failure-in-words'
import {
  formatResult112,
  formatResult113,
  formatResult114,
  formatResult115,
  inWords,
} from '#connectors/result-for-people'

const lines = { 112: errLine112, 113: errLine113, 114: errLine114 }
/**
 * The sentence for a code that a module has no words for. Four rows below expect it, among them
 * one with a code that another module does know.
 */
const usual = 'The service did not answer that just now.'

// The same code may read differently by module: `request_too_large` names the 25 MB cap in 113
// whatever the detail says, while 114 passes on the detail and falls back to "the cap". The code
// `toString` is there because a plain object inherits a member of that name, which a careless
// lookup would take for a sentence.
test.each([
  [112, { ok: true }, ''],
  [113, null, 'The service did not answer.'],
  [113, { ok: false, error: 'invalid_request', missing: 'path' }, 'Something is missing from that request (path).'],
  [113, { ok: false, error: 'invalid_request' }, 'Something is missing from that request.'],
  [
    112,
    { ok: false, error: 'google_native', detail: 'Trip is in Google Docs.' },
    'That file lives in Google Docs, Sheets or Slides — open it in its own app instead. Trip is in Google Docs.',
  ],
  [113, { ok: false, error: 'request_too_large', detail: 'Too big' }, 'That file is over the 25 MB cap.'],
  [114, { ok: false, error: 'request_too_large', detail: 'Four at most' }, 'Four at most.'],
  [114, { ok: false, error: 'request_too_large' }, 'That file is over the cap.'],
  [
    112,
    { ok: false, error: 'unsubscribe_mailto', address: 'out@list.example' },
    'That sender only offers unsubscribe by email (out@list.example).',
  ],
  [113, { ok: false, error: 'unsubscribe_mailto', address: 'out@list.example' }, usual],
  [112, { ok: false, error: 'not_configured' }, usual],
  [113, { ok: false, error: 'toString' }, usual],
  [113, new Error('offline'), usual],
] as const)('the module %i says what went wrong: %j', (number, answer, line) => {
  expect(lines[number](answer)).toBe(line)
})

/**
 * 115 has a formatter but no entry in `lines`, as `formatResult115` takes the bare result and has
 * no error line.
 */
const format = { 112: formatResult112, 113: formatResult113, 114: formatResult114, 115: formatResult115 }
/**
 * Ten entries with nothing to show use up the ten that a list may have. An eleventh with a name
 * then tells whether a module cuts before it drops the empty ones (112, "No messages found.") or
 * after (114, "• Eleventh").
 */
const empty = Array.from({ length: 10 }, () => ({}))

// Rows worth keeping are those at the edges: a size or count of 0 is still told, a fourth field of
// a record is left out, and 09:30+03:00 stays 09:30 instead of being moved to another zone.
test.each([
  [113, { ok: true, result: { issues: [{ title: 'Login fails', number: 7 }] } }, '• Login fails — 7'],
  [
    113,
    { ok: false, error: 'not_connected' },
    'That service is not connected yet — connect it in its Settings row first.',
  ],
  [112, null, 'Nothing came back.'],
  [
    112,
    {
      items: [
        { summary: 'Stand-up', start: { dateTime: '2024-05-01T09:30:00+03:00' } },
        { start: { date: '2024-05-02' } },
      ],
    },
    '• Stand-up — 2024-05-01 09:30\n• 2024-05-02',
  ],
  [
    112,
    { records: [{ fields: { Name: 'Ann', Age: 4, Tags: ['a'], More: 1 } }, {}] },
    '• Name: Ann, Age: 4, Tags: ["a"]',
  ],
  [112, { count: 0 }, '0 unread in Primary.'],
  [113, { count: 0 }, '0 found.'],
  [112, { account: { keyFingerprint: 'a1b2', plan: 'Free' } }, 'Connected as key ••••a1b2 — Free.'],
  [113, { updated: [{}], failed: [{ id: 12, error: 'locked' }] }, 'Updated 1 product — 1 failed: 12 (locked).'],
  [113, { updated: [] }, 'Updated 0 products.'],
  [
    113,
    { fetched: true, url: 'https://a.example/x', mime: 'image/png', bytes: 9 },
    'The result is ready: https://a.example/x (image/png, 9 bytes).',
  ],
  [113, { state: 'success', text: 'Done' }, 'Done'],
  [113, { previews: [{ format: 'A', ok: true }, { format: 'B' }] }, '• A: ready\n• B: failed'],
  [113, { smart_collections: [{ title: 'New' }] }, 'No custom collections.\n• New'],
  [113, { data: [] }, '[]'],
  [113, { id: 'x' }, '{\n  "id": "x"\n}'],
  [112, { messages: [...empty, { subject: 'Eleventh' }] }, 'No messages found.'],
  [114, [...empty, { name: 'Eleventh' }], '• Eleventh'],
  [
    114,
    { value: [{ name: 'Plans', folder: {}, lastModifiedDateTime: '2024-04-30T10:00:00Z' }, 4] },
    '• Plans · folder · 2024-04-30',
  ],
  [114, { value: [{ name: 'Empty.txt', size: 0 }] }, '• Empty.txt · 0 bytes'],
  [114, { name: 'Plan', size: 0, webUrl: 'https://a.example' }, 'Plan (0 bytes) — https://a.example'],
  [114, { link: { webUrl: 'https://a.example' } }, 'Shared link: https://a.example'],
] as const)('the module %i shows %j', (number, result, text) => {
  expect(format[number]('service', 'op', result)).toBe(text)
})

// Most of these answers would fit more than one shape, or nearly do, so they guard the order of
// the table in 115. A `base64` beside `resolved_url` is no download, `events` without `feed` are
// output of a build, and a `status` beside a `state` is not read as that of IFTTT.
describe('answers that look like something else', () => {
  test.each([
    [
      { resolved_url: 'https://a.example/p', post_id: 5, login: true, base64: 'x' },
      "That link opens: https://a.example/p (post 5) — it lands on Facebook's sign-in page, so the post is not public.",
    ],
    [{ feed: [], events: [], stories: [{}] }, '1 page story.'],
    [{ feed: [], events: [] }, 'Nothing on the feed, no events, no stories.'],
    [{ feed: [{ message: 'Hi' }], events: [{ name: 'Fair' }], stories: [] }, '• Hi\nEvents:\n• Fair'],
    [{ events: [{ text: 'Built' }] }, '• Built'],
    [{ best_hour: 0 }, 'The best time to post is around 0:00 (0 fans online).'],
    [
      { best_hour: null, recent_post_times: ['9:00', '10:00'] },
      'Facebook did not report when fans are online.\nRecent posts: 9:00, 10:00',
    ],
    [{ stories: [{ created_time: '2025-03-04T09:30:00Z' }] }, '• story — 0 seen (2025-03-04 09:30)'],
    [{ post: {}, replies: [] }, '(no text)\nNo replies yet.'],
    [{ cancellation_fee: { amount_owed: 4 } }, 'Delivery cancelled. Fee: 4 .'],
    [{ cancellation_fee: { amount_owed: 0 } }, 'Delivery cancelled. No fee was charged.'],
    [
      { airport: { name: 'Oslo' }, delays: [{}], flights: { data: [{}] } },
      'Oslo — 1 delay listed, 1 flight on the board.',
    ],
    [{ airport: {}, delays: null }, 'Airport — 0 delays listed, 0 flights on the board.'],
    [{ operator: { id: 'SAS' }, flights: { data: [1, 2, 3] } }, 'SAS — 3 scheduled flights.'],
    [{ devices: [], routes: [{ network: '10.0.0.0/8' }] }, 'No devices.\nRoutes:\n• 10.0.0.0/8'],
    [{ ok: true, vehicles: 1 }, 'Connected — 1 vehicle on the account.'],
    [{ status: { description: 'Fine' } }, 'IFTTT status: Fine No open incidents.'],
    [{ state: 'on', status: { description: 'Fine' } }, '"on"\n{\n  "description": "Fine"\n}'],
    [{ account: { data: [{ name: 'Ann' }] } }, '• Ann'],
    [{ account: { plan: 'Free' } }, 'Connected as API key — Free.'],
  ])('%j', (result, text) => {
    expect(formatResult115('service', 'op', result)).toBe(text)
  })
})

// The second argument is the text that `formatResult113` made of the same answer, as `inWords`
// judges by that text whether there is anything left to put into words. A field of null goes,
// while false and 0 stay, and a plain string that begins with a bracket is not mistaken for JSON.
test.each([
  [{ data: [] }, 'Nothing was found.'],
  [
    {
      full_name: 'ann/lakes',
      owner: { login: 'ann' },
      private: false,
      topics: ['ice', 'maps'],
      size: 0,
      license: null,
    },
    'Full name: ann/lakes\nOwner: ann\nPrivate: no\nTopics: ice, maps\nSize: 0',
  ],
  ['[draft] v2', '[draft] v2'],
  [{ data: [{ name: 'Ann' }] }, '• Ann'],
])('people read of %j', (result, text) => {
  expect(inWords(result, formatResult113('service', 'op', result))).toBe(text)
})

// Ten odd values, bare and under each of eleven names that shapes look for, make 120 answers, and
// 480 calls over the four formatters. A formatter that throws or gives no text fails as well.
test('nothing that comes back can break the lines', () => {
  const odd = [
    undefined,
    null,
    0,
    true,
    'x'.repeat(5000),
    [],
    [null, 1, [2]],
    {},
    { data: null },
    { items: [null, []] },
  ]
  const names = [
    'feed',
    'events',
    'account',
    'airport',
    'delays',
    'value',
    'link',
    'records',
    'map',
    'failed',
    'status',
  ]
  const all = [...odd, ...names.flatMap((name) => odd.map((value) => ({ [name]: value })))]
  for (const write of Object.values(format)) {
    // The bound lies above the 4000 characters at which long texts are cut, since fixed words
    // around a cut value come on top.
    for (const result of all) expect(write('service', 'op', result).length).toBeLessThanOrEqual(4300)
  }
})
