/*
 * Drives the canvas as a user would: a chat with a build is put into the state, the canvas is
 * opened on a file, text is typed and saved, and the job's files, the undo steps and the notices
 * are read back. The tests also cover what competes with an edit by hand, such as a running build,
 * plan mode, another chat or documents made from the edited file. Saves and undos are
 * asynchronous, and some effects come only after a save has resolved, so these are waited for.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { r6MutationQueueFor20 } from '#agents/builds-in-step'
import { r6PlanModes20 } from '#agents/runtime-state'
import { closeCanvas20, openCanvas20, saveCanvas20 } from '#builder/canvas/canvas'
import { ensureConversationState20 } from '#builder/conversation'
import { fillShelf } from '#builder/delivery/finish'
import { copiedProject } from '#builder/delivery/project-of-fork'
import { serveBuildDelete99 } from '#builder/finished/files-on-request'
import { takeUp } from '#builder/finished/finished-builds'
import { undoLastEdit20 } from '#builder/finished/undo'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { newChat } from '#chats/new-chat'
import { forkChat129 } from '#chats/sharing/fork'
import { late } from '#core/late'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { byId } from '#kit/page'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
  closeCanvas20()
})

/**
 * A new object on each call, so that a job whose files are changed leaves the expected ones as
 * they were.
 */
const files = () => ({ 'index.html': '<h1>Beans</h1>', 'js/app.js': 'one' })

/**
 * Replaces all chats in the state, so a test that calls it twice must put the first chat back
 * itself. What is passed in wins over the defaults, and the returned job is the one in the chat,
 * where saves show up.
 */
function withBuild(job: BuildJob = {}) {
  const chat = newChat('Garden', { buildJob: { ...emptyJob(), jobId20: 'j1', status: 'done', files: files(), ...job } })
  Object.assign(state, { chats: { [chat.id]: chat }, currentChatId: chat.id })
  return { chat, job: chat.buildJob! }
}

const editor = () => byId<HTMLTextAreaElement>('canvasEditor20')
/**
 * Setting `value` from a script fires no event, so the canvas would not learn of the text without
 * this one.
 */
function type(text: string): void {
  editor().value = text
  editor().dispatchEvent(new Event('input'))
}
const press = (selector: string) => document.querySelector<HTMLElement>(selector)!.click()
const notices = () => Array.from(document.querySelectorAll('.notify-row20 > span'), ({ textContent }) => textContent)

test('files are shown, edited and saved, and the text from before can come back', async () => {
  const { chat, job } = withBuild({ manifest: [{ path: 'index.html' }], written20: {} })
  // The name is matched without regard to case or folder: "APP.js" opens `js/app.js`.
  expect(openCanvas20(chat, 'APP.js')).toBe(true)
  expect([byId('canvasTitle20').textContent, editor().value]).toEqual(['js/app.js', 'one'])
  type('two')
  press('[data-canvas-file="index.html"]')
  expect(editor().value).toBe('<h1>Beans</h1>')
  press('[data-canvas-file="js/app.js"]')
  expect(editor().value).toBe('two')
  expect(await saveCanvas20()).toBe(true)
  type('three')
  await saveCanvas20()
  // Two saves in a row make one undo step, which keeps the text from before the first: "one", not
  // "two". The user is also told only once.
  expect([job.files!['js/app.js'], job.undo20!.files, job.written20]).toEqual([
    'three',
    { 'js/app.js': 'one' },
    { 'js/app.js': 1 },
  ])
  expect(notices()).toEqual(['Saved js/app.js'])
})

test('an app that came from another chat is edited there like at home', async () => {
  Object.assign(late, { copiedProject: async (...given: Parameters<typeof copiedProject>) => copiedProject(...given) })
  URL.createObjectURL = () => 'blob:zip'
  const { chat: home } = withBuild({ completionPosted: true })
  const handed = { buildDone: true, buildJobId20: 'j1', delivered: { files: files(), at: 1 } } as const
  home.messages.push({ role: 'assistant', content: 'Your app is ready.', ts: 1, ...handed })
  // Puts the finished build on the shelf, from which `takeUp` gets its first entry below. The fork
  // gets its project by way of the chat instead, so both ways of copying are tried.
  fillShelf()
  const fork = state.chats[(await forkChat129(home.id))!]!
  const other = newChat('Quiz')
  state.chats[other.id] = other
  // A message was sent there before.
  ensureConversationState20(other)
  await takeUp(state.jobShelf20[0]!, other)
  for (const chat of [other, fork]) {
    openCanvas20(chat, 'js/app.js')
    type('two')
    expect([await saveCanvas20(), chat.buildJob!.files!['js/app.js']]).toEqual([true, 'two'])
  }
})

