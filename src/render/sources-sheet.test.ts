/*
 * Opens the sheet of sources on a fresh page before each test and reads back what stands in it.
 * The first test runs without an icon service and looks at grouping, links and closing. The second
 * names a service and a citation, so it also has to wait for the delayed scroll, and it empties
 * the services at its end because they are shared state.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { usePublicServices } from '#core/config'
import { byId } from '#kit/page'
import { closeSourcesSheet, openSourcesSheet } from '#render/sources-sheet'
import { wordsOf } from '../../tests/support/conversation'
import { openPage } from '../../tests/support/page'

const sources = [
  { n: 1, url: 'https://www.trains.example/a', title: 'Trains', snippet: 'Every hour', date: Date.UTC(2025, 4, 2, 12) },
  { n: 2, url: 'https://boats.example', date: 'last week' },
  { n: 3, url: 'https://trains.example/b', title: '<b>Fares</b>' },
  { n: 4, url: 'javascript:alert(1)', title: 'Nowhere' },
]

beforeEach(openPage)

test('sources stand by site, and none leads anywhere but to the web', () => {
  openSourcesSheet(sources)
  const list = byId('sourcesList')
  expect(wordsOf(list, 'h3')).toEqual(['trains.example', 'boats.example', 'Other'])
  // The texts of a row run together without blanks. The second source has no title, so its address
  // stands in; the fourth has neither host nor date, which leaves the title alone.
  expect(wordsOf(list, '.row-text')).toEqual([
    expect.stringMatching(/^TrainsEvery hourtrains\.example · .*2025/),
    '<b>Fares</b>trains.example',
    'https://boats.exampleboats.example · last week',
    'Nowhere',
  ])
  // Links come in the order of the sites, so source 3 stands before source 2. The `javascript:`
  // address yields no link at all.
  expect(Array.from(list.querySelectorAll('a'), ({ href, rel }) => [href, rel])).toEqual(
    [sources[0]!, sources[2]!, { url: 'https://boats.example/' }].map(({ url }) => [url, 'noopener noreferrer']),
  )
  expect([wordsOf(list, '.src-icon'), list.querySelector('img')]).toEqual([['T', 'T', 'B', '?'], null])
  byId('sourcesScrim').click()
  expect(byId('sourcesSheet').classList).toContain('hidden')
})

test('a citation is found in the list, and a site shows its icon where there is a service for them', async () => {
  usePublicServices({ icons: 'https://icons.example/get' })
  const scrolled: string[] = []
  Element.prototype.scrollIntoView = function () {
    scrolled.push(this.textContent)
  }
  openSourcesSheet(sources, 3)
  // The scroll comes from a timer, so it can't be expected right after opening.
  await vi.waitFor(() => expect(scrolled).toEqual([expect.stringContaining('Fares')]))
  const icon = byId('sourcesList').querySelector('img')!
  expect(icon.getAttribute('src')).toBe('https://icons.example/get?domain=trains.example&sz=64')
  // This event doesn't bubble; it is heard at the list only because the listener there captures.
  icon.dispatchEvent(new Event('error'))
  expect(icon.isConnected).toBe(false)
  closeSourcesSheet()
  usePublicServices({})
})
