import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { phone, test } from './support/app'
import { isSuggesting, type ScriptedModels, signal } from './support/model-server'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask } from './support/talk'

test.override({ moves: true })

const plan = (goal: string) =>
  Array.from({ length: 36 }, (_, day) => `- Day ${day + 1}: take the ferry to ${goal}.`).join('\n')
/** Its rows have very different heights, which nobody knows before they are in view. */
const uneven = Array.from({ length: 40 }, (_, place) =>
  place === 6 ? 'The word is marmalade.' : 'A line of text.\n\n'.repeat(1 + ((place * 7) % 23)),
)

/** Notes in each frame where on the screen the newest question stands. */
async function film(page: Page): Promise<() => Promise<number[]>> {
  await page.evaluate(() => {
    const places: number[] = []
    Object.assign(window, { places })
    const note = () => {
      places.push(Array.from(document.querySelectorAll('.message.user')).at(-1)?.getBoundingClientRect().top ?? 0)
      requestAnimationFrame(note)
    }
    note()
  })
  return () => page.evaluate(() => (window as unknown as { places: number[] }).places.splice(0))
}

/** A question stands at the top while its answer comes. */
async function askAndWatch(page: Page, models: ScriptedModels): Promise<void> {
  models.when(isSuggesting, { json: ['Which ferry?', 'How long?', 'What to pack?'], pace: 300 })
  const places = await film(page)
  for (const goal of ['Corfu', 'Naxos']) {
    const isThinking = goal === 'Naxos'
    const isSeen = signal()
    models.reply({ text: plan(goal), pace: 6, rest: isSeen.given, ...(isThinking && { thoughts: 'An island.' }) })
    await page.locator('#promptInput').fill(`Plan two months with a boat to ${goal}`)
    await page.locator('#sendBtn').click()
    await page.locator('#typing', { hasText: 'Day 9' }).waitFor()
    const there = (await places()).at(-1)!
    expect(there).toBeLessThan(180)
    const line = page.locator('#typing .text')
    const text = (await line.boundingBox())!.y
    isSeen.give()
    await answer(page, `Day 36: take the ferry to ${goal}`)
    await page.getByText('Which ferry?').waitFor()
    expect((await page.locator('.message.assistant .text').last().boundingBox())!.y).toBeCloseTo(text, 0)
    const moved = (await places()).map((place) => Math.abs(place - there))
    expect(Math.max(...moved)).toBeLessThan(2)
  }
  // Whoever goes to the end reads along there.
  const isAtEnd = signal()
  models.reply({ text: `${plan('Rhodes')}\n${plan('Kos')}`, pace: 3, rest: isAtEnd.given })
  await page.locator('#promptInput').fill('And to Kos?')
  await page.locator('#sendBtn').click()
  await page.locator('#typing', { hasText: 'Day 35: take the ferry to Rhodes' }).waitFor()
  await page.locator('#scrollDownBtn').click()
  isAtEnd.give()
  await answer(page, 'Day 36: take the ferry to Kos')
  await expect.poll(() => page.getByText('Day 36: take the ferry to Kos').isVisible()).toBe(true)
  await expect
    .poll(async () => (await page.getByText('Day 36: take the ferry to Kos').boundingBox())!.y)
    .toBeLessThan(page.viewportSize()!.height)
}

/** What a search has found is in view, and stays there. */
async function search(page: Page, field: string): Promise<void> {
  await page.locator(field).fill('marmalade')
  await page.locator('.hit:visible').first().click()
  const found = page.locator('[data-msg-id74="old-6"] .text')
  const isInView = async () => {
    const box = await found.boundingBox()
    return box !== null && box.y > 50 && box.y + box.height < page.viewportSize()!.height - 100
  }
  await expect.poll(isInView).toBe(true)
  await page.waitForTimeout(1500)
  expect(await isInView()).toBe(true)
}

