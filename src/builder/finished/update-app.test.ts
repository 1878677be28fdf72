/*
 * Runs updates of a finished app from request to result, with a scripted model in place of the
 * real one, and then takes them back. A test sets the files that the model shall write, calls the
 * update helper and waits for the job to finish, since the helper returns once the run has begun.
 * The chat, job and project are shared variables, set up anew before each test. Handing over is
 * switched off by default, and tests about undo switch the real one on because undo relies on what
 * it records. The rest covers planning, waiting for another window, and updates that stop or never
 * start.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { transitionConversationState20 } from '#builder/conversation'
import { completionChain31, postBuildCompletion } from '#builder/delivery/finish'
import { buildZipName } from '#builder/delivery/zip'
import { revertMessage131, unrevertMessage131 } from '#builder/finished/revert'
import { undoLastEdit20 } from '#builder/finished/undo'
import { iterateBuild38, planIterate38 } from '#builder/finished/update-app'
import { jobCommand20 } from '#builder/job/job-orders'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { isBuilding } from '#builder/job/lock'
import { buildCall, buildCallPlan } from '#builder/write/ask-model'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { tend } from '#library/carry-out'
import { callsFor, type Project } from '../../../tests/support/builder-model'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

// Vitest moves this above the imports, so the code under test gets these mocks too.
vi.mock('#builder/write/ask-model', () => ({ buildCall: vi.fn(), buildCallPlan: vi.fn() }))

const page = '<!doctype html><html><h1>Shop</h1><script src="app.js"></script></html>'
const script = "document.title = 'A shop for lamps'"
let chat: Chat
let job: BuildJob
/**
 * What the scripted model writes. The answers are bound to this object in the setup, so a test
 * changes its files and must not assign a new project.
 */
let project: Project

beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  URL.createObjectURL = () => `blob:${crypto.randomUUID()}`
  vi.stubGlobal('fetch', async () => new Response('{"ok": false}', { status: 503 }))
  // Nothing is handed over unless a test puts the real function back, so most tests look at the
  // job alone.
  late.postBuildCompletion = async () => undefined
  late.r6DrainInbox20 = async () => undefined
  project = { files: { 'index.html': page, 'app.js': script } }
  const answer = callsFor(project)
  // The reset also drops fixed answers that an earlier test gave, which would otherwise carry
  // over.
  vi.mocked(buildCall).mockReset().mockImplementation(answer)
  vi.mocked(buildCallPlan).mockReset().mockImplementation(answer)
  chat = savedChat('c', ['Build a shop', 'Done'])
  // The files are copied, so that changing the project for the model's answer does not change the
  // finished app as well.
  job = { ...emptyJob(), jobId20: 'j1-x', status: 'done', specText20: 'A shop', files: { ...project.files } }
  chat.buildJob = job
  state.chats.c = chat
  state.currentChatId = 'c'
})

/**
 * Puts the request into the conversation as a pending update first, as iterateBuild38 is not meant
 * to start from its text alone. True means that the update has begun, false that it could not.
 */
function update(text: string): Promise<boolean> {
  const requirement = { claim_id: 'c9', claim: text, type: 'feature', polarity: 'POSITIVE' }
  const requirements = [{ ...requirement, source_message_id: 'm', quote: text }]
  transitionConversationState20(chat, { holdBuilds: false, pendingUpdate20: { text, requirements } })
  return iterateBuild38(chat, job, text)
}

/**
 * The job is already done before an update, so the status alone would pass at once. The run token
 * shows that a run took place.
 */
const done = () => vi.waitFor(() => expect([job.status, job.runToken83]).toEqual(['done', 1]))
/**
 * Leaves out the two messages the chat was set up with.
 */
const said = () => chat.messages.slice(2).map(({ content }) => content)

test('only the named file is written again, and the update can be taken back', async () => {
  project.files['app.js'] = "document.title = 'A shop for blue lamps'"
  expect(await update('make the title in app.js blue')).toBe(true)
  // The request names a file of the project, so the model isn't asked which files to change.
  expect(buildCallPlan).not.toHaveBeenCalled()
  await done()
  expect(job).toMatchObject({ jobKind20: 'update', manifest: [{ path: 'app.js', seed: true }], files: project.files })
  expect(job.fileHistory20?.['app.js']?.[0]).toMatchObject({ content: script })
  expect(buildZipName(chat, job)).toBe('shop.zip')
})

