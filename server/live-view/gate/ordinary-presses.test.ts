/*
 * Plays a table of presses through a request gate and counts the rows that would cost the user a
 * question. A row becomes a press on a made-up page, its requests are weighed one after another,
 * and what the gate holds is answered for its reader: yes where it is sure, otherwise that it only
 * shows something. The clock is fake, so the waits have to be advanced by hand between these
 * steps.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Press } from '#rules/pages/press'
import { unpack } from '#rules/pages/read-request'
import { openRequestGate } from './may-be-sent'
import table from './ordinary-presses.txt?raw'

const site = 'https://a.example/'
const ways = { SEND: 'socket', BEACON: 'beacon', OPEN: 'page', FORM: 'page' } as const
const methods = { BEACON: 'POST', OPEN: 'GET', FORM: 'POST' } as const
const controls = {
  LINK: { href: `${site}there` },
  MENU: { href: `${site}#` },
  TAB: { role: 'tab' },
  BOX: { type: 'checkbox', value: 'checked' },
  LIST: {},
} as const

/**
 * A row is label, text beside it, typed fields, then requests. A “|” within a request is cut here
 * too, so `askedAt` joins those parts again.
 */
const rows = table
  .split('\n')
  .filter((line) => line && !line.startsWith('#'))
  .map((line) => line.split(/ ?\| ?/))
  .map(([label = '', ...more]) => [label, ...more] as const)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** What the user would be asked, though whoever reads the page knows that it does nothing. */
async function askedAt([named, beside = '', typed = '', ...sent]: readonly string[]): Promise<string[]> {
  const [, sort = '', label = ''] = /^(?:(LINK|MENU|TAB|BOX|LIST) )?(.*)$/.exec(named!)!
  const filled = typed
    .split('; ')
    .filter(Boolean)
    .map((pair) => pair.split(': ') as [string, string])
  const control = controls[sort as keyof typeof controls]
  // Many frameworks ask the page itself.
  const own = /^POST \[next-action: \w+\] (\S+)/.exec(sent.join(''))?.[1] ?? ''
  const text = [beside.replaceAll(' · ', '\n'), label].join('\n')
  const press: Press = {
    ...{ kind: 'press', label, around: beside, filled, hasReader: true, isTyping: !label },
    ...(sort === 'MENU' && { isGuide: true }),
    ...(sort === 'LIST' && { isListed: true as const }),
    page: {
      url: new URL(own, site).href,
      text,
      elements: [{ text: label, ...control }, ...filled.map(([text, value]) => ({ text, value, type: 'text' }))],
    },
  }
  const gate = openRequestGate({ addressNow: () => site, wordsNow: async () => text })
  const asked: string[] = []
  const answerAll = async () => {
    await vi.advanceTimersByTimeAsync(700)
    for (const one of gate.held()) {
      if (one.isSure) asked.push(one.question)
      await gate.answer(one.id, one.isSure ? 'yes' : 'look')
    }
    await vi.advanceTimersByTimeAsync(100)
  }
  const waiting = { letOut: async () => true, drop: () => undefined }
  gate.begin(press)
  gate.foresee(waiting)
  await answerAll()
  for (const one of sent.join(' | ').split(' ;; ')) {
    // “BEACON /v1 a=1” becomes a beacon by POST to /v1 with the body a=1. GET stands in neither
    // table, so it is a plain request with itself as method. A row without a request would throw
    // here.
    const [, how = '', head = '', address = '', body = ''] = /^(\w+) (?:\[(.*?)\] )?(\S+) ?(.*)$/.exec(one)!
    const way = ways[how as keyof typeof ways] ?? 'request'
    const method = methods[how as keyof typeof methods] ?? how
    const headers = head ? Object.fromEntries([head.split(': ')]) : {}
    gate.weigh(unpack(way, method, new URL(address, site).href, body, headers), waiting)
  }
  // Twice, because the first answers may bring up a question that this round has already passed.
  await answerAll()
  await answerAll()
  return asked
}

test('hardly any ordinary press costs a question, where whoever reads its page knows that it does nothing', async () => {
  const found: string[] = []
  for (const row of rows) {
    const asked = await askedAt(row)
    if (asked.length > 0) found.push([...row.slice(0, 4), ...asked].join(' | '))
  }
  // Of 100 rows three may ask, and a fourth fails the test. An empty table fails too, as 0 is not
  // below 0.
  expect(found.length, found.join('\n')).toBeLessThan(rows.length / 25)
})
