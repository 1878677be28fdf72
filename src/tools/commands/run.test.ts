/*
 * Drives a one-shot run from the permission question to its result, with fetch replaced by a stub.
 * Each test sets what the server answers and reads back what was sent, which also shows that a
 * refused command never got as far as the request. Time is faked, so a time-out passes without
 * waiting. The setup before each test renews the answer, the list of requests and the fleet.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { useDeployment } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { execBaseName20 } from '#tools/commands/place'
import { runInSandbox } from '#tools/commands/run'
import { freshState } from '../../../tests/support/fresh-state'

const relay = 'https://relay.example'
/**
 * With silent, the stubbed fetch stays pending until its signal aborts, so only a deadline or Stop
 * can end the run.
 */
let answer: object | 'silent'
let sent: { command: string; timeoutMs: number }[]

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
  sent = []
  answer = { ok: true, stdout: 'a', stderr: 'b', exitCode: 0 }
  vi.stubGlobal('fetch', (_: string, { body, signal }: RequestInit) => {
    // Recorded before the signal is looked at, so a request that was already aborted counts as
    // sent too.
    sent.push(JSON.parse(String(body)))
    signal?.throwIfAborted()
    if (answer !== 'silent') return Promise.resolve(Response.json(answer))
    return new Promise((__, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
  })
  useDeployment({ relay, token: 'c0ffee', origin: '', liveView: '' })
  Object.assign(fleet, { live: [], health: {} })
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a run gives its output and its exit status', async () => {
  // The limit of 12,345.9 is sent as 12,345, being below the server's cap of 15,000. From /home/u
  // the argument ../x leads to /home/x, hence the warning, which doesn't stop the run.
  const run = await runInSandbox('ls ../x', null, { baseDir: '/home/u', runId: 'tr20-x', timeoutMs: 12_345.9 })
  expect(run).toMatchObject({
    ok: true,
    out: 'ab',
    code: 0,
    truncated: false,
    outputPath: 'terminal-output/tr20-x.txt',
  })
  expect(run.warnings).toEqual([expect.stringContaining('references external directory ../x.')])
  expect(sent).toEqual([{ command: 'ls ../x', timeoutMs: 12_345 }])
})

test.each([
  [
    'exec disabled',
    { ok: false, error: 'exec disabled', reason: 'Install it.' },
    { error: 'disabled', reason: 'Install it.' },
  ],
  ['no exit status', { ok: false, stdout: 'x' }, { code: null, out: 'x' }],
  ['no record', [], { error: 'runfail', out: '' }],
  [
    'out of time',
    { ok: false, stdout: 'x', timedOut: true },
    {
      timedOut: true,
      out: expect.stringMatching(/^x\nCommand exceeded timeout of 15000 ms\..*in the open shell instead\.$/),
    },
  ],
])('the server says: %s', async (_, given, result) => {
  // No limit is passed, so the default of 30,000 applies. That is above the cap, which is why the
  // time-out row expects the advice about the open shell.
  answer = given
  expect(await runInSandbox('ls')).toMatchObject({ ok: false, ...result })
})

test('a run that nobody answers ends by its time, or by Stop', async () => {
  answer = 'silent'
  // Here the name late is the pending run and hides the import that the permission test uses.
  const late = runInSandbox('ls', null, { timeoutMs: 10_000 })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await late).toMatchObject({
    error: 'runfail',
    timedOut: true,
    out: expect.stringMatching(/of 10000 ms.*longer\.$/),
  })
  const stop = new AbortController()
  const stopped = runInSandbox('ls', stop)
  // Gives the run's awaited steps a chance to reach the request before Stop is pressed.
  await vi.advanceTimersByTimeAsync(10)
  stop.abort()
  expect(await stopped).toMatchObject({ error: 'runfail', cancelled: true, timedOut: false, out: '' })
  // The controller is already aborted here, and the run still resolves as cancelled instead of
  // throwing.
  expect(await runInSandbox('ls', stop)).toMatchObject({ cancelled: true })
})

test.each([
  ['ls 2>/dev/sda', /^Not run: /],
  ['rm -rf ~;ls', /^Not run: /],
  ['x'.repeat(5000), /^Not run: this command is too long to send\.$/],
])('%.20s is refused before anything is sent', async (command, out) => {
  // With no health known, the longest command sent as it is has 4000 characters, so the one of
  // 5000 can't go directly.
  expect(await runInSandbox(command)).toMatchObject({ error: 'blocked', out: expect.stringMatching(out) })
  expect(sent).toEqual([])
})

test('all of a command is searched for secrets, and a refusal sends nothing', async () => {
  const ask = vi.fn(async () => false)
  late.permAsk6 = ask
  // This makes 305 characters. The question must carry them all in shared, down to the trailing
  // space, since a shortened copy could hide a secret at the end.
  const command = `echo ${'long '.repeat(60)}`
  expect(await runInSandbox(command)).toMatchObject({ error: 'not allowed', out: '' })
  expect(ask.mock.calls[0]).toMatchObject([
    'e2b',
    expect.any(String),
    expect.any(String),
    undefined,
    { shared: command },
  ])
  expect(sent).toEqual([])
})

test('servers have names for people', () => {
  // The relay is recognised by its exact address. Other servers go by host name without the port,
  // and text that is no URL gets the general name.
  expect([relay, 'https://a.example:8443/relay', 'nowhere'].map(execBaseName20)).toEqual([
    'the Worker relay',
    'the a.example node',
    'the execution server',
  ])
})
