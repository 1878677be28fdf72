/*
 * Runs the app with two nodes and takes them away step by step. The page first stores its backup
 * with one node, then asks questions while it is closed, while a node vanishes and while the other
 * refuses. After each question the saved talk must equal the list in talk, which grows with every
 * exchange, so a lost, doubled or half answer fails. The order matters, because a node that
 * vanished is not brought back.
 */
import { expect } from 'vitest'
import { noConnection } from './support/app'
import { never, signal } from './support/model-server'
import { testWithNodes as test } from './support/nodes'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask, asksFor, isConnected, saved } from './support/talk'

test('nodes answer and keep the backup: one goes on while the page is closed, and where one vanishes or breaks another takes over', async ({
  page,
  nodes,
  models,
  expectError,
}) => {
  // The failures brought about below show up as errors in the page, so they are announced first.
  expectError(noConnection)
  expectError(/status of 503/)
  const [first, second] = nodes as [(typeof nodes)[0], (typeof nodes)[0]]
  // A node notes its requests with the method in front; one matching request at any of the given
  // nodes is enough.
  const wasAsked = (method: string, ...by: typeof nodes) =>
    by.some(({ asked }) => asked.some((request) => request.startsWith(method)))
  const exchange = (question: string, reply: string) => [`user: ${question}`, `assistant: ${reply}`]
  await startWith(page, [savedChat('a', ['Hello', 'Hi'])])
  // The backup lies with the node that is quicker to say that it is there.
  second.does(503)
  await page.goto('/')
  await isConnected(page)
  await expect.poll(() => wasAsked('PUT', first)).toBe(true)
  second.does('works')
  await page.getByRole('button', { name: 'Settings', exact: true }).first().click()
  await page.getByRole('searchbox', { name: 'Search settings' }).fill('Service status')
  await page.getByRole('button', { name: /^Service status/ }).click()
  const status = page.getByRole('dialog', { name: 'Service status' })
  // Each try refreshes anew, because isVisible looks once and does not wait for the second node.
  const findsBoth = async () => {
    await status.getByRole('button', { name: 'Refresh' }).click()
    await status.getByText('responded').waitFor()
    return status.getByText('2 fleet node(s) responded').isVisible()
  }
  await expect.poll(findsBoth).toBe(true)
  await status.getByRole('button', { name: 'Done' }).click()
  await page.keyboard.press('Escape')

  const isClosed = signal()
  const blue = 'Because air scatters blue light far more than red.'
  // The reply starts, but its rest is held until the signal is given.
  models.when(asksFor('Why is the sky blue?'), { text: blue, rest: isClosed.given })
  await ask(page, 'Why is the sky blue?')
  await page.locator('#typing', { hasText: 'Because' }).waitFor()
  // Leaves the app for a plain file of the same server, so the rest of the answer arrives while no
  // page is there to take it.
  await page.goto('/vexora-settings.json')
  isClosed.give()
  await page.goto('/')
  await answer(page, blue)
  const talk = ['user: Hello', 'assistant: Hi', ...exchange('Why is the sky blue?', blue)]
  await expect.poll(() => saved(page)).toEqual(talk)
  expect(wasAsked('POST', first, second)).toBe(true)
  // One request in all: on its return the page picks up the answer and does not ask again.
  expect(models.asked.filter(asksFor('Why is the sky blue?'))).toHaveLength(1)

  const red = 'Because red light comes through.'
  // The first try stops midway for good, the second gets the whole answer, and any further one
  // gets an empty text.
  const replies = [{ text: 'Because the sun is red and', rest: never }, red]
  models.when(asksFor('And red in the evening?'), () => replies.shift() ?? '')
  second.asked.length = 0
  await ask(page, 'And red in the evening?')
  await page.locator('#typing', { hasText: 'Because' }).waitFor()
  // The wait above makes sure that the answer has begun, so the node is lost in the middle of it.
  await first.vanish()
  await answer(page, red)
  talk.push(...exchange('And red in the evening?', red))
  await expect.poll(() => saved(page)).toEqual(talk)

  // Only POST is refused, so the second node can still take the backup by PUT.
  second.does(503, /^POST/)
  // Forgets earlier requests, so the checks below count just what comes from here on.
  second.asked.length = 0
  models.when(asksFor('And at night?'), 'No light is left.')
  await ask(page, 'And at night?')
  await answer(page, 'No light is left.')
  // The second node was tried and refused, and the first is gone, so the answer came by another
  // way.
  expect(wasAsked('POST', second)).toBe(true)
  talk.push(...exchange('And at night?', 'No light is left.'))
  await expect.poll(() => saved(page)).toEqual(talk)
  await expect.poll(() => wasAsked('PUT', second)).toBe(true)
})
