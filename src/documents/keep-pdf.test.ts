/*
 * Checks both ends of storing a PDF: a store that refuses it, and one that gives it back. The
 * function returns before its work is done, so both tests poll for the outcome.
 */
import { expect, test, vi } from 'vitest'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { storePdfDurable185 } from '#documents/keep-pdf'
import { fileStore20 } from '#files/store'
import { savedChat } from '../../tests/support/saved-state'

test('a PDF that can’t be kept says so, in the language of its chat', async () => {
  vi.spyOn(fileStore20, 'put').mockResolvedValue(false)
  const chat = savedChat('a', ['Schreib mir bitte einen Brief an den Vermieter', 'Hier ist **Brief.pdf**.'])
  // The sentence about the failure is looked up through this entry, by the id of the chat.
  state.chats.a = chat
  await readyToSay(chat)
  const answer = chat.messages[1]!
  storePdfDurable185(answer, new Blob(['%PDF-']), 'a')
  await vi.waitFor(() => expect(answer.pdfStoreFailed76).toBe(true))
  expect(answer.content).toMatch(
    /^Hier ist \*\*Brief\.pdf\*\*\.\n\nDiese Datei gibt es nur, bis die Seite neu geladen wird/,
  )
})

test('one that is kept comes back as the file that it was', async () => {
  const answer = savedChat('a', ['A letter, please', 'Here is **Letter.pdf**.']).messages[1]!
  storePdfDurable185(answer, new Blob(['%PDF-']), 'a')
  const file = () => fileStore20.fileOf(answer.pdfStoreId76!)
  // The size is that of "%PDF-", five bytes, so the text in the store was turned back into the
  // same bytes.
  await vi.waitFor(async () => expect(await file()).toMatchObject({ type: 'application/pdf', size: 5 }))
})
