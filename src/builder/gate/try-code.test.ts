// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { openGateShell, type Ran } from '#builder/gate/shell'
import { deriveInstallBuild116, tryCode } from '#builder/gate/try-code'

vi.mock('#builder/gate/shell', () => ({ openGateShell: vi.fn() }))
const close = vi.fn(async () => undefined)
let says: (command: string) => Ran

beforeEach(() => {
  close.mockClear()
  says = () => ({ code: 0, out: '' })
  vi.mocked(openGateShell).mockImplementation(async () => ({ run: async (command) => says(command), close }))
})

const about = (more: object) => ({ 'package.json': JSON.stringify({ name: 'a', ...more }) })

test.each([
  [about({ dependencies: { a: '1' } }), 'npm install', null],
  [
    { ...about({ dependencies: { a: '1' }, scripts: { build: 'x' } }), 'package-lock.json': '' },
    'npm ci',
    'npm run build',
  ],
  [about({ scripts: { start: 'node .' } }), undefined, undefined],
  [{ 'package.json': '{' }, 'npm install', null],
  [{ 'requirements.txt': '# none\n' }, undefined, undefined],
  [{ 'requirements.txt': 'flask' }, 'pip install -r requirements.txt', null],
  [{ 'sub/package.json': '{}', Makefile: '' }, null, 'make'],
] as [Record<string, string>, unknown, unknown][])('%j needs %s and %s', (files, install, build) => {
  const steps = deriveInstallBuild116({ files })
  expect([steps?.install, steps?.build]).toEqual([install, build])
})

const traceback = (error: string) =>
  `Traceback (most recent call last):\n  File "/home/chat/src/main.py", line 9, in <module>\n  File "/home/chat/src/util.py", line 3, in add\n${error}`

test.each<[string, Ran, string, string[]]>([
  ['ends well', { code: 0, out: 'Hello' }, 'pass', []],
  ['serves until it is stopped', { code: 124, out: 'Listening' }, 'pass', []],
  ['wants arguments', { code: 2, out: 'usage: main.py file' }, 'pass', []],
  ['asks its user', { code: 1, out: traceback('EOFError: EOF when reading a line') }, 'pass', []],
  ['wants a key', { code: 1, out: traceback("KeyError: 'BOT_TOKEN'") }, 'not-run', []],
  ['wants the web', { code: 1, out: traceback('socket.gaierror: Name or service not known') }, 'not-run', []],
  ['names what is not there', { code: 1, out: traceback("NameError: name 'b' is not defined") }, 'fail', ['util.py']],
  ['is cut off', { code: null, out: '' }, 'not-run', []],
  ['has no Python', { code: 127, out: 'python3: command not found' }, 'not-run', []],
])('a program that %s', async (_, ran, status, bad) => {
  says = (command) => (command.includes('python3 main.py') ? ran : { code: 0, out: '' })
  const tried = await tryCode({ files: { 'main.py': 'a', 'util.py': 'b' } })
  expect([tried.lane.status, tried.bad.map(({ path }) => path)]).toEqual([status, bad])
  expect(close).toHaveBeenCalledOnce()
})

test.each([
  ['npm error code E404\nnpm error 404 Not Found - GET https://registry.example/leftpadd', 'fail'],
  ['npm error code ENOTFOUND', 'not-run'],
  ['npm error code EACCES', 'not-run'],
])('packages that end with %j', async (out, status) => {
  says = (command) => (command === 'npm install' ? { code: 1, out } : { code: 0, out: '' })
  const files = { 'index.js': '', ...about({ dependencies: { leftpadd: '1' } }) }
  expect((await tryCode({ files })).lane.status).toBe(status)
})

test('without a sandbox nothing is started', async () => {
  vi.mocked(openGateShell).mockResolvedValue('The isolated code runner is unavailable.')
  const { lane } = await tryCode({ files: { 'main.py': 'a' } })
  expect(lane).toMatchObject({ status: 'not-run', reason: 'The isolated code runner is unavailable.' })
})
