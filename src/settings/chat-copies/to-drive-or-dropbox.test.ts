/*
 * Checks the copying of chats to Drive and Dropbox against services that are imitated by one map
 * in memory. `connectorCall` and `connectorUpload` are replaced, while the code above them runs
 * for real, from the choice of a name to the stored outcome. Tests write or delete through
 * `writeSelfChat160` and `deleteSelfChat160`, then look at what the map holds and at the last
 * write of the stored place. The map, the switch `isOpen` and the id counter are reset before each
 * test.
 */
import { webcrypto } from 'node:crypto'
import { beforeEach, expect, test, vi } from 'vitest'
import { connectorCall, connectorUpload } from '#connectors/ask-service'
import { state } from '#core/state'
import { saveSelfChatPlace160, selfChatPlace160 } from '#settings/chat-copies/place'
import { selfChatDropboxRoot } from '#settings/chat-copies/to-drive-or-dropbox'
import { deleteSelfChat160, writeSelfChat160 } from '#settings/chat-copies/write-copies'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

// With `spy` the module keeps its exports but wraps them, so that each can be given another
// implementation below.
vi.mock('#connectors/ask-service', { spy: true })

/** What lies there: on Drive by id, in Dropbox by path. */
let files: Map<string, { name: string; parent?: string; content?: string; ownedByMe?: false }>
/**
 * Governs `connectorCall` alone; uploads to Dropbox go through regardless.
 */
let isOpen: boolean
let made: number

beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  vi.stubGlobal('crypto', webcrypto)
  files = new Map()
  isOpen = true
  made = 0
  // Set anew for each test, because some tests put their own answers in place of these.
  vi.mocked(connectorCall).mockImplementation(async (service, op, params = {}) => {
    if (!isOpen) return { ok: false, error: 'not_connected' }
    return service === 'gdrive' ? drive(op, params as Record<string, string>) : inDropbox(op, String(params.path))
  })
  vi.mocked(connectorUpload).mockImplementation(async (_service, _op, { path }, file) => {
    files.set(String(path), { name: file.name, content: await file.text() })
    return { ok: true, result: {} }
  })
})

function drive(op: string, { id, name, content, parents, q }: Record<string, string>) {
  if (op === 'searchFiles') {
    // The name in the query is ignored, but the clause about owners is honoured. Were it dropped
    // from the query, a folder shared by somebody else would turn up here and the test on shared
    // folders would fail.
    const found = [...files].filter(([, { ownedByMe }]) => ownedByMe !== false || !q?.includes("'me' in owners"))
    return { ok: true, result: { files: found.map(([id, { name }]) => ({ id, name })) } }
  }
  if (op === 'createFolder' || op === 'uploadFile') {
    const [parent] = parents ?? []
    // This is how a write learns that the folder around a file has been removed.
    if (parent && !files.has(parent)) return { ok: false, error: 'not_found' }
    const id = `id${made++}`
    files.set(id, { name: name!, ...(parent && { parent }), ...(content && { content }) })
    return { ok: true, result: { id } }
  }
  const known = files.get(id!)
  if (!known) return { ok: false, error: 'not_found' }
  // Takes the entry and what lies directly in it. Deleting from a Map during its own iteration is
  // allowed.
  if (op === 'trashFile') for (const [one, { parent }] of files) if (one === id || parent === id) files.delete(one)
  if (op === 'replaceFile') known.content = content!
  return { ok: true, result: { id, ownedByMe: known.ownedByMe, parents: known.parent ? [known.parent] : [] } }
}

function inDropbox(op: string, path: string) {
  // A folder exists here only as the beginning of a file's path. The closing slash keeps "Which
  // ferry-" from also matching "Which ferry- (1_1111)".
  const inside = [...files.keys()].filter((name) => name.startsWith(`${path}/`))
  if (op === 'createFolder') return { ok: true, result: { name: path } }
  if (op === 'getFile' && inside.length > 0) return { ok: true, result: { name: path } }
  if (op !== 'deleteFile') return { ok: false, error: 'not_found' }
  for (const name of inside) files.delete(name)
  return inside.length > 0 ? { ok: true, result: {} } : { ok: false, error: 'not_found' }
}

