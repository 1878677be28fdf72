/*
 * Checks the plain records made of a browser's visit: its result, whether the right site was
 * reached, whether a view has enough to click, and which elements are kept under a cap. The
 * functions don't call each other, and each is given whole values and compared with what it
 * returns.
 */
import { expect, test } from 'vitest'
import { browserResult, keepInteractableFirst, thinViewReason, verifyNavigation } from '#rules/pages/page-view'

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
  [390, 290, 0, null],
  [390, 800, 3, null],
  [0, 0, 0, 0],
  [1280, 800, 2, 2],
])('a view of %i by %i with %i controls', (width, height, count, named) => {
  const elements = [{ name: 'text' }, ...Array.from({ length: count }, () => ({ interactable: true }))]
  const reason = `thin view: only ${named} interactable element(s) — drive the page with the browser tool instead of clicking it`
  // 390 by 290 is a small window and may show nothing. 0 by 0 means unknown, not small, so it is
  // still told of.
  expect(thinViewReason({ elements, width, height })).toBe(named === null ? null : reason)
})

test('controls are kept first, each in its place', () => {
  const elements = Array.from({ length: 300 }, (_, at) => ({ name: `${at}`, interactable: at % 3 === 0 }))
  const { kept, omitted } = keepInteractableFirst(elements, 220)
  expect(omitted).toBe(80)
  // Every third of 300 is a control, which makes 100. Places 98 and 99 hold the last two, and the
  // others follow from “1” on.
  expect(kept.slice(98, 102).map(({ name }) => name)).toEqual(['294', '297', '1', '2'])
  expect(keepInteractableFirst(elements).omitted).toBe(0)
})
