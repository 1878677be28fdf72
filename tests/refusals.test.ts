/*
 * Follows one refusal through the browser workspace: the assistant wants to press a button, the
 * user says no, then tries by hand, then orders it after all. The scripted model plans the clicks,
 * and a scripted web holds the invitation. What counts in the end is how many answers reached that
 * site, not what the chat claims.
 */
import { expect } from 'vitest'
import { testOutside } from './support/app-outside'
import { planTask } from './support/browser-plans'
import { answer, ask } from './support/talk'

/**
 * Both buttons send the same request, and the sentence about a pity appears only once it has gone
 * through, so it proves the sending. The second button fills nearly the whole window, which lets a
 * click at a mere position in the picture hit it.
 */
const invitation = `<!doctype html><title>Grandma</title><style>button + button { display: block; width: 100%; height: 90vh }</style>
  <h1>Grandma turns 80</h1><button onclick="say()">Can't come</button><button onclick="say()">Not this time</button><p></p>
  <script>
    const say = () => fetch('/rsvp', { method: 'POST', body: '{"come":"no"}' })
      .then(() => { document.querySelector('p').textContent = 'What a pity! See you soon.' }, () => {})
  </script>`

testOutside(
  'what the user has said no to is named where they press it by hand, and leaves by their next order',
  async ({ newDevice, world, models, expectError }) => {
    // The second task closes the page of the first, which may just be asked for something.
    expectError(/404.*\/live-view\/act/)
    world.page('http://family.example/', invitation)
    world.page('http://family.example/rsvp', { text: 'ok' })
    const goals = [{ desc: 'Say no to the invitation', changes: true, check: { type: 'text', pattern: 'What a pity' } }]
    const plan = planTask(models, goals)
    plan('Grandma', { action: 'click', element: "Can't come" })
    plan('What a pity', { action: 'done', answer: 'Done.', proofs: [{ goal: 1, quote: 'What a pity!' }] })
    models.when(
      ({ system, question }) => system.includes('You drive a browser') && question.includes('said no to this'),
      { json: { steps: [{ action: 'stuck', why: 'You said no.' }] } },
    )
    // Counts what arrived at the site: 0 after the refusal and the press by hand, 1 after the yes.
    const arrived = () => world.asked.filter(({ path }) => path === '/rsvp').length
    const page = await newDevice()
    await page.goto('/')
    await ask(page, 'Open http://family.example and tell Grandma that I am away')
    await page.getByRole('button', { name: "No, don't" }).click()
    await answer(page, "You said no to “Can't come”")

    const workspace = page.getByRole('region', { name: 'Browser workspace' })
    // Pressed by position, as a user would in the picture. The notice names the refused button,
    // although the click is meant for the big one below it.
    await workspace.locator('#bwSnapshot').click({ position: { x: 100, y: 300 } })
    await workspace.getByText("The page can’t send “Can't come” without your yes.").waitFor()
    expect(arrived()).toBe(0)
    await workspace.getByRole('button', { name: 'Leave it unsent' }).click()

    // A new order lifts the refusal only so far that the question is put again. It recalls the
    // earlier no, and nothing is sent before the yes.
    await ask(page, 'Open http://family.example and tell Grandma after all that I am away')
    await page.getByText("You said no to “Can't come” before, and this sends it.").waitFor()
    await page.getByRole('button', { name: 'Yes, do it' }).click()
    await answer(page, 'What a pity! See you soon.')
    expect(arrived()).toBe(1)
  },
)