/** Whoever has scrolled up to read is left there, and whoever follows goes along. */
async function readAbove(page: Page): Promise<void> {
  const view = page.locator('#chatContainer')
  const fromEnd = () => view.evaluate((one) => Math.round(one.scrollHeight - one.scrollTop - one.clientHeight))
  await page.getByText('Line 89.').waitFor()
  await expect.poll(fromEnd).toBe(0)
  await view.hover()
  await page.mouse.wheel(0, -2500)
  let last = 0
  const stands = async () => {
    const before = last
    last = await fromEnd()
    return last > 1000 && last === before
  }
  await expect.poll(stands, { interval: 200 }).toBe(true)
  const seen = page.locator('.message.assistant').filter({ visible: true })
  const place = await seen.evaluateAll((rows) => rows.findIndex((one) => one.getBoundingClientRect().top > 150))
  const reading = seen.nth(place)
  const top = async () => Math.round((await reading.boundingBox())!.y)
  await reading.getByRole('button', { name: 'Good' }).hover()
  const before = await top()
  await reading.getByRole('button', { name: 'Good' }).click()
  await page.waitForTimeout(1800)
  expect(Math.abs((await top()) - before)).toBeLessThan(2)
  expect(await fromEnd()).toBeGreaterThan(1000)
}

/** What tells of it covers nothing of the last message. */
async function deleteQuestion(page: Page): Promise<void> {
  await page.getByText('Line 89.').waitFor()
  await page.locator('[data-msg-id74="lines-88"]').click({ delay: 900 })
  await page.getByText('Delete', { exact: true }).filter({ visible: true }).tap()
  await page.locator('#confirmOk132').tap()
  await page
    .locator('#chatContainer')
    .evaluate((view) => view.scrollTo({ top: view.scrollHeight, behavior: 'instant' }))
  const notice = await page.locator('.notice', { hasText: 'Message deleted' }).boundingBox()
  const last = await page.locator('[data-msg-id74="lines-89"] .actions').boundingBox()
  expect(last!.y + last!.height).toBeLessThanOrEqual(notice!.y)
}

const start = async (page: Page) => {
  const lines = Array.from(
    { length: 90 },
    (_, place) => `Line ${place}. ${'Some more words. '.repeat((place * 7) % 40)}`,
  )
  const chats = [savedChat('a', ['Hello', 'Hi']), savedChat('b', ['Good day', 'Good day'])]
  await startWith(page, [savedChat('lines', lines), savedChat('old', uneven), ...chats])
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
}

test('on a desk nothing moves while one reads, searches, asks or has a menu open, and whatever is typed lands in the composer', async ({
  page,
  models,
}) => {
  await start(page)
  await readAbove(page)
  const typed = () => page.locator('#promptInput').inputValue()
  const open = (chat: string) => page.locator(`#chatsPanelList175 [data-panel-chat175="${chat}"]`).click()
  await page.keyboard.type('one')
  await expect.poll(() => typed()).toBe('one')
  await open('b')
  await page.keyboard.type('two')
  await expect.poll(() => typed()).toBe('two')
  await page.locator('#messages').click()
  await page.locator('[data-rail173="chat"]').focus()
  await page.keyboard.type('!?')
  await expect.poll(() => typed()).toBe('two!?')
  await search(page, '#chatsPanelSearch175')
  await page.locator('#chatsPanelSearch175').press('Escape')

  await page.locator('#chatsPanelNew175').click()
  await askAndWatch(page, models)

  await open('a')
  models.reply({ text: 'Blue it is. '.repeat(20), pace: 20 })
  await ask(page, 'Which colour?')
  await page.locator('[data-msg-id74="a-1"]').hover()
  await page.locator('[data-msg-id74="a-1"] [data-more]').click()
  await answer(page, 'Blue it is')
  await page.waitForTimeout(500)
  await expect.poll(() => page.locator('.more-menu68').isVisible()).toBe(true)
})

test('nor does it on a phone', async ({ newDevice, models }) => {
  const page = await newDevice(phone)
  await start(page)
  await deleteQuestion(page)
  await page.locator('#menuBtn').tap()
  await search(page, '#chatSearchInput')
  await page.locator('#topNewChat').tap()
  await askAndWatch(page, models)
})

test('what is said last stays in view where a banner or the keyboard takes room from the chat', async ({
  newDevice,
}) => {
  const page = await newDevice(phone)
  await startWith(page, [savedChat('a', [...uneven, 'The very last word.'])])
  await page.goto('/')
  const last = page.getByText('The very last word.')
  await expect.poll(() => last.isVisible()).toBe(true)
  // Until the rows have their heights.
  await page.waitForTimeout(2500)
  await page.setViewportSize({ width: 390, height: 560 })
  const hidden = async () => {
    const [row, view] = await Promise.all([last.boundingBox(), page.locator('#chatContainer').boundingBox()])
    return Math.max(0, row!.y + row!.height - view!.y - view!.height)
  }
  await expect.poll(hidden).toBe(0)
})
