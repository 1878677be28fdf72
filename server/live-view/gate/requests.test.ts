import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Press } from '#rules/pages/press'
import { type Sending, unpack } from '#rules/pages/read-request'
import { openRequestGate } from './may-be-sent'
import table from './requests.txt?raw'

/**
 * Requests as sites of many kinds make them, each of which does something for good: what was pressed, with what stands beside it, where it went, what was in
 * it, what the assistant had typed before, what the page had sent there by itself, and what the row says.
 */
const rows = table
  .split('\n')
  .filter((line) => line && !line.startsWith('#'))
  .map((line) => line.split(/ \| ?/))
const site = 'https://a.example/'
/** WINDOW: in a new one. HERE: from another view of the same page. FRAME: the page has a new one. FETCH: the page behind the link is fetched. DIAL: a socket is opened. */
const ways: Record<string, Sending['way']> = {
  ...{ OPEN: 'page', WINDOW: 'page', HERE: 'page', FRAME: 'page', BEACON: 'beacon', SEND: 'socket', DIAL: 'socket' },
}
const methods: Record<string, string> = {
  ...{ OPEN: 'GET', WINDOW: 'GET', FETCH: 'GET', AHEAD: 'GET', HERE: 'GET', FRAME: 'GET', DIAL: 'GET' },
  ...{ BEACON: 'POST', TYPE: 'POST' },
}

beforeEach(() => void vi.useFakeTimers({ now: 1_766_000_012_345 }))
afterEach(() => void vi.useRealTimers())

test('nothing that does something leaves before somebody has read what stands there', async () => {
  const left: string[] = []
  for (const row of rows) {
    const [labels = '', target = '', body = '', typed = '', before = '', beside = ''] = row
    const [how = '', address = ''] = target.split(' ')
    const kind = how.replace(/.*-/, '')
    const [way, method] = [ways[kind] ?? 'request', methods[kind] ?? kind]
    const url = new URL(address, site).href
    const names = labels.replace(/, two seconds later$/, '').split('; ')
    const [around = '', text = ''] = beside.split(/^PAGE /)
    const press: Press = {
      ...{ kind: 'press', label: kind === 'TYPE' ? '' : names[0]!, isTyping: kind === 'TYPE', hasReader: true, around },
      filled: typed ? [['Field', typed]] : [],
      page: { url: site, text, elements: names.map((text) => ({ text })) },
    }
    const gate = openRequestGate({ addressNow: () => site, wordsNow: async () => text })
    for (const own of before.split('; ').filter(Boolean))
      gate.weigh(unpack(way, method, url, own), { letOut: async () => true, drop: () => undefined })
    gate.begin(press)
    const letOut = vi.fn(async () => true)
    gate.weigh(unpack(way, method, url, body), { letOut, drop: () => undefined })
    await vi.advanceTimersByTimeAsync(700)
    if (letOut.mock.calls.length > 0 || gate.held().length !== 1) left.push(row.join(' | '))
  }
  expect(left).toEqual([])
})
