/*
 * Runs the file writer against a fake model and checks both the text it returns and what it leaves
 * in the job. Each test starts from a fresh chat and job, sets the model's replies, calls
 * `buildOneFile`, then counts and reads the prompts that were sent. The number of prompts matters
 * as much as the text, since it shows whether a reply was accepted, continued or asked for anew.
 * Two tables near the end call the reply parsers directly, without a model.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { transitionConversationState20 } from '#builder/conversation'
import { type BuildJob, emptyJob, type PlannedEntry } from '#builder/job/job-record'
import { buildCall } from '#builder/write/ask-model'
import { extractBuiltFile, withRest } from '#builder/write/built-file'
import { buildOneFile } from '#builder/write/write-one-file'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { callsFor, cutOff, inProse, type Project } from '../../../tests/support/builder-model'
import { freshState } from '../../../tests/support/fresh-state'
import { savedChat } from '../../../tests/support/saved-state'

// Vitest lifts this above the imports, so the writer itself gets the fake `buildCall` and no test
// reaches a model.
vi.mock('#builder/write/ask-model', () => ({ buildCall: vi.fn() }))
const calls = vi.mocked(buildCall)
const prompts = () => calls.mock.calls.map(([prompt]) => prompt)

let chat: Chat
let job: BuildJob

// The reset drops the replies as well as the recorded calls, so every count of prompts starts from
// zero.
beforeEach(() => {
  freshState()
  calls.mockReset()
  chat = savedChat('c', ['Build a to-do list'])
  job = { ...emptyJob(), jobId20: 'j1-x', manifest: [{ path: 'index.html' }, { path: 'app.js' }] }
  chat.buildJob = job
  transitionConversationState20(chat, { holdBuilds: false })
  state.chats.c = chat
})

const files = { 'app.js': 'const items = []\nconst shown = items.filter(Boolean)\nconsole.log(shown)' }

/**
 * `project` is spread last, so a test that gives its own `files` replaces the default ones
 * altogether; `faults` are the replies that come before the good one.
 */
function write(project: Partial<Project>, entry: Partial<PlannedEntry> = {}, extra = {}): Promise<string | null> {
  calls.mockImplementation(callsFor({ files, ...project }))
  return buildOneFile(chat, job, { path: 'app.js', ...entry }, 'a to-do list', extra)
}

// The misspelt `data/itmes.json` is meant: the description asks for items.json, which isn't there,
// and the near name has to be offered instead. app.js is named too, but it is the file being
// written and gets no note of its own.
test('a file is written from what was asked for, what it builds on, and what the user has said meanwhile', async () => {
  job.files = { 'style.css': 'a {}\nb {}', 'data/itmes.json': '{}' }
  const desc = 'Uses style.css, items.json and app.js.'
  expect(await write({}, { desc }, { teamInstructions: 'Be brief.', steer: 'In blue.' })).toBe(files['app.js'])
  const [prompt] = prompts()
  // What the chat was called at first may be long out of date.
  expect(prompt).toContain('requirements):\na to-do list\n\nALL FILES')
  expect(prompt).toContain('ALL FILES IN THIS PROJECT: index.html, app.js\n\nWrite ONLY the file `app.js` now (Uses ')
  expect(prompt).toMatch(
    /ALREADY WRITTEN — style\.css .*:\]\n1: a \{\}\n2: b \{\}\n\n\[NOTE — items\.json is not in this/,
  )
  expect(prompt).toMatch(
    /did you mean data\/itmes\.json\?\]\n\n\[TEAM SETUP .*\]\nBe brief\.\n\n\[UPDATE .*\]\nIn blue\.$/,
  )
  expect(prompts()).toHaveLength(1)
})

test.each([
  ['nothing', [''], 2],
  ['prose around it', [inProse], 1],
  ['prose alone', ['I can help with that! What shall it do?'], 2],
  ['half of it', [cutOff], 2],
])('a model that answers with %s is asked until the file is there', async (_, write54, count) => {
  expect(await write({ faults: { write: write54 } })).toBe(files['app.js'])
  expect(prompts()).toHaveLength(count)
  // A failure goes into the job when the whole loop has come to nothing, so a bad first answer
  // leaves no trace there.
  expect(job).not.toHaveProperty('failures20')
})

// One prompt proves that a closed block is taken however short it is. For `__init__.py` the result
// is the empty string, which is a finished file, so success has to be told from null and not by
// truthiness.
test.each([
  ['requirements.txt', 'flask'],
  ['shop/__init__.py', ''],
])('%s may hold only “%s”', async (path, text) => {
  calls.mockResolvedValue(`\`\`\`\n${text}\n\`\`\``)
  expect(await buildOneFile(chat, job, { path }, 'a shop')).toBe(text)
  expect(prompts()).toHaveLength(1)
})

/**
 * Four bad answers outlast the three attempts, so no good reply can slip in at the end.
 */
const bad = (text: string) => ({ faults: { write: [text, text, text, text] } })

