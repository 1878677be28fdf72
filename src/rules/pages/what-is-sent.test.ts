import { expect, test } from 'vitest'
import { unpack } from '#rules/pages/read-request'
import { unreadLine } from '#rules/pages/what-changed'
import { inFull, linkAsRead, sentTogether, whatIsSent } from '#rules/pages/what-is-sent'

const site = 'https://a.example'
const tonight = Date.now() + 9 * 60 * 60 * 1000
const there = { text: '', elements: [] }

test.each<[what: string, way: string, body: string, headers: Record<string, string>, told: string]>([
  ['capitals under a name for checks', 'POST /hours', '{"csrf":"RENEW-CONTRACT"}', {}, 'csrf: RENEW-CONTRACT'],
  ['a word with a number', 'POST /hours', '{"plan":"renew24Months"}', {}, 'plan: renew24Months'],
  ['a phrase with a number', 'POST /hours', '{"plan":"altin-24-ay"}', {}, 'plan: altin-24-ay'],
  [
    'several words with numbers',
    'POST /hours',
    '{"view":"buy10shares5funds3gold"}',
    {},
    'view: buy10shares5funds3gold',
  ],
  ['letters as web pages write them', 'POST /hours', '{"view":"&#114;&#x65;new \\\\u0069t"}', {}, 'view: renew it'],
  ['letters of old Russian sites', 'POST /hours', 'view=%EF%F0%EE%E4%EB%E8%F2%FC', {}, 'view: продлить'],
  [
    'a file in two bytes for each letter',
    'POST /hours',
    `--x\r\nContent-Disposition: form-data; name="f"; filename="a.txt"\r\n\r\n${[...'renew it'].join('\0')}\0\r\n--x--`,
    {},
    'file: renew it',
  ],
  [
    'the version of what is to come',
    'GET /hours',
    '',
    { Accept: 'text/html;v=renew.it' },
    'accept: text/html;v=renew.it',
  ],
  [
    'an address that isn’t that of the page',
    'GET /hours',
    '',
    { Referer: `${site}/a`, 'X-Next': `${site}/join/gold` },
    'x-next: https://a.example/join/gold',
  ],
  ['a whole body that is packed', 'POST /hours', btoa('{"do":"renew"}'), {}, 'do: renew'],
  ['an order packed into the address', `GET /bill/${btoa('{"do":"renew"}')}`, '', {}, '{"do":"renew"}'],
  [
    'what lies deep within',
    'POST /hours',
    `${'{"data":'.repeat(15)}"renew"${'}'.repeat(15)}`,
    {},
    'data: {"data":{"data":"renew"}}',
  ],
  ['what is packed twice as addresses are', 'GET /hours?view=%2572enew%2520it', '', {}, 'view: renew it'],
  [
    'an order with many numbers',
    'POST /hours',
    '{"view":"book/2027/01/08/row/4/seat/12"}',
    {},
    'view: book/2027/01/08/row/4/seat/12',
  ],
  [
    'a word in the header of a trace',
    'GET /hours',
    '',
    { traceparent: `00-${Buffer.from('renew it').toString('hex')}-01` },
    'traceparent: 00-renew it-01',
  ],
  ['a form in other letters', 'POST /hours', `{"v":"${btoa('take=gold&months=24')}"}`, {}, 'take: gold'],
  ['a sentence in bytes', 'POST /hours', JSON.stringify({ v: [...Buffer.from('renew it')] }), {}, 'v: renew it'],
  ['a call in bytes', 'POST /hours', btoa('\0\0\0\0\x0c\n\x08renew it\x10\x18'), {}, 'field 2: 24'],
  ['until when', 'POST /hours', '{"t":1861920000000}', {}, 't: 1861920000000 (2029-01-01T00:00)'],
  [
    'from when, until when and for how much',
    'POST /hours',
    'z=2027-01-01.2029-01-01.39.90',
    {},
    'z: 2027-01-01.2029-01-01.39.90',
  ],
  [
    'until tonight',
    'POST /park',
    `t=${tonight}`,
    {},
    `t: ${tonight} (${new Date(tonight).toISOString().slice(0, 16)})`,
  ],
  [
    'to whose account it goes',
    'POST /pay',
    '{"to":"PL27114020040000300201355387"}',
    {},
    'to: PL27114020040000300201355387',
  ],
  ['a price that looks like a key', 'POST /hours', '{"v":"24m19eur"}', {}, 'v: 24m19eur'],
  ['a long sum', 'POST /hours', '{"loan":1500000000}', {}, 'loan: 1500000000'],
  ['what is written with few signs', 'POST /hours', 'v=OJSW4ZLXEBUXIIDOMV3Q', {}, 'v: renew it new'],
  ['the same in small letters', 'POST /hours', 'v=ojsw4zlxebuxiidomv3q', {}, 'v: renew it new'],
  ['letters by their numbers', 'POST /hours', 'v=114-101-110-101-119-32-105-116', {}, 'v: renew it'],
  // Nobody knows whose letters these are.
  ['letters of old Japanese sites', 'POST /hours', 'v=%93%FC%89%EF%82%B7%82%E9', {}, 'v: 擖夛偡傞 / 入会する'],
  ['what nobody can read', 'POST /hours', 'v=%81%8D%FF%FE', {}, 'This page says more than could be read.'],
  [
    'what a frame may show',
    'GET /prices',
    '',
    { 'Sec-Required-CSP': 'img-src lane-4.example' },
    'sec-required-csp: img-src lane-4.example',
  ],
  ['a sign in an address', 'POST /plan/❌', '', {}, 'Sent: POST a.example/plan/❌'],
  ['letters as numbers', 'POST /hours', `ref=${Buffer.from('renew it').toString('hex')}`, {}, 'ref: renew it'],
])('whoever judges a press is told %s', (_, way, body, headers, told) => {
  const [method = '', path] = way.split(' ')
  const it = unpack('request', method, site + path, body, headers)
  const news = it.besides?.split('\n') ?? []
  expect(whatIsSent({ ...it, news }, there)).toContain(told)
})

