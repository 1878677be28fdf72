/*
 * Runs whole builds with a scripted model and checks what becomes of the job, its files and the
 * chat. Only the module that asks the model is mocked, and the hand-over is a spy; the run, the
 * lock and the job commands are the real ones. Before each test a chat with a planned job of two
 * files is set up, and a test bends it through `project`, `job` or a single model answer before it
 * starts the run. Runs can outlast the call that began them, so tests wait for the status or for
 * the lock to open.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { r6ParkedPark20 } from '#builder/finished/changes-of-build'
import { setBuildHold20 } from '#builder/job/hold-builds'
import { jobCommand20 } from '#builder/job/job-orders'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { isBuilding } from '#builder/job/lock'
import { handleJobCommand20 } from '#builder/job/retry-and-stop'
import { r6FlowFor20 } from '#builder/job/sent-while-building'
import { seedTreeBuild } from '#builder/plan/builds-with-plan'
import { buildRunPass, buildStop } from '#builder/run-build'
import { buildCall } from '#builder/write/ask-model'
import { late } from '#core/late'
import type { Chat, TeamAgent } from '#core/records'
import { state } from '#core/state'
import { callsFor, type Project } from '../../tests/support/builder-model'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

// Vitest lifts this above the imports, so `run-build` already gets the mocked functions although
// it is imported further up.
vi.mock('#builder/write/ask-model', () => ({ buildCall: vi.fn(), buildCallPlan: vi.fn() }))
const calls = vi.mocked(buildCall)

/**
 * Made anew for each test. The model's answers hold on to the `project` object itself, so a test
 * has to change its fields; assigning another object to the variable would leave the model with
 * the old one.
 */
let chat: Chat
let job: BuildJob
let project: Project
const finish = vi.fn(async () => undefined)

beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  finish.mockClear()
  // The run hands a finished project over through this hook, so the spy shows whether and with
  // what that happened.
  late.postBuildCompletion = finish
  late.r6DrainInbox20 = async () => undefined
  // `script` is declared further down, which works because this is read only when a test starts.
  // The order of the keys becomes the order of the plan: app.js is written first, and several
  // tests count on that.
  const files = { 'app.js': script, 'index.html': '<!doctype html><script src="app.js"></script></html>' }
  project = { files }
  // A reset also drops one-time answers that an earlier test left unused, which a mere clear would
  // keep.
  calls.mockReset().mockImplementation(callsFor(project))
  chat = savedChat('c', ['Build a page', 'Yes'])
  chat.conv20 = { holdBuilds: false } as never
  const manifest = Object.keys(files).map((path) => ({ path }))
  job = { ...emptyJob(), jobId20: 'j1-x', specText20: 'A page', manifest, written20: {}, fileState20: {} }
  // The chat holds the same object as `job`, so the tests can read the outcome from the variable.
  // The run gets just the id 'c' and finds the chat through `state`.
  chat.buildJob = job
  state.chats.c = chat
  state.currentChatId = 'c'
})

/**
 * Sound as it is. Tests break it by adding ` +;`, which leaves an operator without its right side
 * and so doesn't parse.
 */
const script = "document.title = 'A page that greets whoever comes'"
/**
 * Leaves out the two messages with which the chat was saved, so that what remains was added during
 * the test.
 */
const said = () => chat.messages.slice(2).map(({ content }) => content)
/**
 * A message or a status can come before the run has let go of its lock. Waiting for that keeps a
 * run from reaching into the next step or the next test.
 */
const ended = () => vi.waitFor(() => expect(isBuilding(chat)).toBe(false))

test('a plan becomes a project that is looked over and handed over, once', async () => {
  // Both start before either has ended. One set of activity lines and one hand-over show that the
  // second call began no run of its own.
  await Promise.all([buildRunPass('c'), buildRunPass('c')])
  expect(job).toMatchObject({ status: 'done', files: project.files, ready75: { pass: true }, stop: false, current: '' })
  expect(job.activity?.map(({ text }) => text)).toEqual([
    'Build started',
    'Created app.js',
    'Created index.html',
    'Verified 2 files',
    'Run ended — done',
  ])
  expect(finish).toHaveBeenCalledExactlyOnceWith(chat, job)
  expect(isBuilding(chat)).toBe(false)
})

