import { beforeEach, expect, test, vi } from 'vitest'
import { composerField } from '#chats/composer'
import { type Attachment, attachedFiles } from '#files/attachment'
import { byId } from '#kit/page'
import { wireSendButton } from '#shell/send-button'
import { send } from '#turn/send'
import { stopChat } from '#turn/stop'
import { says, showChat } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

vi.mock('#turn/send', () => ({ send: vi.fn() }))
vi.mock('#turn/stop', () => ({ canStop: () => true, stopChat: vi.fn() }))

beforeEach(() => {
  vi.clearAllMocks()
  freshState()
  showChat([says('user', 'Hello')])
  wireSendButton()
})

test('a double tap sends once and stops nothing, and a later one stops', async () => {
  const button = byId('sendBtn')
  composerField()!.value = 'How tall is the Matterhorn?'
  button.click()
  button.click()
  composerField()!.value = ''
  button.click()
  expect(send).toHaveBeenCalledTimes(1)
  expect(stopChat).not.toHaveBeenCalled()
  await new Promise((over) => setTimeout(over, 450))
  button.click()
  expect(stopChat).toHaveBeenCalledTimes(1)
})

test('a double tap sends a file without words once, too', async () => {
  await new Promise((over) => setTimeout(over, 450))
  attachedFiles.push({ name: 'lake.txt' } as Attachment)
  byId('sendBtn').click()
  byId('sendBtn').click()
  expect(send).toHaveBeenCalledTimes(1)
})
