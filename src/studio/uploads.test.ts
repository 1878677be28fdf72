/*
 * Takes files through the uploads library: refusal, storing, recognising a repeat, removal with
 * its way back, and trimming. The tests go through the exported functions and the shared `state`,
 * where attached files are looked up.
 */
import { File as StoredFile } from 'node:buffer'
import { expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { loadUploads135, removeUpload135, sanitizeFilename135, uploadedFile, uploadMedia135 } from '#studio/uploads'

// `recordOf` asks for an address and `forget` gives it back, so both functions are replaced before
// any file is kept.
URL.createObjectURL = () => `blob:${Math.random()}`
URL.revokeObjectURL = () => undefined

/**
 * The size is only claimed, so a file of one byte can pass for one beyond 100MB.
 */
const file = (name: string, type: string, size: number) => {
  const made = new File(['x'], name, { type })
  Object.defineProperty(made, 'size', { value: size })
  return made
}

// The clip and the sound are each one byte over their limit, while the first picture fails by its
// type alone.
test.each([
  [file('shot.tif', 'image/tiff', 1), 'start', '"shot.tif" is not a supported image file for Start frame.'],
  [file('clip.mp4', 'video/mp4', 104_857_601), 'video', 'clip.mp4 is larger than 100MB. Please use a shorter clip.'],
  [file('a.wav', 'audio/wav', 26_214_401), 'audio', 'a.wav is larger than 25MB. Please use a smaller file.'],
  [null, 'start', 'Choose a file first.'],
])('what does not fit is not taken (%#)', async (given, role, error) => {
  expect(await uploadMedia135(given, role)).toEqual({ ok: false, error })
})

/**
 * A failure returns its sentence in place of the id, so it shows up in the comparison.
 */
async function keep(name: string, text: string): Promise<string> {
  // Only the files of Node.js can be stored in a test.
  const picked = new StoredFile([text], name, { type: 'image/png' }) as unknown as File
  const answer = await uploadMedia135(picked, 'reference')
  return answer.ok ? answer.record.id : answer.error
}

test('the same file is one record, another of the same name and size is not', async () => {
  const first = await keep('a b.png', 'one')
  expect(await keep('a b.png', 'one')).toBe(first)
  // Both texts have three bytes, so only comparing the contents can tell the files apart.
  const second = await keep('a b.png', 'two')
  expect(second).not.toBe(first)
  expect(await (await uploadedFile(first))?.blob.text()).toBe('one')
})

test('a file that was removed comes back under its name', async () => {
  const id = await keep('private.png', 'private')
  const bringBack = await removeUpload135(id)
  expect(await uploadedFile(id)).toBeUndefined()
  await bringBack()
  expect(await uploadedFile(id)).toMatchObject({ name: 'private.png' })
})

test('of many files the newest stay, and those that are attached', async () => {
  // Only the date is faked, so that real timers still run for the storage.
  vi.useFakeTimers({ toFake: ['Date'] })
  const attached = await keep('first.png', 'first')
  state.genMedia135.image = [{ id: 'm', role: 'reference', recordId: attached, name: 'first.png', kind: 'image' }]
  for (let number = 0; number < 42; number += 1) {
    vi.setSystemTime(Date.now() + 1000)
    await keep(`${number}.png`, `${number}`)
  }
  const names = (await loadUploads135()).map(({ name }) => name)
  // Places 0 to 39 go to 41.png down to 2.png. 1.png and 0.png fall out, and first.png stays as
  // the 41st because it is attached.
  expect(names).toHaveLength(41)
  expect([names[0], names[39], names[40]]).toEqual(['41.png', '2.png', 'first.png'])
  vi.useRealTimers()
})

test.each([
  ['C:\\my shot (1).JPG', 'my_shot_1_.JPG'],
  ['..hidden', 'hidden'],
  ['...', 'file'],
])('%s is filed as %s', (name, filed) => {
  expect(sanitizeFilename135(name)).toBe(filed)
})
