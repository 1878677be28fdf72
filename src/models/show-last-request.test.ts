/*
 * Records a request for a chat, opens the sheet that shows it and reads the sheet's text. The
 * empty case has to come first, as nothing is recorded for the chat until then.
 */
import { beforeEach, expect, test } from 'vitest'
import { byId } from '#kit/page'
import { recordLastSent132 } from '#models/last-request'
import { showSent132 } from '#models/show-last-request'
import type { ModelMessage, TurnContext } from '#models/types'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
})

const shown = () => {
  showSent132('a')
  return byId('sheetBody132').textContent!
}

test('what a chat has sent last is shown without its secrets, with the question at the end', () => {
  expect(shown()).toContain('Nothing sent from this chat yet')
  const said = Array.from({ length: 30 }, (_, place): ModelMessage => ({ role: 'user', content: `Line ${place}.` }))
  const messagesFull = [...said, { role: 'user', content: `token=${'x'.repeat(5000)} <b>` } as const]
  recordLastSent132('a', { systemFull: `Be kind. Bearer abc.def ${'y'.repeat(9000)}`, messagesFull } as TurnContext)
  const text = shown()
  expect(text).toContain('Be kind. Bearer [hidden]')
  expect(text).toContain('10 earlier messages were sent as well.')
  expect([text.includes('Line 10.'), text.includes('Line 11.'), text.includes('xxx')]).toEqual([false, true, false])
  // The 5000 letters are hidden before the text is cut at 4000, so its end survives, and `<b>`
  // arrives as text, not as an element.
  expect(text.trim()).toMatch(/<b>$/)
  expect(text.match(/y+/g)!.find((run) => run.length > 9)!.length).toBeLessThan(8000)
})
