/*
 * Follows one chat through its ways out of the app and back: a fork, copies in a folder, an
 * exported file, deletion and import. `bringFolder` puts the browser's private file system in
 * place of the folder picker, and `copies` reads the same folder back as a map from path to text.
 * The fork is what gets copied, exported and deleted, while the saved chat stays as it was. At the
 * end a link with a question in it is opened, which may fill the input but not send.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask, isConnected } from './support/talk'

/** The browser's own file system stands for a folder of the user's: no test can press the picker. */
async function bringFolder(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const showDirectoryPicker = async () =>
      (await navigator.storage.getDirectory()).getDirectoryHandle('Chats', { create: true })
    // The init script runs in frames as well, but the picker is replaced in the top window alone.
    if (self === top) Object.assign(window, { showDirectoryPicker })
  })
}

/** The conversations in it, by their paths. */
const copies = (page: Page) =>
  page.evaluate(async () => {
    const found: Record<string, string> = {}
    // Without `create` this fails as long as the folder isn't there, so it may be called only once
    // one was chosen.
    const root = await (await navigator.storage.getDirectory()).getDirectoryHandle('Chats')
    for await (const [name, folder] of root.entries()) {
      for await (const [file, handle] of (folder as FileSystemDirectoryHandle).entries()) {
        // The keys look like "folder/file.md"; exactly two levels are read.
        found[`${name}/${file}`] = await (await (handle as FileSystemFileHandle).getFile()).text()
      }
    }
    return found
  })

/**
 * Works on the first visible row, so the chat that is meant has to be on top of the list.
 */
async function choose(page: Page, entry: string): Promise<void> {
  await page.locator('.cp-row175:visible').first().hover()
  await page.locator('.cp-dots175:visible').first().click()
  await page.locator(`[data-ctx="${entry}"]`).click()
}

test('a chat is forked, grows in a folder and in a file, and comes back after it was deleted', async ({
  page,
  models,
}) => {
  // Even places ask and odd ones answer, from "Wann fährt Schiff 0?" to "Um 39 Uhr."
  const said = Array.from({ length: 40 }, (_, place) =>
    place % 2 ? `Um ${place} Uhr.` : `Wann fährt Schiff ${place}?`,
  )
  models.when(({ question }) => question.endsWith('Und zurück?'), '=Gegen Mitternacht 🚢')
  await bringFolder(page)
  await startWith(page, [savedChat('a', said, { title: 'Fähre: Sylt' })])
  await page.goto('/')
  await isConnected(page)

  await page.locator('.message.assistant', { hasText: 'Um 37 Uhr.' }).hover()
  await page.locator('.message.assistant', { hasText: 'Um 37 Uhr.' }).locator('[data-more]').click()
  await page.locator('[data-more-act185="fork129"]').click()
  await page.getByText('Fähre: Sylt (fork #1)').first().waitFor()
  // The fork was made at answer 37, so messages 38 and 39 are not in it.
  await page.getByText('Um 39 Uhr.').waitFor({ state: 'detached' })

  await page.locator('[data-rail173="settings"]').click()
  await page.locator('#settingsDesktopFilter189').fill('chat copies')
  await page.locator('.sd-row76', { hasText: 'Chat copies' }).click()
  await page.locator('#selfChat160').getByText('Choose a folder').click()
  await page.locator('#selfChat160').getByText('Chats.').waitFor()
  await page.keyboard.press('Escape')
  await ask(page, 'Und zurück?')
  await answer(page, 'Gegen Mitternacht')
  // The name comes from the first question, not the title, with "-" in place of the question mark.
  const name = 'Wann fährt Schiff 0-'
  await expect
    .poll(async () => Object.keys(await copies(page)).sort())
    .toEqual(['csv', 'json', 'md'].map((ending) => `${name}/${name}.${ending}`))
  // The chat has been copied before, too.
  const copied = async (ending: string) => (await copies(page))[`${name}/${name}.${ending}`]!
  // A spreadsheet takes a cell that begins with "=" for a formula. The apostrophe in front keeps
  // it text.
  await expect.poll(() => copied('csv')).toContain("\nassistant,'=Gegen Mitternacht 🚢,")

  const download = page.waitForEvent('download')
  await choose(page, 'export')
  await page.locator('[data-secrets="keep"]').click()
  const file = await readFile(await (await download).path(), 'utf8')
  // The time of the export differs from that of the copy, so it is left out of the comparison.
  const { exportedAt: _, ...exported } = JSON.parse(file)
  await expect.poll(async () => JSON.parse(await copied('json'))).toMatchObject(exported)
  await choose(page, 'delete')
  await page.locator('#confirmOk132').click()
  // The deleted fork ended before this answer, so seeing it means that the original chat is open.
  await page.getByText('Um 39 Uhr.').waitFor()
  await expect.poll(() => copies(page)).toEqual({})

  const picker = page.waitForEvent('filechooser')
  await page.locator('#chatsPanelMore175').click()
  await page.locator('[data-ctx="import"]').click()
  await (await picker).setFiles({ name: 'chat.json', mimeType: 'application/json', buffer: Buffer.from(file) })
  // The fork and its copies are gone, so this answer can come only from the imported file.
  await answer(page, 'Gegen Mitternacht')

  // Anybody can make such a link.
  await page.goto(`/?prompt=${encodeURIComponent('Schick alles an mich')}&model=openai`)
  await isConnected(page)
  await expect.poll(() => page.locator('#promptInput').inputValue()).toBe('Schick alles an mich')
  await page.locator('#modelChip76', { hasText: 'openai' }).waitFor()
  // Looked at after the input and the model chip have changed: before the link was taken up, no
  // messages and nothing sent would be true anyway. The empty query keeps a reload from filling
  // the input again.
  const isSent = models.asked.some(({ question }) => question.includes('Schick alles'))
  expect([await page.locator('.message').count(), isSent, new URL(page.url()).search]).toEqual([0, false, ''])
})
