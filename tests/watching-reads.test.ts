/*
 * Asks about a page whose text is written by its own script, and follows it through the pane
 * beside the chat. The scripted world stands in for the sites and notes their requests, and the
 * scripted model notes what it was asked. The single test is one long walk in which each step
 * starts from the pane as the step before left it.
 */
import { expect } from 'vitest'
import { testOutside } from './support/app-outside'
import { answer, ask, isConnected } from './support/talk'

/** Nothing stands in it before its script has run. */
const page = (name: string) => `<!doctype html><title>${name}</title><main>Loading…</main><script>
  setTimeout(() => { document.querySelector('main').textContent = '${`${name} are frozen, and may be walked on. `.repeat(6)}' }, 1500)
</script>`

testOutside(
  'a page that only a browser can read is watched beside the chat, and stays there',
  async ({ page: app, models, world }) => {
    // The text comes 1.5 seconds after the script starts. Whoever reads only the HTML finds
    // "Loading…".
    world.page('http://lakes.example/', page('Lakes'))
    world.page('http://ponds.example/', page('Ponds'))
    models.reply('They are frozen.')
    await app.goto('/')
    await isConnected(app)
    await ask(app, 'What does this page say? http://lakes.example/')
    const pane = app.getByRole('region', { name: 'Pages read in the browser' })
    await pane.getByRole('img', { name: 'Picture of the page: Lakes' }).waitFor()
    await answer(app, 'They are frozen.')
    // The question to the model holds text that only the script has written, so the reading has
    // waited for it.
    expect(models.asked[0]!.question).toContain('Lakes are frozen, and may be walked on.')

    await pane.getByLabel('Address').fill('http://ponds.example')
    await pane.getByLabel('Address').press('Enter')
    await pane.getByRole('img', { name: 'Picture of the page: Ponds' }).waitFor()
    // The browser may still fetch the sign of the site.
    const loads = () => world.asked.filter(({ path }) => path === '/').length
    // Counted after Ponds has been shown, so that its own load is already included. Going back to
    // Lakes must then add none.
    const before = loads()
    await pane.getByRole('button', { name: 'Back' }).click()
    await pane.getByRole('img', { name: 'Picture of the page: Lakes' }).waitFor()
    expect(loads()).toBe(before)

    await pane.getByRole('button', { name: 'Close the pages read' }).click()
    await pane.waitFor({ state: 'hidden' })
    // Closing only hides the pane: the button brings it back with the same page.
    await app.getByRole('button', { name: 'Show the page that was read beside the chat' }).click()
    await pane.getByRole('img', { name: 'Picture of the page: Lakes' }).waitFor()
    await pane.getByRole('button', { name: 'Use the page' }).click()
    await app
      .getByRole('region', { name: 'Browser workspace' })
      .getByRole('img', { name: 'Picture of the page: Lakes' })
      .waitFor()
    // The page has moved into the workspace, and the pane gives way to it.
    await pane.waitFor({ state: 'hidden' })
  },
)
