/*
 * Tests handleFiles by what it leaves behind: the entries of the shared attachedFiles list, the
 * records in the file store, and the sentences that ingestAck40 makes of those entries. Each test
 * starts with a fresh state and page and an emptied list. Tests on storing compare the number of
 * records with one taken at their own start.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { readyToSay } from '#core/says'
import { paintNow } from '#core/shows'
import { session, state } from '#core/state'
import { type Attachment, attachedFiles, withoutPassword } from '#files/attachment'
import { handleFiles } from '#files/intake'
import { readers } from '#files/readers/by-kind'
import { fileStore20 } from '#files/store'
import { ingestAck40 } from '#files/tell-what-came'
import '#render/attachment-tiles'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

// There is no player here.
vi.mock('#files/video-frames', () => ({ extractVideoFrames: async () => ({ duration: 0, frames: [] }) }))

beforeEach(() => {
  freshState()
  openPage()
  // Emptied in place, since the code under test holds this same array.
  attachedFiles.length = 0
})

const text = (name: string, content = 'Hi') => new File([content], name)
/**
 * An error hides the status, so a refused file shows its sentence and the others show "ready",
 * "loading" or "unreadable".
 */
const said = () => attachedFiles.map(({ name, status, error }) => [name, error ?? status])

test('each file is there at once, is read in its turn and stored', async () => {
  // Not awaited yet: handleFiles lists all its files before its first await, so both can be seen
  // loading, the second already renamed.
  const done = handleFiles([text('notes.txt', 'One'), text('notes.txt', 'Two')])
  expect(said()).toEqual([
    ['notes.txt', 'loading'],
    ['notes_1.txt', 'loading'],
  ])
  await done
  expect(attachedFiles).toMatchObject([
    { status: 'ready', text: 'One', storageStatus20: 'stored' },
    { status: 'ready', text: 'Two', contentLength20: 3 },
  ])
  expect(await fileStore20.get(attachedFiles[1]!.attachmentId20!)).toMatchObject({ text: 'Two' })
})

// 25 × 1,048,576 is 26,214,400 and 100 × 1,048,576 is 104,857,600. The limit itself is still
// accepted, one byte more is not.
test.each([
  ['a.zip', '', 26_214_400, ''],
  ['a.zip', '', 26_214_401, 'a.zip is larger than 25MB. Please use a smaller file.'],
  ['a.mp4', 'video/mp4', 104_857_600, ''],
  ['a.mp4', 'video/mp4', 104_857_601, 'a.mp4 is larger than 100MB. Please use a shorter clip.'],
])('%s (%s) of %i bytes', async (name, type, size, refusal) => {
  // The size is faked on a file of one byte, so that no 100MB have to be built.
  await handleFiles([Object.defineProperty(new File(['x'], name, { type }), 'size', { value: size })])
  const { error = '' } = attachedFiles[0]!
  // An "x" is neither a ZIP nor a video, so a file within the limit may still fail when it is
  // read. Such errors count as none here.
  expect(error.includes('is larger than') ? error : '').toBe(refusal)
})

// Places are counted while files are being added. b.txt is still loading then, so d.txt is the
// fourth and refused. By the second call b.txt has proved unreadable, and e.txt gets its place.
test('a chat takes three files; what could not be read takes no place', async () => {
  await handleFiles([text('a.txt'), text('b.txt', ''), text('c.txt'), text('d.txt')])
  await handleFiles([text('e.txt')])
  expect(said().map(([, state]) => state)).toEqual([
    'ready',
    'unreadable',
    'ready',
    'Please attach at most 3 files.',
    'ready',
  ])
})

test('of the files of a chat those that were refused take no place, and what is one too many is told a way', async () => {
  const sent = (id: string, more: object) => ({ ...savedChat(id, ['Look']).messages[0]!, ...more })
  // error20 keeps this one from counting. The chat thus has two files, c.txt is the third, and
  // d.txt is refused with the longer sentence, because fewer than three of the files attached here
  // are without an error.
  const refused = { name: 'big.zip', status: 'unread', error20: true }
  const chat = savedChat('c1', [])
  chat.messages = [sent('a', { fileManifest20: [refused] }), sent('b', { files: [{ name: 'a' }, { name: 'b' }] })]
  Object.assign(state, { chats: { c1: chat }, currentChatId: 'c1' })
  await handleFiles([text('c.txt'), text('d.txt')])
  expect(said().map(([, state]) => state)).toEqual([
    'ready',
    'Please attach at most 3 files. This chat has them already: a new chat takes more.',
  ])
  expect(ingestAck40([], attachedFiles.slice(1))).not.toContain('another format')
  // Awaited first, as ingestAck40 answers at once and can't wait for the Spanish words.
  await readyToSay({ tongue: 'es' })
  expect(ingestAck40([], attachedFiles.slice(1), { tongue: 'es' })).toBe(
    '**d.txt** — ⚠ Este chat ya tiene 3 archivos y no admite más. En un chat nuevo vuelve a haber sitio.',
  )
})

