/*
 * Checks the model lists, the web search and the page reader against a fake relay that hands out
 * prepared answers in order. The clock is faked throughout, as the age of a cached list decides
 * whether a new one is fetched. Most cases look at the limits: the exact age, the least and
 * greatest count, and what a failed request turns into.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { routeCalls } from '#models/routes/calls'
import { type GivenServices, servicesFrom } from '#models/routes/services'
import { DS_BUILTIN_CATALOG } from '#rules/wire/provider-catalogue'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const callsWith = (given: GivenServices) => routeCalls(servicesFrom(given))

/** What a caller from outside brings along; the relay answers each request with the next of these. */
function services(...answers: (object | number)[]) {
  const requests: { path: string; body: Record<string, unknown> }[] = []
  const deepseekFetch76 = async (path: string, { body }: { body?: unknown } = {}) => {
    requests.push({ path, body: JSON.parse(String(body ?? '{}')) })
    // A number stands for a status with an empty body. Once the answers run out, each further
    // request gets a 503.
    const answer = answers.shift() ?? 503
    return typeof answer === 'number' ? new Response('', { status: answer }) : Response.json(answer)
  }
  return { requests, own: { deepseekFetch76, relayHeaders65: () => ({}) } }
}

test('a list that is a little old is answered at once, while a new one comes', async () => {
  const row = { id: 'a', modalities: [] }
  // The second row has no id and is dropped; the first has just an id, so its name, sizes and
  // modalities are filled in.
  const { own, requests } = services({ models: [row, {}] }, { models: [{ id: 'b', name: 'B', ctx: 9 }] })
  const list = async () => (await callsWith(own).listModels({ name: 'mine' })).map(({ id }) => id)
  expect(await callsWith(own).listModels({ name: 'mine' })).toEqual([
    { id: 'a', name: 'a', ctx: 1_048_576, maxTokens: 256_000, modalities: ['text'] },
  ])
  // One millisecond short of the limit no request goes out. At exactly 600,000 the old list is
  // still answered, but a second request has been sent.
  vi.advanceTimersByTime(599_999)
  expect([await list(), requests.length]).toEqual([['a'], 1])
  vi.advanceTimersByTime(1)
  expect([await list(), requests.length]).toEqual([['a'], 2])
  // The refresh isn't awaited by listModels, so the new list shows up a little later.
  await vi.waitFor(async () => expect(await list()).toEqual(['b']))
})

test('without a list the route’s own models are offered, then those that are known', async () => {
  expect(await callsWith(services().own).listModels({ name: 'mine' })).toEqual(DS_BUILTIN_CATALOG)
  // An empty list of the route's own counts as a list, and the known models are not offered in its
  // place.
  expect(await callsWith(services().own).listModels({ name: 'mine', models: [] })).toEqual([])
  const { own, requests } = services()
  expect(await callsWith({ ...own, keyConfigured: false }).listModels({})).toEqual([])
  expect(requests).toEqual([])
})

// Undefined takes the usual ten, 0 is raised to 1, 80 is held at 50, and 7.9 loses its fraction.
test.each([
  [undefined, 10],
  [0, 1],
  [80, 50],
  [7.9, 7],
])('for %s results, %i are asked for', async (maxResults, count) => {
  const { own, requests } = services({ results: [] })
  const originalQuestion = `Which\n\n lakes ${'a'.repeat(300)}`
  await callsWith(own).deepseekSearch(' lakes ', { maxResults, originalQuestion })
  const { body } = requests[0]!
  expect(body).toMatchObject({ query: 'lakes', count, need_content: false, purpose: 'search' })
  // The line breaks shrink to one space. “Which lakes ” takes 12 characters, which leaves 116 of
  // the 128 for the rest.
  expect(body.ori_question).toBe(`Which lakes ${'a'.repeat(116)}`)
})

test('a search gives what has an address, and a failure nothing', async () => {
  // With room for one result, the entry without an address mustn't use up the place. The missing
  // title is filled from the address, the snippet from the summary.
  const results = [{ title: 'No address' }, { url: 'https://a.test', summary: 'Deep' }, { url: 'https://b.test' }]
  const search = (answer: object | number) => callsWith(services(answer).own).deepseekSearch('lakes', { maxResults: 1 })
  expect(await search({ results })).toEqual([{ title: 'https://a.test', url: 'https://a.test', snippet: 'Deep' }])
  expect([await search(500), await search([]), await callsWith(services().own).deepseekSearch(' ', {})]).toEqual([
    [],
    [],
    [],
  ])
})

test('a page comes as text, or not at all', async () => {
  const read = (answer: object | number) => callsWith(services(answer).own).deepseekFetch(' https://a.test ', {})
  expect(await read({ text: '# A ' })).toEqual({ text: '# A ', status: 200, url: 'https://a.test' })
  expect(await read({ text: 'A', url: 'https://b.test' })).toMatchObject({ url: 'https://b.test' })
  // A page of white space is as good as none, though real text keeps its outer spaces.
  expect([await read({ text: ' \n' }), await read(500)]).toEqual([null, null])
})
