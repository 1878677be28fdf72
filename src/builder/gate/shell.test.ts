/*
 * Tests openGateShell with the relay and the shell commands mocked. The variable `open` plays the
 * one session there is: sessionStart84 sets it and sessionGet84 reads it, so a test can swap the
 * session while the code under test still holds the old id. Of the nodes, just 'sealed' counts as
 * a sandbox.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { openGateShell } from '#builder/gate/shell'
import { state } from '#core/state'
import { sessionNode84 } from '#relay/nodes'
import { isSandboxed } from '#tools/commands/place'
import { sessionGet84 } from '#tools/commands/record'
import { forgetShell, sessionPoll84, sessionSend84, sessionStart84 } from '#tools/commands/shell'
import { savedChat } from '../../../tests/support/saved-state'

vi.mock('#relay/nodes', () => ({ sessionNode84: vi.fn() }))
vi.mock('#tools/commands/place', () => ({ isSandboxed: vi.fn((node: string) => node === 'sealed') }))
vi.mock('#tools/commands/record', () => ({ sessionGet84: vi.fn() }))
vi.mock('#tools/commands/shell', () => ({
  ...{ forgetShell: vi.fn(), putIntoShell: vi.fn(), sessionPoll84: vi.fn() },
  ...{ sessionSend84: vi.fn(), sessionStart84: vi.fn() },
}))

let open: { sessionId: string; node: string } | null

beforeEach(() => {
  open = null
  // This clears the recorded calls and leaves implementations alone, so isSandboxed keeps the one
  // from its factory. The others are set again below, because a test may have replaced them.
  vi.clearAllMocks()
  vi.mocked(sessionNode84).mockReturnValue('sealed')
  vi.mocked(sessionGet84).mockImplementation(() => open as never)
  vi.mocked(sessionStart84).mockImplementation(async () => {
    open = { sessionId: 'one', node: 'sealed' }
    return { ok: true, session: open as never }
  })
  vi.mocked(sessionSend84).mockResolvedValue({ ok: true } as never)
  // Idle with code 0 is what run takes for a command that ended well, so unpacking succeeds and
  // openGateShell gives a shell.
  vi.mocked(sessionPoll84).mockResolvedValue({ ok: true, idle: true, code: 0, out: '' } as never)
})

test('a shell that has begun anew elsewhere is given nothing of the project', async () => {
  const shell = await openGateShell({ files: { 'main.py': '' } })
  if (typeof shell === 'string') throw new Error(shell)
  expect(await shell.run('python3 main.py', 1)).toMatchObject({ code: 0 })
  // Another session now stands under the same key. Its id is not the one from the start, so run
  // answers with a null code before it sends anything.
  open = { sessionId: 'two', node: 'bare' }
  // Unpacking and the first run have already sent commands; without this the last check would
  // count them.
  vi.mocked(sessionSend84).mockClear()
  expect(await shell.run('python3 main.py', 1)).toMatchObject({ code: null })
  expect(sessionSend84).not.toHaveBeenCalled()
})

test('nothing is sent where there is no sandbox, and one that was left behind goes first', async () => {
  open = { sessionId: 'old', node: 'sealed' }
  vi.mocked(sessionStart84).mockResolvedValue({ ok: true, session: { sessionId: 'x', node: 'bare' } as never })
  expect(await openGateShell({})).toMatch(/unavailable/)
  // One forgetShell is for the old session found under the key, the other for the new one, whose
  // node is no sandbox. Not even the command that unpacks the files is sent.
  expect([vi.mocked(forgetShell).mock.calls.length, vi.mocked(sessionSend84).mock.calls.length]).toEqual([2, 0])
  expect(isSandboxed).toHaveBeenCalledWith('bare')
})

// Both chats hold the job 'diary'. In the first round neither has read the words of others, so no
// reach is set; in the second, one such chat out of two is enough for empty lists.
test('an app that stands in two chats goes nowhere while it is tried out, if a letter was read in one of them', async () => {
  const chat = (id: string, more = {}) => ({
    ...savedChat(id, ['Build a diary'], more),
    buildJob: { jobId20: 'diary' } as never,
  })
  state.chats = { first: chat('first'), second: chat('second') }
  await openGateShell({ jobId20: 'diary' })
  state.chats.second = chat('second', { othersRead: true })
  await openGateShell({ jobId20: 'diary' })
  const reached = vi.mocked(sessionStart84).mock.calls.map(([, options]) => options?.reach)
  expect(reached).toEqual([undefined, { hosts: [], addresses: [] }])
})
