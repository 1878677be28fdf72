/*
 * Takes a key through its whole life on a phone: refused, accepted, used for a request, searched
 * for in what is stored, and removed. The outside service is played by a handler that knows a
 * single right key, so each outcome in the page follows from the header the app really sends. The
 * log of outside requests shows at the end that nothing leaves without a key.
 */
import { expect } from 'vitest'
import { phone } from './support/app'
import { testOutside } from './support/app-outside'
import { filesWith, keptInBrowser } from './support/kept'

const key = 'ghp_Lark7ferriesAcrossTheLake'

testOutside(
  'a key is typed for a service, proven and used, and nobody finds it again',
  async ({ app, newDevice, world }) => {
    world.says('api.github.com', ({ path, headers }) => {
      // Any other key gets a 401, which is what the page has to report for the first try. Each
      // path but the user's own gets the list with one issue.
      if (headers.authorization !== `Bearer ${key}`) return { status: 401 }
      return path === '/user' ? { login: 'ann' } : [{ title: 'The lake is too cold', number: 7 }]
    })
    const page = await newDevice(phone)
    const press = (name: string) => page.getByRole('button', { name, exact: true }).filter({ visible: true }).tap()
    const say = (text: string) => page.getByText(text).filter({ visible: true }).first().waitFor()
    await page.goto('/')
    for (const step of ['#menuBtn', '#drawerSettings176']) await page.locator(step).tap()
    await page.locator('#connectorsRow').tap()
    await page.getByRole('button', { name: /^GitHub/ }).tap()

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
    // The issue's title has to be found first. Without that, a search that looked in the wrong
    // place would also find no key and pass.
    expect(kept).toContain('The lake is too cold')
    expect(kept).not.toContain('ferries')
    // A piece from the middle of the key is searched for, so a copy that is cut at its ends would
    // still be found.
    expect(filesWith('ferries', app)).toBe('')

    await press('Remove key')
    await press('Confirm remove')
    await page.getByPlaceholder('Paste your API key').waitFor()
    const asked = world.asked.length
    await press('Run')
    await say('That service is not connected yet')
    // The count from before the press must be unchanged: the refusal comes from the app itself,
    // without asking the service.
    expect(world.asked).toHaveLength(asked)

    // The list is long, and stays where it was.
    await page.locator('#connDetailBack').tap()
    const row = page.getByRole('button', { name: /^GitHub/ })
    await expect.poll(async () => (await row.boundingBox())?.y).toBeLessThan(800)
  },
)
