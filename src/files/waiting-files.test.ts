/*
 * Plays through reloads of the page within one running module. A Map stands in for the device
 * database, while the session notes are written and read by the real code. Most tests attach a
 * file, call reload and compare what stands in the composer afterwards. Since the module's own
 * memory outlives such a reload, reload empties the lists by hand, and each test starts by keeping
 * an empty composer.
 */
import { readFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { session, state } from '#core/state'
import {
  attachedFiles,
  changeAttachments,
  clearAttachments,
  dropAttachmentsOf,
  filesElsewhere,
  leaveElsewhere,
} from '#files/attachment'
import { handleFiles } from '#files/intake'
import { passwordFor } from '#files/pdf-password'
import { fileStore20 } from '#files/store'
import { bringWaiting, keepWaiting, keepWithMessages } from '#files/waiting-files'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'
import '../../tests/support/pdf-reader'

// Null stands for a user who tells no password.
vi.mock('#files/pdf-password', () => ({ passwordFor: vi.fn(async () => null) }))

/** Here no database takes a file. */
const rows = vi.hoisted(() => new Map<string, unknown>())
// The names given to openBox are ignored, so every box shares these rows. What is put under an id
// that is there already takes its place, as a tab's new list does with its old one.
vi.mock('#core/device-database', () => ({
  openBox: () => ({
    all: async () => [...rows.values()],
    get: async (id: string) => rows.get(id),
    put: async (row: { id: string }) => rows.set(row.id, row),
    remove: async (id: string) => rows.delete(id),
  }),
}))

beforeEach(() => {
  freshState()
  openPage()
  clearAttachments()
  // With the composer empty, this takes away the session notes and the row of the test before.
  keepWaiting()
})

/** With the page, what it holds is gone. */
async function reload(): Promise<string[]> {
  await vi.waitFor(() => expect(attachedFiles.every(({ status }) => status !== 'loading')).toBe(true))
  keepWaiting()
  // keepWaiting doesn't hand out the promise of its writing, so the database gets a moment to take
  // the list.
  await new Promise((later) => setTimeout(later, 50))
  // Emptied in place, because the other modules hold this same array.
  attachedFiles.length = 0
  for (const [id] of filesElsewhere()) dropAttachmentsOf(id)
  // Not awaited yet: it reads the session notes before its first pause, and the empty painting
  // below then removes them. Read any later, they would be gone.
  const coming = bringWaiting()
  // The page is painted before they are there.
  keepWaiting()
  await coming
  return attachedFiles.map(({ name, text }) => `${name}: ${text}`)
}

const attach = () => handleFiles([new File(['Paint 24'], 'prices.txt', { type: 'text/plain' })])

test('a file that waits in the composer is there again after a reload, and not once it was sent', async () => {
  await fileStore20.clearAll()
  await attach()
  // The second round starts from what the first brought back, so a file must also survive being
  // kept again.
  for (let times = 0; times < 2; times += 1) expect(await reload()).toEqual(['prices.txt: Paint 24'])
  // The Library shows it once, and it goes with the one message that will refer to it.
  expect((await fileStore20.listAll()).map(({ name, refs }) => [name, refs])).toEqual([['prices.txt', 1]])
  clearAttachments()
  expect(await reload()).toEqual([])
})

test('a voice note still says after a reload what was spoken into it, though nobody here can listen', async () => {
  const note = new File(['RIFF'], 'note.wav', { type: 'audio/wav' })
  await handleFiles([note], { known: { text: 'I am late', audio: true, isOnlyCopy: true } })
  // After the reload the known words aren't handed over again: bringWaiting passes on the file and
  // the name of its stored text.
  expect(await reload()).toEqual(['note.wav: I am late'])
  expect(attachedFiles[0]).toMatchObject({ status: 'ready', isOnlyCopy: true })
})

test('one that was sent while an answer was being written is there again too, until its message is on its way', async () => {
  await attach()
  // A copy, since the shared list is emptied next.
  const sent = [...attachedFiles]
  clearAttachments()
  keepWithMessages('first', sent)
  expect(await reload()).toEqual(['prices.txt: Paint 24'])
  clearAttachments()
  // An empty list removes the entry of the chat and keeps anew, which leaves nothing for the next
  // start.
  keepWithMessages('first', [])
  expect(await reload()).toEqual([])
})

test('one that is still being read is begun anew, until the page has failed with it twice', async () => {
  const failing = async () => {
    // Set back by hand, as if the page had ended in the middle of reading: keepWaiting then notes
    // the file as unread and leaves the count of tries alone.
    attachedFiles[0]!.status = 'loading'
    keepWaiting()
    await new Promise((later) => setTimeout(later, 50))
    attachedFiles.length = 0
    await bringWaiting()
    return attachedFiles.map(({ name }) => name)
  }
  await attach()
  // The tries count 1, 2 and 3. The third is above the limit of two, so the file is given up and
  // the count removed, which is why the file attached next comes back at its first try.
  expect([await failing(), await failing(), await failing()]).toEqual([['prices.txt'], ['prices.txt'], []])
  await attach()
  expect(await failing()).toEqual(['prices.txt'])
})

test('a file that is taken out right before a reload stays out, and leaves its text to no other', async () => {
  await fileStore20.clearAll()
  await attach()
  await handleFiles([new File(['Oak 80'], 'floor.txt', { type: 'text/plain' })])
  await reload()
  keepWaiting()
  // The row with both files, copied before one is taken out. Put back below, it is older than the
  // session notes, which by then name floor.txt alone.
  const before = new Map(rows)
  attachedFiles.shift()
  keepWaiting()
  // The page has ended before the database took the new list.
  for (const [id, row] of before) rows.set(id, row)
  attachedFiles.length = 0
  const coming = bringWaiting()
  keepWaiting()
  await coming
  expect(attachedFiles.map(({ name }) => name)).toEqual(['floor.txt'])
  const texts = await Promise.all(
    (await fileStore20.listAll()).map(async ({ id, name }) => [name, (await fileStore20.get(id))?.text]),
  )
  // Texts are matched by the id of each file, not by its place in the list. By place, floor.txt,
  // now first, would have been given the text of prices.txt.
  expect(Object.fromEntries(texts)).toEqual({ 'prices.txt': 'Paint 24', 'floor.txt': 'Oak 80' })
})

test('whoever has declined to tell a password isn’t asked for it again by each reload', async () => {
  await handleFiles([new File([readFileSync('tests/support/files/locked.pdf')], 'lease.pdf')])
  await reload()
  expect(await reload()).toEqual(['lease.pdf: undefined'])
  expect(attachedFiles[0]).toMatchObject({ pdfPassword65: true, warn: 'needs a password' })
  // Asked once, when it was attached. Both reloads find it noted as closed and read it with
  // withoutPassword.
  expect(passwordFor).toHaveBeenCalledOnce()
})

test('a temporary chat leaves no file behind', async () => {
  session.isTemporary = true
  await attach()
  expect(await reload()).toEqual([])
  session.isTemporary = false
})

test('files wait in each chat that they were added to, and are read there once it is opened again', async () => {
  state.chats = Object.fromEntries(['a', 'b'].map((id) => [id, savedChat(id, ['Hello'])]))
  state.currentChatId = 'a'
  await attach()
  changeAttachments('a', 'b')
  state.currentChatId = 'b'
  await handleFiles([new File(['Oak 80'], 'floor.txt', { type: 'text/plain' })])
  // The file of chat a is brought back as well, but put aside unread, so the composer shows that
  // of b alone.
  expect(await reload()).toEqual(['floor.txt: Oak 80'])
  // Once more, before anybody has looked into the first one.
  expect(await reload()).toEqual(['floor.txt: Oak 80'])
  changeAttachments('b', 'a')
  state.currentChatId = 'a'
  // Finds the file that was put aside for this chat and begins to read it without waiting, hence
  // the waitFor below.
  keepWaiting()
  await vi.waitFor(() =>
    expect(attachedFiles).toMatchObject([{ name: 'prices.txt', text: 'Paint 24', status: 'ready' }]),
  )
  dropAttachmentsOf('b')
})

test('a film that waits in another chat is too large to stay, which is said, and takes nothing away from this one', async () => {
  state.chats = Object.fromEntries(['a', 'b'].map((id) => [id, savedChat(id, ['Hello'])]))
  state.currentChatId = 'a'
  await attach()
  // The size is only claimed, so no such amount of memory is needed. Alone the film would fit
  // below 100,000,000 bytes, but the 8 bytes of prices.txt are taken off first, which leaves
  // 99,999,992.
  const film = Object.defineProperty(new File(['…'], 'film.mp4'), 'size', { value: 99_999_999 })
  leaveElsewhere('b', { name: 'film.mp4', size: film.size, type: '', file: film, status: 'ready' })
  expect(await reload()).toEqual(['prices.txt: Paint 24'])
  expect(filesElsewhere()).toEqual([])
  const told = () => document.getElementById('notify20')!.textContent
  expect(told()).toContain('“film.mp4” is no longer attached')
  document.getElementById('notify20')!.replaceChildren()
  // The film was already gone when this list was kept, so its name is no longer noted and nothing
  // is told twice.
  await reload()
  expect(told()).toBe('')
})
