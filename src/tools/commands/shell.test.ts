/*
 * Runs the chat shell functions against a stubbed `fetch` under fake timers, so no server or real
 * waiting is involved. Tests queue replies in `answers`, keyed by server and last path word, and
 * read back from `asked` which requests went out and in what order. Both are rebuilt before each
 * test, together with the stored state and a fleet of one node. Where a reply or a pause depends
 * on the clock, the call is started without `await`, time is advanced, and only then is its result
 * awaited.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { pause } from '#relay/deadline'
import { useDeployment } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { shellTold } from '#tools/commands/follow'
import { sessionGet84, sessionPut84 } from '#tools/commands/record'
import {
  runSessionCommand84,
  sessionCleanEnv84,
  sessionPoll84,
  sessionSend84,
  sessionStart84,
  sessionStop84,
} from '#tools/commands/shell'
import type { ToolCallRun } from '#tools/native'
import { commandTools } from '#tools/native/commands'
import { freshState } from '../../../tests/support/fresh-state'

const relay = 'https://relay.example'
const node = 'https://a.example'
/**
 * An idle shell with nothing unread: `next` equals `total` and `idle` is true, so a poll that gets
 * this ends after one read. Tests spread it and override only what matters to them.
 */
const shows = { ok: true, out: '', next: 0, total: 0, exitCode: null, exited: false, idle: true, cwd: '/home/chat' }

type Answer = object | number | 'down' | 'silent' | 'slow'
/** What each server answers, by the last word of the path; the last of several answers stays. */
let answers: Record<string, Answer[]>
let asked: string[]

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
  localStorage.clear()
  answers = { [`${node} start`]: [{ ok: true, cwd: '/home/chat' }], [`${node} output`]: [shows] }
  asked = []
  vi.stubGlobal('fetch', (address: string, { body, signal }: RequestInit = {}) => {
    const { origin, pathname } = new URL(address)
    // A copy of what is known of each shell.
    if (pathname.endsWith('/sessions')) return Promise.resolve(Response.json({ ok: true }))
    // The query isn't part of `pathname`, so reads from different offsets share one key ending in
    // `output`.
    const key = `${origin} ${pathname.split('/').at(-1)}`
    // Trimming removes the newline that `sessionSend84` appends to a command, and the trailing
    // space when a body has no `data`.
    asked.push(body ? `${key} ${JSON.parse(String(body)).data ?? ''}`.trim() : key)
    // Without an entry the node accepts the request and any other server gives 404, so `input` and
    // `stop` need no setup.
    const list = answers[key] ?? [origin === node ? { ok: true } : 404]
    const answer = list.length > 1 ? list.shift()! : list[0]!
    if (answer === 'down') return Promise.reject(new TypeError('Failed to fetch'))
    if (answer === 'silent') {
      // Settles only when the caller aborts, so this answer exercises the caller's own time limit.
      return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
    }
    if (answer === 'slow') return pause(20_000).then(() => Response.json({ ok: true, cwd: '/home/chat' }))
    return Promise.resolve(typeof answer === 'number' ? new Response('', { status: answer }) : Response.json(answer))
  })
  useDeployment({ relay, token: 'c0ffee', origin: '', liveView: '' })
  // A node has to be listed here and have sessions enabled in its health before a shell can be
  // placed on it.
  fleet.live = [node]
  fleet.health = { [node]: { ok: true, sessions: { enabled: true } } }
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a command opens the shell of its chat, and the next one finds it open', async () => {
  // The first reply ends at 2 of 4, so the poll reads on at once without pausing. That is why this
  // test needs no timer advance.
  answers[`${node} output`] = [
    { ...shows, out: 'a\n', next: 2, total: 4, idle: false },
    { ...shows, out: 'b\n', next: 4, total: 4, exitCode: 0 },
  ]
  expect(await runSessionCommand84('c1', 'ls')).toMatchObject({ ok: true, out: 'a\nb\n', code: 0, stillRunning: false })
  expect(asked).toEqual([`${node} start`, `${node} input ls`, `${node} output`, `${node} output`])
  expect(sessionGet84('c1')).toMatchObject({
    history: ['ls'],
    offset: 4,
    lastOutput: 'a\nb\n',
    nodeLabel: 'the a.example node',
  })
  expect(await sessionStart84('c1')).toMatchObject({ existing: true })
})

