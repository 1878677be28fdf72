/*
 * Checks what the event functions send to the relay and how they read its answers. The stubbed
 * fetch notes each request as method, path and body, and replies with whatever the test has put in
 * answer.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { useDeployment } from '#relay/deployment'
import { postEventBus132, sessionsActiveGet132, sessionsActivePost132, waitJobStatus132 } from '#relay/events'
import { freshState } from '../../tests/support/fresh-state'
import { savedChat } from '../../tests/support/saved-state'

let asked: string[] = []
let answer: () => Response

beforeEach(() => {
  freshState()
  localStorage.clear()
  asked = []
  answer = () => Response.json({ chatId: 'a' })
  useDeployment({ relay: 'https://relay.example', token: '', origin: '', liveView: '' })
  vi.stubGlobal('fetch', async (address: string, { method = 'GET', body = '' }: RequestInit) => {
    // Noted as soon as fetch is called, so a test can look without waiting for the reply.
    asked.push(`${method} ${address.slice('https://relay.example'.length)} ${body}`.trim())
    return answer()
  })
})

test('events are told by a device that the relay knows, while there is a connection', () => {
  state.chats.a = savedChat('a', ['Hi'])
  // Leaves no request behind: an event goes out only after the open chat has been told.
  postEventBus132({ type: 'message' })
  sessionsActivePost132('a')
  postEventBus132({ type: 'message' })
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  postEventBus132({ type: 'system' })
  expect(asked).toEqual(['POST /api/sessions/active {"chatId":"a"}', 'POST /api/events {"type":"message"}'])
})

test('which chat is open is told and asked for, and of a temporary one nothing is said', async () => {
  state.chats.t = savedChat('t', ['Hi'], { ephemeral: true })
  sessionsActivePost132('t')
  expect(await sessionsActiveGet132()).toBe('a')
  // An id that isn't a string is read as no open chat.
  answer = () => Response.json({ chatId: 7 })
  expect(await sessionsActiveGet132()).toBeNull()
  expect(asked).toEqual(['GET /api/sessions/active', 'GET /api/sessions/active'])
})

// A completed status counts only with a good HTTP status; a page, a 502 and a network error all
// give null.
test.each([
  [() => Response.json({ status: 'completed' }), { status: 'completed' }],
  [() => new Response('<html>'), null],
  [() => Response.json({ status: 'completed' }, { status: 502 }), null],
  [() => Response.error(), null],
])('a wait for a job that is answered with %s', async (response, result) => {
  answer = response
  // The slash in the id is encoded, so it stays one part of the path.
  expect(await waitJobStatus132('a/b')).toEqual(result)
  expect(asked).toEqual(['POST /jobs/a%2Fb/wait {}'])
})
