import { beforeEach, expect, test } from 'vitest'
import { paintNow, repaint } from '#core/shows'
import { state } from '#core/state'
import { showResults } from '#studio/results'
import { sampleRun, sampleRuns } from '#studio/sample-runs.fixture'
import { genFileName137 } from '#studio/save-file'
import { genBatch133 } from '#studio/what-is-chosen'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(freshState)

test('what was ordered is shown as it stands, and only what has changed is painted anew', () => {
  const area = document.body.appendChild(document.createElement('div'))
  showResults(area)
  expect(area.className).toBe('hidden')
  state.genRuns136.list = sampleRuns()
  repaint()
  paintNow()
  expect(area.className).toBe('')
  const [first, second] = area.children
  expect(first!.textContent).toMatch(/^Flux · Rendering\d+:\d\dCancel$/)
  expect(second!.querySelector('img')!.alt).toBe('A red kite over the sea, number 5')
  const reasons = Array.from(area.querySelectorAll('.gen-run-why'), ({ textContent }) => textContent)
  expect(reasons).toEqual(['Slow down (09:30)', 'the run was canceled', 'the platform flagged the result as NSFW'])
  Object.assign(state.genRuns136.list[0]!.rows[0]!, { status: 'failed', error: 'gone' })
  repaint()
  paintNow()
  expect(area.children[0]).not.toBe(first)
  expect(area.children[1]).toBe(second)
  area.querySelector<HTMLElement>('[data-gen-retry]')!.click()
  expect(state.genPrompt139.imagePrompt).toBe('A red kite over the sea, number 5')
})

test('a result is put into a chat right where it stands', () => {
  const area = document.body.appendChild(document.createElement('div'))
  state.genRuns136.list = [sampleRun(1, [{}])]
  showResults(area)
  area.querySelector<HTMLElement>('[data-gen-chat]')!.click()
  const [chat] = Object.values(state.chats)
  expect(chat!.messages.at(-1)).toMatchObject({ imageUrl: state.genRuns136.list[0]!.rows[0]!.url })
})

test('of a press that failed in part, only what is missing is ordered anew', () => {
  const area = document.body.appendChild(document.createElement('div'))
  state.genRuns136.list = [sampleRun(1, [{}, { status: 'failed' }, { status: 'failed' }, { status: 'running' }])]
  showResults(area)
  area.querySelector<HTMLElement>('[data-gen-retry]')!.click()
  expect(genBatch133()).toBe(2)
})

test.each([
  [
    { prompt: 'A cat, on the Moon!', url: 'https://a.example/x.PNG?sig=1', kind: 'image' },
    0,
    'vexora-a-cat-on-the-moon-1.png',
  ],
  [{ prompt: '', url: '', kind: 'video' }, 3, 'vexora-run-4.mp4'],
] as const)('%j is saved under a name of its own', (item, place, name) => {
  expect(genFileName137(item, place)).toBe(name)
})