test('Stop in the middle keeps what is there, and "continue" writes the rest', async () => {
  let answer = (_text: string) => {}
  // Holds the first answer back until the test gives it, so that Stop comes while the model is
  // still being asked. Later calls get the usual answers again.
  calls.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  const running = buildRunPass('c')
  await vi.waitFor(() => expect(job.current).toBe('app.js'))
  r6FlowFor20('c')!.inbox.enqueue('Why is the sky blue?')
  buildStop('c')
  expect(job.notice).toContain('What you sent meanwhile waits')
  // A usable file, but it comes after the stop. It must not be taken, which is why the job still
  // has no files below.
  answer('### app.js\n```js\nlet late = 1\n```')
  await running
  expect([job.status, job.files]).toEqual(['paused', {}])
  for (const text of ['Continue building', 'weiter', 'Mach bitte weiter!', 'Continúa', '继续']) {
    expect(jobCommand20(text, chat)).toEqual({ kind: 'continue' })
  }
  // Returns before the build is through, hence the wait for the status in the next line.
  await handleJobCommand20({ kind: 'continue' }, chat)
  await vi.waitFor(() => expect(job.status).toBe('done'))
  await ended()
  expect(said()).toEqual(['Picking the build up where it stopped.'])
})

test('how a stopped build went stays in its chat when another takes its place', async () => {
  // Gives the story of the stopped build a message to be kept on: the details are looked for on
  // the last one.
  chat.messages.push({ role: 'assistant', content: 'Shall I?', ts: 1 })
  calls.mockImplementation(async (prompt) => {
    // By the time index.html is asked for, app.js is written, so the stopped build has one file to
    // tell of.
    if (prompt.includes('`index.html`')) buildStop('c')
    return callsFor(project)(prompt)
  })
  await buildRunPass('c')
  expect(chat.messages.at(-1)).not.toHaveProperty('details')
  // Putting a new plan in place is what moves the story of the old build into the chat; before
  // that the message has no details.
  seedTreeBuild(chat, { files: ['a.js'], nameIt: null })
  expect(chat.messages.at(-1)?.details).toMatchObject({
    title: expect.stringMatching(/^Stopped after \d+s$/),
    text: '1. Writing files: app.js',
  })
})

test('a file that could not be written is tried once more by itself, and then waits for "retry"', async () => {
  // An empty answer counts as a service that couldn't be reached. Twelve of them outlast both the
  // run and the second try that it makes by itself.
  project.faults = { 'write app.js': Array.from({ length: 12 }, () => '') }
  await buildRunPass('c')
  await vi.waitFor(() => expect(said()).toHaveLength(1))
  await ended()
  // One try by itself and a single message: the first failure isn't reported, because the second
  // try was still to come.
  expect([job.status, job.autoRepairCount81, said()]).toEqual([
    'incomplete',
    1,
    ['Your app isn’t finished yet.\n\napp.js: The AI service could not be reached'],
  ])
  project.faults = {}
  await handleJobCommand20({ kind: 'retry' }, chat)
  await vi.waitFor(() => expect(job.status).toBe('done'))
  expect(said()).toContain('Retrying the 1 failed file — same job, same card above.')
})

test('a file that stays broken blocks the hand-over, and the user reads why', async () => {
  project.broken = { 'app.js': `${script} +;` }
  // The answer holds neither a file nor a patch, so no repair can come of it, however often it is
  // asked for.
  project.faults = { mend: Array.from({ length: 30 }, () => 'Sorry.') }
  await buildRunPass('c')
  await vi.waitFor(() => expect(said()).toHaveLength(1))
  // The middle is the parser's own wording, so it is left open.
  expect(said()[0]).toMatch(/^Your app isn’t finished yet\.\n\nIn app\.js: .*\n\nAll files are kept\.$/)
  await ended()
  expect(job).toMatchObject({ status: 'gate-blocked', files: { 'app.js': `${script} +;` } })
  expect(finish).not.toHaveBeenCalled()
})

