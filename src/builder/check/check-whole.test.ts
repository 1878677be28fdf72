/*
 * Runs the whole check of a build on small invented projects and reads the outcome from the
 * returned value and from the job, which the pass changes in place. The model call is mocked, so
 * each test decides what a repair gets back, or shows that none was asked for. A fresh chat and
 * job are set up before each test, and the verify helper puts the files on that job before
 * starting the pass. The scope gate is reached through a late-bound slot that tests fill
 * themselves, and it is asked only when the job has requirements.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { buildVerifyPass, isAsChecked } from '#builder/check/check-whole'
import { fingerprint120 } from '#builder/check/repair-pool'
import { type BuildJob, emptyJob, type GateOutcome } from '#builder/job/job-record'
import { buildCall } from '#builder/write/ask-model'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { callsFor } from '../../../tests/support/builder-model'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

// Vitest lifts this above the imports, so the code under test gets the mock as well and no test
// reaches a real model.
vi.mock('#builder/write/ask-model', () => ({ buildCall: vi.fn() }))
const calls = vi.mocked(buildCall)

let chat: Chat
let job: BuildJob

beforeEach(() => {
  freshState()
  openPage()
  calls.mockReset()
  chat = savedChat('c', ['Build it'])
  // The chat holds this same object, so what the pass writes can be read from either one.
  job = { ...emptyJob(), jobId20: 'j1-x', status: 'building', written20: {} }
  chat.buildJob = job
  state.chats.c = chat
})

/**
 * The query has to be dropped before the name is looked up: app.js?v=2 is served by app.js.
 */
const page = '<!doctype html><html><script src="app.js?v=2"></script></html>'
const lines = () => job.activity?.map(({ text }) => text) ?? []
/**
 * Only the files are replaced. A second call within one test still finds the prints, the log and
 * the gate result that the first one left on the job.
 */
const verify = (files: Record<string, string>) => {
  job.files = files
  return buildVerifyPass(chat, job)
}

// The page and the script make the two checked files; .png and .txt come back as "no check".
// Without requirements the gate does not apply, which counts as a pass.
test('a sound project passes, and its pictures and notes are not counted', async () => {
  const { pass } = await verify({ 'index.html': page, 'app.js': 'let a', 'a.png': '', 'notes.txt': '' })
  expect(pass).toBe(true)
  expect(job).toMatchObject({ status: 'verifying', verifyChecked: 2, verifyPhase75: '', gateRequired20: false })
  expect(calls).not.toHaveBeenCalled()
})

// Of two pictures with one name, the second goes by "-2". Only the one that the page shows is
// stored, as bare base64, and this happens before the checks, so no repair is asked for.
test('a picture that was sent is put where a page shows it', async () => {
  const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
  const picture = { type: 'image/png', dataUrl: `data:image/png;base64,${dot}` }
  chat.messages[0]!.files = ['Our bread.png', 'unused.png', 'Our bread.png'].map((name) => ({ name, ...picture }))
  const { pass } = await verify({ 'index.html': '<!doctype html><html><img src="images/our-bread-2.png"></html>' })
  expect([pass, Object.keys(job.files!)]).toEqual([true, ['index.html', 'images/our-bread-2.png']])
  expect([job.files!['images/our-bread-2.png'], job.binaryFiles116]).toEqual([dot, { 'images/our-bread-2.png': true }])
  expect(calls).not.toHaveBeenCalled()
})

// The old text goes into the history before the repair replaces it, so a bad repair can be undone.
test('a broken file is mended, and keeps what it held', async () => {
  calls.mockImplementation(callsFor({ files: { 'app.js': 'let a = 1' } }))
  const { pass } = await verify({ 'index.html': page, 'app.js': 'let a = ;' })
  expect(pass).toBe(true)
  expect(job).toMatchObject({ files: { 'app.js': 'let a = 1' }, repairedFiles: ['app.js'], written20: { 'app.js': 1 } })
  expect(job.fileHistory20).toMatchObject({ 'app.js': [{ content: 'let a = ;', reason: 'before repair' }] })
  expect(lines()).toContain('Fixed app.js')
})

