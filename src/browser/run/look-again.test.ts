import { beforeEach, expect, test, vi } from 'vitest'
import { extensionId, playExtension } from '#browser/chrome/extension.fixture'
import { goOnAfterReload } from '#browser/run/tasks-after-reload'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

// Nobody waits here for as long as a page is watched.
vi.mock('#relay/deadline', async (original) => {
  const { pause, ...others } = await original<typeof import('#relay/deadline')>()
  return { ...others, pause: (ms: number, signal?: AbortSignal | null) => pause(ms / 500, signal) }
})

beforeEach(() => {
  freshState()
  openPage()
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {} }))
  state.myChromeExtId19 = extensionId
})

const url = 'https://shop.example/thanks'
const refused = 'Your card was declined'

const more = {
  id: 3,
  label: 'Buy',
  question: '“Buy”',
  kind: 'POST',
  clue: 'Sent: POST shop.example/more',
  isByPage: true,
}

test.each<[string, { text?: string; userAt?: number; url?: string; held?: object[] }, boolean, number?]>([
  ['their page takes an order back', { text: refused }, true],
  ['what it would send since then has stayed there', { text: refused, held: [more] }, true],
  ['their page takes an order back, though no model answers at first', { text: refused }, true, 2],
  ['they are at work in that page themselves', { text: refused, userAt: 2000 }, false],
  ['they are at another site by now', { text: refused, url: 'https://bank.example/' }, false],
])('in the user’s own Chrome a chat hears whether %s', async (_, { held, ...page }, isTold, silent = 0) => {
  const read = { ok: true, url, title: 'Shop', elements: [], ...page }
  const { sent } = playExtension({ readText: read, state: { ok: true, url, readyState: 'complete', held } })
  const asked: string[] = []
  late.askAfterTalk = async (_, text) => {
    asked.push(text)
    if (asked.length <= silent) return ''
    return [...text.matchAll(/^\d+\. /gm)].map((_, at) => (at === 0 ? 'yes' : 'no')).join(' ')
  }
  const chat = state.chats[createChat()]!
  const order = { id: 1, label: 'Buy', to: 'shop.example', weight: 'deed', question: '“Buy”', status: 200 } as const
  const lvTask: BrowserTask = {
    ...{ host: 'shop.example', url, instruction: 'Buy the lamp', status: 'completed', lines: [], goals: [] },
    ...{ sessionId: 'mc-7', mcTabId19: 7, mcMode19: true, endedAt14: 1000 },
    sent: [{ ...order, isTaken: true, says: '' }],
    watched: { since: 1, looks: 0, text: 'Thank you', site: 'shop.example' },
  }
  appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask })
  goOnAfterReload([chat])
  await vi.waitUntil(() => !lvTask.watched)
  const told = chat.messages.slice(1).map(({ content }) => content)
  const changed = `Please check this: shop.example says something else by now. “${refused}”`
  const stayed = 'What its page has wanted to send since then was held back.'
  expect(told).toEqual(isTold ? [held ? `${changed} ${stayed}` : changed] : [])
  // Nor does a model read what the user reads there.
  expect([asked.length > 0, sent.some(({ action }) => action === 'readText')]).toEqual([isTold, true])
})
