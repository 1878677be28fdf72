/*
 * Plays three kinds of useless model reply into the running app and checks what the user sees and
 * what is saved. The same reply is scripted for requests that hold the question, so asking again
 * can't help, and the question must end as failed, with one plain line below it. The same chat
 * then has to take a further question as usual.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask, asksFor, saved } from './support/talk'

const question = 'Write a JavaScript function that sums a list.'
const code = '```js\nconst sum = (list) => list.reduce((a, b) => a + b, 0)\n```'

test.for([
  ['greets', 'Hello! How can I help you today?', 'That reply came back as a greeting instead of an answer'],
  [
    'gives what a tool has found',
    '[called search]\n[TOOL RESULTS — WEB]\n{"query":"sum of a list","hits":[{"title":"Sums"}]}',
    'That reply came back garbled from a provider.',
  ],
  ['says nothing', '', 'That answer could not come through just now'],
])(
  'a model that only %s is asked a few times, and one honest sentence says so',
  async ([, reply, line], { page, models }) => {
    models.when(({ question: asked }) => asked.includes(question), reply!)
    await page.goto('/')
    await ask(page, question)
    await answer(page, line!)
    await expect
      .poll(() => saved(page))
      .toEqual([`user: ${question}: failed`, expect.stringContaining(`assistant: ${line}`)])
    // Asking again is allowed, but it has to end: a tenth request fails the test.
    expect(models.asked.filter(({ question: asked }) => asked.includes(question)).length).toBeLessThan(10)
    const text = await page.locator('#messages').textContent()
    for (const raw of ['How can I help', 'TOOL RESULTS', 'called search']) expect(text).not.toContain(raw)

    models.when(asksFor('And now?'), code)
    await ask(page, 'And now?')
    await answer(page, 'reduce')
    // Two questions and two answers: the tries in between leave no messages of their own.
    await expect.poll(() => page.locator('.message').count()).toBe(4)
  },
)
