/*
 * Checks the routes for commands and shells through an app made anew for each case, mostly by the
 * JSON they answer with. The settings decide whether commands run in a sandbox, on the host or not
 * at all, and a refusal carries its reason. The later tests are about who may ask: the client
 * token opens the routes, while the headers of a device decide whose records and files are found.
 * Shells answer in their own time, so their output is polled.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { deviceHeaders, localApp } from '../../tests/support/local-app'
import { readSettings } from '../settings'

afterEach(() => vi.unstubAllEnvs())

const health = async ({ ask }: ReturnType<typeof localApp>) => (await (await ask('/relay/health')).json()).sessions

test('without a sandbox there are no commands, and one sentence says how to get them', async () => {
  // The sandbox is started by way of `PATH`, so nothing is found here, whatever is installed. It
  // has to be set before the app is made, and helps only while no sandbox was proven in this
  // process, as `findSandbox` doesn't try again after that.
  vi.stubEnv('PATH', '/nowhere')
  vi.spyOn(console, 'warn').mockReturnValue()
  const app = localApp()
  // What else would help depends on the machine.
  const reason = expect.stringMatching(
    /^Commands are off: (?:install|start|let|run) .*, or start it with COMMANDS=host /,
  )
  expect(await health(app)).toMatchObject({ enabled: false, reason })
  const ran = await app.ask('/relay/exec', { body: { command: 'echo hello' } })
  // Both routes give the same reason, but each has its own word for the error.
  expect(await ran.json()).toEqual({ ok: false, error: 'exec disabled', reason })
  const started = await app.ask('/relay/api/sessions/start', { body: { sessionId: 'sess_0123456789', chatId: 'c' } })
  expect(await started.json()).toEqual({ ok: false, error: 'sessions_unavailable', reason })
})

test('whoever wants that runs commands without a sandbox, once or in a shell, and never for others on the network', async () => {
  vi.stubEnv('MODEL_KEY', 'of-the-server')
  const app = localApp({ COMMANDS: 'host' })
  expect(await health(app)).toMatchObject({ enabled: true, reason: '', sandbox: false })
  const run = async (command: string, timeoutMs = 15_000) =>
    (await app.ask('/relay/exec', { body: { command, timeoutMs } })).json()
  // Only `a` is printed: the key of the server doesn't get into the environment of a command. `ls
  // -A` adds nothing, so the folder starts out empty.
  expect(await run('echo "a$MODEL_KEY"; ls -A')).toMatchObject({
    ...{ ok: true, stdout: 'a\n', stderr: '', exitCode: 0, timedOut: false },
  })
  // The shell's own start counts, and takes a busy machine as long.
  await expect
    .poll(() => run('echo begun; sleep 20', 1000))
    .toMatchObject({ ok: false, stdout: 'begun\n', timedOut: true })

  const id = 'sess_0123456789abcdef'
  const ask = async (path: string, body?: object) => (await app.ask(`/relay/api/sessions/${path}`, { body })).json()
  // `no name` can't be the name of a shell variable, and it doesn't keep the shell from starting.
  expect(await ask('start', { sessionId: id, chatId: 'c1', env: { A: 'b', 'no name': 'x' } })).toMatchObject({
    ok: true,
  })
  await ask(`${id}/input`, { data: 'echo $A; exit 3\n' })
  // `b` and its line break are two characters, so `next` and `total` are both 2. The output can
  // still be read after the shell has ended with 3.
  await expect
    .poll(() => ask(`${id}/output?since=0`))
    .toMatchObject({ out: 'b\n', next: 2, total: 2, exitCode: 3, exited: true })
  // An ended shell takes no more input, and answers like one that never was.
  expect(await ask(`${id}/input`, { data: 'echo' })).toEqual({ ok: false, error: 'nosession' })
  expect(await ask('sess_unknown/output?since=0')).toEqual({ ok: false, error: 'nosession' })

  // `HOST` opens the server to the network. The same origin with `COMMANDS=host` but without
  // `HOST` has commands enabled, as the next test shows.
  const open = localApp({ COMMANDS: 'host', HOST: '0.0.0.0', APP_ORIGIN: 'https://vexora.example' })
  const refused = await open.ask('/relay/exec', { body: { command: 'id' } })
  expect(await refused.json()).toMatchObject({
    ok: false,
    reason: expect.stringContaining('only on the computer itself'),
  })
})

test('behind a public address commands are off until somebody wants them for everybody', async () => {
  const settings = { APP_ORIGIN: 'https://vexora.example' }
  expect(await health(localApp(settings))).toMatchObject({
    enabled: false,
    reason: expect.stringContaining('COMMANDS=sandbox'),
  })
  expect((await health(localApp({ ...settings, COMMANDS: 'host' }))).enabled).toBe(true)
  // An origin on localhost doesn't count as public, so the sandbox stays the default there.
  expect(readSettings({ APP_ORIGIN: 'http://localhost:8080' }).commands).toBe('sandbox')
  expect(() => readSettings({ COMMANDS: 'on' })).toThrow('COMMANDS has to be sandbox, host or off')
})

test('nobody runs anything without the client token', async () => {
  const { request } = localApp({ COMMANDS: 'host' })
  // The bodies are empty and the session was never started, yet the answer is 401: the token is
  // asked for before anything else matters.
  for (const path of ['exec', 'api/sessions/start', 'api/sessions/sess_0123456789/input']) {
    expect((await request(`/relay/${path}`, { method: 'POST', body: '{}' })).status).toBe(401)
  }
})

test('a device finds its own records of shells, and no other one does', async () => {
  const { ask } = localApp()
  const own = { 'X-Vexo-Install': 'ins_1', 'X-Vexo-Secret': 's1' }
  // The space in the id shows that it is decoded from the path, where it is written `c%201`.
  const record = { chatId: 'c 1', sessionId: 'sess_1', cwd: '/home/chat' }
  expect((await ask('/relay/api/sessions', { body: record })).status).toBe(401)
  expect((await ask('/relay/api/sessions', { body: record, headers: own })).ok).toBe(true)
  const read = async (headers: Record<string, string>) =>
    (await (await ask('/relay/api/sessions/c%201', { headers })).json()).session
  expect(await read(own)).toEqual(record)
  // A wrong secret gives `null`, just like a deleted record, so the answer doesn't tell that there
  // is one.
  expect(await read({ ...own, 'X-Vexo-Secret': 'guessed' })).toBe(null)
  await ask('/relay/api/sessions/c%201', { method: 'DELETE', headers: own })
  expect(await read(own)).toBe(null)
})

test('whoever knows the id of a chat has none of the files that its commands have made', async () => {
  const { ask } = localApp({ COMMANDS: 'host' })
  const post = async (name: string, path: string, body: object) =>
    (await ask(`/relay/api/sessions/${path}`, { headers: deviceHeaders(name), body })).json()
  // Starts a new shell for the same chat id each time, so only the device differs. `end` is
  // printed after `ls`, and once it is there the list is complete.
  const filesOf = async (name: string, sessionId: string, command = '') => {
    await post(name, 'start', { sessionId, chatId: 'c1' })
    await post(name, `${sessionId}/input`, { data: `${command}ls; echo end\n` })
    const output = async () =>
      (await ask(`/relay/api/sessions/${sessionId}/output?since=0`, { headers: deviceHeaders(name) })).json()
    await expect.poll(output).toMatchObject({ out: expect.stringContaining('end\n') })
    return (await output()).out
  }
  expect(await filesOf('own', 'sess_00000001', 'echo Beans > diary; ')).toBe('diary\nend\n')
  expect(await filesOf('lost', 'sess_00000002')).toBe('end\n')
  // Forgetting `c1` as one device leaves the files of the other, which its third shell still
  // finds.
  await post('lost', 'forget', { chatId: 'c1' })
  expect(await filesOf('own', 'sess_00000003')).toBe('diary\nend\n')
})
