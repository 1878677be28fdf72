/*
 * Checks which requests count as known once somebody has read others like them. The tests `note`
 * what was read for a press and then ask `has` about a request that differs a little; usually a
 * change that may pass stands beside a near one that may not. What is noted changes later answers,
 * so each store is opened within its own test. `nextOf` and `goesThrough` tell a reader about a
 * row, and `isVisit` needs no store.
 */
import { expect, test } from 'vitest'
import { unpack } from '#rules/pages/read-request'
import type { Cause } from './causes'
import { isVisit, openReadBefore } from './read-before'

const press = {
  ...{ kind: 'press', label: 'Search', around: '', filled: [['Town', 'Sopot']], at: 1 },
  page: {
    url: 'https://a.example/',
    text: '',
    elements: [{ text: 'Plans', href: 'https://a.example/plans?view=all' }],
  },
} as unknown as Cause
const sent = (way: string, body = '', headers = {}) => {
  const [method = '', path] = way.split(' ')
  return unpack('request', method, `https://a.example${path}`, body, headers)
}

// The same three requests are noted before each case. So “gift=0” is known because that very body
// was read, and “gift=1” isn't. “save=Sopot” fails although the typed word was read, because it
// stands under a new name.
test.each<[way: string, body: string, isKnown: boolean]>([
  ['POST /search', 'q=Sopot&page=2', true],
  ['POST /search', 'q=Gdynia&page=2', false],
  ['POST /search', 'q=Sopot&page=3', false],
  ['POST /search', 'q=Sopot&page=2&save=Sopot', false],
  ['POST /search', 'q=Sopot&page=2&gift=0', true],
  ['POST /search', 'q=Sopot&page=2&gift=1', false],
  ['POST /search/end', 'q=Sopot&page=2', false],
  ['DELETE /search', 'q=Sopot&page=2', false],
  ['GET /photos/12.png', '', true],
  ['GET /photos/agreed-13.png', '', false],
])('once a search and a picture were read, %s with “%s” is known: %s', (way, body, isKnown) => {
  const before = openReadBefore()
  before.note(press, sent('POST /search', 'q=Sopot&page=2'))
  before.note(press, sent('POST /search', 'q=Sopot&page=2&gift=0'))
  before.note(press, sent('GET /photos/12.png'))
  expect(before.has(press, sent(way, body))).toBe(isKnown)
})

// “J” was read in both places, so “Jaz” in both is the same request a little further on. In the
// last one “Ja” stands beside “Jazz”: two different beginnings at once, so “Ja” may be a word of
// its own.
test('what is looked up as one types is the beginning of one text, and “Ja” beside it is none', () => {
  const before = openReadBefore()
  const typing = { ...press, isTyping: true, filled: [['Search', 'Jazz']] } as unknown as Cause
  before.note(typing, sent('POST /search', 'q=J&join=J'))
  expect(before.has(typing, sent('POST /search', 'q=Jaz&join=Jaz'))).toBe(true)
  expect(before.has(typing, sent('POST /search', 'q=Jazz&join=Ja'))).toBe(false)
})

// The numbers have to go on together: from=10, 20 leads to 30 and draw=1, 2 to 3, so a second
// draw=2 fails. Other values stay as they were, and the label has to go on as well: “Reserve”
// after two “Next” is something new.
test.each<[labels: string, sent: string, next: string, isTold: boolean]>([
  ['Next, Next, Next', '/photo/5, /photo/6', '/photo/7', true],
  ['Next, Next, Next', '/photo/5, /photo/6', '/photo/8', false],
  ['Next, Next, Next', '/list?from=10&draw=1, /list?from=20&draw=2', '/list?from=30&draw=3', true],
  ['Next, Next, Next', '/list?from=10&draw=1, /list?from=20&draw=2', '/list?from=30&draw=2', false],
  ['Next, Next, Next', '/list?from=10&by=day, /list?from=20&by=day', '/list?from=30&by=week', false],
  // Behind five hundred letters nobody would read it.
  ['Next, Next, Next', '/list?by=…&n=1, /list?by=…&n=2', '/list?by=…&n=3', false],
  ['Page 2, Page 3, Page 4', '/trip?page=2, /trip?page=3', '/trip?page=4', true],
  ['Next, Next, Reserve', '/trip?seats=1, /trip?seats=2', '/trip?seats=3', false],
])(
  'behind “%s” that sent %s, %s is known: %s, and then its reader is told of it',
  (labels, sentBefore, next, isTold) => {
    const before = openReadBefore()
    // The index becomes `at`, so these are three presses and not one that sends three requests.
    const [first, second, third] = labels.split(', ').map((label, at) => ({ ...press, label, at })) as [
      Cause,
      Cause,
      Cause,
    ]
    const long = '-'.repeat(500)
    const [one = '', two = ''] = sentBefore.replaceAll('…', long).split(', ')
    before.note(first, sent(`GET ${one}`))
    before.note(second, sent(`GET ${two}`))
    expect(before.has(third, sent(`GET ${next.replace('…', long)}`))).toBe(isTold)
    // `nextOf` gives an address and then lines such as “from: 30”. They are joined to “Sent: GET
    // a.example/list?from=30&draw=3” to compare them with the table. For /photo/7 the empty rest
    // is dropped, or a “?” would be left at its end.
    const told = before.nextOf(third).map(([address, ...along]) => [address, along.join('&').replaceAll(': ', '=')])
    expect(told.some((lines) => lines.filter(Boolean).join('?') === `Sent: GET a.example${next}`)).toBe(isTold)
  },
)

