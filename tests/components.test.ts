/*
 * Builds the page of pieces with Vite into a temporary folder, serves it locally, and uses the
 * pieces as a person would with keys, touch and mouse. One test loads the library in Node, without
 * a document. The other opens the page once and hands the same page and first look to one helper
 * after another, so focus and changes carry over from step to step. The server and folder are made
 * before all tests and removed after them.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { build, type PreviewServer, preview } from 'vite'
import { afterAll, beforeAll, expect } from 'vitest'
// @ts-expect-error a plain script without types
import { pageFragments } from '../scripts/page-fragments.mjs'
import { test } from './support/app'
import { obstacles } from './support/obstacles'

// The page that shows every piece of the app isn't part of it, so it is built here.

const outDir = mkdtempSync(join(tmpdir(), 'vexora-pieces-'))
const root = resolve(import.meta.dirname, '../web')
let server: PreviewServer

beforeAll(async () => {
  // Build and preview share these settings, and neither reads a config file, so the fragments
  // plugin has to be given by hand.
  const common = { configFile: false, root, logLevel: 'error' } as const
  const input = join(root, 'kit.html')
  await build({
    ...common,
    plugins: [pageFragments()],
    build: { outDir, target: 'es2023', rolldownOptions: { input } },
  })
  // Port 0 lets the system pick a free one, so the address is known only once the server is up and
  // has to be read from it.
  server = await preview({ ...common, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
})
afterAll(async () => {
  await server.close()
  rmSync(outDir, { recursive: true, force: true })
})

/** The pieces in the first of the looks. */
async function open(page: Page): Promise<Locator> {
  await page.goto(`${server.resolvedUrls!.local[0]}kit.html`)
  const look = page.locator('.look').first()
  await look.locator('.vui-r16-resize-handle').waitFor()
  return look
}

/**
 * The label wins over the text. An element without a label gives null, and only then is its text
 * taken, so a button with an icon is known by its label.
 */
const focused = (page: Page) =>
  page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent)

test('where there is no page, each says what it needs', async () => {
  const { UiCoreR16 } = await import('#operations/ui-r16/library')
  expect(UiCoreR16.createBadgeR16('New')).toMatchObject({ message: 'Badge needs a browser window.' })
  expect(UiCoreR16.createToastServiceR16().mount({})).toMatchObject({ status: 'MISSING' })
})

/** Choices are made with the keys. */
async function choose(page: Page, look: Locator): Promise<void> {
  const chosen = look.locator('.vui-r16-segmented [aria-pressed="true"]')
  await look.getByRole('button', { name: 'Week', exact: true }).last().focus()
  // Each key starts from where the last one left the focus: Week, Month, Day, and back to Month.
  // Enter then makes Month the pressed one without moving the focus.
  for (const [key, reached] of [
    ['ArrowRight', 'Month'],
    ['ArrowRight', 'Day'],
    ['ArrowLeft', 'Month'],
  ] as const) {
    await page.keyboard.press(key)
    expect(await focused(page)).toBe(reached)
  }
  await page.keyboard.press('Enter')
  expect([await chosen.textContent(), await focused(page)]).toEqual(['Month', 'Month'])

  await page.keyboard.press('Tab')
  expect(await focused(page)).toBe('Remove Travel')
  // The button that has the focus goes away with its tag, so the focus has to land somewhere
  // useful, here in the field for new tags.
  await page.keyboard.press('Enter')
  expect(await focused(page)).toBe('Topics')
  await page.keyboard.type('food,')
  const tags = look.locator('.vui-r16-tag > button')
  // This comma makes no tag: the count stays at 1 and the word stays in the field without the
  // comma.
  expect([await tags.count(), await look.getByLabel('Topics').inputValue()]).toEqual([1, 'food'])
  // The field has to be empty for what follows, as Backspace would otherwise delete a letter of
  // the word left there.
  await look.getByLabel('Topics').fill('')
  await page.keyboard.type('Art,')
  await page.keyboard.press('Backspace')
  expect(await tags.count()).toBe(1)

  const pages = look.getByRole('navigation', { name: 'Pages' })
  await pages.getByRole('button', { name: 'Next' }).focus()
  // The numbers are never read, just their count matters: Enter is pressed three times. The focus
  // must stay on Next although the row of pages changes under it.
  for (const _ of [6, 7, 8]) await page.keyboard.press('Enter')
  expect(await focused(page)).toBe('Next')
  expect(await pages.innerText()).toMatch(/Previous\s+1\s+2\s+…\s+7\s+8\s+9\s+10\s+Next/)
}