/**
 * The picture's data decodes to the word "picture", which can be compared after an upload. It
 * isn't text, so Drive skips it and Dropbox takes it.
 */
function ferry() {
  const chat = savedChat('c_1_1111', ['Which ferry?', 'The first one.'])
  const dataUrl = `data:image/png;base64,${btoa('picture')}`
  chat.messages[0]!.files = [{ name: 'a.png', dataUrl }] as never
  state.chats[chat.id] = chat
  return chat
}

const names = () => [...files.values()].map(({ name }) => name)

test('a copy on Drive is changed in place, made anew where the user has removed it, and goes with the chat', async () => {
  saveSelfChatPlace160({ on: true, backend: 'gdrive', chosenAt: 1 })
  const chat = ferry()
  await writeSelfChat160(chat)
  const all = ['Vexora Self Chat', 'Which ferry-', 'Which ferry-.json', 'Which ferry-.md', 'Which ferry-.csv']
  expect(names()).toEqual(all)
  // The ids count up from id0 in the order of making: the root, the chat's folder, then the json,
  // md and csv files. The picture is the one skipped.
  expect(selfChatPlace160()).toMatchObject({ driveFolderId: 'id0', lastWrite: { ok: true, artifacts: 0, skipped: 1 } })
  chat.messages.push({ role: 'user', content: 'Thanks!', ts: 1 })
  // The md file goes, as if the user had removed it. The next write replaces the other two in
  // place and uploads this one again, so three files hold the new message and none is doubled.
  files.delete('id3')
  await writeSelfChat160(chat)
  expect([...files.values()].filter(({ content }) => content?.includes('Thanks!')).length).toBe(3)
  // Now the root is gone as well. The write meets a missing folder, forgets both ids and starts
  // once more, which builds the same set again.
  files.clear()
  await writeSelfChat160(chat)
  expect(names()).toEqual(all)
  isOpen = false
  expect(await deleteSelfChat160(chat)).toEqual({
    ok: false,
    error: "Couldn't delete it from Drive just now — nothing was deleted.",
  })
  isOpen = true
  expect(await deleteSelfChat160(chat)).toEqual({ ok: true })
  expect(names()).toEqual(['Vexora Self Chat'])
  // A copy that is no longer there counts as deleted.
  expect(await deleteSelfChat160(chat)).toEqual({ ok: true })
})

test.each(['', 'of_eve'])(
  'no copy goes into a folder of that name that somebody else has shared, and none stays there: %s',
  async (driveFolderId) => {
    files.set('of_eve', { name: 'Vexora Self Chat', ownedByMe: false })
    saveSelfChatPlace160({ on: true, backend: 'gdrive', chosenAt: 1, ...(driveFolderId && { driveFolderId }) })
    const chat = ferry()
    if (driveFolderId) {
      // The chat's record points at a copy inside the shared folder, as an earlier write would
      // have left it. That copy has to be trashed and made again in a folder of the user's own.
      files.set('copy', { name: 'Which ferry-', parent: driveFolderId })
      chat.selfChat160 = { backend: 'gdrive', driveFolderId: 'copy', folderName: 'Which ferry-' }
    }
    await writeSelfChat160(chat)
    const inside = (parent: string) => [...files.values()].filter((file) => file.parent === parent).length
    // Nothing is left in the shared folder, and the new one holds the json, md and csv files.
    expect([inside('of_eve'), inside(chat.selfChat160!.driveFolderId!)]).toEqual([0, 3])
    expect(selfChatPlace160().lastWrite).toMatchObject({ ok: true })
  },
)