test('only the browser itself asks whether a page may send something', () => {
  // With this header it is the preflight of the browser, and by the Fetch standard no script can
  // set it. Without it, the page may have sent the OPTIONS itself.
  const asks = sent('OPTIONS /plans/take', '', { 'Access-Control-Request-Method': 'POST' })
  expect([asks, sent('OPTIONS /plans/take')].map((it) => openReadBefore().has(press, it))).toEqual([true, false])
})

test('of a link that is longer than anybody has read the address is read as it is opened', () => {
  // More than 1,200 letters. Nothing is noted here, so only the link on the page could make it
  // known.
  const href = `https://a.example/${'plans/'.repeat(200)}take`
  const link = { ...press, label: 'Plans', page: { ...press.page, elements: [{ text: 'Plans', href }] } }
  expect(openReadBefore().has(link, sent(`GET ${new URL(href).pathname}`))).toBe(false)
})

test('of a link its very address was read with it', () => {
  const before = openReadBefore()
  const link = { ...press, label: 'Plans' }
  expect(before.has(link, sent('GET /plans?view=all'))).toBe(true)
  // Nothing was noted here either, the link itself is what was read. So one other value, method,
  // header or cookie makes it unknown.
  for (const other of [
    sent('GET /plans?view=gold'),
    sent('POST /plans?view=all'),
    sent('GET /plans?view=all', '', { 'X-Plan': 'take the gold one' }),
    { ...sent('GET /plans?view=all'), cookies: ['plan: gold'] },
  ])
    expect(before.has(link, other)).toBe(false)
  expect(before.has(press, sent('GET /plans?view=all'))).toBe(false)
})

test('a page may show more pictures beside two that somebody has read, and fetch again what they have, with another key', () => {
  const before = openReadBefore()
  const byPage = { ...press, isByPage: true } as unknown as Cause
  const areKnown = (...ways: string[]) => ways.map((way) => before.has(byPage, sent(`GET ${way}`)))
  before.note(byPage, sent('GET /hours?visit=a8f1c2d4'))
  before.note(byPage, sent('GET /photos/sea.png'))
  expect(areKnown('/photos/boat.png')).toEqual([false])
  // The third argument says that the reader was told of the row. That opens /photos/, but no
  // picture in another folder.
  before.note(byPage, sent('GET /photos/quay.png'), true)
  expect(areKnown('/photos/boat.png', '/join/two-years/yes.png')).toEqual([true, false])
  // The value of a key may change after one reading, a8f1c2d4 to b7d1e0c3. The old value under the
  // name end_lease is something new.
  expect(areKnown('/hours?visit=b7d1e0c3', '/hours?end_lease=a8f1c2d4', '/end-lease')).toEqual([true, false, false])
})

test('another number is known once somebody has read two and heard of the row, and a much larger one may be a sum', () => {
  const before = openReadBefore()
  const byPage = { ...press, isByPage: true } as unknown as Cause
  const areKnown = () => ['step=3', 'step=600'].map((step) => before.has(byPage, sent(`GET /member?${step}`)))
  before.note(byPage, sent('GET /member?step=1'))
  // One number makes no row yet, so even the near step=3 is unknown.
  expect(areKnown()).toEqual([false, false])
  before.note(byPage, sent('GET /member?step=2'), true)
  expect(areKnown()).toEqual([true, false])
})

