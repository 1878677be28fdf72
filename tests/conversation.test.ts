import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { BrowserContextOptions, Locator, Page } from 'playwright-core'
import { describe, expect } from 'vitest'
import type { Chat, Message } from '#core/records'
import { desktop, phone, test } from './support/app'
import { hasComeToRest } from './support/obstacles'
import { savedChat, startWith } from './support/saved-state'

const sizes: [string, BrowserContextOptions][] = [
  ['desk', desktop],
  ['phone', phone],
]

const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><rect width="300" height="200" fill="teal"/></svg>')}`

/** One message of each kind that a chat can hold without a service behind it. */
function everyKind(): Chat {
  const chat = savedChat('all', [
    'We have three days in Lisbon.',
    'Take the train to **Cascais** [1].\n\n| Sight | Wait |\n|---|---|\n| Tram 28 | 60 min |\n\n```ts\nplan()\n```',
    'Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft',
    'مرحبا\n\n你好',
    'Book a table',
    'For whom?',
    'x '.repeat(2500),
    'Anything else?',
  ])
  const more: Partial<Message>[] = [
    { files: [{ name: 'hotel.jpg', dataUrl: picture }, { name: 'tickets.pdf' }] },
    {
      runId83: 'r',
      startedAt83: 0,
      finishedAt83: 9000,
      steps: ['✓ Read 2 pages'],
      pagesRead: 2,
      sources: [{ url: 'https://trains.example' }],
      thinking129: 'Two children.',
    },
    { sendState20: 'failed', replyTo: 'all-1', reactions105: { counts: { heart: 1, '🎉': 2 }, mine: ['heart'] } },
    { translation20: { text: 'Hello', lang: 'en' }, truncated: true },
    {
      variants58: [
        { content: 'Book', files: [], tail: [], buildJob: null },
        { content: 'Book a table', files: [], tail: [], buildJob: null },
      ],
      variantIdx58: 1,
    },
    {
      confirm74: {
        id: 'a',
        text: '',
        buttons: [{ id: 'yes', label: 'Book it' }],
        editable: [{ id: 'name', label: 'Name' }],
      },
      vaultKeyCard87: { ref: 'r', error: 'The key could not be saved — check the key and try again.' },
      codeWait74: {},
    },
    {},
    {
      imageUrls95: [{ url: picture, caption: 'The bay' }, { url: picture }],
      terminal: [{ cmd: 'ls', out: 'a b' }],
      letter104: { title: 'To Ann', body: 'Dear Ann' },
      suggestions: ['Make a packing list'],
      answerVersions71: ['a', 'b'],
      widget104: {
        ...{ id: 'w', kind: 'list', title: 'To pack', fallback: 'To pack', createdAt: 0 },
        items: [{ id: 'a', text: 'Towels', at: '', done: false }],
      },
    },
  ]
  for (const [place, fields] of more.entries()) Object.assign(chat.messages[place]!, fields)
  return chat
}

const row = (page: Page, chat: string, place: number): Locator => page.locator(`[data-msg-id74="${chat}-${place}"]`)
const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

