/*
 * Writes chats and their messages straight into IndexedDB from a second page of the same browser
 * context, then marks the last chat as the current one and all of them as pushed in localStorage.
 * The app has to start once before that, since its database and object store are expected to be
 * there. The page that was passed in stays where it is.
 */
import type { Page } from 'playwright-core'

/**
 * Fills the store of a browser as years of use would: 50 million characters in 2,000 chats, as people write them. A
 * first start of the app makes the store.
 */
export async function fillStore(page: Page): Promise<void> {
  const filler = await page.context().newPage()
  await filler.goto('/')
  await filler.locator('#splash').waitFor({ state: 'detached' })
  // Any page of this origin reaches the same database and localStorage.
  await filler.goto('/privacy.html')
  await filler.evaluate(async () => {
    // Stands inside the callback because only the callback itself is sent to the browser.
    const ready = <T>(request: IDBRequest<T>) =>
      new Promise<T>((done, failed) => {
        request.onsuccess = () => done(request.result)
        request.onerror = () => failed(request.error)
      })
    const database = await ready(indexedDB.open('vexora-state'))
    const sentences = [
      'A walk around the lake — with everybody. ',
      'Es wird schön 🙂, sagt Zoë. ',
      '湖边散步，大家一起去。',
    ]
    const chats = 2000
    const most = 25
    for (let chat = 0; chat < chats; chat += 1) {
      // One transaction for each chat, awaited before the next, so that no more than 26 records
      // are pending at once.
      const writing = database.transaction('records', 'readwrite')
      const records = writing.objectStore('records')
      const [id, created] = [`c${chat}`, 1_700_000_000_000 + chat * 1000]
      const title = `Chat ${chat} about lakes`
      const head = { id, title, pinned: false, projectId: null, ephemeral: false, model76: null, channel76: 'personal' }
      records.put({ ...head, created, updated: created + 900 }, ['chat', id])
      for (let place = 0; place < most; place += 1) {
        // Keys are compared as text: without the zeros, message 10 would come before message 2.
        const name = `m-${chat}-${String(place).padStart(4, '0')}`
        // Even the shortest sentence, repeated 100 times, is longer than 1000, so each message has
        // exactly 1000 UTF-16 units. 25 of them in 2000 chats make the 50 million.
        const content = `${place} ${sentences[(chat + place) % 3]!.repeat(100)}`.slice(0, 1000).padEnd(1000, ' – und')
        const role = place % 2 ? 'assistant' : 'user'
        const message = { role, content, ts: created + place, id20: name, id: name, steps: ['Looked at the map'] }
        records.put({ at: created + place, message }, ['said', id, name])
      }
      // The handler is set in the same task as the puts, so the transaction can't complete before
      // it.
      await new Promise((done) => {
        writing.oncomplete = done
      })
    }
    const last = database.transaction('records', 'readwrite')
    last.objectStore('records').put(`c${chats - 1}`, ['field', 'currentChatId'])
    await new Promise((done) => {
      last.oncomplete = done
    })
    database.close()
    // The server has had them all for a long time.
    const pushed = Object.fromEntries(Array.from({ length: chats }, (_, chat) => [`c${chat}`, 'stored']))
    const now = Date.now()
    localStorage.setItem('vexora_sync76', JSON.stringify({ pushed, fullSnapshot170: now, passedAt: now }))
  })
  await filler.close()
}
