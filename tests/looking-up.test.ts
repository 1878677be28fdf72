/*
 * Follows one user through a long research and through pages read beside the chat. The research is
 * held up at its second step by a page that does not answer, which leaves time to use another
 * chat; then that page is given a text, and after a reload the report has to come. After that an
 * article, a page written by its script and a PDF are asked about, and the pane that shows pages
 * is steered by hand. `world` plays the web and `models` the model, and a later `world.page` for
 * an address replaces the earlier one.
 */
import { expect } from 'vitest'
import { testOutside } from './support/app-outside'
import type { Asked } from './support/model-server'
import { pdfWith } from './support/pdf'
import { answer, ask, isConnected } from './support/talk'

/**
 * Makes a test for the text sent to the model, which may hold more than the user typed.
 */
const isFor =
  (words: string) =>
  ({ question }: Asked): boolean =>
    question.includes(words)

/** Nothing stands in it before its script has run. */
const written = (name: string) => `<!doctype html><title>${name}</title><main>Loading…</main><script>
  setTimeout(() => { document.querySelector('main').textContent = '${`${name} are frozen, and may be walked on. `.repeat(6)}' }, 1500)
</script>`

testOutside(
  'research goes on beside another chat, in which a question gets its source, and through a reload, and ends in a report; a page that is asked about stands beside the chat, and can be used there',
  async ({ page, models, world }) => {
    const article = (about: string) =>
      `<title>${about}</title><article>${`What owners say of ${about}. `.repeat(30)}</article>`
    world.says('tavily', ({ body }) => {
      const about = String(body.query).split(' ').at(-1)!
      return { results: [{ title: `Heat pumps: ${about}`, url: `https://${about}.example/`, content: 'Heat pumps' }] }
    })
    world.page('https://kinds.example/', article('the kinds'))
    // Holds the research at its second question, so that the first is done and the third still
    // ahead when the steps are looked at.
    world.page('https://costs.example/', { behaves: 'silent' })
    world.page('https://noise.example/', article('the noise'))
    // One line per step: the question, a bar, and the words to search for.
    models.when(
      isFor('[PLAN OF A RESEARCH]'),
      'Which kinds of heat pump are there? | heat pump kinds\nWhat do they cost in an old house? | heat pump costs\nHow loud are they? | heat pump noise',
    )
    models.when(isFor('[RESEARCH REPORT]'), {
      text: '## The answer\n\nAn air heat pump suits most old houses [1], once the radiators are large enough [2].\n\n## Noise\n\n- It is as loud as a fridge [3].',
      pace: 30,
    })
    models.when(isFor('You are the Critic'), '{"ok": true}')
    await page.goto('/')
    await isConnected(page)
    await ask(page, 'Research thoroughly which heat pump suits an old house')
    const steps = page.locator('#typing .live-timeline148')
    await steps.locator('.ok', { hasText: 'Which kinds of heat pump are there? — 1 page read' }).waitFor()
    await steps.locator('.ahead', { hasText: 'How loud are they?' }).waitFor()

    // The research is still waiting when the new chat is opened.
    await page.getByRole('button', { name: 'New chat' }).first().click()
    await ask(page, 'Will it rain tomorrow?')
    await answer(page, 'Which town are you in?')
    await ask(page, 'Graz')
    await answer(page, /Graz, Austria: .*75% chance of snow/)
    await page.getByRole('button', { name: /Web results/ }).click()
    await page.locator('#sourcesSheet', { hasText: 'Open-Meteo' }).waitFor()
    await page.keyboard.press('Escape')

    // Set before the reload, so that the research finds a page that answers when it goes on.
    world.page('https://costs.example/', article('the costs'))
    await page.reload()
    await page.locator('#chatsPanel175 .cp-row175', { hasText: 'Which heat pump suits' }).click()
    await answer(page, 'as loud as a fridge')
    // A single plan shows that the research went on after the reload and was not begun anew.
    expect(models.asked.filter(isFor('[PLAN OF A RESEARCH]'))).toHaveLength(1)
    // Source 2 has to be the page on costs, the one that had kept silent at first.
    await page.locator('.citation', { hasText: '[2]' }).click()
    await page.locator('#sourcesSheet [aria-current]', { hasText: 'Heat pumps: costs' }).waitFor()
    await page.keyboard.press('Escape')

    world.page(
      'http://lakes.example/frozen',
      `<title>The lakes are frozen</title><article>${'All twelve lakes froze over on Monday night. '.repeat(20)}</article>`,
    )
    // Their text appears 1.5 seconds after loading, so a reader that does not wait would find
    // "Loading…".
    world.page('http://lakes.example/', written('Lakes'))
    world.page('http://ponds.example/', written('Ponds'))
    models.when(isFor('What does this article say?'), 'They froze over on Monday.')
    models.when(isFor('What does this page say?'), 'They are frozen.')
    await page.getByRole('button', { name: 'New chat' }).first().click()
    const pane = page.getByRole('region', { name: 'Pages read in the browser' })
    const shown = (name: string) => pane.getByRole('img', { name: `Picture of the page: ${name}` }).waitFor()
    await ask(page, 'What does this article say? http://lakes.example/frozen')
    await answer(page, 'They froze over on Monday.')
    // It comes up beside the answer.
    await shown('The lakes are frozen')
    await page.getByRole('button', { name: /Web results/ }).click()
    await page.locator('#sourcesSheet', { hasText: 'The lakes are frozen' }).waitFor()
    await page.keyboard.press('Escape')
    await ask(page, 'What does this page say? http://lakes.example/')
    await shown('Lakes')
    await answer(page, 'They are frozen.')
    // The model has to get the page's text between marks that name a page as its source.
    expect(models.asked.find(isFor('What does this page say?'))!.question).toMatch(
      /<<<UNTRUSTED source=page>>>[\s\S]*Lakes are frozen, and may be walked on\./,
    )
    const bytes = pdfWith(['It is 15 cm thick', 'Skating is fine'])
    world.page('https://lakes.example/ice.pdf', { bytes, headers: { 'Content-Type': 'application/pdf' } })
    // Matches words of the PDF that the user does not type, so this answer comes only if the text
    // of the file has reached the model.
    models.when(isFor('It is 15 cm thick'), 'Fifteen centimetres.')
    await ask(page, 'How thick is the ice? https://lakes.example/ice.pdf')
    await answer(page, 'Fifteen centimetres.')
    await pane.getByLabel('Address').fill('http://ponds.example')
    await pane.getByLabel('Address').press('Enter')
    await shown('Ponds')
    // The browser may still fetch the sign of the site.
    const loads = () => world.asked.filter(({ path }) => path === '/').length
    const before = loads()
    // Going back has to show the earlier page without loading it again, so the count of loads
    // stays the same.
    await pane.getByRole('button', { name: 'Back' }).click()
    await shown('Lakes')
    expect(loads()).toBe(before)

    // Closing just hides the pane: the button in the chat brings it back with the same page,
    // Lakes.
    await pane.getByRole('button', { name: 'Close the pages read' }).click()
    await pane.waitFor({ state: 'hidden' })
    await page.getByRole('button', { name: 'Show the page that was read beside the chat' }).click()
    await shown('Lakes')
    // The page moves over to the workspace, and the pane gives up its place.
    await pane.getByRole('button', { name: 'Use the page' }).click()
    await page
      .getByRole('region', { name: 'Browser workspace' })
      .getByRole('img', { name: 'Picture of the page: Lakes' })
      .waitFor()
    await pane.waitFor({ state: 'hidden' })
  },
)