describe.each(['dark', 'light', 'foryou'])('in the look "%s"', (look) => {
  test.for(sizes)('everybody can read and use every kind of message on a %s', async ([, size], { newDevice }) => {
    const page = await newDevice(size)
    await startWith(page, [everyKind()])
    await page.addInitScript((look) => {
      localStorage.setItem('vexora_theme', look)
      localStorage.setItem('vexora_theme_migrated705', '1')
    }, look)
    await page.goto('/')
    await row(page, 'all', 7).getByText('Anything else?').waitFor()
    await page.locator('#splash').waitFor({ state: 'detached' })
    // Rows out of view are not laid out, so nothing could be said about them.
    await page.locator('.message').evaluateAll((rows: HTMLElement[]) => {
      for (const one of rows) one.style.setProperty('content-visibility', 'visible')
    })
    await page.evaluate(axe)
    await hasComeToRest(page)
    const obstacles = await page.evaluate(async () => {
      const { violations } = await window.axe.run(document, { rules: { 'meta-viewport': { enabled: false } } })
      return violations.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target}`))
    })
    expect(obstacles).toEqual([])
    const { scrollWidth, clientWidth } = await page
      .locator('#chatContainer')
      .evaluate(({ scrollWidth, clientWidth }) => ({ scrollWidth, clientWidth }))
    expect(scrollWidth).toBe(clientWidth)
  })
})

/** By mouse, by finger, and by keys alone. */
const ways: [string, BrowserContextOptions, (control: Locator) => Promise<void>][] = [
  [
    'mouse',
    desktop,
    async (control) => {
      await control.hover()
      await control.click()
    },
  ],
  ['finger', phone, (control) => control.tap()],
  [
    'keyboard',
    desktop,
    async (control) => {
      await control.focus()
      await control.press('Enter')
    },
  ],
]

test.for(ways)(
  'a message is voted on, reworded, paged and deleted by %s',
  async ([, device, use], { newDevice, models }) => {
    const page = await newDevice(device)
    await startWith(page, [savedChat('a', ['Name a bird', 'Robin', 'And a fish', 'Trout'])])
    await page.goto('/')
    const bird = row(page, 'a', 0)
    /** On a phone, only the newest message shows its buttons. For any other, a long press brings them. */
    const controlOf = async (message: Locator, name: string) => {
      if (device !== phone) return message.getByRole('button', { name })
      await message.locator('.text').dispatchEvent('contextmenu')
      return page.getByRole('menuitem', { name })
    }
    await use(row(page, 'a', 3).getByRole('button', { name: 'Good' }))
    await row(page, 'a', 3).getByRole('button', { name: 'Good', pressed: true }).waitFor()

    await use(row(page, 'a', 3).getByRole('button', { name: 'More' }))
    await page.getByRole('menu', { name: 'More' }).waitFor()
    await page.keyboard.press('Escape')
    await page.getByRole('menu', { name: 'More' }).waitFor({ state: 'detached' })

    models.when(({ question }) => question.endsWith('Name a tree'), 'An oak is a fine tree.')
    await use(await controlOf(bird, 'Edit'))
    await bird.getByRole('textbox').fill('Name a tree')
    await use(bird.getByRole('button', { name: 'Send' }))
    await page.locator('.message.assistant:not(#typing) .text', { hasText: 'An oak' }).waitFor()
    await expect.poll(() => page.locator('.message.user').count()).toBe(1)

    await use(bird.getByRole('button', { name: 'Previous version' }))
    await row(page, 'a', 3).getByText('Trout').waitFor()
    await use(await controlOf(row(page, 'a', 2), 'Delete'))
    await use(page.locator('#confirmOk132'))
    await row(page, 'a', 2).waitFor({ state: 'detached' })
    await page.reload()
    await bird.waitFor()
    await expect.poll(() => page.locator('.message .text').allTextContents()).toEqual(['Name a bird', 'Robin', 'Trout'])
  },
)

test('an answer is made anew in its place, and a failed message is sent again', async ({ page, models }) => {
  const chat = savedChat('a', ['Name a bird', 'Robin', 'And a fish'])
  chat.messages[2]!.sendState20 = 'failed'
  await startWith(page, [chat])
  await page.goto('/')
  models.when(({ question }) => question.endsWith('Name a bird'), 'A wren is a small bird.')
  await row(page, 'a', 1).hover()
  await row(page, 'a', 1).getByRole('button', { name: 'Regenerate' }).click()
  await row(page, 'a', 1).getByText('A wren').waitFor()
  await row(page, 'a', 1).getByRole('button', { name: 'Previous answer version' }).click()
  await row(page, 'a', 1).getByText('Robin').waitFor()
  models.when(({ question }) => question.endsWith('And a fish'), 'A trout likes cold water.')
  await page.getByText("Couldn't send.").getByRole('button', { name: 'Try again' }).click()
  await page.locator('.message.assistant:not(#typing) .text', { hasText: 'A trout' }).waitFor()
  await expect
    .poll(() => page.locator('.message .text').allTextContents())
    .toEqual(['Name a bird', 'Robin', 'And a fish', 'A trout likes cold water.'])
  expect(await page.getByText("Couldn't send.").count()).toBe(0)
})

test('a document that is made anew leaves the former one a page back, also after a reload', async ({
  page,
  models,
}) => {
  models.reply('# Rain\n\nIt falls.', '# Snow\n\nIt lies.')
  await page.goto('/')
  await page.locator('#promptInput').fill('Make a PDF about the weather')
  await page.keyboard.press('Enter')
  const card = page.locator('.message.assistant .file-card')
  await card.getByText('Rain.pdf').waitFor()
  await page.getByRole('button', { name: 'Regenerate' }).click()
  await card.getByText('Snow.pdf').waitFor()
  await page.reload()
  await card.getByText('Snow.pdf').waitFor()
  await page.getByRole('button', { name: 'Previous answer version' }).click()
  await card.getByText('Rain.pdf').waitFor()
  await card.getByRole('button', { name: 'Download' }).waitFor()
})

test('whoever has scrolled up to read is left there, and whoever follows goes along', async ({ newDevice }) => {
  const page = await newDevice({ reducedMotion: 'no-preference' })
  const said = Array.from(
    { length: 90 },
    (_, place) => `Line ${place}. ${'Some more words. '.repeat((place * 7) % 40)}`,
  )
  await startWith(page, [savedChat('a', said)])
  await page.goto('/')
  const view = page.locator('#chatContainer')
  const fromEnd = () => view.evaluate((one) => Math.round(one.scrollHeight - one.scrollTop - one.clientHeight))
  await row(page, 'a', 89).waitFor()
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
})
