import type { Browser, Page } from 'playwright-core'
import { expect } from 'vitest'
import { STORAGE } from '#core/config'
import { safely } from '#rules/text'
import { test } from './support/app'
import { never, signal } from './support/model-server'
import { formerState, savedChat, savedState, startWith } from './support/saved-state'
import { answer, ask, asksFor, saved } from './support/talk'

const row = (page: Page, title: string) => page.locator('#chatsPanel175 .cp-row175', { hasText: title })

async function choose(page: Page, title: string, item: string): Promise<void> {
  await row(page, title).hover()
  await row(page, title).locator('.cp-dots175').click()
  await page.locator('#ctxMenu').getByRole('menuitem', { name: item, exact: true }).click()
}

async function openTwice(first: Page): Promise<Page> {
  await startWith(first, [savedChat('a', ['Hello', 'Hi']), savedChat('b', ['Lakes?', 'Many'])])
  await first.goto('/')
  const second = await first.context().newPage()
  await second.goto('/')
  for (const page of [first, second]) await page.locator('#splash').waitFor({ state: 'detached' })
  return second
}

const storedChats = async (page: Page) => Object.keys((await savedState(page)).chats)

const reopened = async (page: Page): Promise<Page> => {
  const next = await page.context().newPage()
  await next.goto('/')
  return next
}

test('two tabs talk in the same chat at once, one closes in the middle of an answer, and no word of either is lost', async ({
  page: first,
  models,
}) => {
  const second = await openTwice(first)
  const bothAsked = signal()
  models.when(asksFor('One?'), { text: 'The first answer takes its time', pace: 200, rest: bothAsked.given })
  models.when(asksFor('Two?'), { text: 'The second answer takes some more time', pace: 300 })
  await ask(first, 'One?')
  await first.locator('#typing', { hasText: 'first' }).waitFor()
  const placeIn = async (page: Page, question: string) => {
    const { y } = (await page.locator('.message.user', { hasText: question }).boundingBox())!
    return Math.round(y)
  }
  await expect.poll(() => placeIn(first, 'One?')).toBeLessThan(180)
  const place = await placeIn(first, 'One?')
  await ask(second, 'Two?')
  await models.heard(asksFor('Two?'))
  bothAsked.give()
  for (const page of [first, second]) for (const text of ['its time', 'more time']) await answer(page, text)
  // Only the window in which somebody has asked moves.
  expect([await placeIn(first, 'One?'), await placeIn(second, 'Two?')]).toEqual([place, place])

  // The other one goes on with what it has begun.
  models.when(asksFor('Three?'), { text: 'An answer that takes its time to come', rest: never })
  await ask(first, 'Three?')
  await first.locator('#typing', { hasText: 'answer' }).waitFor()
  await second.getByText('Being answered in another tab…').waitFor()
  models.when(asksFor('Three?'), 'Here it is.')
  // What still waited there stands in the composer here, and isn't written over.
  await ask(first, 'And then?')
  await first.getByText('Sends when this answer is done').waitFor()
  await first.close({ runBeforeUnload: true })
  await answer(second, 'Here it is.')
  await expect.poll(() => second.locator('#promptInput').inputValue()).toBe('And then?')
  await second.reload()
  await answer(second, 'more time')
  const all = [
    ...['assistant: Hi', 'assistant: Here it is.', 'assistant: The first answer takes its time'],
    ...['assistant: The second answer takes some more time', 'user: Hello', 'user: One?', 'user: Three?', 'user: Two?'],
  ]
  await expect.poll(async () => (await saved(second, 'a')).sort()).toEqual(all.sort())

  // One that breaks off after the other tab has sent something is offered to be sent again.
  const third = await reopened(second)
  models.when(asksFor('Four?'), { text: 'An answer that takes its time to come', rest: never })
  await ask(second, 'Four?')
  await second.locator('#typing', { hasText: 'answer' }).waitFor()
  const question = third.locator('.message.user', { hasText: 'Four?' })
  await question.waitFor()
  await ask(third, 'Five?')
  await answer(third, 'scripted model')
  models.when(asksFor('Four?'), 'Sent again.')
  await second.reload()
  await question.getByRole('button', { name: 'Try again' }).click()
  await answer(third, 'Sent again.')
})

