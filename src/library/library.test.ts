/*
 * Tests the library from the stored records to the drawn list: what is listed, in which order,
 * what each entry tells about itself, and what its menu does. Most tests fill the state or the
 * file store, call `opened`, and read the list through `titles`, which draws it anew each time.
 * Deleting is followed through to the undo notice and back into the store. Search and filters
 * outlive a single drawing, so the tests that set them also set them back.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'
import type { BuildJob } from '#builder/job/job-record'
import { MAIN_CHAT_ID78 } from '#chats/lists/main-chat'
import type { SentFile } from '#chats/messages/message-fields'
import { changeConnector } from '#connectors/records'
import { state } from '#core/state'
import { fileStore20 } from '#files/store'
import { paint } from '#kit/markup'
import { keptEntries, sortEntries105 } from '#library/entries'
import { files } from '#library/files'
import { draw, inputs, opened, pin105, presses } from '#library/screen'
import { createGoal104 } from '#memory/goals/goals'
import { createIdea105 } from '#memory/goals/ideas'
import { writeNote } from '#memory/notes/notes'
import { fileInStore } from '#memory/stored-file'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

// Files lie in IndexedDB and not in the state, so the store has to be emptied separately, and
// awaited, before a test puts its own files there.
beforeEach(async () => {
  freshState()
  openPage()
  await fileStore20.clearAll()
})

/**
 * One element serves all tests and isn't attached to the page. Menus and notices are looked for in
 * `document` instead.
 */
const main = document.createElement('main')
/**
 * Paints before it reads, so a call shows the state of that moment. Some tests call it just for
 * the painting, before they look for a button in `main`.
 */
const titles = () => {
  paint(main, draw())
  return Array.from(main.querySelectorAll('#libraryList105 [data-press="openKept"] b'), (title) => title.textContent)
}

// The file is stored without a time and stands before the entries timed 3, 2 and 1. The title
// "constructor" is also a property that every plain object inherits, so a careless lookup by name
// would stumble over it.
test('everything that is kept stands in one list, is found by what it says, and pinned ones come first', async () => {
  await fileStore20.put('att_1', { text: 'Rent', name: 'contract.docx', size: 2048 })
  writeNote(state.notes74, { title: 'Plumber', text: 'Comes on Tuesday' }, 3)
  createGoal104(state.goals104, { title: 'constructor' }, 2)
  createIdea105(state.ideas105, { title: 'A kite shop' }, 1)
  await opened(main)
  expect(titles()).toEqual(['contract.docx', 'Plumber', 'constructor', 'A kite shop'])
  const idea = state.ideas105.list[0]!.id
  pin105(`idea:${idea}`)
  expect(titles()[0]).toBe('A kite shop')
  // "tuesd" is in the note's text and not in its title, in small letters and cut short: the search
  // has to read contents, ignore case and accept parts of words.
  inputs.search('tuesd')
  expect(titles()).toEqual(['Plumber'])
  // The search is emptied and the list drawn once more, so that the next test doesn't start with a
  // filtered list.
  inputs.search('')
  titles()
})

test('a file is found by what it says', async () => {
  await fileStore20.put('att_4', { text: 'Invoice for Hotel Sol', name: 'factura-118.xlsx' })
  await fileStore20.put('att_5', { text: 'Rent', name: 'contract.docx' })
  await opened(main)
  titles()
  inputs.search('hotel')
  // Texts of files are read only once somebody searches, and that takes a moment. The first
  // drawings may be empty, so the list is drawn until something turns up.
  await vi.waitUntil(() => titles().length > 0)
  expect(titles()).toEqual(['factura-118.xlsx'])
  inputs.search('')
  titles()
})

// Both films have a text and a size, but bytes are kept for just one. Without them the 50 MB are
// not mentioned. For the other, 2048 / 1024 gives "2.0 KB": the size comes from the record, not
// from the tiny blob.
test('of a film only what is said in it is kept, and no size promises more', async () => {
  await fileStore20.put('att_7', { text: 'Hello', name: 'party.webm', type: 'video/webm', size: 50_000_000 })
  await fileStore20.put('att_8', { text: 'Hello', name: 'own.webm', type: 'video/webm', size: 2048 })
  await fileStore20.keepFile('att_8', new Blob(['…']), true)
  const about = new Map(keptEntries(await fileStore20.listAll()).map((entry) => [entry.title, entry.about()]))
  expect([about.get('party.webm'), about.get('own.webm')]).toEqual(['only its words are kept', '2.0 KB'])
})

