/*
 * Plays one long visit of a German-speaking user: a reminder, an answer that fails, a spell
 * offline and an attached file, while an observer in the page notes every known English sentence
 * that turns up. The sentence files supply the texts to look for, `englishSeen` reports matches
 * into an array it shares with the test, and requests for language files are gathered beside it.
 * Both lists are judged only at the end, so a sentence that flashed up at an earlier step still
 * counts.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { openStore } from '../server/store'
import { noConnection, test } from './support/app'
import { answer, ask, asksFor, isConnected } from './support/talk'

test.override({ keepsCopy: true })

type Sentences = Record<string, string>
const told = (rooms: Record<string, Sentences>) => Object.values(rooms).flatMap((one) => Object.values(one))
const german = told(import.meta.glob<Sentences>('../src/**/says/de.json', { eager: true, import: 'default' }))
const english = new Set(told(import.meta.glob<Sentences>('../src/**/says/en.json', { eager: true, import: 'default' })))
// A sentence that reads the same in both languages would be reported although the page is showing
// German, so it is taken out of the set.
for (const sentence of german) english.delete(sentence)

/** What has stood in a chat or a notice in English, for however short a moment. */
async function englishSeen(page: Page): Promise<string[]> {
  const seen: string[] = []
  // Only a whole trimmed text node that equals a sentence counts. The array is returned empty and
  // filled from here later on, so the test has to keep that same array.
  await page.exposeFunction('see', (text: string) => english.has(text) && seen.push(text))
  // An init script runs in each new document before the page's own scripts, so the watch is there
  // again after every reload and misses no early text.
  await page.addInitScript(() => {
    const { see } = self as unknown as { see(text: string): void }
    const look = (node: Node) => {
      if (node.nodeType !== Node.TEXT_NODE) node.childNodes.forEach(look)
      else if (node.parentElement?.closest('.message, .notice')) see(node.textContent!.trim())
    }
    const watch = new MutationObserver((changes) => {
      // When text changes in place nothing is added and the text node itself is the target, so
      // both have to be looked at.
      for (const { target, addedNodes } of changes) for (const node of [target, ...addedNodes]) look(node)
    })
    watch.observe(document, { childList: true, characterData: true, subtree: true })
  })
  return seen
}

/**
 * Runs inside the page through `page.evaluate`, so it can use nothing else from this module.
 */
async function isGermanKept(): Promise<boolean> {
  await navigator.serviceWorker.ready
  const stores = await Promise.all((await caches.keys()).map((name) => caches.open(name)))
  const kept = (await Promise.all(stores.map((store) => store.keys()))).flat()
  return kept.some(({ url }) => url.includes('/built/de-'))
}

test('whoever writes German is spoken to in German alone, from the first minute on', async ({
  app,
  models,
  newDevice,
  expectError,
}) => {
  expectError(noConnection)
  expectError(/status of 503/)
  const page = await newDevice({ locale: 'de-DE' })
  const loaded: string[] = []
  // The group doesn't capture, so a match adds exactly one entry, such as `/built/de-`, and no
  // match adds none.
  page.on('request', (request) => loaded.push(...(/\/built\/(?:de|es|fr|it|pt|zh)-/.exec(request.url()) ?? [])))
  const seen = await englishSeen(page)
  await page.goto('/')
  await isConnected(page)
  await ask(page, 'Erinnere mich in 1 Minute an den Tee')
  await answer(page, 'ich erinnere dich')

  // Its time comes while nobody is there.
  const store = openStore(app.dataDir)
  store.prepare('update tasks set nextFire = ?').run(Date.now() - 1000)
  store.close()
  await page.reload()
  await answer(page, '⏰ Erinnerung: Tee')

  // An answer that is taken up by the next page fails there.
  const isQuestion = asksFor('Warum ist der Himmel blau?')
  models.when(isQuestion, { silent: 'before head' })
  await ask(page, 'Warum ist der Himmel blau?')
  // The question must have arrived while the model is silent. Only then is the rule changed to a
  // 500, which the page meets after the reload.
  await models.heard(isQuestion)
  models.when(isQuestion, { status: 500 })
  await page.reload()
  await answer(page, 'Die Antwort kam gerade nicht durch')

  // On a slow machine the language comes into the copy a while after the page.
  await expect.poll(() => page.evaluate(isGermanKept)).toBe(true)
  await page.context().setOffline(true)
  await page.reload()
  await page.getByRole('button', { name: 'Noch einmal versuchen' }).waitFor()
  await ask(page, 'Erinnere mich in 20 Minuten an den Kuchen')
  await page.getByText('Wartet auf die Verbindung').waitFor()
  await page.context().setOffline(false)
  await answer(page, ': Kuchen.')
  await ask(page, 'Lösche alle meine Erinnerungen')
  await page.getByRole('button', { name: 'Ja, löschen' }).click()
  await answer(page, '„Kuchen“ ist gestrichen')

  // A file without a word tells no language of its own.
  const file = { name: 'notizen.txt', mimeType: 'text/plain', buffer: Buffer.from('Milch, Brot') }
  await page.locator('#fileInput').setInputFiles(file)
  await page.locator('#promptInput').press('Enter')
  await answer(page, 'Was soll ich damit machen?')

  expect(seen).toEqual([])
  expect(new Set(loaded)).toEqual(new Set(['/built/de-']))
})
