// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { HostedOutcome } from '#builder/delivery/hosted-page'
import { completionText, ledTo } from '#builder/delivery/message'
import { buildResult } from '#builder/delivery/result-buttons'
import { type Outline, openPage, type Trial } from '#builder/gate/open-page'
import { readBack116 } from '#builder/gate/read-back'
import { runFileSteps, safeTest } from '#builder/gate/steps'
import { verifyBuild20 } from '#builder/gate/try-and-mend'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { buildCall } from '#builder/write/ask-model'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { hasOneModel } from '#models/small-calls'
import { callOf, callsFor } from '../../../tests/support/builder-model'
import { freshState } from '../../../tests/support/fresh-state'
import { savedChat } from '../../../tests/support/saved-state'

// Only buildCall is replaced; the module's other exports stay real. The same goes for hasOneModel
// two lines below, while the module that opens pages is replaced as a whole.
vi.mock('#builder/write/ask-model', async (original) => ({ ...(await original<object>()), buildCall: vi.fn() }))
vi.mock('#builder/gate/open-page', () => ({ openPage: vi.fn() }))
vi.mock('#models/small-calls', async (original) => ({ ...(await original<object>()), hasOneModel: vi.fn() }))
const calls = vi.mocked(buildCall)
const opened = vi.mocked(openPage)

const outline: Outline = {
  ...{ title: 'List', headings: [], textLength: 4, textSample: 'List', images: 0, ids: ['list'] },
  ...{ shows: true, isHidden: false },
}
/**
 * A trial in which nothing went wrong. The cases below spread it and change just what they are
 * about.
 */
const sound: Trial = { outline, errors: [], atStart: 0, refused: [], steps: [] }
/**
 * One error in app.js that counts as raised at the start. `more` is spread last, so a case can set
 * atStart to 0 or exchange the errors themselves.
 */
const failing = (text: string, more: Partial<Trial> = {}): Trial => ({
  ...sound,
  ...{ errors: [{ text, file: 'app.js' }], atStart: 1 },
  ...more,
})

const page = '<!doctype html><html><body id="list">My list</body><script src="app.js"></script></html>'
/**
 * Also the state that a mended project has to come back to: the mocked model answers from these
 * files, and a test below compares the job with them.
 */
const files = { 'index.html': page, 'app.js': 'let a = 1' }
let chat: Chat
let job: BuildJob

// The ordinary case for each test: one model that answers properly, and a page that opens without
// errors. Tests override single answers after this.
beforeEach(() => {
  freshState()
  calls.mockReset().mockImplementation(callsFor({ files }))
  vi.mocked(hasOneModel).mockReturnValue(true)
  opened.mockReset().mockImplementation(async (_, todo) => {
    // Each step asked for is answered with ok, so the number of results matches the request. For
    // 'all' there is no list to answer.
    return { ...sound, steps: todo === 'all' ? [] : todo.map(() => ({ ok: true, detail: 'ok' })) }
  })
  chat = savedChat('c', ['Build it'])
  // The middle claim is empty. It gets no item, but the numbering is not closed up, which is why
  // the checklist has R1 and R3.
  const requirements20 = [{ claim: 'A to-do list' }, { claim: '' }, { claim: 'With categories' }] as never
  // The files are copied, as tests change job.files and the shared object must stay whole for the
  // next one.
  job = { ...emptyJob(), jobId20: 'j1-x', status: 'verifying', files: { ...files }, requirements20 }
  chat.buildJob = job
  state.chats.c = chat
})

/**
 * Turns the recorded prompts into short names in order, such as 'mend' and 'review'. The list
 * grows over a whole test unless the mock is reset.
 */
const asked = () => calls.mock.calls.map(([prompt]) => callOf(prompt))
const statuses = () => job.scopeChecklist20?.map(({ id, status }) => `${id} ${status}`)

test('a sound project costs one model one call, several a second opinion, and the next time none', async () => {
  const result = await verifyBuild20(chat, job)
  expect(result).toMatchObject({ pass: true, checklist: { pass: true }, runtime: { status: 'pass' } })
  expect([asked(), statuses()]).toEqual([['review'], ['R1 pass', 'R3 pass']])
  // The second run finds the checklist on the job, so the list of calls stays as it was.
  await verifyBuild20(chat, job)
  expect(asked()).toEqual(['review'])

  // Taking the checklist away forces a new review. With several models a cross-check follows it;
  // the first 'review' in the list below is still that of the first run.
  job.scopeChecklist20 = null
  vi.mocked(hasOneModel).mockReturnValue(false)
  await verifyBuild20(chat, job)
  expect(asked()).toEqual(['review', 'review', 'cross-check'])
})

