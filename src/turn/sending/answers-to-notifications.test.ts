/*
 * Follows a question from the chat to the relay and back: it is registered for a notification,
 * decided there, fetched and carried out. The fetch stub keeps the last body sent to each path and
 * answers with whatever decisions holds at that moment, so a test can ask first and decide
 * afterwards. The approvals live in the shared state, which is made fresh before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { askOnce74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { useDeployment } from '#relay/deployment'
import { dropResolver105, recordApproval105 } from '#settings/status/records'
import {
  applyPushDecisions153,
  pushDecisionsPickup153,
  pushRegisterApproval153,
} from '#turn/sending/answers-to-notifications'
import { freshState } from '../../../tests/support/fresh-state'

let chat: Chat
let sent: Record<string, Record<string, unknown>>
let decisions: unknown

beforeEach(() => {
  freshState()
  localStorage.clear()
  Object.assign(late, { recordApproval105, dropResolver105 })
  chat = newChat()
  state.chats[chat.id] = chat
  sent = {}
  decisions = []
  vi.stubGlobal('fetch', async (address: string, { body, headers }: RequestInit) => {
    const path = address.split('/push/')[1]!
    sent[path] = { ...JSON.parse(String(body)), by: (headers as Record<string, string>)['X-Vexo-Install'] }
    return Response.json({ ok: true, decisions })
  })
  // Without a relay address, ask gives an empty answer before it ever fetches, and nothing would
  // reach the stub.
  useDeployment({ relay: 'https://relay.example', token: 'c0ffee', origin: '', liveView: '' })
})

afterEach(() => vi.unstubAllGlobals())

const ask = () =>
  askOnce74(chat, {
    text: 'Send the mail?',
    buttons: [
      { id: 'yes', label: 'Send' },
      { id: 'no', label: 'No' },
    ],
  })
/**
 * While no approval is pending, find gives undefined and reading its id throws, which makes
 * waitFor try again.
 */
const waiting = () => vi.waitFor(() => state.approvals105.list.find(({ status }) => status === 'pending')!.id)

// Allowing comes back as the id of the first button, "yes". Refusing comes back as "deny", not as
// the id of the "No" button.
test.each([
  ['allow', 'yes', 'allowed'],
  ['deny', 'deny', 'denied'],
])('%s in a notification answers the question in the chat', async (action, choice, status) => {
  const answer = ask()
  const approvalId = await waiting()
  // Only the first entry counts. The second finds the question decided already, the third names an
  // unknown one, the fourth has no id, and null is filtered out as no record.
  decisions = [{ approvalId, action }, { approvalId, action: 'deny' }, { approvalId: 'gone', action }, { action }, null]
  expect(await pushDecisionsPickup153()).toBe(true)
  expect([await answer, state.approvals105.list[0]?.status]).toEqual([choice, status])
  // The relay hears only of what was taken up, and the id stands there once although two entries
  // named it.
  expect(sent['decisions/consume']).toEqual({ approvalIds: [approvalId], by: expect.stringMatching(/^ins_/) })
})

test('without a question that waits nothing is asked, and what was decided stays decided', async () => {
  expect(await pushDecisionsPickup153()).toBe(false)
  expect(sent).toEqual({})
  void ask()
  const approvalId = await waiting()
  // An unknown action leaves the question pending, which is why the refusal on the next line still
  // takes effect.
  expect(applyPushDecisions153([{ approvalId, action: 'later' }])).toEqual([])
  expect(applyPushDecisions153([{ approvalId, action: 'deny' }])).toEqual([approvalId])
  expect(applyPushDecisions153([{ approvalId, action: 'allow' }])).toEqual([])
})

test('a question is registered only while notifications are on, and a silent relay changes nothing', async () => {
  const approval = recordApproval105(state.approvals105, { kind: 'connector-write', title: 'Send the mail?' })
  expect(await pushRegisterApproval153(approval, 'To Ada', chat.id)).toBe(false)
  state.pushEnabled153 = true
  expect(await pushRegisterApproval153(approval, 'To Ada', chat.id)).toBe(true)
  expect(sent.approval).toMatchObject({
    approvalId: approval.id,
    detail: 'To Ada',
    chatId: chat.id,
    kind: 'connector-write',
  })
  // The failed request becomes an empty answer inside ask, so both functions return false instead
  // of throwing, and the question can still be answered in the chat.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  expect([await pushRegisterApproval153(approval, '', ''), await pushDecisionsPickup153()]).toEqual([false, false])
  expect(state.approvals105.list[0]?.status).toBe('pending')
})

test.each<[string, object, boolean]>([
  ['has a picture beside it', { picture: Promise.resolve({ image: '', w: 0, h: 0 }) }, true],
  ['speaks of what stands above it', { ofAbove: true }, true],
  ['says all itself', { picture: Promise.resolve(null) }, false],
])('of a question that %s, a notification knows it', async (_, more, hasMore) => {
  // The question reaches the relay through late, so the function has to be put there first.
  Object.assign(late, { pushRegisterApproval153 })
  state.pushEnabled153 = true
  void askOnce74(chat, { text: 'Shall I do what they say?', ...more })
  await vi.waitFor(() => expect(sent.approval).toMatchObject({ hasMore }))
})