test('copies of one name are told apart by their hours, and a program from a page by its sign', async () => {
  // Months count from 0, so 4 is May. The hour is local time, and 3,600,000 ms later makes 9:05
  // into 10:05.
  const at = new Date(2026, 4, 3, 9, 5).getTime()
  const file = (id: string, name: string, ts: number) => ({ id, name, ts, size: 2048, type: '', refs: 1 }) as never
  const files = [file('1', 'shop.zip', at), file('2', 'shop.zip', at + 3_600_000), file('3', 'tax.pdf', at)]
  // The patterns leave room for how a locale writes numbers and hours: "2 KB" or "2.0 KB", "9:05"
  // or "09:05", with or without something after it. The third is closed by `$`, since a name that
  // occurs once must show no hour.
  expect(keptEntries(files).map((entry) => entry.about())).toEqual([
    expect.stringMatching(/^2\.?0? KB · 0?9:05/),
    expect.stringMatching(/^2\.?0? KB · 10:05/),
    expect.stringMatching(/^2\.?0? KB$/),
  ])
  // Both builds share everything but name and files, so the sign can only come from the files: the
  // one with `index.html` is a page, the one with `main.py` a program.
  const build = { at, zipName: '', chatId: null, pinned: false, fileBodies: {} }
  state.jobShelf20 = [
    { ...build, id: 'a', name: 'Quiz', files: ['app.js', 'index.html'] },
    { ...build, id: 'b', name: 'Renamer', files: ['main.py'] },
  ] as never
  await opened(main)
  titles()
  const signs = Array.from(main.querySelectorAll('#libraryList105 .library-cover use'), (use) =>
    use.getAttribute('href'),
  )
  expect(signs).toEqual(['#icon-web', '#icon-code'])
})

/** It is offered a moment after the thing has left the list. */
async function pressUndo(title: string): Promise<void> {
  // Notices are collected anew at each try, and `waitUntil` hands back the first one that fits.
  // The closing quote in the pattern keeps a title from matching in the middle of a longer one.
  const notices = () => Array.from(document.querySelectorAll('#toastWrap132 > *'))
  const offered = await vi.waitUntil(() =>
    notices().find(({ textContent }) => textContent.includes(`${title}” deleted`)),
  )
  offered.querySelector('button')!.click()
}

// `put` and `addRef` make two references, so releasing one would leave the file in the store. The
// bytes are kept besides the text, to see whether both come back.
test('a deleted file goes for all who refer to it, and comes back whole', async () => {
  await fileStore20.put('att_2', { text: 'Rent', name: 'contract.docx' })
  await fileStore20.keepFile('att_2', new Blob(['PK']), true)
  await fileStore20.addRef('att_2')
  await opened(main)
  titles()
  presses.showMenu('file:att_2', main.querySelector('.icon-button')!)
  const rows = Array.from(document.body.lastElementChild!.querySelectorAll<HTMLElement>('[role=menuitem]'))
  // No PDF, as neither the ending nor a type allows one, and no Drive, as it isn't connected.
  // "Delete" stands last, which the next step relies on.
  expect(rows.map((row) => row.textContent)).toEqual(['Pin', 'Download', 'Delete'])
  rows.at(-1)!.click()
  await vi.waitUntil(async () => (await fileStore20.get('att_2')) === null && titles().length === 0)
  await pressUndo('contract.docx')
  // The count has to be 2 again, or a later release by one of those who refer to it would remove
  // the file for the other.
  await vi.waitUntil(async () => (await fileStore20.listAll())[0]?.refs === 2)
  // The plain name proves that the bytes are back: with the text alone it would be
  // "contract.docx.txt".
  expect((await fileInStore('att_2'))!.name).toBe('contract.docx')
})

test('a note can be deleted there too, and comes back', async () => {
  writeNote(state.notes74, { title: 'Plumber', text: 'Comes on Tuesday' }, 3)
  await opened(main)
  titles()
  presses.showMenu(`note:${state.notes74[0]!.id}`, main.querySelector('.icon-button')!)
  const rows = Array.from(document.body.lastElementChild!.querySelectorAll<HTMLElement>('[role=menuitem]'))
  rows.find((row) => row.textContent === 'Delete')!.click()
  // The entry has to be gone first. Otherwise the last check could be met by the note that was
  // never deleted.
  await vi.waitUntil(() => titles().length === 0)
  await pressUndo('Plumber')
  await vi.waitUntil(() => titles()[0] === 'Plumber')
})

// Where only the text is kept, ".txt" is added to the name, since the text is no Word file. A data
// URL is turned back into its bytes instead: the four base64 letters "AAAA" are 3 bytes.
test('what was read of a file is handed over as the text that it is', async () => {
  await fileStore20.put('att_3', { text: 'Rent', name: 'contract.docx' })
  await fileStore20.put('att_4', { text: 'data:image/png;base64,AAAA', name: 'cat.png', type: 'image/png' })
  expect((await fileInStore('att_3'))!.name).toBe('contract.docx.txt')
  expect(await fileInStore('att_4')).toMatchObject({ name: 'cat.png', type: 'image/png', size: 3 })
})

