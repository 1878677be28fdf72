/*
 * Follows a build from the plan to the finished app, while pages are reloaded, closed and opened
 * in between. The model is halted at chosen points by signals, so that each interruption falls
 * into a known stage and not wherever the timing happens to put it. The first test looks at
 * reloads and at what is entered into the finished app, the second at a build that runs in its own
 * window. Both compare what the user gets with the scripted files or with the text that these
 * show.
 */
import { readFileSync } from 'node:fs'
import { strFromU8, unzipSync } from 'fflate'
import type { FrameLocator, Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { buildsProject, callOf, wordsOf } from './support/builder-model'
import { never, signal } from './support/model-server'
import { savedState } from './support/saved-state'
import { answer, ask } from './support/talk'

/** The half of the answer that is there has been written by then. */
const whenAsked = (tell: () => void, rest: Promise<unknown>): PromiseLike<unknown> => ({
  // biome-ignore lint/suspicious/noThenProperty: It is awaited.
  then(...next) {
    // Waiting for the rest calls `then`, so the signal is given exactly when the server has come
    // to that point, and not already when the answer is put together.
    tell()
    return rest.then(...next)
  },
})

async function archive(page: Page): Promise<Record<string, string>> {
  // The wait begins before the click, or a quick download could be over before anyone listens.
  const saving = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Herunterladen' }).click()
  const members = unzipSync(readFileSync(await (await saving).path()))
  return Object.fromEntries(Object.entries(members).map(([path, bytes]) => [path, strFromU8(bytes)]))
}

const entered = async (page: Page) =>
  JSON.stringify(Object.values((await savedState(page)).chats).map(({ buildJob }) => buildJob?.pageStore))

test('an app is planned, built in view and handed over, whatever a reload interrupts, and keeps what is entered beside the chat or in a tab', async ({
  page,
  models,
}) => {
  const files = {
    'index.html':
      '<!doctype html><html><body><input id="name"><ul id="list"></ul><script src="app.js"></script></body></html>',
    'app.js': `const stock = JSON.parse(localStorage.getItem('stock') || '[]')
      const show = () => { document.getElementById('list').textContent = stock.join(', ') }
      document.getElementById('name').onchange = ({ target }) => {
        stock.push(target.value)
        localStorage.setItem('stock', JSON.stringify(stock))
        show()
      }
      show()`,
  }
  const [begun, goOn] = [signal(), signal()]
  // The first request for a plan gets no answer at all, and the first file stops halfway until
  // `goOn` is given. Both leave time for a reload in the midst of the work.
  const faults = {
    plan: [{ silent: 'before head' as const }],
    write: [(text: string) => ({ text, rest: whenAsked(begun.give, goOn.given) })],
  }
  buildsProject(models, { files, faults })
  await page.goto('/')
  await ask(page, 'Bau mir eine Vorratsliste')
  // Without this wait the reload could come before the planner was asked, and would interrupt
  // nothing.
  await models.heard(({ system }) => system.includes('project planner'))
  await page.reload()
  await answer(page, 'Soll ich das bauen?')
  await page.reload()
  await page.getByRole('button', { name: 'Ja, bau es' }).click()
  const writing = page.locator('#buildPanel', { hasText: '0/2 Dateien · Ich schreibe' })
  await writing.waitFor()
  await begun.given
  await page.reload()
  await writing.waitFor()
  // Given only after the reload, so the rest of the file arrives while the page is already a new
  // one.
  goOn.give()
  await answer(page, 'Fertig: Vorratsliste.')
  expect(await archive(page)).toEqual(files)
  // What a model was writing when the page went away is taken up, and not written again.
  expect(models.asked.filter((asked) => callOf(wordsOf(asked)) === 'write')).toHaveLength(2)
  await page.reload()
  expect(await archive(page)).toEqual(files)

  await page.getByRole('button', { name: 'Ausprobieren' }).click()
  const beside = page.frameLocator('#canvasPage')
  const enter = async (place: Page | FrameLocator, what: string) => {
    await place.locator('#name').fill(what)
    // The app listens for `change`, which filling in alone doesn't set off, but Enter does.
    await place.locator('#name').press('Enter')
  }
  const openTab = async () => {
    const opening = page.waitForEvent('popup')
    await page.getByText('In einem Tab öffnen').click()
    return opening
  }
  for (const [what, all] of [
    ['Hammer', 'Hammer'],
    ['Nails', 'Hammer, Nails'],
  ] as const) {
    await enter(beside, what)
    await beside.getByText(all, { exact: true }).waitFor()
    // The frame tells its page what it holds, and nobody presses within that moment.
    await expect.poll(() => entered(page)).toContain(what)
    const tab = await openTab()
    await tab.getByText(all, { exact: true }).waitFor()
    expect(tab.url()).not.toContain('#')
    // In the second round the tab has started with Hammer and Nails, and adds Glue to its own
    // list.
    if (what === 'Nails') await enter(tab, 'Glue')
  }
  // The frame still has only Hammer and Nails in memory, so it stores Hammer, Nails, Rope. A new
  // tab has to show Glue all the same: entries made in a tab are not overwritten by those made
  // beside the chat.
  await enter(beside, 'Rope')
  await (await openTab()).getByText('Hammer, Nails, Glue', { exact: true }).waitFor()
})

test('a build goes on in a window of its own when the conversation is closed, and is stopped and taken up again there', async ({
  page,
  models,
}) => {
  const files = {
    'index.html': '<!doctype html><html><body><ul id="list"></ul><script src="app.js"></script></body></html>',
    'app.js': "document.getElementById('list').innerHTML = '<li>Buy milk</li>'",
  }
  const goOn = signal()
  // The first file waits for the signal, which is given after the conversation is closed. The
  // second never gets finished, so the build is surely still running when “Stop” is pressed. Each
  // holds for one request, and the one after “Continue” is answered in full.
  const faults = {
    'write app.js': [(text: string) => ({ text, rest: goOn.given })],
    'write index.html': [(text: string) => ({ text, rest: never })],
  }
  buildsProject(models, { files, faults })
  await page.goto('/')
  await ask(page, 'Build me a to-do list')
  await answer(page, 'Shall I build it?')
  await ask(page, 'yes')
  await models.heard((asked) => callOf(wordsOf(asked)) === 'write')
  await page.locator('.build-bar').click()
  const opening = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Open in a window' }).click()
  const view = await opening
  await view.locator('.build-bar', { hasText: 'Writing' }).waitFor()
  // From here on only the window is left to carry the build.
  await page.goto('about:blank')
  goOn.give()
  // The request for the second file proves that the first was completed and the build went on
  // without the conversation.
  await models.heard((asked) => wordsOf(asked).includes('Write ONLY the file `index.html`'))
  await page.goto('/')
  await view.getByRole('button', { name: 'Stop' }).click()
  // Pressed in the window, the stop has to show in the reopened conversation too.
  await page.locator('.build-bar', { hasText: 'Stopped' }).waitFor()
  await view.getByRole('button', { name: 'Continue' }).click()
  await view.frameLocator('#canvasPage').getByText('Buy milk').waitFor()
  await answer(view, 'Your to-do list is ready.')
})
