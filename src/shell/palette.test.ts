/*
 * Tests the palette at two levels: some tests compare the sections built for a query as short
 * strings, others open the palette on a page and press keys or click rows. State, page and
 * listeners are made anew before each test. Chats from the helper get rising times, so the one
 * made last is the newest, and the expected orders rest on that. Sending is replaced by a mock, so
 * a test can see what would have been sent.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { attachedFiles } from '#files/attachment'
import { byId } from '#kit/page'
import { addSettings } from '#kit/settings-table'
import { moveSelection103, openPalette103, wirePalette } from '#shell/palette'
import { buildPaletteSections103 } from '#shell/palette-finds'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

/**
 * `vi.mock` is moved above the imports, so the mock it uses must be hoisted too.
 */
const sendText = vi.hoisted(() => vi.fn())
// Only `sendText` is replaced; the module's other exports stay real.
vi.mock('#turn/sending/send', async (original) => ({ ...(await original<object>()), sendText }))

let time = 0

beforeEach(() => {
  freshState()
  openPage()
  deviceWith('(hover: hover) and (pointer: fine)')
  // The arrow keys scroll the chosen row into view. The stub lets them do so without a real
  // layout.
  Element.prototype.scrollIntoView = vi.fn()
  // Must come after the page is opened, since the listeners go on the elements present at that
  // time.
  wirePalette()
})

function chat(title: string, more: Partial<Chat> = {}): Chat {
  time += 1000
  // `updated` is set last, so a test can't override it through `more`.
  const made = { ...newChat(title, more), updated: time }
  state.chats[made.id] = made
  return made
}

/** "Conversations: Plan, Trip plan" and so on. */
function find(query: string, mode: 'palette' | 'jump' | 'files' = 'palette', files = [file]): string[] {
  return buildPaletteSections103(query, mode, files).map(
    ({ name, found }) =>
      `${name}: ${found.map(({ title, detail }) => title + (detail ? ` (${detail})` : '')).join(', ')}`,
  )
}

/**
 * One byte above the limit for KB, hence "1.0 MB" in the expected rows. `find` names it as a
 * default further up, which works because defaults are evaluated at the call.
 */
const file = { id: 'att_1', name: 'plan.pdf', size: 1_048_577, type: 'application/pdf' }

test('words find a chat, wherever they stand in its title, and the last one while it is typed', () => {
  for (const title of ['Catalogue ideas', 'Trip plan', 'Plan']) chat(title)
  expect(find('cat', 'jump')).toEqual(['Conversations: Catalogue ideas'])
  // Only the last word may be unfinished: "cat" has another word behind it, so it no longer
  // matches "Catalogue".
  expect(find('cat ideas', 'jump')).toEqual([])
  // The order of the words in the query doesn't matter.
  expect(find('plan trip', 'jump')).toEqual(['Conversations: Trip plan'])
  expect(find('PLAN')).toEqual(['Conversations: Plan, Trip plan', 'Files: plan.pdf (1.0 MB)'])
  // Marks alone aren't a blank query, so they find nothing instead of listing the latest.
  expect(find('?!')).toEqual([])
})

test('a chat with the whole word comes before newer ones where it only begins another', () => {
  chat('Cat food')
  for (let place = 1; place <= 6; place += 1) chat(`Category ${place}`)
  const files = ['category.pdf', 'cat.png'].map((name) => ({ ...file, id: name, name }))
  // The look-ahead makes sure that the list stops at five rows.
  expect(find('cat', 'jump')[0]).toMatch(
    /^Conversations: Cat food, Category 6, Category 5, Category 4, Category 3(?!, Cat)/,
  )
  // The whole word wins for files too, although "category.pdf" is handed in first.
  expect(find('cat', 'files', files)).toEqual(['Files: cat.png (1.0 MB), category.pdf (1.0 MB)'])
})

