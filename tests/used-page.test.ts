/*
 * Checks what one test leaves behind for the next, first in the browser page and then in the
 * server. The tests depend on their written order, because they hand values on through variables
 * of the module. The first one changes the page and keeps its identity, and the two after it
 * compare theirs with that. The last two work as a pair: one fails on purpose and stores its error
 * and the address of its server, and the other examines both.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'

/** What a page can find of whoever had it before. */
const found = (page: Page) =>
  page.evaluate(async () => ({
    stored: [localStorage.length, sessionStorage.length, document.cookie],
    databases: (await indexedDB.databases()).length,
    told: ['init', 'exposed'].filter((name) => name in window),
    width: innerWidth,
    isDark: matchMedia('(prefers-color-scheme: dark)').matches,
    isOnline: navigator.onLine,
    is1970: Date.now() < 1e9,
    title: document.title,
  }))

const nothing = {
  ...{ stored: [0, 0, ''], databases: 0, told: [], width: 1440 },
  ...{ isDark: false, isOnline: true, is1970: false, title: 'A page to be driven · Vexora' },
}

/**
 * `_guid` is an internal field of Playwright, read by reflection because the types do not show it.
 * Equal values mean the same page object.
 */
const identity = (page: Page) => Reflect.get(page, '_guid')
let first: unknown

test('a journey changes all that it can in its page,', async ({ page }) => {
  first = identity(page)
  // From time 0, `Date.now()` stays far below the 1e9 milliseconds that `found` tests for, which
  // is about eleven and a half days into 1970.
  await page.clock.install({ time: 0 })
  await page.exposeFunction('exposed', () => {})
  await page.addInitScript('window.init = true')
  await page.emulateMedia({ colorScheme: 'dark' })
  await page.setViewportSize({ width: 500, height: 500 })
  await page.route('**/*', (route) => route.fulfill({ body: '<title>Routed</title>', contentType: 'text/html' }))
  await page.goto('/test-target.html')
  await page.evaluate(async () => {
    localStorage.one = sessionStorage.one = '1'
    await cookieStore.set('one', '1')
    const opening = indexedDB.open('one')
    // The database is sure to be counted only after its opening has succeeded.
    await new Promise((opened) => opening.addEventListener('success', opened))
    // This leaves a second page in the context, which the next test expects to be gone.
    window.open('/')
  })
  const changed = { told: ['init', 'exposed'], width: 500, isDark: true, is1970: true, title: 'Routed' }
  expect(await found(page)).toEqual({ ...nothing, ...changed, stored: [1, 1, 'one=1'], databases: 1 })
})

test('the next one gets the same page without any of it,', async ({ page }) => {
  expect(identity(page)).toBe(first)
  expect(page.context().pages()).toEqual([page])
  await page.goto('/test-target.html')
  expect(await found(page)).toEqual(nothing)
  await page.context().setOffline(true)
  expect(await found(page)).toEqual({ ...nothing, isOnline: false })
})

test('and one that went offline is left to nobody', async ({ page }) => {
  expect(identity(page)).not.toBe(first)
  await page.goto('/test-target.html')
  expect(await found(page)).toEqual(nothing)
})

let left = ''
let told = ''
test.fails('a journey whose page reports an error', async ({ page, app, onTestFinished }) => {
  left = app.address
  // The body throws nothing itself. The failure comes from the fixtures, so the message is read
  // from the result once the test has finished.
  onTestFinished(({ task }) => {
    told = task.result?.errors?.[0]?.message ?? ''
  })
  await page.goto('/test-target.html')
  await page.evaluate(() => console.error('Something broke'))
})

test('says so with the last words of its server, of which nothing stays', async () => {
  expect(told).toMatch(/Something broke[\s\S]*Vexora is ready/)
  // Any HTTP status would let `fetch` resolve. A rejection means that no server answers at this
  // address any more.
  await expect(fetch(left)).rejects.toThrow('fetch failed')
})
