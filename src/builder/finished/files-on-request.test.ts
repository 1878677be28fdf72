/*
 * Asks for the files of a half-written build and checks what the chat, the job and the build lock
 * hold afterwards. The calls to the model are mocked and answer from a small finished project.
 * Writing a file goes on after serveFileAsk has returned, so those tests wait until the lock is
 * free before they look at the outcome. The tests at the end call pendingDeleteReply100 directly,
 * to see which replies to a question about deleting count as consent.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { transitionConversationState20 } from '#builder/conversation'
import { serveFileAsk } from '#builder/finished/files-on-request'
import { pendingDeleteReply100 } from '#builder/finished/pending-delete'
import { isToldLast } from '#builder/finished/project-at-hand'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { isBuilding, takeBuild } from '#builder/job/lock'
import { buildCall, buildCallPlan } from '#builder/write/ask-model'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { blobRegistry } from '#files/blobs'
import { callsFor, type Project } from '../../../tests/support/builder-model'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

// Vitest lifts this above the imports, so the builder's own modules get the mocked calls as well.
vi.mock('#builder/write/ask-model', () => ({ buildCall: vi.fn(), buildCallPlan: vi.fn() }))

const page = '<!doctype html><html><h1>Shop</h1><script src="app.js"></script></html>'
const script = "document.title = 'A shop for lamps'"
let chat: Chat
let job: BuildJob
let project: Project

beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  late.postBuildCompletion = async () => undefined
  late.r6DrainInbox20 = async () => undefined
  project = { files: { 'index.html': page, 'app.js': script } }
  const answer = callsFor(project)
  vi.mocked(buildCall).mockReset().mockImplementation(answer)
  vi.mocked(buildCallPlan).mockReset().mockImplementation(answer)
  chat = savedChat('c', ['Build a shop', 'Partly done'])
  const manifest = [{ path: 'index.html' }, { path: 'app.js' }]
  // index.html is there and app.js is only planned, which makes app.js the one missing file.
  const files = { 'index.html': page }
  job = { ...emptyJob(), jobId20: 'j1-x', status: 'partial', specText20: 'A shop', manifest, files }
  Object.assign(job, { fileState20: { 'index.html': 'succeeded' }, written20: { 'index.html': 1 } })
  chat.buildJob = job
  state.chats.c = chat
  state.currentChatId = 'c'
  transitionConversationState20(chat, { holdBuilds: false })
})

/**
 * The chat starts with two messages, which are left out here.
 */
const said = () => chat.messages.slice(2)
/**
 * The token is 1 after a single run and 2 where it was tried again, so this also shows that there
 * was no second run.
 */
const ended = () => vi.waitFor(() => expect([job.runToken83, isBuilding(chat)]).toEqual([1, false]))

test.each([
  ['the missing file', { type: 'missing', path: null, want: '' }],
  ['a planned file by its name', { type: 'file', path: null, want: 'App.js' }],
] as const)('%s is written and sent, and nothing else is touched', async (_, ask) => {
  await serveFileAsk(chat, job, ask)
  expect(said()[0]!.content).toBe('I am writing what is missing: **app.js**.')
  await ended()
  await vi.waitFor(() => expect(said().at(-1)!.fileName).toBe('app.js'))
  expect(await blobRegistry.get(said().at(-1)!.fileBlobUrl!)!.text()).toBe(script)
  // Only app.js was ordered, yet the plan must still list both files.
  expect(job).toMatchObject({
    status: 'done',
    files: project.files,
    manifest: [{ path: 'index.html' }, { path: 'app.js' }],
  })
  await serveFileAsk(chat, job, { type: 'missing', path: null, want: '' })
  expect(said().at(-1)!.content).toBe('No file is missing. The files are: index.html, app.js.')
})

test.each([
  ['deleted', { type: 'delete', path: 'index.html', want: 'index.html' }, []],
  ['renamed', { type: 'rename', path: 'index.html', want: 'index.html', to: 'home.html' }, ['home.html']],
] as const)('a file is %s once nothing is being built any more', async (_, ask, names) => {
  // Holding the lock by hand stands for a running build: the ask is answered, but the files stay
  // as they are until it is released.
  const release = await takeBuild(chat.id)
  await serveFileAsk(chat, job, ask)
  expect(said().at(-1)!.content).toBe('The build is still running — stop it first, then I can change its files.')
  expect(job.files).toEqual({ 'index.html': page })
  release!()
  await serveFileAsk(chat, job, ask)
  // The change takes the lock for itself and has to give it back, or no later build could begin.
  expect([Object.keys(job.files!), isBuilding(chat)]).toEqual([names, false])
})