// Whatever is wrong with the answer, the build passes while its checklist does not: a model's word
// alone holds nothing back. In 'half a list', R9 is an id that nobody asked about, and in the last
// case the quoted words stand nowhere in app.js.
test.each([
  ['no answer', '', 'The scope reviewer did not return a readable checklist.'],
  ['prose', 'It looks fine to me!', 'The scope reviewer did not return a readable checklist.'],
  ['half a list', '{"items": [null, {"id": "R9"}]}', 'The review says nothing about it.'],
  ['a foolish "fail"', '{"items": [{"id": "R1", "status": "fail", "reason": "Bad."}]}', 'Bad.'],
  [
    'invented words',
    '{"items": [{"id": "R1", "status": "pass", "file": "app.js", "evidence": "const everything = true"}]}',
    'The cited source evidence does not match the delivered file.',
  ],
])('%s of a model holds no sound project back, and is told', async (_, reply, reason) => {
  calls.mockResolvedValue(reply)
  expect(await verifyBuild20(chat, job)).toMatchObject({ pass: true, checklist: { pass: false } })
  expect(job.scopeChecklist20?.[0]).toMatchObject({ status: 'uncertain', reason })
  expect(job.activity?.at(0)?.text).toContain('Not confirmed: A to-do list')
})

test('a page that fails when it opens is mended in the file that fails, before a model is asked for anything else', async () => {
  // Only the first opening fails. Once the file is mended, the mock falls back to the sound page
  // from beforeEach.
  opened.mockResolvedValueOnce(failing('ReferenceError: b is not defined'))
  job.files!['app.js'] = 'let a = b'
  // index.html was repaired earlier. The newly mended file has to be added to the list and not
  // take its place.
  job.repairedFiles = ['index.html']
  expect(await verifyBuild20(chat, job)).toMatchObject({ pass: true })
  expect(asked()).toEqual(['mend', 'review'])
  expect(calls.mock.calls[0]![0]).toContain('ReferenceError: b is not defined. The page has the ids list.')
  expect([job.files, job.repairedFiles]).toEqual([files, ['index.html', 'app.js']])
})

// The page fails at each opening and the reply holds no code. The attempt is counted once, and no
// review is asked for, since the page already decides the result.
test('one that nobody can mend is held back with its reason, and no other round is begun', async () => {
  opened.mockResolvedValue(failing('TypeError: a is null'))
  calls.mockResolvedValue('Sorry.')
  const result = await verifyBuild20(chat, job)
  expect(result.pass).toBe(false)
  expect(result.runtime.reason).toBe('When the page is opened, its code fails in app.js: TypeError: a is null')
  expect([asked().filter((call) => call === 'review'), job.autoRepairCount81]).toEqual([[], 1])
})

test('an error on another page of a site is mended, and never holds up the site', async () => {
  job.files = { ...files, 'about.html': '<p>About</p><script src="app.js"></script>', 'plain.html': '<p>Plain</p>' }
  // The answers are used in order: the start page, which is opened without a page name, is sound,
  // and about.html fails. Later openings are sound again.
  opened.mockResolvedValueOnce(sound).mockResolvedValueOnce(failing('TypeError: a is null'))
  calls.mockResolvedValue('Sorry.')
  expect((await verifyBuild20(chat, job)).pass).toBe(true)
  expect(opened.mock.calls.slice(0, 2).map(([, , , page]) => page)).toEqual([undefined, 'about.html'])
  expect(asked()[0]).toBe('mend')
})

/**
 * A page that gave no answer at all, as opposed to one that opened and shows nothing.
 */
const noOutline = { outline: null, steps: null }
/**
 * An error that belongs to no file, which keeps it apart from those raised in app.js.
 */
