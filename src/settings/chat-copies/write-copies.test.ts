/*
 * Writes, rewrites and deletes chat copies in a folder that is held in memory, and then looks at
 * two things: the files that lie in that folder, and the state of the place, which tells how the
 * latest write went and which chats are unfinished. A chat is first put into the shared state,
 * then handed to the writer, whose promise settles when the run is over. The folder, its room and
 * the place outlive a test, so they are set anew before each one.
 */
import { webcrypto } from 'node:crypto'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { MemoryFolder } from '#settings/chat-copies/memory-folder.fixture'
import { saveSelfChatPlace160, selfChatGetLocalHandle160, selfChatPlace160 } from '#settings/chat-copies/place'
import {
  catchUp,
  deleteSelfChat160,
  selfChatArtifactList160,
  writeSelfChat160,
} from '#settings/chat-copies/write-copies'
import { wordsOf } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

// A spy keeps the real functions of the module, so the place is really saved and read; only the
// function that hands out the folder gets another body below.
vi.mock('#settings/chat-copies/place', { spy: true })

/**
 * The mock reads this variable at each call, so a test that assigns a new folder here has in
 * effect chosen another one.
 */
let root: MemoryFolder

beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  vi.stubGlobal('crypto', webcrypto)
  root = new MemoryFolder()
  // A static field, so a limit that one test sets would otherwise hold in the next.
  MemoryFolder.room = Number.POSITIVE_INFINITY
  vi.mocked(selfChatGetLocalHandle160).mockImplementation(async () => root.asFolder())
  // Without `on` and a backend, `writeSelfChat160` returns before it queues anything.
  saveSelfChatPlace160({ on: true, backend: 'local', folderName: 'Chats', chosenAt: 1 })
})

/**
 * The chat has to stand in the state too: the writer queues only its id, and the names of other
 * copies are looked up there.
 */
function chat(id: string, said: string[], more: Partial<Chat> = {}): Chat {
  state.chats[id] = savedChat(id, said, more)
  return state.chats[id]
}

const names = () => Object.keys(root.list()).sort()
const notices = () => wordsOf(document, '#notify20 .notice > span')

test('the copy of a chat grows with it, under the name that it had first', async () => {
  // The colon and the question mark are refused in names and become hyphens, the double space
  // becomes one, and the ends are trimmed.
  const ferry = chat('c_1_1111', [' Which ferry:  the 9 o’clock? ', 'Yes.'])
  await writeSelfChat160(ferry)
  const name = 'Which ferry- the 9 o’clock-'
  expect(names()).toEqual([`${name}/${name}.csv`, `${name}/${name}.json`, `${name}/${name}.md`])
  // A name made from this text would be another one, but the folder name that is kept with the
  // chat is tried first.
  ferry.messages[0]!.content = 'Or the train?'
  ferry.messages.push({ role: 'user', content: 'Danke!', ts: 1 })
  // Both calls share one run. A call that comes after a write has begun marks the chat as changed,
  // which makes the same run write it once more.
  await Promise.all([writeSelfChat160(ferry), writeSelfChat160(ferry)])
  expect(names().length).toBe(3)
  const record = JSON.parse(root.list()[`${name}/${name}.json`]!)
  expect(record.messages.map(({ content }: Message) => content)).toEqual(['Or the train?', 'Yes.', 'Danke!'])
  expect(selfChatPlace160()).toMatchObject({ lastWrite: { ok: true, error: '' }, unfinished: [] })
  // A temporary chat is turned away before it is queued, so there are still three files.
  await writeSelfChat160(chat('t', ['Psst'], { ephemeral: true }))
  expect(names().length).toBe(3)
})

test('chats that begin alike, and folders of the user, never write over each other', async () => {
  root.entries.set('hi', new MemoryFolder())
  ;(root.entries.get('hi') as MemoryFolder).entries.set('holiday.jpg', { text: 'mine' })
  // Both begin with the same word but for its case, and the last six characters of the ids are
  // what can tell the copies apart.
  const [one, two] = [chat('c_1_aaaaaa', ['hi', 'Hello']), chat('c_1_bbbbbb', ['HI', 'Hello'])]
  await writeSelfChat160(one)
  await writeSelfChat160(two)
  // The user's own "hi" is in the way of the first chat, so it falls back to the name with the end
  // of its id. For the second, "HI" is still free, as this folder tells capitals from small
  // letters.
  expect([one.selfChat160!.folderName, two.selfChat160!.folderName]).toEqual(['hi (aaaaaa)', 'HI'])
  expect(await deleteSelfChat160(two)).toEqual({ ok: true })
  expect(names().map((name) => name.split('/')[0])).toEqual(['hi (aaaaaa)', 'hi (aaaaaa)', 'hi (aaaaaa)', 'hi'])
  // What the user has put beside the copy stays.
  ;(root.entries.get('hi (aaaaaa)') as MemoryFolder).entries.set('notes.txt', { text: 'mine' })
  expect(await deleteSelfChat160(one)).toEqual({ ok: true })
  expect(root.list()).toEqual({ 'hi/holiday.jpg': 'mine', 'hi (aaaaaa)/notes.txt': 'mine' })
})