test('words find what was said too, in whichever chat', () => {
  const [message] = [{ role: 'user' as const, content: 'Remind me to call my mum', ts: 1 }]
  chat('Tomorrow', { messages: [message!] })
  expect(find('mum', 'jump')).toEqual(['Conversations: Remind me to call my mum (Tomorrow)'])
})

test('each chat has one line, and the last row goes on in the search of all chats', () => {
  const says = (...texts: string[]) => ({
    messages: texts.map((content, ts) => ({ role: 'user' as const, content, ts })),
  })
  // Both messages of each chat mention the lake, yet each chat may give only one row.
  for (let place = 1; place <= 6; place += 1) chat(`Trip ${place}`, says('By the lake', `Lake ${place}`))
  chat('Lake', says('Hello'))
  openPalette103('palette', 'lake')
  const rows = Array.from(byId('paletteResults103').querySelectorAll<HTMLElement>('[data-row103]'))
  const titles = rows.map((row) => row.querySelector('.row-text')!.textContent)
  // The title match comes first, then five messages, then the row that leads on. The row for
  // sending comes eighth and is cut off here.
  expect(titles.slice(0, 7)).toEqual([
    'Lake',
    ...[1, 2, 3, 4, 5].map((place) => `Lake ${place}`),
    'More in “Search chats”',
  ])
  rows[6]!.click()
  expect(byId('chatSearchInput')).toHaveProperty('value', 'lake')
  // The sixth chat had no place in the palette, but the full search shows it.
  expect(byId('chatSearchResults').textContent).toContain('Lake 6')
})

test('without a query the latest is at hand, but no chat that is put away or leaves no trace', () => {
  // The untitled chat is the newest and reads "New chat"; "1" falls outside the five.
  for (const title of ['1', '2', '3', '4', '5', '']) chat(title)
  chat('Old', { archived: true })
  chat('Temporary chat', { ephemeral: true })
  expect(find('', 'palette', [])).toEqual([
    'Conversations: New chat, 5, 4, 3, 2',
    expect.stringMatching(/^Commands: New chat \(Start a fresh conversation\), Run a command /),
  ])
  expect(find('', 'files')).toEqual(['Files: plan.pdf (1.0 MB)'])
})

test('a build is listed once: with its chat, or with the page that it became', () => {
  const open = chat('Shop')
  Object.assign(state, {
    jobShelf20: [
      { name: 'Shop', chatId: open.id, at: 9 },
      { name: 'Blog', chatId: 'gone', at: 8, workerUrl: 'https://pages.example/blog' },
      { name: 'Blog 1', chatId: 'gone', at: 7 },
      { name: 'Game', at: 6, nodeUrl: 'javascript:alert(1)' },
    ],
  })
  // "Shop" is missing because its chat is already listed, and "Blog 1" because the newer "Blog"
  // has the same chat. The script address of "Game" isn't accepted as a page, so it stays a saved
  // build.
  expect(find('', 'palette', [])[1]).toBe('Finished builds: Blog (Published page), Game (Saved build)')
})

// The columns are the row it starts from, the direction, the number of rows and the expected row;
// -1 stands for none.
test.each([
  [-1, 1, 3, 0],
  [-1, -1, 3, 2],
  [2, 1, 3, 0],
  [0, -1, 3, 2],
  [0, 1, 0, -1],
] as const)('from row %i, %i of %i leads to %i', (from, direction, count, to) => {
  expect(moveSelection103(from, direction, count)).toBe(to)
})

const press = (key: string) =>
  byId('paletteInput103').dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))

test('a setting is found by what it is about', () => {
  addSettings({ id: 'how', title: 'How it answers', icon: 'chat', group: 'you', words: 'identity tone', load: vi.fn() })
  // "identity" comes from the setting's extra words. It has no description, so "Settings" is shown
  // as its detail.
  expect(find('open identity')).toEqual(['Commands: How it answers (Settings)'])
})