test('files that nobody had a try left for are named, and have the first turn the next time', async () => {
  const paths = [...'abcdefg'].map((name) => `${name}.js`)
  const sound = Object.fromEntries(paths.map((path) => [path, script]))
  Object.assign(project, { files: sound, broken: Object.fromEntries(paths.map((path) => [path, `${script} +;`])) })
  // Six useless answers use up the six tries of the build. They went to a.js, b.js and c.js, so
  // the four files from d.js on had none. After that the model mends properly.
  project.faults = { mend: Array.from({ length: 6 }, () => 'Look at line 1.') }
  job.manifest = paths.map((path) => ({ path }))
  await buildRunPass('c')
  await ended()
  const line =
    'I used all 6 repair tries for this build, so these files are still broken and I left them as they are: d.js, e.js, f.js, g.js. Say the word and I will try again on them.'
  expect([said().length, said()[0]?.split('\n\n').at(-1)]).toEqual([1, line])
  await handleJobCommand20({ kind: 'retry' }, chat)
  // Since it helps now, the last one is mended without a further word.
  await vi.waitFor(() => expect([job.status, job.files]).toMatchObject(['done', sound]))
  const fixed = job.activity!.flatMap(({ text }) => /^Fixed (.+)/.exec(text)?.[1] ?? [])
  // All seven get mended, and the four that had no turn come first. They are sorted because their
  // order among themselves doesn't matter.
  expect([fixed.length, fixed.slice(0, 4).toSorted()]).toEqual([7, ['d.js', 'e.js', 'f.js', 'g.js']])
})

test('whoever waits for a file that an earlier run did not come to hears when it is there', async () => {
  const landed = vi.fn()
  // Leaves a callback for app.js before any run has begun; the run has to call it when the file is
  // there, and only once.
  r6ParkedPark20('c', 'app.js', landed)
  await buildRunPass('c')
  expect(landed).toHaveBeenCalledOnce()
})

test('a run that ends at the step limit of its agent says so, and "retry" writes the rest', async () => {
  // With one step the agent can't get through a plan of two files.
  const own = { id: 'own', name: 'Own', steps: 1 }
  state.teamAgents129 = [own as TeamAgent]
  chat.agent129 = 'own'
  await buildRunPass('c')
  await ended()
  expect(said()[0]).toContain('isn’t finished yet')
  // The agent keeps its limit, so the build gets done by starting again from what is there.
  await handleJobCommand20({ kind: 'retry' }, chat)
  await vi.waitFor(() => expect(job.status).toBe('done'))
})

test('a plan of more than a hundred files is written in one go', async () => {
  const files = Object.fromEntries(Array.from({ length: 130 }, (_, place) => [`part${place}.js`, script]))
  Object.assign(project, { files })
  // The plan was made from the two usual files, so it has to be replaced along with the project.
  // 130 files must get through without a message that asks the user to go on.
  job.manifest = Object.keys(files).map((path) => ({ path }))
  await buildRunPass('c')
  expect([job.status, job.files, said()]).toEqual(['done', expect.objectContaining(files), []])
})

const loading = (page: string) => `<!doctype html><html><link rel="stylesheet" href="style.css">${page}</html>`