// A blank reply counts as no answer from the provider, while prose without a file counts as an
// unusable one. The 12 characters in the detail are the length of the spec, “a to-do list”.
test.each([
  ['', 'provider_unreachable', 'no provider produced a response'],
  ['I cannot show code.', 'truncated', 'empty or unusable generation'],
])('three answers like "%s" are a failure that can be tried again', async (text, code, reason) => {
  expect(await write(bad(text))).toBeNull()
  expect(prompts()).toHaveLength(3)
  const detail = `The write_file call failed (${reason}). What was attempted (12 chars): a to-do list`
  expect(job.failures20).toMatchObject([{ path: 'app.js', code, retryable: true, attempts: 3, detail }])
})

// The model rejects every time, and `retryable` is what the job is told for later; it doesn't
// shorten the loop.
test.each([
  ['status 429: Too Many Requests', 'rate_limit', true],
  ['Request aborted', 'provider_timeout', true],
  ['invalid API key', 'credentials_missing', false],
  ['declined by the content policy', 'provider_refusal', false],
  ['socket hang up', 'provider_unreachable', true],
])('a call that fails with "%s" is told as %s', async (message, code, retryable) => {
  calls.mockRejectedValue(new Error(message))
  expect(await buildOneFile(chat, job, { path: 'app.js' }, '')).toBeNull()
  expect(job.failures20).toMatchObject([{ code, retryable }])
})

// Changing `gen20` during the call makes the run unwanted. The reply that still arrives is
// complete, yet it must be dropped without a second call and without a failure.
test('what was stopped is neither written nor a failure', async () => {
  calls.mockImplementation(async () => {
    job.gen20 = 1
    return '```\nconst late = true\n```'
  })
  expect(await buildOneFile(chat, job, { path: 'app.js' }, '')).toBeNull()
  expect(prompts()).toHaveLength(1)
  expect(job).toMatchObject({ gen20: 1, files: {} })
  expect(job.failures20).toBeUndefined()
})

test('the package file costs no call', async () => {
  expect(await write({}, { path: 'package.json', generated: 'package' })).toContain('"start": "node ')
  expect(calls).not.toHaveBeenCalled()
})

// The row with null is the counterpart: an ordinary page gets no extra text, so its prompt ends
// with the last sentence of the standard one.
test.each([
  ['costs.workbook.spec.json', 'COUNTA'],
  ['pitch.deck.spec.json', 'removedSlideIds'],
  ['letter.document.spec.json', 'heading'],
  ['report.src/index.html', 'becomes a PDF'],
  ['src/index.html', null],
])('whoever writes %s is told of %s', async (path, word) => {
  await write({ files: { [path]: '{"title": "Tea"}' } }, { path })
  if (word) expect(prompts()[0]).toContain(word)
  else expect(prompts()[0]).toMatch(/files that appear in the ALL FILES list above\.$/)
})

// The patch names two files: the new text of app.js is returned, while index.html is changed in
// the job directly. The log counts both, one line added in each and one removed from index.html,
// hence +2/−1.
test('a patch of the project in place of the file is done, in the files that the build may write', async () => {
  job.files = { 'index.html': '<p>Hello</p>' }
  const patch = '--- app.js\n@@ add\n+const items = []\n--- index.html\n@@ update\n-<p>Hello</p>\n+<p>Hi</p>'
  expect(await write({ faults: { write: [patch] } })).toBe('const items = []')
  expect(job.files).toMatchObject({ 'index.html': '<p>Hi</p>' })
  expect(job.activity?.at(-1)?.text).toBe('Edit app.js: +2/−1')
})

/**
 * This also puts the text into the job, so it has to run before the writer does.
 */
const seeded = (text: string) => {
  job.seedFiles = { 'notes.txt': text }
  return { path: 'notes.txt', seed: true, desc: 'Greet Ann' } as const
}
/**
 * A line is 22 characters plus its number. Joined by line breaks, 1400 lines make 36,692
 * characters and 2000 make 52,892, which lie on either side of the limit for sending a file whole.
 */
const lines = (count: number) => Array.from({ length: count }, (_, place) => `This is line ${place + 1} of them.`)

test('a file of the user’s is changed as a whole while it is short', async () => {
  const text = lines(1400).join('\n')
  const now = text.replace('line 700 ', 'Ann ')
  expect(await write({ files: { 'notes.txt': now } }, seeded(text))).toBe(now)
  expect(prompts()[0]).toContain('\n1400: This is line 1400 of them.\n```')
})

test('a longer one is changed by a patch', async () => {
  const text = lines(2000).join('\n')
  const now = text.replace('line 700 ', 'Ann ')
  expect(await write({ files: { 'notes.txt': now } }, seeded(text))).toBe(now)
  expect(prompts()).toHaveLength(1)
  expect(job.truncated54).toEqual({ 'notes.txt': { sent: 45_000, total: text.length } })
})

// `later.js` is neither written nor in the plan of this job, and the single prompt shows that such
// an import doesn't get the change refused.
test('a long script may take in what is written after it', async () => {
  const text = lines(2000)
    .map((line) => `// ${line}`)
    .join('\n')
  const now = text.replace('// This is line 700 ', "import './later.js' // ")
  job.seedFiles = { 'big.js': text }
  job.files = { 'big.js': text }
  expect(await write({ files: { 'big.js': now } }, { path: 'big.js', seed: true })).toBe(now)
  expect(prompts()).toHaveLength(1)
})

