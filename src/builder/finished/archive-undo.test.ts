/*
 * Deletes and renames files inside a zip that a user has attached, undoes each change and compares
 * the archive in the last message with the original bytes. Between a change and its undo the
 * archive held under z_1 is released, in place of a reload, so the undo can't lean on it. All
 * helpers work on the one chat that is made anew before the test.
 */
import { unzipSync, zipSync } from 'fflate'
import { beforeEach, expect, test } from 'vitest'
import { undoLastEdit20 } from '#builder/finished/undo'
import { serveZipAsk } from '#builder/finished/zip-turns'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { reopenArchive } from '#files/archives/change-zip'
import { releaseAttachmentZip20 } from '#files/archives/zip'
import { latestZipWorkspace } from '#files/archives/zip-in-chat'
import { blobRegistry } from '#files/blobs'
import { fileStore20 } from '#files/store'
import { says } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

const letters = new TextEncoder()
const files = {
  // In an old encoding, which would not survive being read and written again.
  'app/notes.txt': Uint8Array.from([99, 97, 102, 233]),
  'app/logo.png': Uint8Array.from([137, 80, 78, 71]),
  'app/index.html': letters.encode('<img src="logo.png">'),
}

let chat: Chat

beforeEach(async () => {
  freshState()
  // Each blob gets an address of its own, so the archive of one step is never looked up in place
  // of another.
  URL.createObjectURL = () => `blob:${crypto.randomUUID()}`
  await fileStore20.put('att_1', { text: 'as it was read' })
  await fileStore20.keepFile('att_1', new Blob([zipSync(files) as BlobPart]), true)
  const sent = { name: 'app.zip', zipKey: 'z_1', attachmentId20: 'att_1' }
  chat = newChat('Chat', { messages: [says('user', 'Look', { files: [sent] })] })
})

async function does(ask: Parameters<typeof serveZipAsk>[2]): Promise<void> {
  await reopenArchive(chat)
  await serveZipAsk(chat, latestZipWorkspace(chat)!, ask)
}

async function handedOver(): Promise<Record<string, Uint8Array>> {
  const { fileBlobUrl = '' } = chat.messages.at(-1)!
  const bytes = new Uint8Array(await blobRegistry.get(fileBlobUrl)!.arrayBuffer())
  return unzipSync(bytes)
}

test('what was removed or renamed in a project comes back as it was, also after a reload', async () => {
  // The paths of an ask leave out the folder app/, which the entries of the archive carry.
  await does({ type: 'delete', path: 'notes.txt', want: 'notes.txt', others: ['logo.png'] })
  expect(Object.keys(await handedOver())).toEqual(['app/index.html'])
  releaseAttachmentZip20('z_1')
  await undoLastEdit20(chat)
  expect(await handedOver()).toEqual(files)

  await does({ type: 'rename', path: 'logo.png', want: 'logo.png', to: 'sign.png' })
  // The picture keeps its bytes under the new name, and the page that showed it must now point
  // there.
  expect(await handedOver()).toEqual({
    'app/notes.txt': files['app/notes.txt'],
    'app/sign.png': files['app/logo.png'],
    'app/index.html': letters.encode('<img src="sign.png">'),
  })
  releaseAttachmentZip20('z_1')
  await undoLastEdit20(chat)
  expect(await handedOver()).toEqual(files)
  // Both changes are already undone, so this one finds nothing and its answer carries no file.
  await undoLastEdit20(chat)
  expect(chat.messages.at(-1)?.fileBlobUrl).toBeUndefined()
})
