/*
 * Tests the usage figures, the provider limits and the helpers that build requests, day labels and
 * graphs. `fetch` is replaced by a table from route to answer, and each request is noted in
 * `asked`. The tests of the screen press a handler, wait for it and read the text of a new
 * drawing.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { paint } from '#kit/markup'
import {
  drawUsage,
  usageChanges,
  usageDayLabel163,
  usageFilterQuery164,
  usageGraphsHtml163,
  usagePresses,
} from '#settings/usage'

let asked: string[]
let answers: Record<string, unknown>

beforeEach(() => {
  document.body.innerHTML = '<main></main>'
  asked = []
  // Notes the route with its query but looks the answer up without it, so "/usage?days=7" finds
  // "/usage". A route missing from the table gives a 503.
  vi.stubGlobal('fetch', async (address: string) => {
    const [, route = ''] = /(\/(?:usage|budgets).*)$/.exec(address) ?? []
    asked.push(route)
    const body = answers[route.split('?')[0]!]
    return body ? Response.json(body) : new Response(null, { status: 503 })
  })
})

function shown(): HTMLElement {
  const main = document.querySelector('main')!
  paint(main, drawUsage())
  return main
}

const texts = (selector: string) =>
  Array.from(shown().querySelectorAll(selector), (one) => one.textContent!.replace(/\s+/g, ' ').trim())

/**
 * Tokens are a hundred times the calls, so the two graphs can be told apart by their values.
 */
const day = (stamp: string, calls: number) => ({ day: stamp, totals: { calls, total_tokens: calls * 100 } })

test('days without use have an empty bar', () => {
  // The 3rd and the 6th are left out on purpose.
  const series = ['01', '02', '04', '05', '07'].map((date) => day(`202501${date}`, 10))
  const main = document.querySelector('main')!
  paint(main, usageGraphsHtml163(series, 7)!)
  const rows = Array.from(main.querySelectorAll('.ug-row163'), (row) => [
    ...['.ug-label163', '.ug-val163'].map((part) => row.querySelector(part)!.textContent),
    row.querySelector('i')!.getAttribute('style'),
  ])
  // Seven days in each of two graphs. Row 2 is the missing 3 January, and row 13 the last day's
  // tokens, 10 times 100.
  expect(rows).toHaveLength(14)
  expect([rows[0], rows[2], rows[13]]).toEqual([
    ['Wed 1 Jan', '10', 'width: 100%'],
    ['Fri 3 Jan', '0', 'width: 0%'],
    ['Tue 7 Jan', '1,000', 'width: 100%'],
  ])
  expect(usageGraphsHtml163([], 7)).toBeNull()
})

test('a day is told as the relay counts it, and an unknown stamp as it is', () => {
  // 30 February 2025 runs over into 2 March; what isn't eight digits comes back unchanged.
  expect([usageDayLabel163('20250230'), usageDayLabel163('today'), usageDayLabel163(undefined)]).toEqual([
    ...['Sun 2 Mar', 'today', ''],
  ])
})

test('a request names only what is chosen, within its limits', () => {
  // 99 days become 30, the 121st letter is cut off, and the project that wasn't chosen isn't
  // named.
  expect(usageFilterQuery164({ days: 99, model: 'a b', tool: 'x'.repeat(121) })).toBe(
    `days=30&model=a+b&tool=${'x'.repeat(120)}`,
  )
  expect(usageFilterQuery164({ days: 'nonsense' })).toBe('days=1')
})

test('usage tells today’s figures, and what each model did for all its services together', async () => {
  // "small" stands under two services and must come out as 2 + 1 calls and 10 + 5 tokens. "big"
  // has no figures and counts as 0.
  answers = {
    '/usage': {
      totals: { calls: 1200, total_tokens: 5000, prompt_tokens: 4000 },
      byModel: {
        one: { small: { calls: 2, total_tokens: 10 } },
        two: { small: { calls: 1, total_tokens: 5 }, big: {} },
      },
      days: [day('20250101', 1), day('20250102', 2)],
    },
  }
  await usagePresses.usage()
  expect(texts('#usageText20')).toEqual(['Usage today — calls: 1,200, tokens: 5,000 (4,000 in, — out).'])
  // The first two rows are the choices of days and model.
  expect(texts('.row').slice(2)).toEqual([
    ...['big0 calls · 0 tokens', 'small3 calls · 15 tokens'],
    ...['Wed 1 Jan1 calls · 100 tokens', 'Thu 2 Jan2 calls · 200 tokens'],
  ])
  await usageChanges.usageModel129('small')
  await usageChanges.usageDays129('7')
  // Choosing the days keeps the model chosen before.
  expect(asked).toEqual(['/usage?days=1', '/usage?days=1&model=small', '/usage?days=7&model=small'])
  expect(shown().querySelector<HTMLSelectElement>('[name="usageDays129"]')!.value).toBe('7')
})

test('what the services allow takes the place of the usage, and a failure shows no old figures', async () => {
  // "far" has spent 5 of 5 and is told as exhausted although its own status says "ok". A limit of
  // null is told as unknown.
  answers = { '/budgets': { budgets: { local: { limit: null, spent: 3 }, far: { limit: 5, spent: 5, status: 'ok' } } } }
  await usagePresses.budgets()
  expect(texts('#usageText20')[0]).toMatch(
    /^Provider limits for .* — your server: unknown \(spent 3\); far: exhausted \(spent 5 of 5\)\.$/,
  )
  // With no answers left, the request gets a 503, and the choices and rows must go too.
  answers = {}
  await usagePresses.usage()
  expect([texts('#usageText20'), texts('.row')]).toEqual([['Usage is not available right now.'], []])
})

test('of two questions the newest one is answered', async () => {
  answers = { '/usage': { totals: { calls: 1 } }, '/budgets': { budgets: {} } }
  // Usage is asked first and budgets second, so only the budgets' line may remain, whichever
  // answer comes in first.
  await Promise.all([usagePresses.usage(), usagePresses.budgets()])
  expect(texts('#usageText20')).toEqual(['No provider limits reported.'])
})
