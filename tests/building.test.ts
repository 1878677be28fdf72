import { readFileSync } from 'node:fs'
import { strFromU8, unzipSync } from 'fflate'
import type { FrameLocator, Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { buildsProject, callOf, wordsOf } from './support/builder-model'
import { never, signal } from './support/model-server'
import { answer, ask } from './support/talk'

const files = {
  'index.html': '<!doctype html><html><body><ul id="list"></ul><script src="app.js"></script></body></html>',
  'app.js': "document.getElementById('list').innerHTML = '<li>Buy milk</li>'",
}

/** The half of the answer that is there has been written by then. */
const whenAsked = (tell: () => void, rest: Promise<unknown>): PromiseLike<unknown> => ({
  // biome-ignore lint/suspicious/noThenProperty: It is awaited.
  then(...next) {
    tell()
    return rest.then(...next)
  },
})

async function archive(page: Page): Promise<Record<string, string>> {
  const saving = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download' }).click()
  const members = unzipSync(readFileSync(await (await saving).path()))
  return Object.fromEntries(Object.entries(members).map(([path, bytes]) => [path, strFromU8(bytes)]))
}

test('a to-do list is planned, built in view, and handed over as an archive that stays', async ({ page, models }) => {
  const [begun, goOn] = [signal(), signal()]
  buildsProject(models, { files, faults: { write: [(text) => ({ text, rest: whenAsked(begun.give, goOn.given) })] } })
  await page.goto('/')
  await ask(page, 'Build me a to-do list')
  await answer(page, 'Shall I build it?')
  await ask(page, 'yes')
  const writing = page.locator('#buildPanel', { hasText: '0/2 files · Writing' })
  await writing.waitFor()
  await begun.given
  await page.reload()
  await writing.waitFor()
  goOn.give()
  await answer(page, 'Your to-do list is ready.')
  expect(await archive(page)).toEqual(files)
  // What a model was writing when the page went away is taken up, and not written again.
  expect(models.asked.filter((asked) => callOf(wordsOf(asked)) === 'write')).toHaveLength(2)
  await page.reload()
  expect(await archive(page)).toEqual(files)
})

test('what was entered beside the chat is there in a tab too, and nothing entered in the tab is lost', async ({
  page,
  models,
}) => {
  const entry = `<!doctype html><html><body><input id="name"><ul id="list"></ul><script>
    const stock = JSON.parse(localStorage.getItem('stock') || '[]')
    const show = () => { list.textContent = stock.join(', ') }
    document.getElementById('name').onchange = ({ target }) => {
      stock.push(target.value)
      localStorage.setItem('stock', JSON.stringify(stock))
      show()
    }
    show()
  </script></body></html>`
  buildsProject(models, { files: { 'index.html': entry } })
  await page.goto('/')
  await ask(page, 'Build me a stock list')
  await answer(page, 'Shall I build it?')
  await ask(page, 'yes')
  await answer(page, 'Your stock list is ready.')
  await page.getByRole('button', { name: 'Try it' }).click()
  const beside = page.frameLocator('#canvasPage')
  const enter = async (place: Page | FrameLocator, what: string) => {
    await place.locator('#name').fill(what)
    await place.locator('#name').press('Enter')
  }
  const openTab = async () => {
    const opening = page.waitForEvent('popup')
    await page.getByText('Open in a tab').click()
    return opening
  }
  for (const [what, all] of [
    ['Hammer', 'Hammer'],
    ['Nails', 'Hammer, Nails'],
  ] as const) {
    await enter(beside, what)
    await beside.getByText(all, { exact: true }).waitFor()
    const tab = await openTab()
    await tab.getByText(all, { exact: true }).waitFor()
    expect(tab.url()).not.toContain('#')
    if (what === 'Nails') await enter(tab, 'Glue')
  }
  await enter(beside, 'Rope')
  await (await openTab()).getByText('Hammer, Nails, Glue', { exact: true }).waitFor()
})

test('a plan that a reload has interrupted is drawn all the same, and its button builds it', async ({
  page,
  models,
}) => {
  buildsProject(models, { files, faults: { plan: [{ silent: 'before head' }] } })
  await page.goto('/')
  await ask(page, 'Bau mir eine To-do-Liste')
  await models.heard(({ system }) => system.includes('project planner'))
  await page.reload()
  await answer(page, 'Soll ich das bauen?')
  await page.reload()
  await page.getByRole('button', { name: 'Ja, bau es' }).click()
  await answer(page, 'Fertig: To-do-Liste.')
})

test('a build goes on in a window of its own, also when the conversation is closed', async ({ page, models }) => {
  const goOn = signal()
  buildsProject(models, { files, faults: { 'write app.js': [(text) => ({ text, rest: goOn.given })] } })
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
  await page.close()
  goOn.give()
  await view.frameLocator('#canvasPage').getByText('Buy milk').waitFor()
})

test('in its window a build is stopped and taken up again, and what came of it is told there', async ({
  page,
  models,
}) => {
  const faults = { 'write app.js': [(text: string) => ({ text, rest: never })] }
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
  await view.getByRole('button', { name: 'Stop' }).click()
  await page.locator('.build-bar', { hasText: 'Stopped' }).waitFor()
  await view.getByRole('button', { name: 'Continue' }).click()
  await answer(view, 'Your to-do list is ready.')
})
