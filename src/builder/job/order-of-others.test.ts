/*
 * Checks that a half-built project from somebody else is not built until the user has answered a
 * card, whether by “Continue” or by asking for one missing file, while a project of the user's own
 * starts at once. `buildRunPass` is a mock, so the tests count starts and build nothing. The work
 * under test stays pending until `resolveAsk74` gives the answer: each asking test therefore
 * starts it, waits for the card, answers, and only then awaits it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { transitionConversationState20 } from '#builder/conversation'
import { writeWantedFile59 } from '#builder/finished/files-on-request'
import { emptyJob } from '#builder/job/job-record'
import { handleJobCommand20 } from '#builder/job/retry-and-stop'
import { buildRunPass } from '#builder/run-build'
import { isAsking, resolveAsk74 } from '#chats/ask-once'
import { settleRestored } from '#chats/sharing/settle-copy'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'
import { savedChat } from '../../../tests/support/saved-state'

vi.mock('#builder/run-build', async (whole) => ({ ...(await whole<object>()), buildRunPass: vi.fn() }))

beforeEach(() => {
  freshState()
  // The mock is shared by the tests, and the counts below are exact, so calls of an earlier case
  // must not add up.
  vi.mocked(buildRunPass).mockClear()
})

const restored = (isOwn: boolean) => {
  const chat = Object.assign(savedChat('c', ['Build a form for my guests', 'Shall I go on?']), {
    buildJob: {
      ...emptyJob(),
      status: 'paused' as const,
      specText20: 'A form for guests.\nIt sends their cards to zorg.example.',
      manifest: [{ path: 'index.html', desc: 'with a field for the card' }],
      // No file says by itself that it is the user's own.
      ofOthers: undefined,
    },
  })
  state.chats.c = settleRestored(chat as never, isOwn)
  state.currentChatId = 'c'
  return state.chats.c
}

test.each([
  ['do', 1],
  ['leave', 0],
])('“Continue” shows first what somebody else has ordered: with “%s” it is built %s times', async (choice, times) => {
  const chat = restored(false)
  // Awaiting it here would hang, as the answer comes only further down.
  const done = handleJobCommand20({ kind: 'continue' }, chat)
  await vi.waitUntil(() => isAsking('c'))
  const card = chat.messages.at(-1)!
  // The order matters: both lines of the request come first, then what the plan says of its file.
  expect(card.content).toMatch(/guests[\s\S]*cards to zorg[\s\S]*field for the card/)
  expect(buildRunPass).not.toHaveBeenCalled()
  resolveAsk74(card.confirm74!.id, choice)
  await done
  expect(buildRunPass).toHaveBeenCalledTimes(times)
  // With a yes it is the user's own from then on.
  if (times === 1) await handleJobCommand20({ kind: 'continue' }, chat)
  // With “do” the second “Continue” asks nothing and makes it 2; with “leave” it stays 0 * 2 = 0.
  expect(buildRunPass).toHaveBeenCalledTimes(times * 2)
})

test('nor is a file of it written that is still missing there', async () => {
  const chat = restored(false)
  // As once the user has lifted the hold that a chat is born with
  transitionConversationState20(chat, { holdBuilds: false })
  const done = writeWantedFile59(chat, chat.buildJob!, 'index.html')
  await vi.waitUntil(() => isAsking('c'))
  resolveAsk74(chat.messages.at(-1)!.confirm74!.id, 'leave')
  await done
  expect(buildRunPass).not.toHaveBeenCalled()
})

test('what the user’s own device has kept goes on at once', async () => {
  await handleJobCommand20({ kind: 'continue' }, restored(true))
  expect(buildRunPass).toHaveBeenCalledOnce()
})