test.each([
  ['', 'There is no command to send.'],
  ['sudo ls', /^Not run: .*privilege escalation is never run/],
  ['echo a; ls > /dev/sda', /^Not run: /],
  ['x'.repeat(5000), 'Not run: this command is too long to send.'],
])('%.20j is not sent', async (command, reason) => {
  // The shell must be open first: the length check comes after the check for a live shell, so the
  // long command would otherwise fail for lack of one.
  await sessionStart84('c1')
  asked = []
  expect(await sessionSend84('c1', command)).toMatchObject({ ok: false, reason: expect.stringMatching(reason) })
  expect(asked).toEqual([])
})

// The tool call is the same in each row and only the user's message differs. Closing something
// else, or being told not to close it, has to leave the record in place.
test.each([
  ['close the shell', true],
  ['Schließ bitte die Shell', true],
  ['ferme le terminal', true],
  ['When does the shop close?', false],
  ['Don’t close it yet', false],
])('once others have had their say, a model ends the user’s shell behind “%s”: %s', async (text, isEnded) => {
  state.chats = { c1: newChat('Lakes', { messages: [{ role: 'user', content: text, ts: 1 }] }) }
  await sessionStart84('c1')
  const run = { chatId: 'c1', reachFor: () => [] } as unknown as ToolCallRun
  await commandTools.run_command!.run({ command: '', session: 'stop' }, run)
  expect(sessionGet84('c1') === null).toBe(isEnded)
})

test('a busy computer gets the time that a new shell takes there', async () => {
  answers[`${node} start`] = ['slow']
  const started = sessionStart84('c1')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await started).toMatchObject({ ok: true })
  expect(asked).toEqual([`${node} start`])
})

test('a server that is slow to confirm a command gets it once, and nobody else does', async () => {
  await sessionStart84('c1')
  const { sessionId } = sessionGet84('c1')!
  answers[`${node} input`] = ['silent']
  asked = []
  const sent = sessionSend84('c1', 'make')
  // Long enough for the wait for a confirmation to run out. The command may have arrived, so it is
  // neither repeated nor answered with a new shell, which could run it twice.
  await vi.advanceTimersByTimeAsync(6000)
  expect(await sent).toMatchObject({ error: 'runfail', reason: expect.stringContaining('look at its output') })
  expect([asked, sessionGet84('c1')?.sessionId]).toEqual([[`${node} input make`], sessionId])
})

test('a lost shell is begun anew and says so, and the command waits until it is sent again', async () => {
  await sessionStart84('c1')
  answers[`${node} input`] = [{ ok: false, error: 'nosession' }]
  expect(await sessionSend84('c1', 'ls')).toMatchObject({
    error: 'rehydrated',
    reason: 'The shell restarted on a new box — send the command again.',
    session: { restarted: true, prevNode: node, cwd: '/home/chat' },
  })
  // The new shell was started, but the command was not passed on to it.
  expect(asked.filter((one) => one.includes('input'))).toHaveLength(1)
  const session = sessionGet84('c1')!
  const first = shellTold([], { session })
  expect(first).toMatchObject({ running: true, restarted: true })
  // The record still says `restarted`, but a message that has already told of this restart keeps
  // it from being announced again.
  const before = [{ role: 'assistant', content: '', ts: 1, session84: first }] as const
  expect(shellTold(before, { session })).toMatchObject({ running: true, restarted: false })
})

