/*
 * Runs one research from its plan to the report, while another chat is used and the page is
 * reloaded in between. Search results, web pages and the model's replies are scripted, and one
 * page stays silent to hold the research in its middle.
 */
import { expect } from 'vitest'
import { testOutside } from './support/app-outside'
import type { Asked } from './support/model-server'
import { answer, ask, isConnected } from './support/talk'

/**
 * A path prefix from the environment. If it is set, the test also leaves two screenshots there.
 */
const picture = process.env.PICTURE

const page = (about: string) =>
  `<title>${about}</title><article>${`What owners say of ${about}. `.repeat(30)}</article>`

testOutside(
  'research goes on beside another chat and through a reload, and ends in a report',
  async ({ page: screen, models, world }) => {
    const isFor =
      (words: string) =>
      ({ question }: Asked): boolean =>
        question.includes(words)
    // The last word of the query picks the site: heat pump costs leads to costs.example.
    world.says('tavily', ({ body }) => {
      const about = String(body.query).split(' ').at(-1)!
      return { results: [{ title: `Heat pumps: ${about}`, url: `https://${about}.example/`, content: 'Heat pumps' }] }
    })
    world.page('https://kinds.example/', page('the kinds'))
    // Hangs, so the first question is done and the third still ahead for as long as the test
    // needs.
    world.page('https://costs.example/', { behaves: 'silent' })
    world.page('https://noise.example/', page('the noise'))
    // One line for each step: the question that is shown, a bar, and the query for the search.
    models.when(
      isFor('[PLAN OF A RESEARCH]'),
      'Which kinds of heat pump are there? | heat pump kinds\nWhat do they cost in an old house? | heat pump costs\nHow loud are they? | heat pump noise',
    )
    models.when(isFor('[RESEARCH REPORT]'), {
      text: '## The answer\n\nAn air heat pump suits most old houses [1], once the radiators are large enough [2].\n\n## Noise\n\n- It is as loud as a fridge [3].',
      pace: 30,
    })
    models.when(isFor('You are the Critic'), '{"ok": true}')

    await screen.goto('/')
    await isConnected(screen)
    await ask(screen, 'Research thoroughly which heat pump suits an old house')
    const steps = screen.locator('#typing .live-timeline148')
    await steps.locator('.ok', { hasText: 'Which kinds of heat pump are there? — 1 page read' }).waitFor()
    await steps.locator('.ahead', { hasText: 'How loud are they?' }).waitFor()
    if (picture) await screen.screenshot({ path: `${picture}-steps.png` })

    models.reply('Hello there!')
    await screen.getByRole('button', { name: 'New chat' }).first().click()
    await ask(screen, 'Hi')
    await answer(screen, 'Hello there!')

    // Answers from now on, and is set before the reload so that the research can go on when it
    // looks again.
    world.page('https://costs.example/', page('the costs'))
    await screen.reload()
    await screen.locator('#chatsPanel175 .cp-row175', { hasText: 'Which heat pump suits' }).click()
    await answer(screen, 'as loud as a fridge')
    // A single plan shows that the reload took the research up again and did not begin another.
    expect(models.asked.filter(isFor('[PLAN OF A RESEARCH]'))).toHaveLength(1)
    if (picture) await screen.screenshot({ path: `${picture}-report.png` })
    // The number in the report has to lead to the source of the second step, the page that was
    // read only after the reload.
    await screen.locator('.citation', { hasText: '[2]' }).click()
    await screen.locator('#sourcesSheet [aria-current]', { hasText: 'Heat pumps: costs' }).waitFor()
  },
)
