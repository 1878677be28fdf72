/*
 * Tables of short messages pin down what each asks of a web page: to open it, read it, look up a
 * login or steer a browser that is already open. The functions under test are independent and keep
 * no state between calls, so a row stands alone. Most tables pair near twins, where one word, a
 * full stop or a line break changes the verdict.
 */
import { expect, test } from 'vitest'
import {
  classifyUrlIntent,
  detectBrowserLifecycle,
  detectBrowserOpen,
  isBareUrlTurn,
  isLiveDataAsk,
} from '#rules/asks/page-wanted'
import { expectQuick } from '../../../tests/support/hostile'

// Login questions are tried first, then login problems, then reading, and "open" beats a reading
// word. Words inside the address don't count, so "/what-is-a-password" stays "open". A login
// problem must stand on one line, as the dot in its pattern stops at a line break.
test.each([
  ['what is the password for https://a.org', 'vault'],
  ['https://a.org password', 'open'],
  ["I can't log in to https://a.org", 'login-problem'],
  ['I can’t log in to https://a.org', 'login-problem'],
  ['my login at https://a.org failed', 'login-problem'],
  ['login at https://a.org\nfailed', 'open'],
  ['summarise https://a.org', 'read'],
  ['check https://a.org', 'read'],
  ['open https://a.org and summarise it', 'open'],
  ['bread https://a.org', 'open'],
  ['summarise https://a.org/open-source', 'read'],
  ['https://a.org/what-is-a-password', 'open'],
  ['what is the password', 'none'],
])('"%s" wants %s', (text, intent) => {
  expect(classifyUrlIntent(text)).toBe(intent)
})

test.each([
  ['please open https://a.org!', { url: 'https://a.org', intent: 'open' }],
  ['Read https://a.org/x_(y)', { url: 'https://a.org/x_(y)', intent: 'read' }],
  ['https://a.org!!!', { url: 'https://a.org', intent: 'open' }],
  ['I found https://a.org yesterday', null],
  ['a.org', null],
  ['', null],
])('"%s" as a bare address', (text, verdict) => {
  expect(isBareUrlTurn(text)).toEqual(verdict)
})

// Null means no browser, while false means a browser without a destination. A refusal reaches no
// further than its sentence: the full stop after "Do not use that" lets "Open the browser" count.
test.each([
  ['open report.txt', null],
  ['open youtube', true],
  ['open example.com', true],
  ['open example.co.uk', true],
  ['open the browser', false],
  ['google the weather', null],
  ['open the settings page', null],
  ['Which browser should I use?', null],
  ['can you open https://a.org?', true],
  ["don't open the browser, just tell me", null],
  ['don’t ever mind. Do not use that. Open the browser', false],
  ['no browser, open youtube', null],
  ['summarise youtube trends', null],
  ['youtube so I can watch', true],
  ['browse reddit', true],
  ['summarise https://a.org/start', null],
  ['reopen the xbrowser', null],
])('"%s" opens a browser: named %s', (text, named) => {
  expect(detectBrowserOpen(text)).toEqual(named === null ? null : { action: 'open', named })
})

test.each([
  ['show me the latest league table', true],
  ['open example.com latest videos', false],
  ['latest on reddit', false],
  ['translate this', false],
  ['tables', false],
])('"%s" asks for live data: %s', (text, live) => {
  expect(isLiveDataAsk(text)).toBe(live)
})

const on = (action: string) => ({ action, target: 'browser' })

// "close-this" in an address closes nothing, because closing is looked for with addresses taken
// out.
test.each([
  ['close the tab', on('close')],
  ['Close it', on('close')],
  ['close. The browser is fine', null],
  ['switch to the next tab', on('switch_tab')],
  ['previous tab', on('switch_tab')],
  ['minimise the window', on('minimize')],
  ['go to https://a.org/x.', { action: 'navigate', url: 'https://a.org/x' }],
  ['navigate to www.example.com', { action: 'navigate', url: null }],
  ['go to https://a.org/close-this', { action: 'navigate', url: 'https://a.org/close-this' }],
  ['go to the kitchen', null],
  ['go to example.de', null],
])('"%s" for an open browser', (text, verdict) => {
  expect(detectBrowserLifecycle(text)).toEqual(verdict)
})

test('hostile text takes no time', () => {
  expectQuick(
    (text) => {
      // The address in front gets the text past the early return for messages without one.
      isBareUrlTurn(`https://a.org ${text}`)
      detectBrowserOpen(text)
      isLiveDataAsk(text)
      detectBrowserLifecycle(text)
    },
    ['http://a', 'https://a.org/(', 'go to a', 'go to ', 'never ', 'never open ', 'close ', "can't ", 'log in '],
  )
})
