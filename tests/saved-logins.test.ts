/*
 * Saves a login through the chat on a phone, lets a browser task sign in with it and then looks
 * for the password wherever it could have leaked. The world stub records what the site received,
 * the models stub what a model was sent, and the kept helpers read the browser's storage and the
 * app's files.
 */
import { expect } from 'vitest'
import { phone } from './support/app'
import { testOutside } from './support/app-outside'
import { planTask } from './support/browser-plans'
import { filesWith, keptInBrowser } from './support/kept'

testOutside(
  'a task signs in with a login that was saved before, and the password stays where it was put',
  async ({ app, newDevice, world, models }) => {
    world.page(
      'http://club.example/',
      `<title>Sign in</title><h1>Sign in</h1><form method="post" action="/in"><input name="user">
       <input name="word" type="password"><button>Log in</button></form>`,
    )
    world.page('http://club.example/in', '<title>Club</title><h1>Your account</h1><p>Balance: 41.50 euros</p>')
    const goals = [{ desc: 'See the balance', check: { type: 'text', pattern: 'Balance' } }]
    // The quote stands word for word on the page that follows the sign-in, not on the form.
    const proofs = [{ goal: 1, quote: 'Balance: 41.50 euros' }]
    planTask(models, goals)('', { action: 'done', answer: 'You have 41.50 euros.', proofs })

    const page = await newDevice(phone)
    const say = async (text: string) => {
      await page.locator('#promptInput').fill(text)
      await page.getByRole('button', { name: 'Send', exact: true }).tap()
    }
    await page.goto('/')
    await say('Save my login for club.example')
    await page.getByPlaceholder('username or email').fill('ann')
    await page.getByPlaceholder('password', { exact: true }).fill('Lark-7-ferries')
    await page.getByRole('button', { name: 'Save login' }).tap()
    await page.getByRole('button', { name: 'club.example ann' }).waitFor()
    await page
      .getByRole('button', { name: /^Back to/ })
      .filter({ visible: true })
      .tap()

    await say('Open http://club.example, sign in and tell me my balance')
    // Two consents are given in turn, one to use the saved login and one for this one time.
    await page.getByRole('button', { name: 'Sign in with saved login' }).tap()
    await page.getByRole('button', { name: 'Allow once' }).tap()
    await page.getByText('You have 41.50 euros.').waitFor()
    // The site gets the real password under its own field name, "word".
    expect(world.asked.find(({ path }) => path === '/in')!.body).toEqual({ user: 'ann', word: 'Lark-7-ferries' })

    const kept = await keptInBrowser(page)
    // Shows that the chat really is in what was read; otherwise the absence below would prove
    // nothing.
    expect(kept).toContain('41.50')
    // A fragment is searched for, so a password cut at its hyphens would be found too.
    expect(kept + JSON.stringify(models.asked)).not.toContain('ferries')
    expect(filesWith('ferries', app)).toBe('')
  },
)
