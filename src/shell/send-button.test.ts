/*
 * Checks that one button for both Send and Stop isn't misled by quick taps. Sending and stopping
 * are mocked, so the tests count calls.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { composerField } from '#chats/writing/composer'
import { type Attachment, attachedFiles } from '#files/attachment'
import { byId } from '#kit/page'
import { wireSendButton } from '#shell/send-button'
import { send } from '#turn/sending/send'
import { stopChat } from '#turn/stop'
import { says, showChat } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

vi.mock('#turn/sending/send', () => ({ send: vi.fn() }))
// With a chat that can always be stopped, only the count of taps keeps the second and third from
// stopping it.
vi.mock('#turn/stop', () => ({ canStop: () => true, stopChat: vi.fn() }))

// The calls are cleared because both cases below count them from zero.
beforeEach(() => {
  vi.clearAllMocks()
  freshState()
  showChat([says('user', 'Hello')])
  wireSendButton()
})

/** As a browser tells the first, second and third of quick taps. */
const tap = (count: number) => byId('sendBtn').dispatchEvent(new MouseEvent('click', { detail: count, bubbles: true }))

test.each<[what: string, write: () => void]>([
  ['words', () => Object.assign(composerField()!, { value: 'How tall is the Matterhorn?' })],
  ['a file without words', () => attachedFiles.push({ name: 'lake.txt' } as Attachment)],
])('a double tap sends %s once and stops nothing, and a later one stops', (_, write) => {
  write()
  tap(1)
  tap(2)
  // The mocked send empties nothing, so this does it, and the button now means Stop.
  Object.assign(composerField()!, { value: '' })
  attachedFiles.length = 0
  tap(3)
  expect(send).toHaveBeenCalledTimes(1)
  expect(stopChat).not.toHaveBeenCalled()
  // A count of 1 begins a new press, which may stop.
  tap(1)
  expect(stopChat).toHaveBeenCalledTimes(1)
})
