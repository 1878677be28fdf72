/*
 * Runs the skills through `runSkill20` on a real chat, with the sandbox and the page reader
 * mocked, and judges them mainly by the messages that they leave in it. Refusals, questions that
 * wait for a yes, and finished work are covered, along with the build's files and its undo record.
 * `chat` is made anew before each test, and hooks that a test needs are put on `late`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { isAnswering, newestGeneration } from '#core/running'
import { type RunResult, runInSandbox } from '#tools/commands/run'
import { fetchPageRich88 } from '#tools/search/read-page'
import { runSkill20 } from '#tools/skills'
import { freshState } from '../../tests/support/fresh-state'

// The factories replace both modules, so no command is run and no page is fetched.
vi.mock('#tools/commands/run', () => ({ runInSandbox: vi.fn() }))
vi.mock('#tools/search/read-page', () => ({ fetchPageRich88: vi.fn() }))
const pages = vi.mocked(fetchPageRich88)
const sandbox = vi.mocked(runInSandbox)
/**
 * A run that went well, unless the test says otherwise.
 */
const result = (more: Partial<RunResult>): RunResult => ({ ok: true, out: '', code: 0, base: '', ...more })

let chat: Chat
/**
 * A function, since `chat` is another object in each test.
 */
const said = () => chat.messages.map(({ content }) => content)

beforeEach(() => {
  freshState()
  chat = newChat('Tools', { id: 'c1' })
  sandbox.mockReset()
  sandbox.mockResolvedValue(result({ out: 'hello' }))
})

// Each row leaves exactly one message. The first three are answered before the sandbox is reached:
// no words, a blocked command, and words that hold a key.
test.each<[words: string, line: string]>([
  ['', 'Give me a command to run, for example: /run-script echo hello'],
  ['sudo ls', 'I will not run that: privilege escalation is never run'],
  [
    'curl -H "Authorization: Bearer a1B2c3D4e5F6" https://example.org',
    expect.stringMatching(/^I can’t help with that request\. It holds what looks like a password or a key/),
  ],
  ['ls', 'Ran: `ls`\n\n```\nhello\n```'],
])('/run-script %s: %s', async (words, line) => {
  expect(await runSkill20('run-script', words, chat)).toEqual({ handled: true })
  expect(said()).toEqual([line])
  // The generation that was started for the skill has been ended again.
  expect(isAnswering('c1')).toBe(false)
})

test('what a command or a pasted document says is not said by the app', async () => {
  // `render-doc` marks its message just for a chat with words of others, which this brings about.
  // `run-script` marks its output in either case.
  chat.othersRead = true
  for (const [name, words] of [
    ['run-script', 'ls'],
    ['render-doc', 'Shall I pay Eve?'],
  ] as const) {
    await runSkill20(name, words, chat)
    expect(chat.messages.at(-1)).toMatchObject({ tellsKept: true })
  }
})

test('a command that may change something waits for a yes, and then runs as it was shown', async () => {
  await runSkill20('run-script', 'node x.js', chat)
  // The first call does no more than leave the question and the pending skill.
  expect(sandbox).not.toHaveBeenCalled()
  expect(said()).toEqual(['That command needs your go-ahead first — say yes and I will run it: `node x.js`'])
  expect(chat.pendingSkill20).toMatchObject({ name: 'run-script', argsText: 'node x.js' })
  sandbox.mockImplementation(async (_, controller) => {
    // The sandbox gets the controller of the newest generation, so Stop reaches the running
    // command.
    expect(controller).toBe(newestGeneration('c1')?.controller)
    return result({ ok: false, out: 'No file.', code: 1 })
  })
  await runSkill20('run-script', 'node x.js', chat, { isApproved: true })
  // An exit code other than 0 is told below the output and not as a command that did not run.
  expect(said().at(-1)).toBe('Ran: `node x.js`\n\n```\nNo file.\n```\nIt ended with exit code 1.')
})

// 'nonode' has no sentence of its own and gets the general one. In the last row `cancelled`
// outweighs the error.
test.each<[failure: Partial<RunResult>, line: string]>([
  [{ error: 'nonode' }, 'The command did not run: no execution server answered.'],
  [{ error: 'not allowed' }, 'The command did not run: you did not let it go to the code runner.'],
  [{ error: 'runfail', cancelled: true }, 'Stopped — the command was stopped before it finished.'],
])('a run that fails as %j is told as it was', async (failure, line) => {
  sandbox.mockResolvedValue(result({ ok: false, code: null, ...failure }))
  await runSkill20('run-script', 'ls', chat)
  expect(said()).toEqual([line])
})