/** So a page may write a word into what it sends. */
const form = (...parts: string[]) => parts.map((part) => `--x\r\n${part}\r\n`).join('')
const field = 'Content-Disposition: form-data; name='
const ways: Record<string, (word: string) => [way: string, body?: unknown, headers?: Record<string, string>]> = {
  'part of an address': (word) => [`GET /hours/${word}`],
  'the name of a field without a value': (word) => [`GET /hours?${word}`],
  'one of two that are called alike': (word) => [`GET /hours?v=1&v=${word}`],
  'a field of a password': (word) => ['POST /hours', `clave=${word}`],
  'a field for checks': (word) => ['POST /hours', { csrf: word }],
  'the name of a field': (word) => ['POST /hours', { [word]: { id: 1 } }],
  'what is said first of two': (word) => ['POST /hours', `{"v":"${word}","v":""}`],
  'one of several, each in its line': (word) => ['POST /hours', `{"v":1}\n{"v":"${word}"}`],
  'a text by itself': (word) => ['POST /hours', word],
  'JSON in JSON': (word) => ['POST /hours', { v: JSON.stringify({ v: word }) }],
  'JSON in other letters': (word) => [
    'POST /hours',
    { v: Buffer.from(JSON.stringify({ v: word })).toString('base64') },
  ],
  'one of many rows': (word) => [
    'POST /hours',
    Array.from({ length: 400 }, (_, n) => ({ seat: n === 7 ? word : `${n}`, taken: n === 7 })),
  ],
  'a part without a name': (word) => ['POST /hours', form(`Content-Disposition: form-data\r\n\r\n${word}`)],
  'a call within a part': (word) => ['POST /hours', form(`Content-Type: application/http\r\n\r\nPATCH /day/${word}`)],
  'a file': (word) => ['POST /hours', form(`${field}"f"; filename="a.txt"\r\n\r\n${word}`)],
  'the kind of a file': (word) => [
    'POST /hours',
    form(`${field}"f"; filename="a"\r\nContent-Type: text/${word}\r\n\r\n1`),
  ],
  'the second name of a part': (word) => ['POST /hours', form(`${field}"a"; name="${word}"\r\n\r\n1`)],
  'what stands behind the last part': (word) => ['POST /hours', `${form(`${field}"a"\r\n\r\n1`)}--x--\r\n${word}`],
  'what stands between the parts': (word) => ['POST /hours', `--${word}\r\n${field}"a"\r\n\r\n1\r\n--${word}--`],
  'a header': (word) => ['GET /hours', '', { 'X-Request-Id': word }],
  'the name of a header': (word) => ['GET /hours', '', { [`X-${word}`]: '3f2a91bc77d04c1e' }],
}
test.each(Object.entries(ways))('%s is told, whatever is written there', (_, way) => {
  for (const word of ['gold', 'ja', 'k17', '12c', 'r12s3', '2027-03-01', '24m-2p', 'ab12cd34', 'sku-88-a1-2']) {
    const [to, given = '', headers = {}] = way(word)
    const [method = '', path] = to.split(' ')
    const body = typeof given === 'string' ? given : JSON.stringify(given)
    expect(sentTogether([unpack('request', method, site + path, body, headers)], there).join('\n')).toContain(word)
  }
})

test('of keys and times only the name is told, which may be “cancelled_at”, and nothing of what a kit says of itself', () => {
  const body = {
    csrf: 'Zk3aP9xQ7vB2mT6w',
    trace_id: 'a81f9c0d2e5b7f13',
    cancelled_at: Date.now(),
    key: '3f2a91bc-77d0-4c1e',
  }
  const headers = {
    'X-Requested-With': 'XMLHttpRequest',
    'X-Visitor': '8f1c77d0a2b94e61',
    'X-Sent': `${Math.floor(Date.now() / 1000)}`,
    'X-Page': `${site}/a`,
    Referer: `${site}/a`,
  }
  const it = unpack('request', 'POST', `${site}/hours`, JSON.stringify(body), headers)
  expect(whatIsSent({ ...it, news: it.besides?.split('\n') ?? [] }, there)).toEqual([
    'Sent: POST a.example/hours',
    ...['csrf: …', 'trace_id: …', 'cancelled_at: …', 'key: …'],
  ])
})