test('a page that names a file wrongly is mended', async () => {
  calls.mockImplementation(callsFor({ files: { 'index.html': page } }))
  const { pass } = await verify({ 'index.html': page.replace('app.js', 'script.js'), 'app.js': 'let a' })
  expect([pass, job.files!['index.html']]).toEqual([true, page])
  expect(calls.mock.calls[0]![0]).toContain('script.js?v=2 is loaded, but not in the project, which has app.js')
})

// Only tea.html and a.png are reported, since "/" counts as leading elsewhere. The mended page
// still shows a.png, yet the pass succeeds because such faults are slight.
test('links and pictures that lead nowhere are mended, and hold nothing up', async () => {
  const shop = '<!doctype html><html><a href="tea.html">Tea</a><a href="/">Home</a><img src="a.png"></html>'
  const mended = shop.replace('tea.html', '#tea')
  calls.mockImplementation(callsFor({ files: { 'index.html': mended } }))
  expect((await verify({ 'index.html': shop })).pass).toBe(true)
  expect([job.files!['index.html'], calls.mock.calls.length]).toEqual([mended, 1])
  expect(calls.mock.calls[0]![0]).toMatch(/links to tea\.html, which .* it shows a\.png, which/)
  // What could not be mended is not tried again with each change.
  expect((await verify({ 'index.html': mended, 'style.css': 'p {}' })).pass).toBe(true)
  expect(calls).toHaveBeenCalledTimes(1)
})

const seven = Object.fromEntries([...'abcdefg'].map((name) => [`${name}.js`, 'let a = ;']))

test('repairs have an end', async () => {
  calls.mockResolvedValue('Look at line 1.')
  // A copy is handed over, so that a write to the job's files could not also change the object
  // they are compared with below.
  const { pass, stillBad } = await verify({ ...seven })
  expect(pass).toBe(false)
  expect(stillBad.toSorted()).toEqual(Object.keys(seven))
  expect(calls).toHaveBeenCalledTimes(6)
  expect(job.files).toEqual(seven)
  // The limit is on attempts, not files: six calls are spent, and four files are given up. All
  // seven stay in stillBad with their text untouched.
  expect(job.repairBudgetExhausted54).toMatchObject({ attempted: 6, abandoned: ['d.js', 'e.js', 'f.js', 'g.js'] })
  expect(job.gateResult20?.runtime.reason).toBe('Syntax or interface checks failed; the scope gate did not run.')
})

test('what the user has stopped, what is as it failed before, and what nobody can read is left alone', async () => {
  calls.mockResolvedValue('Look at line 1.')
  // The print of b.js matches its present text, so asking again would send the same broken file.
  // Both files still count as bad, while Main.java is listed apart and does not.
  Object.assign(job, { stoppedParts116: ['a.js'], repairFingerprint120: { 'b.js': fingerprint120('let a = ;') } })
  const { stillBad } = await verify({ 'a.js': 'let a = ;', 'b.js': 'let a = ;', 'Main.java': 'class Main {}' })
  expect(stillBad).toEqual(['a.js', 'b.js'])
  expect(calls).not.toHaveBeenCalled()
  expect(job).toMatchObject({ unchangedArtifact120: ['b.js'], verifyUnsupported: [{ path: 'Main.java' }] })
  expect(job.repairFingerprint120).toBeNull()
})

test('what the user writes meanwhile stays', async () => {
  calls.mockImplementation(async (prompt) => {
    // This stands for a save while the model is answering. The repair was made for the older text,
    // so it must not overwrite the new one.
    job.files = { 'app.js': 'let mine' }
    return callsFor({ files: { 'app.js': 'let a = 1' } })(prompt)
  })
  expect((await verify({ 'app.js': 'let a = ;' })).pass).toBe(false)
  expect(job.files).toEqual({ 'app.js': 'let mine' })
  expect(job.verifyError120).toEqual({ 'app.js': 'the repair could not be written' })
})

test('a stopped run looks no further', async () => {
  const gate = vi.fn()
  late.verifyBuild20 = gate
  // The gate looks only at how many requirements there are, so one empty entry is enough to have
  // it asked.
  job.requirements20 = [{}] as never
  calls.mockImplementation(async () => {
    job.stop = true
    return ''
  })
  expect((await verify({ ...seven })).pass).toBe(false)
  // The stop is set during the first call, and up to three calls are tolerated, well below the six
  // that an unstopped run makes.
  expect(calls.mock.calls.length).toBeLessThanOrEqual(3)
  expect(chat.messages).toHaveLength(1)
  expect(gate).not.toHaveBeenCalled()
})