test('files that the others need and nobody has planned are written too', async () => {
  const app = `import { greet } from './greet.js'\ngreet(document.title)`
  const greet = 'export const greet = (name) => console.log(name)'
  const page = loading('<script type="module" src="app.js"></script>')
  // The plan was already made from the first two files, so greet.js and style.css are known to the
  // model but not planned. The run has to find them through the import and the link.
  Object.assign(project.files, {
    'index.html': page,
    'app.js': app,
    'greet.js': greet,
    'style.css': 'p { color: red }',
  })
  await buildRunPass('c')
  expect(job).toMatchObject({ status: 'done', files: project.files })
  // The needed files are noticed as missing ones and written, not first reported to the model as a
  // fault in app.js or the page.
  expect(calls.mock.calls.filter(([prompt]) => prompt.includes('has a fault'))).toEqual([])
})

test('a page without its style sheet is handed over all the same', async () => {
  project.files['index.html'] = loading('<script src="app.js"></script>')
  // Neither writing nor mending ever brings the style sheet. Unlike a script that doesn't parse,
  // its lack leaves no failure behind and doesn't block the hand-over.
  project.faults = { 'write style.css': ['', '', ''], mend: Array.from({ length: 9 }, () => 'It looks fine to me.') }
  await buildRunPass('c')
  expect([job.status, Object.keys(job.files!), job.failures20]).toEqual(['done', ['app.js', 'index.html'], []])
})

test('a file that came along in the patch for another is not written again', async () => {
  // Both files are a single line, so one plus sign is enough to add each of them whole.
  const added = Object.entries(project.files).map(([path, text]) => `--- ${path}\n@@ add\n+${text}`)
  project.faults = { 'write app.js': [added.join('\n')] }
  await buildRunPass('c')
  expect(job).toMatchObject({ status: 'done', files: project.files })
  expect(calls.mock.calls.filter(([prompt]) => prompt.includes('Write ONLY the file'))).toHaveLength(1)
})

test('secrets and what the user ignores are never written, and hold nothing up', async () => {
  job.manifest!.push({ path: '.env' }, { path: 'node_modules/a.js' })
  await buildRunPass('c')
  // The list must match in full, so the path in node_modules is dropped without being listed,
  // while .env is named with its reason.
  expect(job).toMatchObject({ status: 'done', skipped20: [{ path: '.env', reason: 'POLICY_SETTINGS_FILE' }] })
  expect(Object.keys(job.files!)).toEqual(['app.js', 'index.html'])
})

test('an update that comes back nearly empty is not taken', async () => {
  // 572 characters, against 33 in the answer below: about six percent of the page would be left.
  const long = `<!doctype html>${'<p>Text</p>'.repeat(50)}</html>`
  Object.assign(job, {
    files: { 'app.js': '', 'index.html': long },
    retryOnly20: ['index.html'],
    iterateBackup: { 'index.html': long },
    iterateRequest: 'make it blue',
  } satisfies BuildJob)
  project.files['index.html'] = '<!doctype html><p>Blue</p></html>'
  await buildRunPass('c')
  // The earlier page stays, and the job notes which file was kept so.
  expect(job).toMatchObject({ files: { 'index.html': long }, gutKept93: ['index.html'] })
})

test.each(['stopped', 'not answered'])('a change that was %s is made when the build goes on', async (how) => {
  const before = { 'app.js': script.replace('greets', 'knows'), 'index.html': '<!doctype html><p>Hi</p></html>' }
  const manifest = Object.keys(before).map((path) => ({ path, seed: true as const }))
  const named = { retryOnly20: Object.keys(before), seedFiles: before, iterateBackup: before, iterateRequest: 'Greet' }
  // The files are a copy, so that what the run writes doesn't alter `before`, which serves as the
  // backup and as the expected state after a stop.
  Object.assign(job, { files: { ...before }, manifest, ...named } satisfies BuildJob)
  if (how === 'stopped') {
    calls.mockImplementationOnce(async () => {
      buildStop('c')
      return ''
    })
    await buildRunPass('c')
    expect([job.status, job.files]).toEqual(['paused', before])
    await handleJobCommand20({ kind: 'continue' }, chat)
  } else {
    // No command follows in this case: after three empty answers the build has to get to the
    // change by itself.
    project.faults = { edit: ['', '', ''] }
    await buildRunPass('c')
  }
  await vi.waitFor(() => expect([job.status, job.files]).toEqual(['done', project.files]))
  await ended()
})