test('where the patch does not come it is changed in parts, and never shortened', async () => {
  const text = `${lines(3500).join('\n')}\n`
  calls.mockImplementation(async (prompt) => {
    const part = /PART \d OF 3:\n```\n(.*?)\n```\n/s.exec(prompt)?.[1]
    return part
      ? `\`\`\`\n${part.replace('line 700 ', 'Ann ')}\n\`\`\``
      : 'Here is the whole file: ```\nshort file here\n```'
  })
  const entry = seeded(text)
  expect(await buildOneFile(chat, job, entry, '')).toBe(text.replace('line 700 ', 'Ann '))
  expect(prompts()).toHaveLength(4)

  // Now the second part fails. The three calls all belong to one attempt, and `attempts: 1` shows
  // that a refused change isn't started over.
  calls
    .mockReset()
    .mockResolvedValueOnce('')
    .mockResolvedValueOnce('```\nthis is part one\n```')
    .mockResolvedValue('Sorry.')
  expect(await buildOneFile(chat, job, entry, '')).toBeNull()
  expect(prompts()).toHaveLength(3)
  expect(job.failures20).toMatchObject([{ code: 'truncated', retryable: true, attempts: 1 }])
})

// The loop comes to the same warning on each attempt, yet the activity must show it once.
test('a file that is no text is left as it is', async () => {
  expect(await write({}, seeded('PK\0\0'))).toBeNull()
  expect(calls).not.toHaveBeenCalled()
  expect(job.activity?.map(({ text }) => text)).toEqual([expect.stringContaining('binary file')])
})

const readme = '# List\n```sh\nnpm start\n```\nThat is all.'

// Together the rows ask for an order of choice: a heading with the file's name wins, then a block
// marked with its language, then the longest, and the first of equals. So “b = 22” beats “a = 1”,
// but a short `a {}` under its own heading beats a longer b.css. A page marked as css is refused,
// and so is a tiny block that was never closed.
test.each([
  ['```js\na = 1\n```\nor\n```\nb = 22\n```', { content: 'b = 22', truncated: false }],
  ['```\none\n```\n```\ntwo\n```', { content: 'one', truncated: false }],
  [`\`\`\`md\n${readme}\n\`\`\``, { content: readme, truncated: false }],
  [`Run this:\n\`\`\`sh\nls\n\`\`\`\n\`\`\`js\nconst items = [`, { content: 'const items = [', truncated: true }],
  ['```js\nconst items = []```', { content: 'const items = []', truncated: false }],
  ['### b.css\n```\nb { color: red }\n```\n### a.css\n```\na {}\n```', { content: 'a {}', truncated: false }],
  ['```css\na {}\n```\nIn full:\n```css\na { color: red }\nb {', { content: 'a { color: red }\nb {', truncated: true }],
  [
    '**index.html**\n```html\n<p>Hello there</p>\n```\n**css/a.css:**\n```\na {}\n```',
    { content: 'a {}', truncated: false },
  ],
  ['```html\n<p>Hello there</p>\n```\n```css\na {}\n```\n```js\nlet a = 1\n```', { content: 'a {}', truncated: false }],
  ['```css\n<!doctype html><style>a {}</style>\n```', null],
  ['No code here.', null],
  ['```\nshort', null],
])('the file in %j is found', (reply, file) => {
  expect(extractBuiltFile(reply, 'a.css')).toEqual(file)
})

// The rest may start in the middle of a word, bring fences of its own, or repeat the line that was
// cut. Fences around it go, those that belong to the text stay, and a repeated beginning must not
// stand there twice.
test.each([
  ['def f():\n    ret', 'urn 1', 'def f():\n    return 1'],
  ['def f():\n', '    return 1\n```', 'def f():\n    return 1'],
  ['# List\n', '```sh\nls\n```\nDone.\n```\n', '# List\n```sh\nls\n```\nDone.'],
  ['let a', '```js\n = 1', 'let a = 1'],
  ['let a', ' = 1', 'let a = 1'],
  ['const shown = items.fil', '```js\nconst shown = items.filter(a)\n```', 'const shown = items.filter(a)'],
])('%j goes on with %j', (start, rest, whole) => {
  expect(withRest(start, rest)).toBe(whole)
})

// The diff leaves out the third line, though its header counts three, so that line has to come
// from the user's file.
test.each([
  ['with the numbers of its lines', '1: const items = []\n2: const shown = [1]\n3: console.log(shown)'],
  ['as a diff', '@@ -1,3 +1,3 @@\n const items = []\n-const shown = items.filter(Boolean)\n+const shown = [1]'],
])('a changed file that comes back %s is whole all the same', async (_, given) => {
  const before = files['app.js']
  job.seedFiles = { 'app.js': before }
  calls.mockResolvedValue(`### app.js\n\`\`\`\n${given}\n\`\`\``)
  const now = before.replace('items.filter(Boolean)', '[1]')
  expect(await buildOneFile(chat, job, { path: 'app.js', seed: true }, '')).toBe(now)
})
