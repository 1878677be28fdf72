/*
 * Runs page reading against a local relay and a made-up outside world, so that requests pass
 * through the real path without touching the network. Each test sets up its own world, says what a
 * page or service answers there and then looks at the state, the way and the text of the read.
 * Covered are redirects, the age of remembered reads, walls, the gate, the browser, the reading
 * service and the choice of paragraphs.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { apiPost } from '#tools/outside/site'
import { fetchPageRich88, selectPagePassages20 } from '#tools/search/read-page'
import { reachLocalRelay } from '../../../tests/support/local-relay'
import { type Behaviour, outsideWorld } from '../../../tests/support/outside-world'

// `late` is shared by all tests here: a browser left in it would let the next test read pages that
// should stay unread.
afterEach(() => {
  vi.unstubAllGlobals()
  late.browseDeep88 = undefined as never
})

const url = 'https://lakes.example/frozen'
/**
 * The sentence has 38 characters with its space, so 400 of them make 15,200: more than the 12,000
 * that `text` may hold, and enough for the check of `fullText`.
 */
const article = `<title>Lakes</title><article>${'The lakes froze over on Monday night. '.repeat(400)}</article>`

async function world(settings: Record<string, string> = {}) {
  const world = await outsideWorld()
  const app = reachLocalRelay({ ...world.settings, ...settings })
  return { world, app }
}

test('a page is read whole, and its beginning is at hand', async () => {
  const { world: web } = await world()
  web.page('http://old.example/', { status: 301, headers: { Location: url } })
  web.page(url, article)
  const read = await fetchPageRich88('http://old.example/')
  expect(read).toMatchObject({ state: 'ok', via: 'direct', title: 'Lakes', pageUrl: url })
  expect([read.text.length, (read.fullText?.length ?? 0) > 14_000]).toEqual([12_000, true])
})

test('a page is read anew unless one that was read a while ago will do', async () => {
  const { world: web } = await world()
  const price = async (maxAgeMinutes?: number) =>
    /\d+ euros/.exec((await fetchPageRich88(url, { maxAgeMinutes })).text)?.[0]
  const says = (euros: number) => web.page(url, article.replace('<article>', `<article>${euros} euros. `))
  const now = Date.now()
  const clock = vi.spyOn(Date, 'now').mockReturnValue(now)
  says(10)
  expect(await price()).toBe('10 euros')
  says(20)
  clock.mockReturnValue(now + 5 * 60_000)
  // The copy is exactly five minutes old, which an age of 5 still allows. An age of 0 reads anew
  // and remembers the 20 euros at the later time.
  expect([await price(5), await price(0)]).toEqual(['10 euros', '20 euros'])
  says(30)
  // With the clock set back, the copy of 20 euros is minus five minutes old. It must not pass as
  // fresh, so the page is read again.
  clock.mockReturnValue(now)
  expect(await price(5)).toBe('30 euros')
  clock.mockRestore()
})

test.each([
  ['a page that is gone', { status: 410 }, 'error_page'],
  ['a page that is refused', { status: 403 }, 'blocked'],
  ['a bot check', { text: '<p>Verify you are human</p>' }, 'blocked'],
  ['a PDF', { headers: { 'Content-Type': 'application/pdf' }, text: '%PDF-1.7' }, 'empty'],
  ['a site that hangs up', { behaves: 'breaks' }, 'empty'],
] satisfies [string, Behaviour, string][])('%s gives no text, and says what was there', async (_, behaviour, state) => {
  const { world: web } = await world()
  web.page(url, behaviour)
  expect(await fetchPageRich88(url, { timeoutMs: 2000 })).toMatchObject({ state, text: '' })
})

test('what may not be fetched is asked by nobody, in no way', async () => {
  const { world: web } = await world()
  // A spy in place of the browser shows that the gate comes before this way too, and not just
  // before the request to the relay.
  late.browseDeep88 = vi.fn()
  expect(await fetchPageRich88('http://192.168.1.1/')).toMatchObject({ state: 'blocked', via: 'gate' })
  expect([web.asked, late.browseDeep88]).toEqual([
    [],
    expect.not.toSatisfy((fn) => vi.mocked(fn).mock.calls.length > 0),
  ])
})

test('the remote browser reads what nothing else can, unless it must not', async () => {
  const { world: web } = await world()
  web.page(url, '<p>You need to enable JavaScript to run this app.</p>')
  // At 58 characters this is above the 40 that a browser's text needs; anything shorter would be
  // dropped and `text` would be empty.
  const text = 'The lakes froze over on Monday night, and the app says so.'
  late.browseDeep88 = async () => ({ url, title: 'Lakes', pageState: 'ok', text })
  expect(await fetchPageRich88(url)).toMatchObject({ state: 'ok', via: 'browser', text, title: 'Lakes' })
  // The read by the browser has just been remembered, but without `maxAgeMinutes` it is not used,
  // so this is a new read.
  expect(await fetchPageRich88(url, { allowBrowseDeep: false })).toMatchObject({ state: 'loading_shell', text: '' })
})

test('where a reading service is kept out, the page is read directly', async () => {
  const web = await outsideWorld()
  reachLocalRelay({ ...web.settings, READER_URL: `${web.also('reader').READER_URL}/` })
  web.page(url, article)
  web.says('reader', { status: 429 })
  expect(await fetchPageRich88(url)).toMatchObject({ state: 'ok', via: 'direct' })
  // These 70 characters pass the minimum of 60 for a whole page. A shorter text would cause a
  // second, direct request, and `via` would be `direct`.
  web.says('reader', { text: 'Read by the service: the lakes froze over on Monday night, all twelve.' })
  expect(await fetchPageRich88(url)).toMatchObject({ state: 'ok', via: 'reader' })
})

test('no failure of the site is more than no answer', async () => {
  const { world: web } = await world()
  web.page(url, 'ice')
  expect(await apiPost('api/check', { url })).toMatchObject({ ok: true, status: 200 })
  // A route that the relay does not know and a connection that fails both come back as null, so
  // callers have one case to handle.
  expect(await apiPost('api/nothing', {})).toBeNull()
  vi.stubGlobal('fetch', async () => Promise.reject(new TypeError('no connection')))
  expect(await apiPost('api/check', { url })).toBeNull()
})

test('of a long page the question picks the paragraphs', () => {
  // Each paragraph has over 200 characters, about 13,000 in all. That is beyond the default budget
  // of 6000, so a choice has to be made.
  const paragraphs = Array.from({ length: 60 }, (_, at) => `Paragraph ${at}. ${'Nothing to see here. '.repeat(10)}`)
  paragraphs[50] = 'The ice is 15 cm thick.'
  paragraphs[55] = '湖水在星期一晚上结冰了。'
  const page = paragraphs.join('\n\n')
  expect(selectPagePassages20(page, 'How thick is the ice?')).toContain('15 cm thick')
  // The match is exact, because no other paragraph shares a term with the question. Short terms
  // count here since they are not in Latin script; Latin ones need more than two letters.
  expect(selectPagePassages20(page, '湖水什么时候结冰？')).toMatch(/^湖水在星期一晚上结冰了。\n\[…page continues…\]$/)
  // A question without usable words scores no paragraph, so the beginning of the page is given.
  expect(selectPagePassages20(page, '?').startsWith('Paragraph 0.')).toBe(true)
  expect(selectPagePassages20('short', 'ice')).toBe('short')
})
