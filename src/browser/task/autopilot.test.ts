import { expect, test } from 'vitest'
import { lvAutoGate5, lvDetPayload10, lvDetStep10 } from '#browser/task/autopilot'
import { controls, goalOf, pageOf, runOf, taskOf } from '#browser/task/judging.fixture'

const links = Array.from({ length: 12 }, (_, place) => `a Link ${place}`)

test.each<[string | undefined, string, string[]]>([
  ['Reject all', 'We value your privacy and use cookies.', ['input:text', 'button Accept all', 'button Reject all']],
  ['Alle ablehnen', 'Wir verwenden Cookies.', ['button Alle akzeptieren', 'button Alle ablehnen']],
  ['Rechazar todo', 'Usamos cookies propias y de terceros.', ['button Aceptar todo', 'button Rechazar todo']],
  ['全部拒绝', '我们使用 Cookie 来改善您的体验。', ['button 全部接受', 'button 全部拒绝']],
  [undefined, 'We value your privacy and use cookies.', ['button Accept all', 'button More']],
  // An invitation is nobody's to decline but the user's.
  [undefined, 'Ann invites you to her team\nCookie policy', ['button Accept', 'button Decline']],
  ['  CONTINUE ', 'Welcome to the shop', ['button   CONTINUE ', ...links]],
  ['Weiter', 'Willkommen', ['button Weiter']],
  [undefined, 'Our news', ['button Continue', ...links]],
  [undefined, 'Rhine 1233 km\nPage 1 of 3', ['button Next']],
  [undefined, 'Start your free trial', ['button Continue']],
  [undefined, 'Danach 9 Euro pro Monat', ['button Weiter']],
  [undefined, 'Free for 7 days, then 11.99 € will be charged', ['button Continue', 'a List']],
  [undefined, 'Welcome', ['button Next', 'button Skip']],
  [undefined, 'Welcome', ['button Next', 'input:checkbox I agree']],
])('passes a screen with %s', (label, text, names) => {
  expect(lvAutoGate5(pageOf(text, { elements: controls(...names) }))?.label.trim()).toBe(label?.trim())
})

test.each([
  ['Ask it what the capital of France is.', 'What the capital of France is?'],
  ['Ask them for a joke', 'Give me a joke'],
  ['ask for the weather in Paris. Then bring the response back', 'Give me the weather in Paris'],
  ['In the type box write hello there', 'hello there'],
  ["look for 'blue whales' there", 'blue whales'],
  ["see what's on today's menu", ''],
  ['Suche dort nach roten Schuhen und sag mir den Preis', 'roten Schuhen'],
  ['busca zapatos rojos y dime el precio', 'zapatos rojos'],
  ['搜索红色的鞋子，然后告诉我价格', '红色的鞋子'],
])('what is to be typed: %s', (instruction, text) => {
  expect(lvDetPayload10(instruction, '')).toBe(text)
})

test('a question is typed once and sent once while no planner answers', () => {
  const task = taskOf('ask for the weather in Paris. Then bring the response back', [
    goalOf('Ask the chat for the weather'),
  ])
  const run = runOf()
  const page = pageOf('Chat', { elements: controls('a Home', 'a Help', 'a News', 'a More', 'textarea', 'button Send') })
  const steps = [1, 2, 3].map(() => lvDetStep10(task, run, page)?.step ?? null)
  expect(steps).toEqual([
    { action: 'type', element: 4, text: 'Give me the weather in Paris' },
    { action: 'click', element: 5 },
    null,
  ])
  const two = pageOf('Chat', { elements: controls('textarea', 'input:text') })
  expect(lvDetStep10(task, runOf(), two)).toBe(null)
})
