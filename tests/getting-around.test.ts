import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { phone, test } from './support/app'
import { obstacles, obstaclesInAnyLook } from './support/obstacles'
import { savedChat, startWith } from './support/saved-state'

const words = 'Donaudampfschifffahrtsgesellschaftskapitän'
const chats = [
  savedChat('a', ['What about the plan?', `Take the ferry, ${words}.`], { title: `Trip plan ${words}` }),
  savedChat('b', ['And the hotel?', 'By the harbour.'], { title: 'Plan' }),
]

/** Something that opens over the page: where it is, and what opens it. */
interface Overlay {
  name: string
  box: string
  /** Keys, or the controls to press one after the other. */
  desk: string | string[]
  phone?: string[]
  /** What stays open under it on a phone. */
  over?: string
}

const overlays: Overlay[] = [
  { name: 'quick search', box: '#palette103', desk: 'Control+k', phone: ['#topSearchBtn103'] },
  { name: 'list of shortcuts', box: '#shortcuts103', desk: 'Control+/' },
  { name: 'find bar', box: '#findBar103', desk: 'Control+Shift+K' },
  { name: 'list of modes', box: '#effortMenu177', desk: ['#effortBtn68'], phone: ['#effortBtn68'] },
  { name: 'list of models', box: '#modelPickerModal76', desk: ['#modelBtn76'], phone: ['#modelBtn76'] },
  {
    name: 'settings',
    box: ':is(#settings, #settingsDesktop76).open',
    desk: ['[data-rail173="settings"]'],
    phone: ['#menuBtn', '#drawerSettings176'],
  },
  { name: 'apps', box: '#getAppModal175', desk: ['[data-rail173="getapp"]'] },
  {
    name: 'new project',
    box: '#projectModal',
    desk: ['#chatsPanelProjectsNew177'],
    phone: ['#menuBtn', '#drawerProjectNew177'],
    over: '#sidebar',
  },
  {
    name: 'menu of a chat',
    box: '#ctxMenu',
    desk: ['#chatsPanel175 .cp-dots175'],
    phone: ['#menuBtn', '#sidebar .cp-dots175'],
    over: '#sidebar',
  },
  { name: 'drawer', box: '#sidebar', desk: [], phone: ['#menuBtn'] },
]

async function start(page: Page): Promise<void> {
  await startWith(page, chats)
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'hidden' })
}

/** Goes through the page as people do who have no mouse, and comes by all of these. */
async function tabTo(page: Page, controls: string[]): Promise<void> {
  let left = controls
  for (let presses = 0; presses < 120 && left.length > 0; presses++) {
    await page.keyboard.press('Tab')
    left = await page.evaluate((left) => left.filter((one) => !document.activeElement?.matches(one)), left)
  }
  expect(left).toEqual([])
}

const hasFocus = (page: Page, box: string) =>
  page.evaluate((box) => document.querySelector(box)!.contains(document.activeElement), box)

/** Without one, nothing leads to the list of apps. */
const putPackage = (folder: string) => writeFileSync(join(folder, 'Vexora.apk'), 'an app')

/** All that opens has the keys, and gives them back. */
async function openByKeys(page: Page): Promise<void> {
  const sections = await page
    .locator('[data-rail173]:visible')
    .evaluateAll((all: HTMLElement[]) => all.map(({ title }) => title))
  const openers = overlays.flatMap(({ desk }) => (typeof desk === 'string' ? [] : desk))
  await tabTo(page, [...openers, ...sections.map((title) => `[data-rail173][title="${title}"]`)])
  expect(await obstacles(page)).toEqual([])
  for (const { name, box, desk } of overlays.filter(({ desk }) => desk.length > 0)) {
    const [opener, key] = typeof desk === 'string' ? ['#promptInput', desk] : [desk[0]!, 'Enter']
    await page.locator(opener).first().focus()
    await page.keyboard.press(key)
    await page.locator(box).waitFor()
    expect.soft(await hasFocus(page, box), name).toBe(true)
    expect.soft(await obstacles(page, box), name).toEqual([])
    await page.keyboard.press('Escape')
    await page.locator(box).waitFor({ state: 'hidden' })
    expect.soft(await hasFocus(page, opener), `after ${name}`).toBe(true)
  }
}

/** What is half written stays with its chat, whatever is searched, sent or opened meanwhile. */
async function writeHalf(page: Page): Promise<void> {
  const composer = page.locator('#promptInput')
  await composer.click()
  await page.keyboard.type('Dear Ann')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('which colour has the sky')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await page.locator('#messages').getByText('Blue.').waitFor()
  await expect.poll(() => composer.inputValue()).toBe('Dear Ann')

  await page.keyboard.press('Control+j')
  await page.keyboard.type('plan')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect.poll(() => composer.inputValue()).toBe('')
  await page.locator('#chatsPanelList175 [data-panel-chat175="a"] button').first().click()
  await expect.poll(() => composer.inputValue()).toBe('Dear Ann')
}