test('a file that can’t be written is not said to be there', async () => {
  vi.mocked(buildCall).mockResolvedValue('')
  await serveFileAsk(chat, job, { type: 'missing', path: null, want: '' })
  // It is tried once more by itself.
  await vi.waitFor(() => expect([job.runToken83, isBuilding(chat)]).toEqual([2, false]))
  // The first message only announces the writing. A second one has to follow, and none may carry a
  // file.
  await vi.waitFor(() => expect(said().length).toBeGreaterThan(1))
  expect(said().some(({ fileName }) => fileName)).toBe(false)
  expect(job.files).toEqual({ 'index.html': page })
})

test('after a look at its files, the build is still what the chat speaks of', async () => {
  chat.messages.at(-1)!.buildDone = true
  await serveFileAsk(chat, job, { type: 'inventory', path: null, want: '' })
  await serveFileAsk(chat, job, { type: 'print', path: 'index.html', want: 'index.html' })
  expect(said()).toHaveLength(2)
  // Both answers come after the message that reported the build. serveFileAsk marks them as
  // belonging to it, so they don't push it out of the talk.
  expect(isToldLast(chat)).toBe(true)
})

test('what a file asks is asked by nobody here, once others have had their say', async () => {
  const shown = async () => {
    await serveFileAsk(chat, job, { type: 'print', path: 'index.html', want: 'index.html' })
    return chat.messages.at(-1)!.outsideText
  }
  expect(await shown()).toBeUndefined()
  // The same ask gets the mark only from here on, when the chat holds words of others.
  chat.othersRead = true
  expect(await shown()).toBe(true)
})

/**
 * The order of the candidates counts: a reply of 2 means main.css, and 3 means nothing.
 */
const several = { path: null, want: 'mabs.css', candidates: ['maps.css', 'main.css'] }
const single = { path: 'main.css', want: 'mian.css' }

// The columns are the open question, the reply, whether the question was asked last, and the
// outcome: a file to delete, "kept" for a refusal, or null when the reply is taken for neither. A
// bare "yes" can't choose between several files. A bare "2", "yes" or "no" counts only right after
// the question, while "yes 2" still counts later.
test.each([
  [several, 'yes', true, null],
  [several, 'yes 2', true, 'main.css'],
  [several, 'yes 2', false, 'main.css'],
  [several, '2.', true, 'main.css'],
  [several, '2', false, null],
  [several, '3', true, null],
  [several, 'MAIN.css', true, 'main.css'],
  [several, 'the file main.css please', true, 'main.css'],
  [several, 'yes, the 2 colours are nice', false, null],
  [several, 'is main.css the one with the header?', true, null],
  [several, 'no, not main.css', true, 'kept'],
  [several, 'Not that one', true, 'kept'],
  [several, 'now make the header blue', true, null],
  [single, 'yes', true, 'main.css'],
  [single, 'Ja, bitte', true, 'main.css'],
  [single, '是的', true, 'main.css'],
  [single, 'delete it', true, 'main.css'],
  [single, 'yes', false, null],
  [single, 'yes, but first show me what is in it', true, null],
  [single, 'nein', true, 'kept'],
  [single, 'no, make the title blue', true, null],
  [single, 'no', false, null],
  [single, 'thanks', true, null],
])('of %j "%s" deletes the right file or none (asked last: %s)', (pending, text, isLast, wanted) => {
  job.pendingDelete100 = { ...pending, at: Date.now() }
  const reply = pendingDeleteReply100(text, job, isLast)
  // A refusal is recognised by its type before its path is read, so one that names a file can't
  // pass for a deletion.
  expect(reply?.type === 'delete-cancel100' ? 'kept' : (reply?.path ?? null)).toBe(wanted)
})

test('after ten minutes nobody remembers the question', () => {
  // 660,000 ms are eleven minutes, one past the limit.
  job.pendingDelete100 = { ...single, at: Date.now() - 660_000 }
  // The reply is worked out first and the field read after it, so this shows that the call itself
  // has cleared the old question.
  expect([pendingDeleteReply100('yes', job), job.pendingDelete100]).toEqual([null, null])
})