test('each change is handed over, and taken back in the same way, one after another', async () => {
  late.postBuildCompletion = postBuildCompletion
  job.projectName = 'shop'
  const [red, blue] = ['red', 'blue'].map((colour) => `document.title = 'A shop for ${colour} lamps'`)
  for (const text of [red!, blue!]) {
    project.files['app.js'] = text
    // The lengths are 39 and 40, which makes the two requests differ.
    await update(`make the title in app.js like ${text.length}`)
    await vi.waitFor(() => expect([job.completionPosted, job.files!['app.js']]).toEqual([true, text]))
    // The posted flag comes before the hand-over is over. Undo needs the build lock and would only
    // ask to stop the build if it were still held, so both the chain and the lock are waited for.
    await completionChain31.get('c')
    await vi.waitFor(() => expect(isBuilding(chat)).toBe(false))
  }
  expect(said()).toEqual(['Your shop is updated.\n\n[[ZIP]]', 'Your shop is updated.\n\n[[ZIP]]'])
  // Each undo uses up one step: from blue to red, then from red to the first script. The third
  // finds no step left.
  for (const text of [red, script]) {
    await undoLastEdit20(chat)
    expect(chat.messages.at(-1)).toMatchObject({
      content: expect.stringMatching(/^The last change is undone\./),
      buildDone: true,
      zipName: 'shop.zip',
      delivered: { files: { 'index.html': page, 'app.js': text } },
    })
    expect(job).toMatchObject({ status: 'done', completionPosted: true, files: { 'app.js': text } })
  }
  await undoLastEdit20(chat)
  expect(said().at(-1)).toMatch(/^There is nothing left to undo/)
})

test('in a temporary chat, an app that was undone can be had back', async () => {
  chat.ephemeral = true
  // Null means that the file did not exist before, so taking this step back empties the project.
  job.undo20 = { kind: 'job', files: { 'index.html': null, 'app.js': null } }
  const files = { ...job.files }
  await undoLastEdit20(chat)
  expect([job.files, chat.messages.at(-1)!.options104?.options]).toEqual([
    {},
    [expect.objectContaining({ label: 'Bring it back', order: { intent: 'undo' } })],
  ])
  // The undo before this kept the removed files as a new way back, so the same order now returns
  // them. Because the project was empty, the chat says that it is here again.
  await undoLastEdit20(chat)
  expect([job.files, said().at(-1)]).toEqual([files, 'Here it is again.\n\n[[ZIP]]'])
  // "Open the shop", after it was undone once more and while it is there
  await undoLastEdit20(chat)
  job.projectName = 'Lamp shop'
  // The first pass starts from the undone app, the second from the one just brought back. Both
  // must end with the same files and words.
  for (const way of ['open', 'show']) {
    expect(await tend(way, 'the lamp shop', '', chat)).toBe(true)
    expect([job.files, said().at(-1)]).toEqual([files, 'Here it is again.\n\n[[ZIP]]'])
  }
})

test('a change that names a file to read from is planned like any other', async () => {
  // The file named in the request is only part of the work: app.js has to change too, which only
  // the plan can tell.
  vi.mocked(buildCallPlan).mockResolvedValue('{"files":[{"path":"items.json"},{"path":"app.js"}]}')
  project.files = { ...project.files, 'items.json': '["Milk"]', 'app.js': "document.title = 'Milk'" }
  await update('Take the list from items.json and show it on the page')
  await done()
  expect(job.files).toEqual(project.files)
})

test('a change that names only a file outside of the project is planned, too', async () => {
  // The path leads out of the project, so it can't serve as the file to write, and the plan names
  // app.js instead.
  vi.mocked(buildCallPlan).mockResolvedValue('{"files":[{"path":"app.js"}]}')
  project.files['app.js'] = "document.title = 'A shop with styles'"
  expect(await update('Load the styles from ../style.css')).toBe(true)
  await done()
  expect(job.files).toEqual(project.files)
})