test('with the keyboard alone one gets everywhere and back, and what is half written stays with its chat', async ({
  page,
  models,
  app,
}) => {
  await start(page)
  models.reply('Blue.')
  await writeHalf(page)
  expect(await page.locator('[data-rail173="getapp"]').isVisible()).toBe(false)
  putPackage(app.dataDir)
  await page.reload()
  await expect.poll(() => page.locator('#promptInput').inputValue()).toBe('Dear Ann')
  await openByKeys(page)

  // A chat comes in from a file, and the app goes out as one.
  const picker = page.waitForEvent('filechooser')
  await page.locator('#chatsPanelMore175').click()
  await page.locator('[data-ctx="import"]').click()
  const chat = { title: 'From <Ann>', messages: [{ role: 'user', content: 'Hello <img src=x onerror=alert(1)>' }] }
  await (await picker).setFiles({ name: 'a.json', mimeType: 'text/json', buffer: Buffer.from(JSON.stringify(chat)) })
  await page.locator('#messages').getByText('Hello').waitFor()
  await expect.poll(() => page.locator('#chatsPanelList175 .is-active').innerText()).toContain('From <Ann>')
  const download = page.waitForEvent('download')
  await page.locator('[data-rail173="getapp"]').click()
  await page.locator('#getAppBtn175').click()
  expect((await download).suggestedFilename()).toBe('Vexora.apk')
  await page.getByText('Your download should have started').waitFor()
})

const goBack = (page: Page) => page.evaluate('__vexoraHandleBack()')

/** Back closes what lies on top and nothing else. */
async function openByFinger(page: Page): Promise<void> {
  for (const { name, box, phone: controls, over } of overlays) {
    if (!controls) continue
    for (const control of controls) await page.locator(control).first().tap()
    await page.locator(box).waitFor()
    expect.soft(await obstacles(page, box), name).toEqual([])
    expect.soft(await goBack(page), name).toBe(true)
    await page.locator(box).waitFor({ state: 'hidden' })
    expect.soft(await page.locator('#sidebar').isVisible(), `under ${name}`).toBe(over === '#sidebar')
    if (over) await goBack(page)
  }
}

/** However narrow the phone and however large the text, all that opens fits in. */
async function openNarrow(page: Page): Promise<void> {
  const rows = await page
    .locator('.input-tools button:visible')
    .evaluateAll((all) => new Set(all.map((one) => one.getBoundingClientRect().bottom)).size)
  expect(rows).toBe(1)
  for (const size of ['100%', '200%']) {
    await page.locator('html').evaluate((html, size) => html.style.setProperty('font-size', size), size)
    for (const { name, box, desk, phone: controls = desk } of overlays) {
      if (typeof controls === 'string') await page.keyboard.press(controls)
      else
        for (const control of controls)
          await page
            .locator(control)
            .first()
            .evaluate((one: HTMLElement) => one.click())
      await page.locator(box).waitFor()
      expect.soft(await page.locator(box).evaluate(tooWide), `${name} at ${size}`).toEqual([])
      const isOpen = async () => (await page.locator(box).isVisible()) || (await page.locator('#sidebar').isVisible())
      while (await isOpen()) await goBack(page)
    }
  }
}

/** What has to be scrolled sideways, or can't be reached at all. */
function tooWide(box: Element): string[] {
  const parts = [document.documentElement, box, ...box.querySelectorAll('*')]
  const scrolls = (part: Element) =>
    part.scrollWidth > part.clientWidth && /auto|scroll/.test(getComputedStyle(part).overflowX)
  const isCut = (part: Element) => part.getBoundingClientRect().right > window.innerWidth + 1
  return parts
    .filter((part) => scrolls(part) || isCut(part))
    .map(({ tagName, id, className }) => `${tagName} ${id} ${className}`)
}

test('with a finger one gets everywhere and back, also on the narrowest phone, with text twice as large, or on a tablet held sideways', async ({
  newDevice,
  app,
}) => {
  putPackage(app.dataDir)
  const page = await newDevice(phone)
  await start(page)
  await openByFinger(page)
  const narrow = { width: 320, height: 568 }
  await page.setViewportSize(narrow)
  await openNarrow(page)

  await page.setViewportSize(phone.viewport!)
  await page.locator('html').evaluate((html) => html.style.removeProperty('font-size'))
  await page.locator('#topNewChat').tap()
  await page.locator('#welcome').waitFor()
  expect(await obstaclesInAnyLook(page)).toEqual([])
  await page.setViewportSize(narrow)
  await page.evaluate(() => {
    document.documentElement.style.fontSize = '200%'
    for (const banner of document.querySelectorAll('.banner')) banner.classList.remove('hidden')
    for (const control of document.querySelectorAll<HTMLElement>('[data-feature]')) control.hidden = false
  })
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(320)

  await page.setViewportSize({ width: 1024, height: 768 })
  await page.reload()
  const send = (await page.locator('#sendBtn').boundingBox())!
  expect(await page.evaluate(() => window.innerWidth)).toBe(1024)
  expect(send.x + send.width).toBeLessThan(1024)
  expect(await page.locator('.input-area').evaluate(({ style }: HTMLElement) => style.transform)).toBe('')
})