const refusedSample = { text: 'SyntaxError: Unexpected token S', file: '' }
// The third column is the runtime status, and only 'fail' holds the build back. The two cases with
// atStart 0 differ: a SyntaxError without a hold on the build is let through, a missing function
// behind a button is not.
test.each<[string, Trial, string]>([
  ['without a frame', { ...sound, ...noOutline, isUnavailable: true }, 'not-run'],
  ['on a machine that is too busy', { ...sound, ...noOutline }, 'not-run'],
  ['that loads a library from elsewhere', failing('ReferenceError: Vue is not defined', { refused: ['x'] }), 'not-run'],
  ['with a database', failing("SecurityError: Failed to execute 'open' on 'IDBFactory'"), 'not-run'],
  ['that asks a server', failing('TypeError: Failed to fetch'), 'not-run'],
  ['in a browser that nobody looks at', { ...sound, outline: { ...outline, shows: false, isHidden: true } }, 'not-run'],
  ['with a careless observer', failing('ResizeObserver loop limit exceeded'), 'pass'],
  ['that refuses a sample', failing('SyntaxError: Unexpected token S', { atStart: 0 }), 'pass'],
  [
    'with a careless observer, that refuses a sample',
    failing('', { errors: [{ text: 'ResizeObserver loop', file: '' }, refusedSample] }),
    'pass',
  ],
  ['whose button calls nothing', failing('ReferenceError: add is not defined', { atStart: 0 }), 'fail'],
  ['that stays empty', { ...sound, outline: { ...outline, shows: false } }, 'fail'],
])('a page %s: %#', async (_, trial, status) => {
  // Each opening gives the same trial and the model answers with nothing, so no mending can change
  // the status that is tested.
  opened.mockResolvedValue(trial)
  calls.mockResolvedValue('')
  const { pass, runtime } = await verifyBuild20(chat, job)
  expect([runtime.status, pass]).toEqual([status, status !== 'fail'])
})

test('an app that needs a library from the web says that it wasn’t seen, and opens first in a tab of its own', async () => {
  opened.mockResolvedValue(
    failing('ReferenceError: Chart is not defined', { refused: ['https://cdn.example/chart.js'] }),
  )
  await verifyBuild20(chat, job)
  // The message is written for a finished job, so the fields of one are set by hand after the
  // checks.
  Object.assign(job, { ready75: { at: 1 }, status: 'done' })
  const address = 'http://127.0.0.1:3000/p/1'
  const hosted = { workerUrl: address } as HostedOutcome
  const content = completionText({ chat, job, said: '', request: '', changes: null, hosted })
  expect(content).toBe(
    `Your app is written. It loads parts from the web, so I couldn’t see all of it work here.\n\n[Open in a tab](${address}) [[ZIP]]`,
  )
  const message = { role: 'assistant', content, ts: 1, buildDone: true, isPage: true } satisfies Message
  // A function, since the text of the message changes twice below and the buttons are drawn from
  // it each time.
  const buttons = () => buildResult(message, { ...chat, messages: [message], buildJob: job })!.text
  expect(buttons()).not.toMatch(/primary[^>]*>Try it/)
  // With a new address the link is replaced in the text. With an empty one it goes altogether, and
  // then 'Try it' becomes the primary button, which it was not while the link led the way.
  message.content = ledTo(chat, content, `${address}2`)
  expect(message.content).toContain(`(${address}2) [[ZIP]]`)
  message.content = ledTo(chat, content, '')
  expect([message.content.endsWith('\n\n[[ZIP]]'), buttons()]).toEqual([
    true,
    expect.stringMatching(/primary[^>]*>Try it/),
  ])
})