test('a shell that is stopped while it is read stays stopped', async () => {
  await sessionStart84('c1')
  answers[`${node} output`] = [
    { ...shows, idle: false },
    { ok: false, error: 'nosession' },
  ]
  const polled = sessionPoll84('c1')
  // Lets the first read finish, so the stop falls into the one-second pause before the second.
  // That read finds the shell gone, and `restart` declines because the record was dropped.
  await vi.advanceTimersByTimeAsync(10)
  await sessionStop84('c1')
  await vi.advanceTimersByTimeAsync(2000)
  expect(await polled).toMatchObject({ ok: true, rehydrated: false })
  expect([sessionGet84('c1'), asked.filter((one) => one.endsWith('start'))]).toEqual([null, [`${node} start`]])
})

test('what was sent while the output was read stays in the history', async () => {
  await sessionStart84('c1')
  answers[`${node} output`] = [
    { ...shows, idle: false },
    { ...shows, next: 9, total: 9 },
  ]
  const polled = sessionPoll84('c1')
  await vi.advanceTimersByTimeAsync(10)
  // One more than the history cap of 50, so `echo 0` falls out. The poll merges its offset into
  // the record as stored at its end, not the one it began with, or these entries would be lost.
  for (let count = 0; count < 51; count += 1) await sessionSend84('c1', `echo ${count}`)
  await vi.advanceTimersByTimeAsync(2000)
  await polled
  const { history, offset } = sessionGet84('c1')!
  expect([history.length, history[0], offset]).toEqual([50, 'echo 1', 9])
})

test('a shell that has ended is gone; one that nobody reaches still runs, as far as is known', async () => {
  await sessionStart84('c1')
  answers[`${node} output`] = [{ ...shows, exited: true, exitCode: 3 }]
  expect(await sessionPoll84('c1')).toMatchObject({ exited: true, code: 3 })
  expect([sessionGet84('c1'), await sessionPoll84('c1')]).toMatchObject([null, { error: 'nosession' }])

  await sessionStart84('c2')
  // With reading and restarting both failing, the poll breaks off with `idle` still false, which
  // is reported as still running, and the record is kept.
  answers = { [`${node} output`]: ['down'], [`${node} start`]: ['down'], [`${relay} output`]: ['down'] }
  expect(await sessionPoll84('c2')).toMatchObject({ ok: true, out: '', stillRunning: true })
  await sessionStop84('c2')
  expect(sessionGet84('c2')).toBe(null)
})

test('long output is cut with a word on the rest', async () => {
  // One character over the cap of 20,000, the smallest output that gets cut.
  answers[`${node} output`] = [{ ...shows, out: 'x'.repeat(20_001), next: 20_001, total: 20_001, exitCode: 0 }]
  const { out } = await runSessionCommand84('c1', 'yes')
  expect(out).toBe(`${'x'.repeat(20_000)}\n…more output is still in the shell.`)
})

test('without a server for shells the user is told what can be done', async () => {
  fleet.health = {}
  expect(await sessionStart84('c1')).toMatchObject({
    error: 'noserver',
    reason: expect.stringContaining('run a command once'),
  })
})

test('the environment of a shell holds twenty names at most, and only what a shell takes', () => {
  // The first twenty entries are taken before bad names are dropped, so `1BAD` uses up a place and
  // 19 remain; no later name moves up.
  const given = Object.fromEntries(Array.from({ length: 25 }, (_, index) => [index === 2 ? '1BAD' : `N${index}`, null]))
  expect(Object.keys(sessionCleanEnv84(given))).toHaveLength(19)
  expect(sessionCleanEnv84({ A: null, B: 'x'.repeat(300), C: 7 })).toEqual({ A: '', B: 'x'.repeat(200), C: '7' })
  expect(sessionCleanEnv84('A=b')).toEqual({})
})

test('a record from elsewhere that is no shell counts as none', async () => {
  // The cast forces in a record with no session id or node, which `isLive` must reject before
  // anything is sent.
  sessionPut84('c1', { chatId: 'c1' } as never)
  expect(await sessionSend84('c1', 'ls')).toMatchObject({ error: 'nosession' })
})
