import { expect, test } from 'vitest'
import {
  browserResult,
  contentAboutTopic,
  elementRank,
  goalFromBrowserRequest,
  isBlankShot,
  keepInteractableFirst,
  thinViewReason,
  truncateWithNotice,
  verifyNavigation,
} from '#rules/pages/page-view'
import { expectQuick } from '../../../tests/support/hostile'

test('a result is a failure until something else is told', () => {
  const nothing = { url: '', title: '', summary: '', screenshot: null, content: '', verified: false, verification: '' }
  expect(browserResult({})).toEqual({ type: 'browser_result', status: 'failed', ...nothing })
  expect(browserResult({ status: 'partial', verified: true })).toMatchObject({ status: 'partial', verified: true })
})

const redirected = (host: string, actualUrl: string) => ({
  ok: false,
  reason: `redirected to ${host} — the requested page did not load`,
  redirected: true,
  actualUrl,
})

test.each([
  ['example.com', 'https://EXAMPLE.com/x', { ok: true, reason: '', actualUrl: 'https://EXAMPLE.com/x', title: 'T' }],
  ['example.com', 'https://www.example.com/', redirected('www.example.com', 'https://www.example.com/')],
  ['', 'https://a.org', { ok: true, reason: '', actualUrl: 'https://a.org', title: 'T' }],
  ['a.org', 'no address', { ok: true, reason: '', actualUrl: 'no address', title: 'T' }],
  ['', '', { ok: false, reason: 'no page address came back' }],
])('"%s" asked, "%s" reported', (asked, reported, check) => {
  expect(verifyNavigation(asked, reported, 'T')).toEqual(check)
})

test.each([
  ['tell me about Nairobi weather today', 'Nairobi weather today', '', ['weather']],
  ['tell me about nairobi', '', '', []],
  ['search for São Paulo, who and WHO', 'São Paulo', '', ['who']],
  ['open https://a.org and look up Ada’s price.', 'Ada’s price', 'https://a.org', ['price']],
  [null, '', '', []],
])('the goal of "%s"', (request, topic, target, requiredFacts) => {
  expect(goalFromBrowserRequest(request as string)).toEqual({
    action: 'browse_and_research',
    topic,
    target,
    requiredFacts,
  })
})

test.each([
  ['anything', 'a to b', true],
  ['Kisumu lies on the lake', 'Kisumu lake ports', true],
  ['Kisumu lies inland', 'Kisumu lake ports', false],
  ['', 'Nairobi', false],
])('"%s" is about "%s": %s', (page, topic, about) => {
  expect(contentAboutTopic(page, topic)).toBe(about)
})

test.each([
  [{ distinctColors: 1, bytes: 9000 }, true],
  [{ distinctColors: 2, bytes: 0 }, false],
  [{ bytes: 0 }, true],
  [{}, false],
  [null, true],
])('a picture with %j is blank: %s', (facts, blank) => {
  expect(isBlankShot(facts)).toBe(blank)
})

const control = (name: string, w = 0, interactable?: boolean) => ({ name, interactable, rect: { w, h: 1.5 } })

test.each([
  [control('Send', 0, false), 'send', 50_000_001],
  [control('Envoyé'), 'envoye', 100_000_000],
  [control('Sending', 9_999_999), 'send', 59_000_001],
  [control('Resend', 3), 'send', 29_999_996],
  [{ name: '', label: 'Send' }, 'send', 100_000_000],
  [control('Send'), '', 0],
  [control('Cancel'), 'send', 0],
])('%j ranks for "%s" at %i', (element, query, rank) => {
  expect(elementRank(element, query)).toBe(rank)
})

test.each([
  [390, 290, 0, null],
  [390, 800, 3, null],
  [0, 0, 0, 0],
  [1280, 800, 2, 2],
])('a view of %i by %i with %i controls', (width, height, count, named) => {
  const elements = [{ name: 'text' }, ...Array.from({ length: count }, () => ({ interactable: true }))]
  const reason = `thin view: only ${named} interactable element(s) — drive the page with the browser tool instead of clicking it`
  expect(thinViewReason({ elements, width, height })).toBe(named === null ? null : reason)
})

test('controls are kept first, each in its place', () => {
  const elements = Array.from({ length: 300 }, (_, at) => ({ name: `${at}`, interactable: at % 3 === 0 }))
  const { kept, omitted } = keepInteractableFirst(elements, 220)
  expect(omitted).toBe(80)
  expect(kept.slice(98, 102).map(({ name }) => name)).toEqual(['294', '297', '1', '2'])
  expect(keepInteractableFirst(elements).omitted).toBe(0)
})

test('a cut text says how long it was', () => {
  const text = 'x'.repeat(1000)
  expect(truncateWithNotice(text, 100)).toEqual({
    text: `${'x'.repeat(100)}\n\n[Truncated — 1000 total chars]`,
    truncated: true,
    total: 1000,
  })
  for (const cap of [0, Number.NaN, 1000]) {
    expect(truncateWithNotice(text, cap)).toEqual({ text, truncated: false, total: 1000 })
  }
})

test('hostile text takes no time', () => {
  expectQuick(goalFromBrowserRequest, ['about ', 'about A', 'search for '])
})