test('each of two tabs begins chats of its own, also beside an empty one', async ({ page: first }) => {
  await first.goto('/')
  const begin = (page: Page) => page.getByRole('button', { name: 'New chat' }).first().click()
  const messages = (page: Page) => page.locator('.message.user .text').allInnerTexts()
  await begin(first)
  await expect.poll(() => storedChats(first)).toHaveLength(1)
  const second = await reopened(first)
  for (const time of ['now', 'later']) {
    const talks = [first, second].map((page, place) => [page, `${place + 1}, ${time}?`] as const)
    for (const [page, question] of talks) await ask(page, question)
    for (const [page, question] of talks) {
      await answer(page, 'scripted model')
      expect(await messages(page)).toEqual([question])
    }
    for (const [page] of talks) await begin(page)
  }
  for (const time of ['now', 'later']) for (const place of [1, 2]) await row(first, `${place}, ${time}?`).waitFor()
})

test('while one tab answers, the other works elsewhere, and each keeps the other’s changes and deletions', async ({
  page: first,
  models,
}) => {
  const second = await openTwice(first)
  const isDone = signal()
  models.when(asksFor('One?'), { text: 'An answer that takes its time to come', pace: 200, rest: isDone.given })
  await ask(first, 'One?')
  await first.locator('#typing', { hasText: 'answer' }).waitFor()
  await choose(second, 'Chat a', 'Pin')
  await row(second, 'Chat b').click()
  await ask(second, 'Deep ones?')
  await answer(second, 'scripted model')
  isDone.give()
  await answer(first, 'time to come')
  await second.close({ runBeforeUnload: true })
  await first.reload()
  await answer(first, 'time to come')
  const isPinned = async () => (await savedState(first)).chats.a!.pinned
  await expect
    .poll(async () => [await isPinned(), await saved(first, 'a'), await saved(first, 'b')])
    .toEqual([
      true,
      ['user: Hello', 'assistant: Hi', 'user: One?', 'assistant: An answer that takes its time to come'],
      ['user: Lakes?', 'assistant: Many', 'user: Deep ones?', 'assistant: This is the scripted model.'],
    ])
  expect(models.asked.filter(asksFor('One?'))).toHaveLength(1)

  // A chat that is deleted stays deleted, also where it is open.
  const third = await reopened(first)
  await row(first, 'Chat b').click()
  await first.locator('.message', { hasText: 'Many' }).waitFor()
  await choose(third, 'Chat b', 'Delete')
  await third.locator('#confirmOk132').click()
  await row(first, 'Chat b').waitFor({ state: 'detached' })
  await third.clock.install()
  await first.close({ runBeforeUnload: true })
  await third.reload()
  // What was still to be deleted when the page ended is, a while after the next start.
  await third.clock.runFor(20_000)
  await expect.poll(() => storedChats(third)).toEqual(['a'])
})

test('four million characters of an earlier version are there in both tabs that are opened first', async ({ page }) => {
  const said = (id: number) => [`Lake ${id}?`, `${id} – a walk. `.repeat(700).slice(0, 9900)]
  const former = Array.from({ length: 400 }, (_, id) => savedChat(`c${id}`, said(id)))
  // A page that is no part of the app leaves it there.
  await page.goto('/privacy.html')
  await page.evaluate(([key, text]) => localStorage.setItem(key, text), [STORAGE, formerState(former)] as const)
  const other = await page.context().newPage()
  await Promise.all([page, other].map((tab) => tab.goto('/')))
  for (const tab of [page, other]) await tab.locator('#splash').waitFor({ state: 'detached' })
  for (const [tab, id] of [
    [page, 399],
    [other, 7],
  ] as const) {
    await tab.locator('#chatsPanelSearch175').fill(`Lake ${id}`)
    await tab.locator('#chatsPanelHits').getByText(`Lake ${id}?`).first().click()
    await answer(tab, `${id} – a walk.`)
    await ask(tab, 'And now?')
    await answer(tab, 'scripted model')
  }
  const stored = async () => {
    const { chats } = await savedState(page)
    return [Object.keys(chats).length, chats.c399!.messages.length, chats.c7!.messages.length]
  }
  await expect.poll(stored).toEqual([400, 4, 4])
})