test('of a page that never answers, the loops are looked at once, and the user is told', async () => {
  opened.mockResolvedValue({ ...sound, ...noOutline })
  // A loop without an end: n goes from 0 to 8 and stays there, so it is never 7. The file shows
  // why a mend is asked for although no error was reported.
  job.files!['app.js'] = 'let n = 0\nwhile (n !== 7) n = 8'
  // The mocked page stays silent after the mend as well. There is still just one request to mend,
  // and the build passes as not run, with isSilent kept for the message to the user.
  const { pass, runtime } = await verifyBuild20(chat, job)
  expect([pass, runtime.status, job.runtimeChecks20?.isSilent, asked()]).toEqual([
    true,
    'not-run',
    true,
    ['mend', 'review'],
  ])
  expect(calls.mock.calls[0]![0]).toContain('one of its loops may never end')
  job.ready75 = { at: 1 } as never
  expect(completionText({ chat, job, said: '', request: '', changes: null, hosted: null })).toMatch(
    /may hang\.\n\n\[\[ZIP/,
  )
})

test('a page that held up the browser is not opened again', async () => {
  // The id of this job is already noted as on trial before the check begins, as if an earlier
  // trial had not come to its end. That alone keeps the page from being opened.
  localStorage.setItem('vexora_page_on_trial', job.jobId20!)
  expect(await verifyBuild20(chat, job)).toMatchObject({ pass: true, runtime: { status: 'not-run' } })
  expect(opened).not.toHaveBeenCalled()
})

// A script in .jsx, a build script in package.json and a template with `{{ }}`: in each, the file
// as written is not yet what a browser would be given, so opening it would prove nothing.
test.each([
  { 'index.html': '<script type="module" src="/src/main.jsx"></script>', 'src/main.jsx': '<p />' },
  { 'index.html': page, 'app.js': "import 'three'", 'package.json': '{"scripts":{"build":"vite build"}}' },
  { 'templates/index.html': '<script>let a = {{ items | tojson }}</script>' },
])('a page that is made by something else is not judged by its file: %j', async (others) => {
  job.files = others as never
  expect(await verifyBuild20(chat, job)).toMatchObject({ pass: true, runtime: { status: 'not-run' } })
  expect(opened).not.toHaveBeenCalled()
})

test('what works in the files but not in the page is not confirmed', async () => {
  // The page itself is sound and only the proposed step fails. So the build passes, and the item
  // takes over the step's detail as its reason.
  opened.mockImplementation(async (_, todo) => ({
    ...sound,
    steps: todo === 'all' ? [] : [{ ok: false, detail: 'not visible: body' }],
  }))
  expect((await verifyBuild20(chat, job)).pass).toBe(true)
  expect(job.scopeChecklist20?.[0]).toMatchObject({ status: 'uncertain', reason: 'not visible: body' })
})

const shows = { action: 'assertVisible', selector: '#a' }
// The cases stand at the limits: 181 characters of selector are one too many, 20 steps are
// accepted and 21 are not. A click alone asserts nothing, a file step has no place in a browser
// test, and one bad step spoils the whole list.
test.each([
  [[shows], 'browser', true],
  [[{ action: 'click', selector: 'b' }], 'browser', false],
  [[{ ...shows, selector: 'a'.repeat(181) }], 'browser', false],
  [Array(20).fill(shows), 'browser', true],
  [Array(21).fill(shows), 'browser', false],
  [[shows, { action: 'assertFileExists', path: 'a.md' }], 'browser', false],
  [[{ action: 'assertFileExists', path: 'a.md' }], 'static', true],
  [[{ action: 'assertFileExists', path: 'b.md' }], 'static', false],
  [[shows, null], 'browser', false],
  [[shows, { action: 'toString' }], 'browser', false],
] as const)('the steps %j in a %s project: %s', (steps, mode, isSafe) => {
  // a.md is empty but present, and that is enough, since files are looked up by their path and not
  // by their content.
  expect(safeTest({ test: { steps } }, mode, { 'a.md': '' }) !== null).toBe(isSafe)
})

test('waits are held within two seconds', () => {
  // 0 counts as no wait given and becomes 250, 5000 is cut to 2000 and -3 raised to 0. The
  // assertion is added because a list of waits alone is refused; it passes through unchanged,
  // hence the undefined.
  const steps = [0, 5000, -3].map((ms) => ({ action: 'wait', ms }))
  expect(safeTest({ test: { steps: [...steps, shows] } }, 'browser')?.map(({ ms }) => ms)).toEqual([
    250,
    2000,
    0,
    undefined,
  ])
})

// 'Us' does stand within '## Usage', so a plain search would find it. Only the whole text after
// the signs counts.
test('a heading is the whole line', () => {
  const look = (text: string) =>
    runFileSteps({ files: { 'a.md': '# A\n## Usage\n' } }, [{ action: 'assertMarkdownHeading', path: 'a.md', text }]).ok
  expect([look('Usage'), look('Us')]).toEqual([true, false])
})

// The word counts as a placeholder in a comment, not as the text of a link, in a string or as the
// name of a class. An empty `__init__.py` is normal in Python, while another file that holds
// nothing but blanks is reported.
test.each([
  ['index.html', '<a href="#x">Todo</a><img src="a.png"><script>x.src = "b.png"</script>', []],
  ['app.js', '// TODO: the rest', ['app.js: placeholder or scratch content ("TODO").']],
  ['app.js', 'const list = "TODO"; class Todo {}', []],
  ['pkg/__init__.py', '', []],
  ['a.py', ' \n', ['a.py: the file is empty.']],
])('%s with %j is read back with %j', (path, text, issues) => {
  // a.png is added so that the image in the first case exists. b.png does not, but it is only set
  // by a script and raises no issue.
  expect(readBack116({ files: { [path]: text, 'a.png': 'x' } }).issues).toEqual(issues)
})