test('in a German chat, files without a word are acknowledged in German', () => {
  // The last message is empty, as when files are sent without a word, so the language has to come
  // from the earlier ones.
  const chat = savedChat('c1', ['Was kannst du alles für mich tun?', 'Vieles.', ''])
  const [card, ...rest] = ingestAck40(
    [{ name: 'notes.txt', size: 5, text: 'Hello' } as Attachment],
    [{ name: 'a.bin' } as Attachment],
    chat,
  ).split('\n')
  expect(card).toMatch(/^📎 \*\*notes.txt\*\* \(5 B\) · /)
  expect(rest.join('\n')).toBe(
    '**a.bin** konnte ich nicht lesen. Schick die Datei, wenn es geht, in einem anderen Format.\n\nWas soll ich damit machen?',
  )
})

test.each([
  ['en', 'What can you do for me?', /needs a password. Attach it again, and type that/],
  ['de', 'Was kannst du alles für mich tun?', /braucht ein Passwort. Häng es noch einmal an/],
])('whoever sends a locked PDF without a word is told how it opens (%s)', (_, question, way) => {
  const chat = savedChat('c1', [question, '…', ''])
  expect(ingestAck40([{ ...withoutPassword, name: 'lease.pdf', size: 5 } as Attachment], [], chat)).toMatch(way)
})

// U+202E turns the direction of what follows, so this name would look like "aexe.txt". It becomes
// a space, and the line break at the end goes. The empty name gets its ending from the type.
test('a name can neither hide what the file is nor be missing', async () => {
  await handleFiles([text('a\u202Etxt.exe\n'), new File(['%'], '', { type: 'application/pdf' })])
  expect(said().map(([name]) => name)).toEqual(['a txt.exe', expect.stringMatching(/^attachment-\d+\.pdf$/)])
})

// A zero-width space and a space at the end can't be seen, so without them the second name is a
// duplicate and gets "_1". The joiners in the third name are part of its emoji and its Persian
// spelling and must stay.
test('no second file looks as if it were the first', async () => {
  await handleFiles([text('offer.txt'), text('offer\u200B.txt '), text('👩‍🌾 می‌خواهم.txt')])
  expect(said().map(([name]) => name)).toEqual(['offer.txt', 'offer_1.txt', '👩‍🌾 می‌خواهم.txt'])
})

// The two files left out share one entry with an error, listed after those that were taken.
test('of a folder so many are taken, and the rest is told', async () => {
  await handleFiles([text('a.txt'), text('b.txt'), text('c.txt')], { maxFiles: 1 })
  expect(said()).toEqual([
    ['a.txt', 'ready'],
    ['Folder (2 more files)', expect.stringMatching(/^This folder holds 3 files — the first 1 were attached/)],
  ])
})

test('a file that is taken away while it is read ends its reading and leaves nothing', async () => {
  const before = (await fileStore20.listAll()).length
  let stopped = false
  // This reader never finishes by itself: it ends only when its signal is aborted, which shows
  // that removing the file reaches it.
  vi.spyOn(readers, 'text').mockResolvedValue(({ signal }) => {
    return new Promise((_, fail) => {
      signal.addEventListener('abort', () => {
        stopped = true
        fail(signal.reason)
      })
    })
  })
  const done = handleFiles([text('a.txt')])
  await vi.waitFor(() => expect(attachedFiles).toHaveLength(1))
  // Gives the reading a turn to start, so that the reader listens before the click. The tile has
  // to be painted too, or there would be no button to find.
  await new Promise((go) => setTimeout(go))
  paintNow()
  document.querySelector<HTMLElement>('[data-remove]')!.click()
  // This must resolve although the reader has failed, as handleFiles catches what a reading
  // throws.
  await done
  expect([stopped, attachedFiles.length, (await fileStore20.listAll()).length]).toEqual([true, 0, before])
})

test('of a temporary chat nothing is stored, and a full store is told', async () => {
  const before = (await fileStore20.listAll()).length
  session.isTemporary = true
  await handleFiles([text('a.txt')])
  session.isTemporary = false
  expect(attachedFiles[0]).toMatchObject({ storageStatus20: 'session-only', status: 'ready' })
  expect(attachedFiles[0]!.warn).toBeUndefined()
  expect(await fileStore20.listAll()).toHaveLength(before)
  // A put that resolves to false plays the full store. The file is still attached, but with a
  // warning.
  vi.spyOn(fileStore20, 'put').mockResolvedValue(false)
  await handleFiles([text('b.txt')])
  expect(attachedFiles[1]!.warn).toMatch(/^Only here until you close this page/)
  // Attaching files alone starts no chat.
  expect(state.chats).toEqual({})
})