const outcome = (more: object): GateOutcome => ({
  pass: true,
  checklist: { pass: true, items: [{ status: 'pass' }], error: '' },
  runtime: { status: 'pass', items: [] },
  ...more,
})

test('the gate has the last word, where everything else is right', async () => {
  job.requirements20 = [{}] as never
  late.verifyBuild20 = vi.fn(async () => outcome({ pass: false }))
  calls.mockResolvedValue('')
  expect((await verify({ 'index.html': page })).pass).toBe(false)
  expect(lines()).toContain('Interface check: index.html refers to app.js?v=2, which is not in the project.')
  // The missing app.js already fails the page, so the gate is not asked. It gets its turn in the
  // next run, where the files are in order.
  expect(late.verifyBuild20).not.toHaveBeenCalled()
  expect((await verify({ 'app.js': 'let a' })).pass).toBe(false)
  expect(job.ready75).toMatchObject({ pass: false, approved: false, gen: 0 })
  late.verifyBuild20 = async () => outcome({})
  expect((await verify({ 'app.js': 'let a' })).pass).toBe(true)
  expect(job.ready75?.pass).toBe(true)
  // A gate that throws must not break the pass: the error becomes an outcome that did not pass,
  // with its message in the checklist.
  late.verifyBuild20 = async () => {
    throw new Error('no frame')
  }
  expect((await verify({ 'app.js': 'let a' })).checklist?.error).toBe('The build gate failed to run: no frame')
})

test('what was found of earlier files is not said of later ones', async () => {
  job.runtimeChecks20 = { status: 'pass', items: [], reason: '' }
  await verify({ 'a.js': 'let a' })
  expect(job.runtimeChecks20).toBeNull()
  // Set by hand because no gate ran here, and without it isAsChecked is false whatever the files
  // hold.
  job.ready75 = { pass: true, at: 1 }
  // A file added later has no print, so it changes nothing. A checked file with new text does.
  job.files = { ...job.files, '.env.example': 'KEY=' }
  expect(isAsChecked(job)).toBe(true)
  job.files['a.js'] = 'let b'
  expect(isAsChecked(job)).toBe(false)
})

// Documents are made after the repairs, so this failure goes straight to stillBad, under the name
// of the document and not of its description.
test('a document that could not be made is one more broken file', async () => {
  const spec = { ext: '.doc', blocks: [{ type: 'paragraph', text: 'Tea' }] }
  expect(await verify({ 'a.document.spec.json': JSON.stringify(spec) })).toMatchObject({
    pass: false,
    stillBad: [{ path: 'a.docx', err: expect.stringMatching(/^A \.doc file/) }],
  })
})

const about = (text = '{}') => JSON.parse(text)

// A main that leads nowhere gives way to an entry file that exists, while ./lib stays because it
// leads to lib/index.js. A start script or type that is already set is kept, and the export in
// web/app.js does not turn a server that uses require into a module.
test.each([
  [{ main: 'server.js' }, { 'index.js': '' }, { main: 'index.js', scripts: { start: 'node index.js' } }],
  [{ main: './lib' }, { 'lib/index.js': '' }, { main: './lib' }],
  [
    { main: 'a.js', scripts: { start: 'vite' } },
    { 'src/main.mjs': '' },
    { main: 'src/main.mjs', scripts: { start: 'vite' } },
  ],
  [{}, { 'index.js': 'import "fs"' }, { type: 'module' }],
  [{ type: 'commonjs' }, { 'index.js': 'import "fs"' }, { type: 'commonjs' }],
  [{}, { 'web/app.js': 'export const a = 1', 'server.js': 'require("fs")' }, {}],
])('a package file with %j beside %j becomes %j', async (before, files, after) => {
  // Everything lies in a subfolder, so the entry has to be found relative to the package file, not
  // to the root of the project.
  await verify({
    'app/package.json': JSON.stringify(before),
    ...Object.fromEntries(Object.entries(files).map(([path, text]) => [`app/${path}`, text])),
  })
  expect(about(job.files!['app/package.json'])).toEqual(after)
})