test('pictures keep their names, and none takes the place of another', async () => {
  const picture = (name: string, text: string) => ({ name, dataUrl: `data:image/png;base64,${btoa(text)}` })
  const album = chat('a', ['Look', 'Nice'])
  // In turn: the colon becomes a hyphen; the second name equals the first when case is ignored and
  // gets a 2; only dots become "file"; and no name becomes "image".
  album.messages[0]!.files = [picture('a:b.png', '1'), picture('A-B.png', '2'), picture('..', '3'), picture('', '4')]
  await writeSelfChat160(album)
  const list = Object.entries(root.list()).filter(([name]) => name.includes('/artifacts/'))
  expect(Object.fromEntries(list)).toEqual({
    'Look/artifacts/a-b.png': '1',
    'Look/artifacts/A-B 2.png': '2',
    'Look/artifacts/file': '3',
    'Look/artifacts/image': '4',
  })
  expect(selfChatPlace160().lastWrite?.artifacts).toBe(4)
  // One of the same length, in the place of another.
  album.messages[0]!.files[2] = picture('..', '5')
  MemoryFolder.writes = []
  await writeSelfChat160(album)
  // Leaves out the chat's own three files and the note about an unfinished copy. Of the four
  // pictures just the changed one is written again, though its size is the same as before.
  expect(MemoryFolder.writes.filter((name) => !/^(?:Look|Not finished)\./.test(name))).toEqual(['file'])
  expect(root.list()['Look/artifacts/file']).toBe('5')
})

test('a chat that came in a file puts its pictures there, and neither a page nor a program', async () => {
  const album = chat('a', ['Look', 'Nice'])
  const file = (name: string, type: string) => ({ name, dataUrl: `data:${type};base64,${btoa('x')}` })
  // Only the first has both a picture's ending and a picture's data. The third fails by its name,
  // the fourth because SVG isn't among the types let through.
  album.messages[0]!.files = [
    file('a.png', 'image/png'),
    file('a.html', 'text/html'),
    file('b.html', 'image/png'),
    file('b.png', 'image/svg+xml'),
  ]
  Object.assign(album.messages[1]!, {
    fileName: 'c.bat',
    textArtifact159: { name: 'c.bat', text: 'start', ext: 'bat' },
  })
  const named = () => selfChatArtifactList160(album).map(({ name }) => name)
  expect(named()).toEqual(['a.png', 'a.html', 'b.html', 'b.png', 'c.bat'])
  // The made file goes as well: its text is no longer used for a message that was brought, and
  // without a blob there is no content left.
  for (const message of album.messages) message.brought = true
  expect(named()).toEqual(['a.png'])
})

test('a folder that is full or gone is told once, and its copies are finished when it is back', async () => {
  const ferry = chat('a', ['Ferry', 'Yes.'])
  // Room for the JSON file and the note, but not for the other two files of the copy.
  MemoryFolder.room = 2
  await writeSelfChat160(ferry)
  expect(names()).toEqual(['Ferry/Ferry.json', 'Ferry/Not finished.txt'])
  await writeSelfChat160(chat('b', ['Train', 'No.']))
  // The second chat fails as well, but the first failure has set `isTold`, so there is still one
  // notice.
  expect(notices()).toEqual([
    "There is no room left in the chosen folder. Your chats aren't being copied — see Settings → Advanced → Chat copies.",
  ])
  root.isGone = true
  // Tries what is still unfinished without any new message. The chat queued last stands first,
  // hence b before a.
  await catchUp()
  expect(selfChatPlace160()).toMatchObject({
    lastWrite: { ok: false, error: "The chosen folder isn't there any more." },
    unfinished: ['b', 'a'],
  })
  // A folder that is gone doesn't keep the user from deleting the chat.
  expect(await deleteSelfChat160(ferry)).toEqual({ ok: true })

  root = new MemoryFolder()
  MemoryFolder.room = 99
  // Only one chat is handed over, yet the run goes through the whole list of unfinished ones and
  // so writes the other too.
  await writeSelfChat160(ferry)
  expect(names()).toEqual(
    ['Ferry', 'Train'].flatMap((name) => ['csv', 'json', 'md'].map((end) => `${name}/${name}.${end}`)),
  )
  expect([notices().length, selfChatPlace160().unfinished]).toEqual([1, []])
})

test('without permission nothing is written or deleted, and after Stop nothing is said', async () => {
  const ferry = chat('a', ['Ferry', 'Yes.'])
  await writeSelfChat160(ferry)
  // The folder now has to ask for permission, and is refused it.
  Object.assign(root, { queryPermission: async () => 'prompt', requestPermission: async () => 'denied' })
  expect(await deleteSelfChat160(ferry)).toMatchObject({
    ok: false,
    error: expect.stringContaining('nothing was deleted'),
  })
  // Not awaited yet, so that the place is given up while the write is under way. Its result then
  // belongs to a place that is no longer on, and is dropped without a notice.
  const writing = writeSelfChat160(ferry)
  saveSelfChatPlace160()
  await writing
  expect([selfChatPlace160().lastWrite, notices()]).toEqual([null, []])
})
