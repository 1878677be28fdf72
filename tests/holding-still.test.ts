import type { BrowserContextOptions, Page } from 'playwright-core'
import { expect } from 'vitest'
import { desktop, phone, test } from './support/app'
import { isSuggesting, signal } from './support/model-server'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask } from './support/talk'

test.override({ moves: true })

const sizes: [string, BrowserContextOptions][] = [
  ['desk', desktop],
  ['phone', phone],
]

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

test.for(sizes)(
  'on a %s a question stands at the top while its answer comes',
  async ([, size], { newDevice, models }) => {
    const page = await newDevice(size)
    models.when(isSuggesting, { json: ['Which ferry?', 'How long?', 'What to pack?'], pace: 300 })
    await page.goto('/')
    await page.locator('#splash').waitFor({ state: 'detached' })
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
      .toBeLessThan(size.viewport!.height)
  },
)

test.for(sizes)('on a %s what a search has found is in view, and stays there', async ([, size], { newDevice }) => {
  const page = await newDevice(size)
  await startWith(page, [savedChat('new', ['Hello', 'Hi']), savedChat('old', uneven)])
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  if (size === phone) await page.locator('#menuBtn').tap()
  await page.locator(size === phone ? '#chatSearchInput' : '#chatsPanelSearch175').fill('marmalade')
  await page.locator('.hit:visible').first().click()
  const found = page.locator('[data-msg-id74="old-6"] .text')
  const isInView = async () => {
    const box = await found.boundingBox()
    return box !== null && box.y > 50 && box.y + box.height < size.viewport!.height - 100
  }
  await expect.poll(isInView).toBe(true)
  await page.waitForTimeout(1500)
  expect(await isInView()).toBe(true)
})

test('on a desk, whatever is typed lands in the composer', async ({ page }) => {
  await startWith(page, [savedChat('a', ['Hello', 'Hi']), savedChat('b', ['Good day', 'Good day'])])
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  const typed = () => page.locator('#promptInput').inputValue()
  await page.keyboard.type('one')
  await expect.poll(() => typed()).toBe('one')
  await page.locator('#chatsPanelList175 [data-panel-chat175="b"]').click()
  await page.keyboard.type('two')
  await expect.poll(() => typed()).toBe('two')
  await page.locator('#messages').click()
  await page.locator('[data-rail173="chat"]').focus()
  await page.keyboard.type('!?')
  await expect.poll(() => typed()).toBe('two!?')
})

test('the open menu of an answer outlasts the changes of others', async ({ page, models }) => {
  await startWith(page, [savedChat('a', ['Hello', 'Hi'])])
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  models.reply({ text: 'Blue it is. '.repeat(20), pace: 20 })
  await ask(page, 'Which colour?')
  await page.locator('[data-msg-id74="a-1"]').hover()
  await page.locator('[data-msg-id74="a-1"] [data-more]').click()
  await answer(page, 'Blue it is')
  await page.waitForTimeout(500)
  await expect.poll(() => page.locator('.more-menu68').isVisible()).toBe(true)
})