test('a named change is taken back with all that came after it, and so is going back itself', async () => {
  late.postBuildCompletion = postBuildCompletion
  const texts = ['header', 'phone', 'map'].map((what) => `document.title = 'A shop with a ${what}'`)
  for (const [at, what] of ['header', 'phone number', 'map'].entries()) {
    // The words of a change are read from the last user message before its result, so without this
    // one no change could be found by name.
    chat.messages.push({ role: 'user', content: `put a ${what} into app.js`, ts: Date.now() })
    project.files['app.js'] = texts[at]!
    await update(`put a ${what} into app.js`)
    await vi.waitFor(() => expect([job.completionPosted, job.files!['app.js']]).toEqual([true, texts[at]]))
    await completionChain31.get('c')
    await vi.waitFor(() => expect(isBuilding(chat)).toBe(false))
  }
  // The changes are header, phone number and map. The second is named, and its files from before
  // are those with the header alone, so the map goes as well.
  await undoLastEdit20(chat, 'go back to the version before the phone number')
  expect([job.files!['app.js'], said().at(-1)]).toEqual([
    texts[0],
    expect.stringMatching(/^It is again as it was before “put a phone number into app\.js”\./),
  ])
  // Going back was recorded as a step of its own, so undoing it returns to the map and not to some
  // earlier state.
  await undoLastEdit20(chat, 'undo that')
  expect(job.files!['app.js']).toBe(texts[2])

  // The first such message belongs to the header, so its snapshot holds the original script.
  const [first] = chat.messages.filter(({ buildUndo131 }) => buildUndo131)
  revertMessage131(chat, first!)
  expect(job.files!['app.js']).toBe(script)
  await undoLastEdit20(chat, 'undo that')
  expect(job.files!['app.js']).toBe(texts[2])
  // Reverting and coming back are two steps. Undoing the later one leads to the reverted files,
  // not to those from before both.
  revertMessage131(chat, first!)
  unrevertMessage131(chat, first!)
  await undoLastEdit20(chat, 'undo that')
  expect(job.files!['app.js']).toBe(script)
})

test('a change waits until another window has handed over the one before', async () => {
  // A finished build that is still to be handed over, which is what the update has to wait for.
  Object.assign(job, { ready75: { pass: true, at: 1 }, completionPosted: false })
  const changed = update('make the title in app.js blue')
  // The update is deliberately not awaited, as it can't go on until the flag is set below. No
  // request on the job after this pause shows that it still waits.
  await new Promise((later) => setTimeout(later, 150))
  expect(job.iterateRequest).toBeUndefined()
  job.completionPosted = true
  expect(await changed).toBe(true)
  await done()
})

test('“undo” after a stopped update drops that one alone, and nothing is left to go on with', async () => {
  const before = { 'index.html': page, 'app.js': script }
  // An older step that must survive. If undo took this one instead of the unfinished change,
  // app.js would read "older".
  const undo20 = { kind: 'job' as const, files: { 'app.js': 'older' } }
  Object.assign(job, { undo20, preIterate99: before, iterateRequest: 'make it blue', status: 'paused' })
  Object.assign(job, { specText20: 'make it blue', files: { ...before, 'app.js': 'half' } })
  await undoLastEdit20(chat)
  expect(job).toMatchObject({ files: before, undo20, status: 'done', iterateRequest: '' })
  expect(said().at(-1)).toMatch(/^The change that was not finished is undone/)
  // The request was emptied along with the change, so there is nothing to continue.
  expect(jobCommand20('continue', chat)).toBeNull()
})

test('a model that talks about the change is asked once more, and of one file it needn’t name any', async () => {
  const talk = 'Sure, I will make the heading blue for you!'
  // Only the first answer is talk. The second attempt gets the scripted plan, and the update goes
  // through.
  vi.mocked(buildCallPlan).mockResolvedValueOnce(talk)
  project.files['app.js'] = "document.title = 'A shop for blue lamps'"
  expect(await update('make the heading blue')).toBe(true)
  await done()
  const only = page.replace('<script src="app.js"></script>', '')
  const onePage = { files: { 'index.html': only } }
  vi.mocked(buildCallPlan).mockResolvedValue(talk)
  // If the model never gives a plan, a project with one file leaves no doubt about which is meant.
  // With two files the result stays empty.
  expect(await planIterate38(onePage, 'make the heading blue')).toEqual([{ path: 'index.html', desc: '' }])
  expect(await planIterate38({ files: project.files }, 'make the heading blue')).toEqual([])
  // A proper plan with no files is an answer in itself, so even a single file is left alone.
  vi.mocked(buildCallPlan).mockResolvedValue('{"files": []}')
  expect(await planIterate38(onePage, 'thanks')).toEqual([])
})

test('an update that can’t begin leaves the finished build as it was', async () => {
  // A deep copy, because the job is changed in place and would otherwise be compared with itself.
  const before = structuredClone(job)
  vi.mocked(buildCallPlan).mockResolvedValue('')
  expect(await update('make the button blue')).toBe(false)
  // The notice is the one thing that may differ after a failed start.
  expect(job).toEqual({ ...before, notice: expect.stringContaining('No model could be reached') })
  // This plan can be read, but neither path is accepted for writing, so the update doesn't begin
  // and the app keeps its description.
  vi.mocked(buildCallPlan).mockResolvedValue('{"files":[{"path":".env"},{"path":"logo.png"}]}')
  expect(await update('make the button blue')).toBe(false)
  expect(job.specText20).toBe('A shop')
  // What was asked for once is never ordered by another message.
  expect(await iterateBuild38(chat, job, 'thanks')).toBe(false)
})