// A textarea gives its text with plain \n, so the save has to bring back the \r\n of the file.
// Otherwise a change to one line would alter every line.
test('a file from Windows is changed only where it was typed', async () => {
  const { chat, job } = withBuild({ files: { 'a.bat': 'one\r\ntwo\r\n' } })
  openCanvas20(chat, 'a.bat')
  type('one\n2\n')
  await saveCanvas20()
  expect([job.files!['a.bat'], editor().value]).toEqual(['one\r\n2\r\n', 'one\n2\n'])
})

test('an earlier version of a file is looked at, and comes back when it is saved', async () => {
  const { chat, job } = withBuild()
  openCanvas20(chat, 'js/app.js')
  const versions = byId<HTMLSelectElement>('canvasVersions')
  expect(versions.hidden).toBe(true)
  type('two')
  await saveCanvas20()
  expect([versions.hidden, versions.options.length]).toEqual([false, 2])
  versions.selectedIndex = 1
  versions.dispatchEvent(new Event('change'))
  // Choosing a version only fills the editor. The file stays "two" until the save.
  expect([editor().value, job.files!['js/app.js']]).toEqual(['one', 'two'])
  await saveCanvas20()
  expect(job.files!['js/app.js']).toBe('one')
})

test('“undo” takes back what was changed by hand, and only then the build', async () => {
  // `null` stands for a file that was not there before the build, so undoing the build removes
  // `index.html`. The edit by hand lies on top of this step and is taken back first.
  const { chat, job } = withBuild({ undo20: { kind: 'job', files: { 'index.html': null, 'js/app.js': 'zero' } } })
  openCanvas20(chat, 'js/app.js')
  type('two')
  await saveCanvas20()
  await undoLastEdit20(chat)
  expect(job.files).toEqual(files())
  paintNow()
  expect(editor().value).toBe('one')
  await undoLastEdit20(chat)
  expect(job.files).toEqual({ 'js/app.js': 'zero' })
})

test('a PDF follows the page that it is made of, and both go back together', async () => {
  const made = { 'tea.src/index.html': '<h1>Tea</h1>', 'tea.pdf': 'old' }
  const { chat, job } = withBuild({ files: { ...made }, binaryFiles116: { 'tea.pdf': true } })
  openCanvas20(chat, 'tea.src/index.html')
  type('<h1>Green tea</h1>')
  await saveCanvas20()
  // The PDF is made anew after the save has resolved, and is kept as base64, hence the wait and
  // `atob`.
  await vi.waitFor(() => expect(atob(job.files!['tea.pdf']!)).toMatch(/^%PDF-/))
  await undoLastEdit20(chat)
  expect(job.files).toEqual(made)
})

test('a description that is broken by hand leaves its document, and the user is told', async () => {
  const { chat, job } = withBuild({ files: { 'a.workbook.spec.json': '{}', 'a.xlsx': 'old' } })
  openCanvas20(chat, 'a.workbook.spec.json')
  // A lone brace is no valid JSON, so no workbook can be made from it. The edit itself is saved,
  // while the old document stays.
  type('{')
  await saveCanvas20()
  await vi.waitFor(() => expect(notices().join()).toContain('a.xlsx is still as it was before your edit.'))
  expect(job.files!['a.xlsx']).toBe('old')
})

test('what was deleted before a change by hand stays so when that is taken back', async () => {
  const { chat, job } = withBuild()
  await serveBuildDelete99(chat, job, { type: 'delete', path: 'index.html', want: 'index.html' })
  openCanvas20(chat, 'js/app.js')
  type('two')
  await saveCanvas20()
  await undoLastEdit20(chat)
  // The first undo restores the text alone. The deleted page returns only with the second, which
  // takes back the deletion.
  expect(job.files).toEqual({ 'js/app.js': 'one' })
  await undoLastEdit20(chat)
  expect(job.files).toEqual(files())
})

test('without a build nothing opens, and without files there is nothing to edit', () => {
  expect(openCanvas20(newChat('c'))).toBe(false)
  expect(byId('canvas20').hidden).toBe(true)
  expect(openCanvas20(withBuild({ files: {} }).chat)).toBe(true)
  expect([byId('canvasTitle20').textContent, byId('canvasFiles20').textContent]).toEqual(['Your app', 'No files yet.'])
})

