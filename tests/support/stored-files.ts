import type { Page } from 'playwright-core'

export interface StoredFile {
  id: string
  name: string
  type: string
  ts: number
  text: string
  size?: number
}

/** Puts files into the store of a page, as if they had been attached. */
export async function putFiles(page: Page, files: readonly StoredFile[]): Promise<void> {
  await page.evaluate(async (files) => {
    const opening = indexedDB.open('vexora-files-v1', 2)
    opening.onupgradeneeded = () => opening.result.createObjectStore('files')
    await new Promise((opened) => (opening.onsuccess = opened))
    const change = opening.result.transaction('files', 'readwrite')
    const store = change.objectStore('files')
    for (const { id, text, ...file } of files) {
      store.put(text, `${id}:chunk:0`)
      const more = { attachmentId: id, chunks: 1, refs: 1, status: 'read', contentLength: text.length }
      store.put({ size: text.length, ...file, ...more }, `meta:${id}`)
    }
    await new Promise((done) => (change.oncomplete = done))
    opening.result.close()
  }, files)
}