test('a folder of that name in Dropbox that is shared gets no copies either', async () => {
  vi.mocked(connectorCall).mockImplementation(async (_service, _op, { path } = {}) => {
    // Only the first path is reported as shared, so the root has to move on to the second name.
    const shared = path === '/Vexora Self Chat' && { sharing_info: { shared_folder_id: '1' } }
    return { ok: true, result: { name: path, ...shared } }
  })
  expect(await selfChatDropboxRoot()).toEqual({ ok: true, result: '/Vexora Self Chat 2' })
})

test('on Drive, a file of the user that is named like the copy stands beside it', async () => {
  saveSelfChatPlace160({ on: true, backend: 'gdrive', chosenAt: 1 })
  const chat = ferry()
  const name = 'Which ferry-.md'
  // The artifact has exactly the name of the copy's md file. Its id is therefore kept under
  // "artifacts/Which ferry-.md"; under the plain name, writing it would replace the conversation's
  // text with the timetable.
  Object.assign(chat.messages[1]!, { fileName: name, textArtifact159: { name, text: 'Timetable' } })
  const written = () => [...files.values()].filter((file) => file.name === name).map(({ content }) => content)
  await writeSelfChat160(chat)
  expect(written()).toEqual([expect.stringContaining('The first one.'), 'Timetable'])
  chat.messages.push({ role: 'user', content: 'Thanks!', ts: 1 })
  // The second write has to find both ids again: the conversation changes, and the timetable
  // remains a file of its own.
  await writeSelfChat160(chat)
  expect(written()).toEqual([expect.stringContaining('Thanks!'), 'Timetable'])
})

test('Dropbox gets the pictures too, and a failure is told with its reason', async () => {
  saveSelfChatPlace160({ on: true, backend: 'dropbox', dropboxPath: '/Vexora Self Chat', chosenAt: 1 })
  const chat = ferry()
  await writeSelfChat160(chat)
  const folder = '/Vexora Self Chat/Which ferry-'
  expect([...files.keys()]).toEqual([
    ...['json', 'md', 'csv'].map((ending) => `${folder}/Which ferry-.${ending}`),
    `${folder}/artifacts/a.png`,
  ])
  expect(files.get(`${folder}/artifacts/a.png`)?.content).toBe('picture')
  // From here on uploads fail, but other calls still work, which is why the deletion below
  // succeeds. The first file that fails ends the write, and its code reaches the user as a
  // sentence.
  vi.mocked(connectorUpload).mockResolvedValue({ ok: false, error: 'token_invalid' })
  await writeSelfChat160(chat)
  expect(selfChatPlace160().lastWrite).toMatchObject({
    ok: false,
    error: 'The sign-in for that service has expired — reconnect it in its Settings row.',
  })
  expect(await deleteSelfChat160(chat)).toEqual({ ok: true })
  expect(files.size).toBe(0)
})

test('in Dropbox the copy of another device stays as it is, also when this chat is deleted', async () => {
  saveSelfChatPlace160({ on: true, backend: 'dropbox', dropboxPath: '/Vexora Self Chat', chosenAt: 1 })
  const other = '/Vexora Self Chat/Which ferry-/Which ferry-.json'
  // This makes the plain name taken, so the chat gets the next one, which carries part of its id.
  files.set(other, { name: 'Which ferry-.json', content: 'of the other device' })
  const chat = ferry()
  await writeSelfChat160(chat)
  // By now the chat's own folder exists too. The name is kept because the chat's record holds it;
  // a new search would find it taken.
  await writeSelfChat160(chat)
  const folder = '/Vexora Self Chat/Which ferry- (1_1111)'
  // Three files of the conversation and the picture, still four after two writes.
  expect([...files.keys()].filter((path) => path !== other)).toHaveLength(4)
  expect(files.has(`${folder}/Which ferry- (1_1111).json`)).toBe(true)
  expect(await deleteSelfChat160(chat)).toEqual({ ok: true })
  expect([...files]).toEqual([[other, { name: 'Which ferry-.json', content: 'of the other device' }]])
})
