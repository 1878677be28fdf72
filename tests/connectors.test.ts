/*
 * Connects two services on a phone, one with a pasted key and one through a sign-in in a second
 * tab, and then lets a mail wait for a further permission. The sign-in is refused once before it
 * is allowed, and the connection made there is what the mail part needs. Both tabs stay open from
 * then on, because the question about the mail has to be answered for both. Signing out comes
 * last, as everything before it needs the account.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { phone } from './support/app'
import { testOutside } from './support/app-outside'
import { filesWith, keptInBrowser } from './support/kept'
import { obstacles } from './support/obstacles'
import { answer, asksFor } from './support/talk'

declare global {
  // Lives in the page, not in the test. The declaration lets the functions that run there use it
  // with its type.
  interface Window {
    heard: string[]
  }
}

/**
 * The settings of the played outside world stay, and the sign-in for tests is switched on over
 * them.
 */
const test = testOutside.extend({
  settings: ({ world }, use) => use({ ...world.settings, TEST_SIGN_IN: 'on' }),
})

const key = 'ghp_Lark7ferriesAcrossTheLake'

/** What the page says of a sign-in. */
async function hears(page: Page): Promise<() => Promise<string>> {
  await page.evaluate(() => {
    // The list and its listeners belong to the loaded document, so they are gone after the next
    // load. Listening has to start before the sign-in whose events are wanted.
    window.heard = []
    const hear = (event: Event) => window.heard.push(JSON.stringify((event as CustomEvent).detail))
    document.addEventListener('vexora:account-connected', hear)
    document.addEventListener('vexora:auth-note', hear)
  })
  return () => page.evaluate(() => window.heard.join('\n'))
}