test('the arrow keys choose, Enter opens, and the keys are back in the composer', () => {
  // Plan B is newer and takes row 0, so two steps down from none reach Plan A in row 1.
  const [first, second] = [chat('Plan A'), chat('Plan B')]
  // The other chat is the current one, so the switch at the end can be told from no change.
  state.currentChatId = second.id
  openPalette103('palette', 'plan')
  press('ArrowDown')
  press('ArrowDown')
  expect(byId('paletteInput103').getAttribute('aria-activedescendant')).toBe('paletteRow1')
  press('Enter')
  expect([openChat()?.id, byId('palette103').classList.contains('hidden')]).toEqual([first.id, true])
  expect(document.activeElement).toBe(byId('promptInput'))
})

test('what is typed is sent as a message only when that is chosen', () => {
  const rows = () => Array.from(byId('paletteResults103').querySelectorAll('[data-row103]'), (row) => row.textContent)
  chat('Lisbon')
  openPalette103('jump', 'lisb')
  expect(rows()).toEqual(['Lisbon', 'Send “lisb” as a message'])
  openPalette103('jump', 'zebra')
  expect(rows()).toEqual(['Send “zebra” as a message'])
  press('Enter')
  // The row for sending is the only one, and Enter alone must neither open it nor close the
  // palette.
  expect([byId('palette103').classList.contains('hidden'), sendText.mock.calls]).toEqual([false, []])
  press('ArrowDown')
  press('Enter')
  expect([byId('palette103').classList.contains('hidden'), sendText.mock.calls]).toEqual([true, [['zebra']]])
})

test('a stored photo comes back as a picture, not as the words in it', async () => {
  // The store offers both a text and the original bytes, to show which of them is attached.
  late.fileStore20 = {
    get: async () => ({ text: 'Exit' }),
    listAll: async () => [{ ...file, id: 'sha256:1', name: 'door.jpg', type: 'image/jpeg' }],
    fileOf: async () => new Blob(['picture']),
  }
  const handleFiles = vi.fn(async (_: File[]) => {})
  late.handleFiles = handleFiles
  openPalette103('files')
  // The files are listed asynchronously, so the row appears some time after opening.
  await vi.waitFor(() => expect(byId('paletteResults103').querySelectorAll('[data-row103]')).toHaveLength(1))
  press('Enter')
  await vi.waitFor(() => expect(handleFiles).toHaveBeenCalled())
  // Seven bytes is the length of "picture"; the stored text "Exit" would have four.
  expect(handleFiles.mock.calls[0]![0]).toMatchObject([{ name: 'door.jpg', type: 'image/jpeg', size: 7 }])
})

test('a stored file goes into the composer, unless it is gone', async () => {
  // Two files get listed, but only the first has contents.
  const texts: Record<string, { text: string }> = { att_1: { text: 'the plan' } }
  const addRef = vi.fn(async () => 2)
  late.fileStore20 = {
    get: async (id) => texts[id] ?? null,
    listAll: async () => [file, { ...file, id: 'att_2' }],
    addRef,
  }
  openPalette103('files')
  await vi.waitFor(() => expect(byId('paletteResults103').querySelectorAll('[data-row103]')).toHaveLength(2))
  press('Enter')
  await vi.waitFor(() => expect(attachedFiles).toHaveLength(1))
  expect([attachedFiles[0], addRef.mock.calls]).toMatchObject([
    { name: 'plan.pdf', attachmentId20: 'att_1' },
    [['att_1']],
  ])
  openPalette103('files')
  // Up from no selection leads to the last row, the file whose contents are gone.
  press('ArrowUp')
  press('Enter')
  await vi.waitFor(() => expect(byId('notify20').textContent).toContain('no longer stored on this device'))
  expect(attachedFiles).toHaveLength(1)
  // The array belongs to its module and outlives the test, so it is emptied in place.
  attachedFiles.length = 0
})