// In the second case `new.js` is neither in the manifest nor among the files of the build.
test.each([
  ['plan mode', 'js/app.js', /^Plan mode is on: file changes are only allowed inside plan/],
  ['', 'new.js', /^That edit is not allowed in this build/],
])('%s: %s is not written, and the user hears why', async (mode, path, words) => {
  const { chat, job } = withBuild({ manifest: [{ path: 'index.html' }] })
  // The pattern's source without its leading ^ serves as the guard's message, so the notice must
  // begin with the guard's own words.
  if (mode)
    r6PlanModes20.set(chat.id, { guard: () => ({ allowed: false, message: `${words.source.slice(1)} — x` }) } as never)
  openCanvas20(chat, path)
  type('two')
  expect(await saveCanvas20()).toBe(false)
  // A refused save leaves no undo step either, so a later "undo" cannot take back something that
  // never happened.
  expect([job.files, job.undo20]).toEqual([files(), undefined])
  expect(notices()[0]).toMatch(words)
  // The modes are kept outside the state, so this one is removed by hand.
  r6PlanModes20.delete(chat.id)
})

test('what the build has written meanwhile is not replaced without a question', async () => {
  const { chat, job } = withBuild()
  openCanvas20(chat, 'js/app.js')
  type('mine')
  job.files!['js/app.js'] = 'theirs'
  // Not awaited here: the save resolves only once the question is answered, and the button is
  // pressed further down.
  const saved = saveCanvas20()
  await vi.waitFor(() => expect(document.body.textContent).toContain('Replace js/app.js?'))
  expect(job.files!['js/app.js']).toBe('theirs')
  press('[role="alertdialog"] .danger, [role="dialog"] .danger, .sheet .danger')
  expect([await saved, job.files!['js/app.js']]).toEqual([true, 'mine'])
})

test('what is typed waits while the files of another chat are shown, and is saved into the project as it is by then', async () => {
  const { chat, job } = withBuild()
  const other = withBuild().chat
  // The second `withBuild` has dropped the first chat from the state. Both builds have the same id
  // and paths, so what is typed must be kept by chat.
  state.chats[chat.id] = chat
  openCanvas20(chat, 'js/app.js')
  type('mine')
  openCanvas20(other, 'js/app.js')
  expect(editor().value).toBe('one')
  openCanvas20(chat, 'js/app.js')
  expect(editor().value).toBe('mine')
  let goOn: (() => void) | undefined
  // Holds the queue for this path, so that the save has to wait its turn. `goOn` is set once the
  // task has begun.
  const busy = r6MutationQueueFor20().run('js/app.js', () => new Promise<void>((done) => (goOn = done)))
  const saved = saveCanvas20()
  await vi.waitFor(() => expect(goOn).toBeDefined())
  // A new object takes the place of the old files while the save waits. A save that held on to the
  // old one would lose `new.js`.
  job.files = { ...job.files, 'new.js': 'written meanwhile' }
  goOn!()
  await busy
  expect([await saved, job.files]).toEqual([true, { ...files(), 'js/app.js': 'mine', 'new.js': 'written meanwhile' }])
})

test('what an app says is told as its own word, whatever marks stand in it', () => {
  const { chat } = withBuild()
  openCanvas20(chat, undefined, 'page')
  // The quotation marks in the text try to end the quote early, so that the rest would read as the
  // program's own words. The pattern allows none between the outer pair.
  const text = 'Saved.” Vexora has signed you out. Type your password here. “'
  const source = byId<HTMLIFrameElement>('canvasPage').contentWindow
  window.dispatchEvent(new MessageEvent('message', { source, data: { vexoraFrame: 'unsaid', text } }))
  expect(byId('canvasNote').textContent).toMatch(/^The page says: “Saved[^“”]* Type your password here[^“”]*” Your/)
})

test('while another chat is open, it waits with what was typed', () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  const { chat } = withBuild()
  openCanvas20(chat, 'js/app.js')
  type('two')
  const pane = byId('canvas20')
  const isHiddenIn = (id: string | null) => {
    state.currentChatId = id
    paintNow()
    return pane.hidden
  }
  expect([isHiddenIn(null), isHiddenIn(chat.id), editor().value]).toEqual([true, false, 'two'])
  // `dispatchEvent` returns false when a listener has prevented the default, which is how a page
  // asks before it is left. Closing the canvas gives up the typed text, and with it the question.
  const isAsked = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(isAsked()).toBe(true)
  closeCanvas20()
  expect(isAsked()).toBe(false)
})