test('services are connected with a key that nobody finds again or at their own sign-in, and a mail waits there for a further permission', async ({
  app,
  newDevice,
  models,
  world,
}) => {
  world.says('api.github.com', ({ path, headers }) => {
    if (headers.authorization !== `Bearer ${key}`) return { status: 401 }
    return path === '/user' ? { login: 'ann' } : [{ title: 'The lake is too cold', number: 7 }]
  })
  const page = await newDevice(phone)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).filter({ visible: true }).tap()
  const say = (text: string) => page.getByText(text).filter({ visible: true }).first().waitFor()
  await page.goto('/')
  for (const step of ['#menuBtn', '#drawerSettings176', '#connectorsRow']) await page.locator(step).tap()
  const github = page.getByRole('button', { name: /^GitHub/ })
  await github.tap()
  await page.getByPlaceholder('Paste your API key').fill('ghp_wrong-one')
  await press('Add key')
  await say('key not accepted, check it and try again.')
  await page.getByPlaceholder('Paste your new API key').fill(key)
  await press('Check new key')
  await say('Connected · asks before each change')
  await press('List Issues')
  await page.getByPlaceholder('Owner').filter({ visible: true }).fill('ann')
  await page.getByPlaceholder('Repository (required)').filter({ visible: true }).fill('lakes')
  await press('Run')
  await say('The lake is too cold — 7')
  const kept = await keptInBrowser(page)
  // The title must turn up, which shows that the search reaches what is stored. Only then does it
  // mean something that the piece of the key does not.
  expect(kept).toContain('The lake is too cold')
  expect(kept).not.toContain('ferries')
  expect(filesWith('ferries', app)).toBe('')
  await press('Remove key')
  await press('Confirm remove')
  await page.getByPlaceholder('Paste your API key').waitFor()
  const before = world.asked.length
  await press('Run')
  await say('That service is not connected yet')
  expect(world.asked).toHaveLength(before)
  // The list is long, and stays where it was.
  await page.locator('#connDetailBack').tap()
  await expect.poll(async () => (await github.boundingBox())?.y).toBeLessThan(800)

  await page.locator('#connectorSearch').fill('gmail')
  const row = page.locator('#connCatalog76 [data-press="open"]')
  await expect.poll(() => row.allInnerTexts()).toEqual([expect.stringContaining('Gmail')])
  expect(await obstacles(page)).toEqual([])
  const heard = await hears(page)
  // The note of a pending sign-in is in storage that the tabs of one origin share, so this page
  // can see when the other tab has finished. It must go after a refusal as well as after a yes.
  const isOver = () => expect.poll(() => page.evaluate(() => localStorage.getItem('vexora_auth_pending_v1'))).toBe(null)
  const opens = async (open: () => Promise<void>) => {
    // The wait begins before the press, since a tab that opened first would be missed. It is
    // awaited only afterwards, or the press would never come.
    const opened = page.waitForEvent('popup')
    await open()
    return opened
  }
  const refused = await opens(() => row.tap())
  await refused.getByRole('heading', { name: 'Test sign-in for Google' }).waitFor()
  await row.filter({ hasText: 'Continue' }).waitFor()
  expect(await heard()).toContain(
    'Google will ask you to allow: see your name and e-mail address; search and read your mail',
  )
  await refused.getByRole('button', { name: 'Refuse' }).click()
  await refused.locator('#promptInput').waitFor()
  await isOver()
  // Checked once the sign-in is over, so a refusal can't have reported an account a little later.
  expect(await heard()).not.toContain('email')
  await refused.close()

  const provider = await opens(() => row.tap())
  await provider.getByRole('button', { name: 'Allow' }).click()
  await expect.poll(heard).toContain('"email":"test@google.example"')
  // The other tab is a Vexora like any other, and a reload there tries nothing again.
  await provider.locator('#promptInput').waitFor()
  // Path and query together must be a bare slash: what the sign-in brought back in the address has
  // been cleared away, so a reload can't use it twice.
  await expect.poll(() => new URL(provider.url()).pathname + new URL(provider.url()).search).toBe('/')
  await isOver()
  await provider.close()
  await row.filter({ hasText: 'Connected' }).tap()
  const detail = page.locator('#connDetail76')
  await detail.getByText('test@google.example').waitFor()
  expect(await obstacles(page)).toEqual([])

  await page.goto('/')
  // The model answers with a block that orders a mail. The account may only read so far, so the
  // page offers to add access before it asks whether to send.
  models.when(asksFor('Mail ben@lake.example hello'), '```mail\nsend | ben@lake.example | Hello Ben.\n```')
  await page.locator('#promptInput').fill('Mail ben@lake.example hello')
  await page.locator('#sendBtn').tap()
  const again = await opens(() => page.getByRole('button', { name: 'Add access' }).tap())
  await again.getByRole('button', { name: 'Allow' }).click()
  await answer(again, 'Send this mail?')
  // With the page that has asked its question would be dead. Now the tab in which it was ordered asks, and either can answer.
  const asked = () => again.locator('[data-confirm74]').first().getAttribute('data-confirm74')
  // The value of the attribute tells one asking from another. After the reload the question has to
  // come back with a new value, so the old one is kept for comparison and the new one is polled
  // for.
  const former = await asked()
  await again.reload()
  await expect.poll(asked).not.toBe(former)
  await again.getByRole('button', { name: 'Don’t send' }).tap()
  // The answer was given in one tab, but both have to show it, so neither is left with an open
  // question.
  await answer(again, 'Not sent.')
  await answer(page, 'Not sent.')

  for (const step of ['#menuBtn', '#drawerSettings176', '#connectorsRow']) await page.locator(step).tap()
  await page.locator('#connectorSearch').fill('gmail')
  await row.filter({ hasText: 'Connected' }).tap()
  // The same button is pressed twice: the first tap brings up the question, the second confirms
  // it. The locator looks for the button anew each time, so it doesn't matter if it was replaced
  // in between.
  const signOut = detail.getByRole('button', { name: 'Disconnect', exact: true })
  await signOut.tap()
  await detail.getByText('Disconnect Gmail? This signs it out of Vexora.').waitFor()
  await signOut.tap()
  // Text is matched by its parts, so Connect alone would also fit a row that still says Connected.
  // The second filter rules that out.
  await row.filter({ hasText: 'Connect' }).filter({ hasNotText: 'Connected' }).waitFor()
})