test('spaces stand apart from what is kept, and what came by itself can be shown alone', async () => {
  state.projects = { p1: { id: 'p1', name: 'Kitchen' } }
  // The id ties the message in the main chat to the stored file of the same id. "rent.pdf" hangs
  // on no message, which is what sets the two apart further down.
  const file = { name: 'digest.pdf', attachmentId20: 'att_8' } as SentFile
  state.chats[MAIN_CHAT_ID78] = savedChat(MAIN_CHAT_ID78, ['Your digest'])
  state.chats[MAIN_CHAT_ID78].messages[0]!.files = [file]
  for (const [id, name] of [
    ['att_8', 'digest.pdf'],
    ['att_9', 'rent.pdf'],
  ] as const) {
    await fileStore20.put(id, { text: name, name })
  }
  await opened(main)
  // Sorted, because two files stored right after each other may have the same time.
  expect(titles().sort()).toEqual(['digest.pdf', 'rent.pdf'])
  const spaces = main.querySelectorAll('[data-press="openChannel"], [data-id="project:p1"]')
  // Line breaks and indents of the markup are folded into single spaces before comparing. The one
  // chat that "Personal" counts is the main chat.
  expect(Array.from(spaces, (row) => row.textContent!.replace(/\s+/g, ' ').trim())).toEqual([
    'Work 0 chatsChannel',
    'Personal 1 chatChannel',
    'Kitchen 0 chatsProject',
  ])
  presses.system()
  expect(titles()).toEqual(['digest.pdf'])
  presses.kind('project')
  expect(titles()).toEqual(['Kitchen'])
  presses.kind('')
  // Once all files are gone, the way back to the spaces is still there.
  await fileStore20.clearAll()
  presses.system()
  await opened(main)
  // The list is empty, yet the button for what came by itself is still drawn, and drawn as
  // pressed.
  expect([titles(), main.querySelector('[data-press="system"][aria-pressed="true"]')]).toEqual([[], expect.anything()])
  presses.kind('')
})

// The build "quiz" is both in a chat and on the shelf under one id, and still gives one entry: two
// lines are expected, not three.
test('a build tells what has stopped it, how long it took and how often it was changed', () => {
  const build = (id: string, more: BuildJob) => {
    state.chats[id] = savedChat(id, ['Build it'], { buildJob: { jobId20: id, files: { 'a.js': '' }, ...more } })
  }
  const failure = {
    path: 'a.js',
    code: 'rate_limit',
    retryable: true,
    stage: '',
    attempts: 1,
    detail: '',
    t: 1,
  } as const
  build('shop', { status: 'error', failures20: [failure] })
  // 66,000 − 1,000 = 65,000 ms, told as "1m 5s". The two empty versions are there only to be
  // counted.
  build('quiz', { status: 'done', startedAt: 1000, finishedAt: 66_000, versions116: [{}, {}] as never })
  state.jobShelf20 = [{ id: 'quiz', name: 'Quiz', at: 1, files: [] }] as never
  expect(keptEntries([]).map((entry) => entry.about())).toEqual([
    'not finished · The AI service is busy',
    '2 versions · took 1m 5s',
  ])
})

test('the one opened last stands first', () => {
  // The place counts from 0, so b, a and c get the times 1, 2 and 3. Newest first is thus c, a, b,
  // which differs from the order by title.
  for (const [place, title] of ['b', 'a', 'c'].entries()) createIdea105(state.ideas105, { title }, place + 1)
  const order = (preferences: Parameters<typeof sortEntries105>[1]) =>
    sortEntries105(keptEntries([]), preferences).map(({ title }) => title)
  const id = `idea:${state.ideas105.list.find(({ title }) => title === 'b')!.id}`
  expect(order({})).toEqual(['c', 'a', 'b'])
  // Being opened at 9 outweighs b's own time of 1. The other two keep their order by time.
  expect(order({ opened105: { [id]: 9 } })).toEqual(['b', 'c', 'a'])
  expect(order({ sort: 'title' })).toEqual(['a', 'b', 'c'])
})

test('a file of any kind is saved to Google Drive, or told why it isn’t', async () => {
  await fileStore20.put('att_6', { text: 'Rent', name: 'rent.txt', type: 'text/plain' })
  // One answer for each call: the first save succeeds, the second is refused. `shift` uses them
  // up, so a third call would have none.
  const answers = [{ ok: true }, { ok: false, error: 'not_connected' }]
  const sent = vi.fn<typeof fetch>(async () => Response.json(answers.shift()))
  vi.stubGlobal('fetch', sent)
  changeConnector('gdrive', { state: 'connected' })
  // Asked for after the connector is set to connected: before that, `drive` would be `false` and
  // not a function.
  const save = files.deeds!('att_6').drive as () => Promise<void>
  await save()
  const { op, params } = JSON.parse(String(sent.mock.lastCall![1]!.body))
  // The content travels as base64, so it is decoded before it is compared with the stored text.
  expect([op, atob(params.content), params.encoding]).toEqual(['uploadFile', 'Rent', 'base64'])
  expect(document.body.textContent).toContain('Saved to Google Drive.')
  await save()
  // The code "not_connected" has to reach the user as a sentence, after the name of the service.
  expect(document.body.textContent).toContain('Google Drive: That service is not connected yet')
})