/** A dialog has the keys until it is closed, and a hint comes with the focus. */
async function openDialog(page: Page, look: Locator): Promise<void> {
  await look.getByRole('button', { name: 'Hint' }).focus()
  const hint = look.getByRole('tooltip')
  // The hint may come a moment after the focus, so it is polled. Once the dialog has opened it is
  // checked a single time and must be gone already.
  await expect.poll(() => hint.isVisible()).toBe(true)
  const opener = look.getByRole('button', { name: 'Dialog' })
  await opener.press('Enter')
  expect(await hint.isVisible()).toBe(false)
  const dialog = page.getByRole('dialog')
  // Forward and backward both end on Close, so the focus can't slip out to the page behind.
  for (const key of ['Tab', 'Shift+Tab']) {
    await page.keyboard.press(key)
    expect(await focused(page)).toBe('Close')
  }
  await page.keyboard.press('Escape')
  expect([await dialog.count(), await focused(page)]).toEqual([0, 'Dialog'])
}

/** The arrow keys follow the way in which one reads. */
async function followReading(page: Page, look: Locator): Promise<void> {
  const map = look.getByRole('button', { name: 'Map' })
  await map.focus()
  // Down and right both lead to the next one, and after the last comes the first: Map, List,
  // Photos, Map.
  for (const [key, reached] of [
    ['ArrowDown', 'List'],
    ['ArrowRight', 'Photos'],
    ['ArrowRight', 'Map'],
  ] as const) {
    await page.keyboard.press(key)
    expect(await focused(page)).toBe(reached)
  }
  // Read from right to left, the left arrow leads to the next one, from Map to List. Nothing sets
  // the direction back, so any step put after this one would run on a mirrored page.
  await page.evaluate(() => document.documentElement.setAttribute('dir', 'rtl'))
  await page.keyboard.press('ArrowLeft')
  expect(await focused(page)).toBe('List')
  // Tab leads past all of them at once.
  await page.keyboard.press('Tab')
  expect(await focused(page)).toBe('Next line')
}

/** A swipe to the side is told from a scroll. */
async function swipe(page: Page, look: Locator): Promise<void> {
  // The touches are built inside the page, and x and y are passed in because the function there
  // can't see variables of the test. They are distances from the starting point at 100, 100.
  const swipe = (x: number, y: number) =>
    look.getByRole('button', { name: 'Swipe this' }).evaluate(
      (row, [x, y]) => {
        const send = (type: string, clientX: number, clientY: number) => {
          const touch = new Touch({ identifier: 1, target: row, clientX, clientY })
          row.dispatchEvent(new TouchEvent(type, { changedTouches: [touch], bubbles: true }))
        }
        send('touchstart', 100, 100)
        send('touchend', 100 + x!, 100 + y!)
      },
      [x, y],
    )
  // The first goes 30 to the left but 40 down, so it counts as a scroll. The second goes 60 to the
  // right and 10 down, a swipe. A single message proves that the first one was not reported.
  await swipe(-30, 40)
  await swipe(60, 10)
  await page.getByText('Swiped right').waitFor()
  expect(await page.getByText(/^Swiped/).count()).toBe(1)
}

/** A panel is made wider by hand and with the keys. */
async function resize(page: Page, look: Locator): Promise<void> {
  const handle = look.getByRole('separator', { name: 'Size' })
  const width = () => handle.getAttribute('aria-valuenow').then(Number)
  await handle.press('ArrowRight')
  expect(await width()).toBe(172)
  const { x, y } = (await handle.boundingBox())!
  // The handle is gripped at x + 5 and let go at x - 25, which is 30 to the left: 172 becomes 142.
  // The way down doesn't count, and the move after the button is released must change nothing.
  await page.mouse.move(x + 5, y + 20)
  await page.mouse.down()
  await page.mouse.move(x - 25, y + 60)
  await page.mouse.up()
  await page.mouse.move(x + 200, y)
  expect(await width()).toBe(142)
}

test('nobody is kept from using the pieces, in any look, by hand or with the keys', async ({ page }) => {
  const look = await open(page)
  const found = await obstacles(page)
  // Three looks on one page have everything three times, and an aside may well be a message.
  expect(found.filter((one) => !/^landmark-unique|^aria-allowed-role: .*vui-r16-banner/.test(one))).toEqual([])
  // One after another and not at once, since all of them share one focus and one mouse. The order
  // matters too, as the last one turns the reading direction.
  for (const use of [choose, openDialog, swipe, resize, followReading]) await use(page, look)
})