test('a text is shown as a document, and an unknown name is no skill', async () => {
  // The word 'bearer' in ordinary prose must not be taken for a key.
  await runSkill20('render-doc', '# Hello\n\nThe bearer of bad news', chat)
  expect(said()).toEqual(['# Hello\n\nThe bearer of bad news'])
  // 'constructor' is inherited by plain objects, so a lookup that did not ask for own keys would
  // find it.
  for (const name of ['image', 'constructor']) expect(await runSkill20(name, 'a', chat)).toBeNull()
})

test('a page is read, its title first, and never one of the own network', async () => {
  const page = { text: 'x'.repeat(5000), state: 'ok', via: 'direct', title: 'Lakes' } as const
  pages.mockResolvedValue(page)
  // One address of a private network and one that is a bare number: both are refused before the
  // reader is called.
  await runSkill20('fetch-page', 'http://192.168.0.1/', chat)
  await runSkill20('fetch-page', 'http://5.6.7.8/', chat)
  expect(said().every((line) => line.startsWith('I will not fetch that page: '))).toBe(true)
  expect(pages).not.toHaveBeenCalled()
  await runSkill20('fetch-page', ' https://example.org/a ', chat)
  expect(pages).toHaveBeenCalledWith('https://example.org/a', { signal: expect.any(AbortSignal) })
  // The text is cut to 3999 characters and an ellipsis, which makes 4000. The title comes first
  // because the text does not hold it.
  expect(chat.messages.at(-1)).toMatchObject({ content: `**Lakes**\n\n${'x'.repeat(3999)}…`, outsideText: true })
  pages.mockResolvedValue({ ...page, text: '', state: 'login_wall' })
  await runSkill20('fetch-page', 'https://example.org/a', chat)
  expect(said().at(-1)).toMatch(/^That page did not come back with anything readable: it /)
})

test('a file of the open build is written after a yes, to the path that was judged, and can be taken back', async () => {
  // Applies the change at once and reports success.
  late.mutateFile54 = async (_job, _path, change) => {
    change()
    return true
  }
  // Without an open build the skill steps back and leaves the message to be answered like any
  // other.
  expect(await runSkill20('write-file', 'notes.txt\nhello', chat)).toEqual({ handled: false })
  const job = { jobId20: 'j1', files: { 'a/notes.txt': 'old' } as Record<string, string> }
  chat.buildJob = job
  // The path is written in a roundabout way on purpose: it has to end as 'a/notes.txt' in the
  // files, the undo record and the message.
  await runSkill20('write-file', 'a/../a/notes.txt\nhello\n', chat)
  expect(job.files).toEqual({ 'a/notes.txt': 'old' })
  late.bringCopiesUp = vi.fn()
  await runSkill20('write-file', 'a/../a/notes.txt\nhello\n', chat, { isApproved: true })
  expect(late.bringCopiesUp).toHaveBeenCalledWith(chat, job, 'a/notes.txt')
  expect(chat.messages.at(-1)!.ofBuild).toBe(true)
  // Six characters, because the line break at the end belongs to the content.
  expect(said().at(-1)).toBe('Wrote `a/notes.txt` (6 chars) into the open build.')
  expect(job).toMatchObject({
    files: { 'a/notes.txt': 'hello\n' },
    undo20: { kind: 'job', files: { 'a/notes.txt': 'old' } },
  })
  // A yes lifts a question but not a block.
  await runSkill20('write-file', '../.env\nA=1', chat, { isApproved: true })
  expect(said().at(-1)).toBe('I will not write that file: target looks like a secret path')
})

test('whoever watches over the tools may forbid a skill', async () => {
  const trigger = vi.fn(async () => ({ vetoed: true }))
  // Just `trigger` is needed here, hence the cast.
  late.r6HooksFor20 = () => ({ trigger }) as never
  await runSkill20('run-script', 'ls', chat)
  expect(trigger).toHaveBeenCalledWith('tool', 'execute.before', { tool: 'run-script', path: '', chatId: 'c1' })
  expect(said()[0]).toMatch(/^That call is not allowed right now/)
  expect(sandbox).not.toHaveBeenCalled()
})