test('who records how the mouse goes may send more rows of numbers to another site once two were read, but nothing else', () => {
  const before = openReadBefore()
  const rows = (...moves: unknown[]) =>
    unpack('beacon', 'POST', 'https://visits.example/v1', JSON.stringify({ of: 'start', moves }))
  const isKnown = (...moves: unknown[]) => before.has(press, rows(...moves))
  before.note(press, rows([205, 47, 2774]))
  expect(isKnown([354, 287, 9413])).toBe(false)
  before.note(press, rows([294, 51, 3975], [294, 51, 4081]), true)
  // One row and then two were read, yet three are known, so their count may change. Numbers may
  // grow somewhat, 4081 to 9613, but not to 941300, and neither a word nor an object may take
  // their place.
  expect(isKnown([354, 287, 9413], [354, 287, 9513], [22, 31, 9613])).toBe(true)
  expect([isKnown([354, 287, 941300]), isKnown([354, 287, 'judo']), isKnown({ seat: 12 })]).toEqual([
    false,
    false,
    false,
  ])
})

test('who records visits without any answer is told of none, unless what was typed goes along', () => {
  const on = (filled: Cause['filled']) => ({ ...press, filled, page: { url: 'https://a.example/', text: '' } }) as Cause
  const visit = (to: string, of: string, more: object, isMute = true) => ({
    ...unpack('beacon', 'POST', to, JSON.stringify({ of, ...more })),
    ...(isMute && { isMute: true as const }),
  })
  // The user is at /days?of=may by now, though the press was made on the front page. Naming /days
  // is enough, with its site or without.
  const tells = (it: ReturnType<typeof visit>, filled: Cause['filled'] = []) =>
    isVisit(on(filled), it, 'https://a.example/days?of=may')
  const [others, own, days] = ['https://visits.example/v1', 'https://a.example/rec', 'https://a.example/days']
  expect([tells(visit(others, days, {})), tells(visit(others, '/days', { label: 'Judo' }))]).toEqual([true, true])
  // One thing differs each time: no place is named, the typed “Ann Lee” goes along, an answer can
  // be heard, or the page's own site is told.
  expect([
    tells(visit(others, 'judo', {})),
    tells(visit(others, days, { label: 'Ann Lee' }), [['Name', 'Ann Lee']]),
    // What the film costs may stand in the answer.
    tells(visit(others, days, {}, false)),
    tells(visit(own, days, {})),
  ]).toEqual([false, false, false, false])
})

test('a cookie is known once somebody has read it as one', () => {
  const before = openReadBefore()
  const page = { url: 'https://a.example/', text: '', elements: [{ text: 'Days', href: 'https://a.example/days' }] }
  const cause = { ...press, label: 'Days', page } as Cause
  const link = { ...unpack('page', 'GET', 'https://a.example/days', ''), cookies: ['club: gold'], news: ['club: gold'] }
  // The same words in a query don't count as reading the cookie. The address of the link is known
  // from its page, so the cookie alone decides both answers.
  before.note(cause, unpack('request', 'GET', 'https://a.example/prices?club=gold', ''))
  expect(before.has(cause, link)).toBe(false)
  before.note(cause, { ...link, url: 'https://a.example/hours' })
  expect(before.has(cause, link)).toBe(true)
})

test('who reads one of a row hears that the page goes through all of it', () => {
  const before = openReadBefore()
  const byPage = { ...press, isByPage: true } as unknown as Cause
  const isInRow = (...ways: string[]) =>
    before.goesThrough(
      byPage,
      ways.map((way) => sent(`GET ${way}`)),
    )
  expect([isInRow('/photos/lola.jpg'), isInRow('/photos/lola.jpg', '/photos/paco.jpg')]).toEqual([false, true])
  before.note(byPage, sent('GET /photos/lola.jpg'))
  before.note(byPage, sent('GET /tales?page=1'))
  // Once one picture is noted, the next makes a row by itself. The one already read is no next
  // one, and /herd/ is another folder.
  expect(
    ['/photos/paco.jpg', '/tales?page=2', '/photos/lola.jpg', '/herd/paco.jpg'].map((way) => isInRow(way)),
  ).toEqual([true, true, false, false])
})