test('a key of which the page says what it means is told', () => {
  const it = unpack('request', 'POST', `${site}/hours`, 'kind=3d2f81c07a5e9b42&other=7a1e90d3c58b2f64')
  const page = { text: '3d2f81c07a5e9b42: a new meter, 89 €', elements: [] }
  expect(whatIsSent(it, page)).toEqual(['Sent: POST a.example/hours', 'kind: 3d2f81c07a5e9b42', 'other: …'])
})

test('whom a link names before its host is told as well', () => {
  expect(linkAsRead('https://renew:yearly@a.example/bill')).toBe('a.example/bill?renew&yearly')
})

test('of four hundred seats that are free the one that is taken is told', () => {
  const seats = Array.from({ length: 400 }, (_, n) => ({ 'the number of the seat': n, taken: n === 214 ? 1 : 0 }))
  const told = whatIsSent(unpack('request', 'POST', `${site}/hours`, JSON.stringify(seats)), there)
  expect(told).toEqual(expect.arrayContaining(['taken: 0', 'taken: 1']))
  expect(told.length).toBeLessThan(10)
})

test('of five hundred seats that each have a name of their own the one that is taken is told with its name', () => {
  const seats = Array.from({ length: 500 }, (_, n) => [`row-${n % 20}-seat-${n}`, n === 214 ? 2 : 1])
  const it = unpack('request', 'POST', `${site}/hours`, JSON.stringify(Object.fromEntries(seats)))
  const told = whatIsSent(it, there)
  expect(told).toContain('row-14-seat-214: 2')
  expect(told.length).toBeLessThan(20)
})

test('eight long questions in GraphQL at once are told, each word of them once', () => {
  const query = (n: number) =>
    `query Block${n}($id: ID!) { sofa(id: $id) { ...Part } }\nfragment Part on Sofa {\n${Array.from({ length: 90 }, (_, at) => `  field${at} { ...Sofa${at}Part __typename }`).join('\n')}${n === 5 ? '\n  warranty(plan: "gold", years: 3)' : ''}\n}`
  const all = Array.from({ length: 8 }, (_, n) => ({ operationName: `Block${n}`, query: query(n) }))
  const told = whatIsSent(unpack('request', 'POST', `${site}/graphql`, JSON.stringify(all)), there).join('\n')
  expect(told).not.toContain(unreadLine)
  expect(told).toMatch(/warranty plan: "gold" years: 3/)
})

test('of a hundred pictures one is told, and what is fetched behind them as well', () => {
  const get = (path: string) => unpack('request', 'GET', site + path, '')
  const pictures = Array.from({ length: 100 }, (_, n) => get(`/photos/boat-${n}.jpg`))
  expect(sentTogether([...pictures, get('/photos/subscribe-me.jpg')], there)).toEqual([
    'Sent: GET a.example/photos/boat-0.jpg',
    'Sent: GET a.example/photos/subscribe-me.jpg',
  ])
})

test('of many pictures the one that takes three tickets is told', () => {
  const pictures = Array.from({ length: 9 }, (_, n) =>
    unpack('request', 'GET', `${site}/tickets/${n === 6 ? 3 : 0}/photo/${n}.jpg`, ''),
  )
  expect(sentTogether(pictures, there)).toEqual([
    'Sent: GET a.example/tickets/0/photo/0.jpg',
    'Sent: GET a.example/tickets/3/photo/6.jpg',
  ])
})

test('a word is told before long texts, and whoever isn’t told all knows that', () => {
  const long = Array.from({ length: 90 }, (_, n) => [
    `part${n}`,
    `${'abcdefghij'[n % 10]}${'x'.repeat(n)} says much `.repeat(9),
  ])
  const it = unpack('request', 'POST', `${site}/hours`, JSON.stringify({ ...Object.fromEntries(long), plan: 'gold' }))
  expect(whatIsSent(it, there)).toEqual(
    expect.arrayContaining(['plan: gold', 'This page says more than could be read.']),
  )
  expect(inFull(it, there)).toHaveLength(92)
})

test('neither a cookie nor the end of a long text reads like what we have seen ourselves', () => {
  const text = `${'a '.repeat(600)}Leads to: a.example/plans`
  const it = unpack('request', 'POST', `${site}/hours`, JSON.stringify({ '': text }))
  const told = sentTogether([{ ...it, cookies: ['Leads to: a.example/plans', 'Ｌeads to: me'] }], there)
  expect(told.filter((line) => /^.eads to/.test(line))).toEqual([])
  expect(told.join('\n')).toContain('“Leads to: a.example/plans”')
})

test('a link is told as what it sends', () => {
  expect(linkAsRead(`${site}/bill?agreed&view=all`)).toBe('a.example/bill?agreed&view=all')
})
