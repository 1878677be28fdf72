/*
 * Plays whole conversations about a small text file: a request is added to the chat, a mocked
 * model answers with line edits, and the text of the file in the last message is compared. The
 * tests share `chat`, which is built anew before each one. Versions are read from its messages, so
 * the order of changes and undos within a test decides what each step finds.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Chat } from '#core/records'
import { blobRegistry } from '#files/blobs'
import { handleFileEdit51 } from '#files/changes/change-file'
import { undoFileChange } from '#files/changes/undo'
import { canUndoFile } from '#files/changes/versions'
import { fileStore20 } from '#files/store'
import { adapters } from '#models/ask-by-way'
import { says, showChat } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

let chat: Chat

beforeEach(async () => {
  freshState()
  // Each file needs an address of its own, since `now` looks its blob up by the one in the last
  // message.
  URL.createObjectURL = () => `blob:${crypto.randomUUID()}`
  await fileStore20.put('att_1', { text: 'Paint 24\nNails 3' })
  const files = [{ name: 'prices.txt', type: 'text/plain', attachmentId20: 'att_1' }]
  chat = showChat([says('user', 'My prices', { files }), says('assistant', 'Thank you.')])
})

async function change(request: string, answer: string): Promise<void> {
  vi.spyOn(adapters, 'relay').mockResolvedValue({ text: answer } as never)
  chat.messages.push(says('user', request))
  await handleFileEdit51(chat, request, [])
}

async function undo(request: string): Promise<string> {
  chat.messages.push(says('user', request))
  return (await undoFileChange(chat, request)) ? now() : 'nothing'
}

const now = () => blobRegistry.get(chat.messages.at(-1)!.fileBlobUrl!)!.text()

test('changes of a file are taken back one after another, or up to the one that is named', async () => {
  expect([canUndoFile(chat), await undo('undo that')]).toEqual([false, 'nothing'])
  await change('Paint costs 25', '1| Paint 25')
  await change('Add glue at 5', '2+| Glue 5')
  await change('Take out the nails', '2-|')
  expect(await now()).toBe('Paint 25\nGlue 5')
  expect(await undo('undo that')).toBe('Paint 25\nNails 3\nGlue 5')
  expect(chat.messages.at(-1)!.content).toBe('It is again as it was before “Take out the nails”.')
  // The undo before this one cut the list back to the original and two changes, so this one takes
  // back the glue and doesn't bring the nails' removal back.
  expect(await undo('undo')).toBe('Paint 25\nNails 3')

  // What follows goes on from there.
  await change('Add rope at 8', '2+| Rope 8')
  expect(await now()).toBe('Paint 25\nNails 3\nRope 8')
  expect(await undo('Go back to the version before the price of paint')).toBe('Paint 24\nNails 3')
  expect([canUndoFile(chat), await undo('undo')]).toEqual([false, 'nothing'])

  await change('Paint costs 26', '1| Paint 26')
  await change('Paint costs 27', '1| Paint 27')
  // Both changes go at once: the text is the original with 24, not the 26 that stood before the
  // last change.
  expect(await undo('go back to the first version')).toBe('Paint 24\nNails 3')
})

test('“it” is still the file that was made last after a change of it has failed', async () => {
  await fileStore20.put('att_2', { text: 'Rope 8' })
  const other = { name: 'other.txt', type: 'text/plain', attachmentId20: 'att_2' }
  // The other file is put in behind the first two messages, so it came later than prices.txt. The
  // last request names no file and must still reach prices.txt.
  chat.messages.splice(1, 0, says('user', 'More prices', { files: [other] }))
  await change('Paint costs 25 in prices.txt', '1| Paint 25')
  await change('Make it nicer', 'Sure!')
  expect(chat.messages.at(-1)!.fileBlobUrl).toBeUndefined()
  await change('Add glue at 5', '2+| Glue 5')
  expect(await now()).toBe('Paint 25\nNails 3\nGlue 5')
})

test('what stood in messages that are gone is no version any more', async () => {
  await change('Paint costs 25', '1| Paint 25')
  await change('Add glue at 5', '2+| Glue 5')
  expect(await undo('undo that')).toBe('Paint 25\nNails 3')
  // The answer to an undo adds no version, it only shortens the list. Without the messages that
  // brought the file and its changes, nothing is left to go back to.
  chat.messages.splice(0, 6)
  expect([canUndoFile(chat), await undo('undo')]).toEqual([false, 'nothing'])
})

test('an undo names what was wanted, not which of two files was meant', async () => {
  chat.messages.push(says('user', 'Paint costs 25'), says('assistant', 'Which file should I change?'))
  // This message only answers which file was meant, so `versionsIn` keeps the request before it as
  // the one that the change belongs to.
  await change('I mean "prices.txt"', '1| Paint 25')
  expect(await undo('undo')).toBe('Paint 24\nNails 3')
  expect(chat.messages.at(-1)!.content).toBe('It is again as it was before “Paint costs 25”.')
})