/**
 * Gives its pages a quarter of the time, and what ends that. Where Chromium slows a page down itself, it keeps the processor
 * busy meanwhile, which other tests need.
 */
async function slowDown(browser: Browser): Promise<() => void> {
  const tools = await browser.newBrowserCDPSession()
  const { processInfo } = await tools.send('SystemInfo.getProcessInfo')
  await tools.detach()
  const pages = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id)
  // One may have ended meanwhile, and the others still have to go on.
  const tell = (signal: 'SIGSTOP' | 'SIGCONT') => {
    for (const id of pages) safely(() => process.kill(id, signal), false)
  }
  let isOver = false
  // Their own time is counted from its beginning: a busy machine may wake this process late.
  const halt = () => {
    if (isOver) return
    tell('SIGSTOP')
    setTimeout(() => {
      tell('SIGCONT')
      setTimeout(halt, 5)
    }, 15)
  }
  halt()
  return () => {
    isOver = true
  }
}

test.for([
  ['with locks', true],
  ['without locks', false],
] as const)(
  'two slow tabs talk at the same moments, %s: all is stored, answered and shown once',
  async ([, hasLocks], { page: first, models, onTestFinished }) => {
    const rounds = 8
    if (!hasLocks) {
      await first
        .context()
        .addInitScript(() => Object.defineProperty(Navigator.prototype, 'locks', { value: undefined }))
    }
    models.when(
      ({ question }) => /\b(Left|Right) \d+\?$/.test(question),
      ({ question }) => `Heard ${question.split(/\s/).slice(-2).join(' ')}`,
    )
    const second = await openTwice(first)
    models.when(asksFor('One?'), { text: 'An answer that takes its time to come', pace: 200 })
    await ask(second, 'One?')
    for (const page of [first, second]) await answer(page, 'time to come')
    const letGo = await slowDown(first.context().browser()!)
    onTestFinished(letGo)
    const talk = async (page: Page, question: string) => {
      await ask(page, question)
      await answer(page, `Heard ${question}`)
    }
    for (let round = 0; round < rounds; round += 1) {
      // In the same chat first, then each in its own.
      if (round === rounds / 2) await row(second, 'Chat b').click()
      await Promise.all([talk(first, `Left ${round}?`), talk(second, `Right ${round}?`)])
    }
    letGo()
    await row(second, 'Chat a').click()
    const all = Array.from({ length: rounds }, (_, round) => round)
    const inFirst = [
      ...all.map((round) => `Left ${round}?`),
      ...all.slice(0, rounds / 2).map((round) => `Right ${round}?`),
    ]
    const expected = inFirst.flatMap((question) => [`assistant: Heard ${question}`, `user: ${question}`]).sort()
    await expect.poll(async () => (await saved(first, 'a')).slice(4).sort()).toEqual(expected)
    expect((await saved(first, 'a')).slice(2, 4)).toEqual([
      'user: One?',
      'assistant: An answer that takes its time to come',
    ])
    expect(models.asked.filter(asksFor('One?'))).toHaveLength(1)
    for (const page of [first, second]) {
      for (const question of inFirst) {
        await expect.poll(() => page.locator('.message', { hasText: question }).count()).toBe(2)
      }
    }
    await expect.poll(() => saved(first, 'b')).toHaveLength(2 + rounds)
  },
)
