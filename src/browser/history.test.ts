import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  clearHistory,
  exportJson107,
  historySearch107,
  lvHistoryLoad13,
  lvRecordHistory13,
  mergeHistory107,
  type Visit,
} from '#browser/history'
import { lv102 } from '#browser/live/record'
import { VexoraHistory107 } from '#browser/published'
import { tellVisits } from '#browser/visits-told'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { savedChat } from '../../tests/support/saved-state'

vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn(async () => ({ ok: true })) }))

const visit = (name: string, at: number): Visit => ({ url: `https://${name}.example/`, host: `${name}.example`, at })
const hosts = (visits: readonly Visit[]) => visits.map(({ host }) => host)

beforeEach(() => {
  localStorage.clear()
  vi.useFakeTimers({ now: 1000 })
  vi.mocked(lvPost5).mockClear()
})

afterEach(() => {
  vi.runAllTimers()
  vi.useRealTimers()
})

test('each page stands once, the latest first, and 200 are kept', () => {
  for (let place = 0; place < 205; place += 1) {
    vi.advanceTimersByTime(1)
    lvRecordHistory13(`https://s${place}.example`)
  }
  vi.advanceTimersByTime(1)
  lvRecordHistory13('https://s100.example/')
  lvRecordHistory13('about:blank')
  const visits = lvHistoryLoad13()
  expect(visits).toHaveLength(200)
  expect(hosts(visits).slice(0, 2)).toEqual(['s100.example', 's204.example'])
  expect(hosts(visits)).not.toContain('s4.example')
})

test('pages of a temporary chat are kept nowhere', () => {
  state.chats = { t: savedChat('t', [], { ephemeral: true }) }
  lv102.chatId = 't'
  lvRecordHistory13('https://secret.example/')
  lv102.chatId = null
  lvRecordHistory13('https://open.example/')
  vi.advanceTimersByTime(5000)
  expect(hosts(lvHistoryLoad13()).sort()).toEqual(['open.example', 'secret.example'])
  expect(JSON.stringify(localStorage)).not.toContain('secret')
  const told = [savedChat('a', []), state.chats.t!].map((chat) => tellVisits(chat, 'Which page did I have open?'))
  expect(told.map((list) => list.includes('secret'))).toEqual([false, true])
  expect(vi.mocked(lvPost5).mock.calls.map(([, body]) => (body as Visit).url)).toEqual(['https://open.example/'])
})

test('a cleared history stays empty while the page is still open, and nothing of it is sent afterwards', async () => {
  state.chats = {}
  lv102.url = 'https://b.example/'
  lvRecordHistory13('https://a.example/')
  lvRecordHistory13('https://b.example/')
  const cleared = clearHistory()
  vi.advanceTimersByTime(5000)
  expect(await cleared).toBe(true)
  lvRecordHistory13('https://b.example/')
  expect(lvHistoryLoad13()).toEqual([])
  expect(vi.mocked(lvPost5).mock.calls.map(([path]) => path)).toEqual(['/browser-history/clear'])
  lvRecordHistory13('https://c.example/')
  lvRecordHistory13('https://b.example/')
  expect(hosts(lvHistoryLoad13())).toEqual(['b.example', 'c.example'])
  vi.mocked(lvPost5).mockRejectedValueOnce(new Error('away'))
  expect(await clearHistory()).toBe(false)
  expect(lvHistoryLoad13()).toEqual([])
  lv102.url = ''
})

test('the lists of several devices become one', () => {
  const own = [visit('a', 5), visit('b', 2)]
  const others = [visit('c', 5), visit('b', 9), visit('d', 1)]
  expect(mergeHistory107(own, others)).toEqual([visit('a', 5), visit('c', 5), visit('b', 2), visit('d', 1)])
  expect(historySearch107(own, ' B.exam ')).toEqual([visit('b', 2)])
  expect(exportJson107(own, others, 0)).toMatchObject({ exportedAt: '1970-01-01T00:00:00.000Z', count: 4 })
})

test('lists that others keep are joined by the same rules, and what names no page is left out', () => {
  const { mergeHistory107: merge, exportJson107: exported, historySearch107: find } = VexoraHistory107
  const own = [{ url: 'https://a.example/', at: 1 }, { host: 'none.example' }, null]
  const synced = [
    { url: 'https://a.example/', at: 9 },
    { url: 'https://b.example/', host: 'b.example', at: 'soon' },
  ]
  const both = [
    { url: 'https://a.example/', host: '', at: 1 },
    { url: 'https://b.example/', host: 'b.example', at: 0 },
  ]
  expect(merge(own, synced)).toEqual(both)
  expect(exported(own, synced, 1000)).toMatchObject({ exportedAt: '1970-01-01T00:00:01.000Z', count: 2, items: both })
  expect([find(both, ' B.EX '), find(both, ''), find('none', 'b')]).toEqual([[both[1]], both, []])
})
