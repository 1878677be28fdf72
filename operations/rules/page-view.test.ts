/*
 * Pins what the browsing rules answer: what a request wants, whether a page fits a topic, whether
 * a picture is blank, how well an element suits a query and how long text is cut. The rules keep
 * nothing between calls, so each table row stands alone.
 */
import { expect, test } from 'vitest'
import {
  contentAboutTopic,
  elementRank,
  goalFromBrowserRequest,
  isBlankShot,
  truncateWithNotice,
} from '#operations/rules/page-view'
import { expectQuick } from '../../tests/support/hostile'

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
  // Words of one or two letters are dropped, so "a to b" asks for nothing and 0 >= 0 passes.
  // "Kisumu lake ports" needs 1.5 of its three words: two are enough, one is not.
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

/**
 * The height of 1.5 makes areas fractional: a width of 3 gives 4.5, floored to 4, hence 29,999,996
 * for "Resend".
 */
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
  // The area taken off is capped at 999,999, so even a huge prefix match, at 59,000,001, stays
  // above any substring match.
  expect(elementRank(element, query)).toBe(rank)
})

test('a cut text says how long it was', () => {
  const text = 'x'.repeat(1000)
  expect(truncateWithNotice(text, 100)).toEqual({
    text: `${'x'.repeat(100)}\n\n[Truncated — 1000 total chars]`,
    truncated: true,
    total: 1000,
  })
  // A cap of 0 or NaN means no limit, and a text exactly as long as the cap is left whole.
  for (const cap of [0, Number.NaN, 1000]) {
    expect(truncateWithNotice(text, cap)).toEqual({ text, truncated: false, total: 1000 })
  }
})

test('hostile text takes no time', () => {
  expectQuick(goalFromBrowserRequest, ['about ', 'about A', 'search for '])
})