test('"Try again" and "continue" promise nothing that can\'t begin, and a hold ends by the clock', async () => {
  Object.assign(job, { status: 'gate-blocked', hiddenFromChat20: true })
  setBuildHold20(chat, true)
  await handleJobCommand20({ kind: 'retry' }, chat)
  // Refused because of the hold: the status stays as it was, and the user reads the hold line
  // instead of a promise.
  expect([job.status, said()]).toEqual(['gate-blocked', [expect.stringMatching(/^Holding — nothing builds/)]])
  // An end that has already passed lifts the hold, without anybody saying so.
  chat.holdUntil20 = Date.now() - 1
  await handleJobCommand20({ kind: 'retry' }, chat)
  await vi.waitFor(() => expect(job.status).toBe('done'))
  expect([said()[1], job.hiddenFromChat20]).toEqual([
    'Repairing the build — fixing what failed and running the checks again.',
    false,
  ])
  await ended()
  Object.assign(job, { status: 'paused', authorised20: false })
  for (const kind of ['retry', 'continue'] as const) await handleJobCommand20({ kind }, chat)
  // Without the user's leave neither command starts anything, and each gets the same refusal. The
  // first two lines come from the steps above.
  expect([job.status, said().slice(2)]).toEqual(['paused', Array(2).fill(expect.stringMatching(/can no longer go on/))])
})

test('"Show the card" says so where there is none any more', async () => {
  for (const status of ['paused', 'gate-blocked'] as const) {
    job.status = status
    await handleJobCommand20({ kind: 'reopen' }, chat)
  }
  expect(said()).toEqual(['Card restored.', expect.stringMatching(/^It has no card any more\./)])
})

// "retri" and "retro" are both one letter away from "retry", but only the first is taken as a
// slip. A "don't" in front must not turn into the order that it forbids.
test.each([
  ['retry', 'retry'],
  ['Please retri it!', 'retry'],
  ['can you try again?', 'retry'],
  ['retry, thanks', 'retry'],
  ['Yes, try again', 'retry'],
  ['make it look retro', undefined],
  ["don't retry", undefined],
  ["don't continue", 'abandon'],
  ['hide that card', 'dismiss'],
  ['fix what failed', 'retry'],
  ['continue', undefined],
])('"%s" orders %s', (text, kind) => {
  job.status = 'gate-blocked'
  expect(jobCommand20(text, chat)?.kind).toBe(kind)
  // What failed is then something else.
  job.status = 'done'
  // Only the retry depends on something having failed; giving up and hiding the card still work on
  // a finished build.
  expect(jobCommand20(text, chat)?.kind).toBe(kind === 'retry' ? undefined : kind)
})

// These are the words that the hold lines of the seven languages quote, so this fails when a line
// and the parser drift apart.
test.each(['start building', 'bau es', 'constrúyelo', 'construis-le', 'costruiscilo', 'construa', '做吧'])(
  '"%s" ends a hold, as its line promises, unless a plan waits for its yes',
  (text) => {
    job.status = 'paused'
    expect(jobCommand20(text, chat)).toBeNull()
    setBuildHold20(chat, true)
    expect(jobCommand20(text, chat)).toEqual({ kind: 'continue' })
    // With a plan waiting, the same words are a yes to that plan, so they must not revive the old
    // build.
    chat.conv20!.stagedSpec20 = {} as never
    expect(jobCommand20(text, chat)).toBeNull()
  },
)

// Such phrases are everyday talk, so once the build is done they have to pass as ordinary
// messages.
test.each(['forget it', 'Close it.', 'hide that', 'drop it'])('"%s" means a build only while one waits', (text) => {
  job.status = 'paused'
  expect(jobCommand20(text, chat)).not.toBeNull()
  job.status = 'done'
  expect(jobCommand20(text, chat)).toBeNull()
})
