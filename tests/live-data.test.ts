/*
 * Asks questions whose answers change from day to day, and checks that they are answered from
 * looked-up data. Those in `known` are answered by the app itself. For those in `everyday` the
 * test checks three things: the reply shown, what the model was given, and which service was
 * asked. Two more tests cover a question that lacks its place, and a model that fails after the
 * search.
 */
import { expect } from 'vitest'
import { testOutside } from './support/app-outside'
import { answer, ask, isConnected, showsSpeed } from './support/talk'

/** What the app answers by itself, in the language of the question. */
const known: [question: string, line: RegExp][] = [
  ['Will it rain in Graz tomorrow?', /Graz, Austria: .*% chance of/],
  ['And in Vienna?', /Vienna, Austria: .*% chance of/],
  ['Weather in Paris, Texas', /Paris, Texas, United States: /],
  ['What time is it in Tokyo?', /Tokyo, Japan: \d+:\d\d/],
  ['What is the share price of Apple?', /AAPL: 201\.5 USD/],
  ['Wie wird das Wetter morgen in Wien?', /Wien, Österreich: /],
  ['Wie steht der Bitcoin?', /1 BTC = 67\.890,5 USD/],
  ['Wie viel sind 50 Dollar in Euro?', /50 USD = 10\.075 EUR/],
  ['¿Qué tiempo hace en Madrid?', /Madrid, España: /],
  ['¿Qué hora es en Tokio?', /Tokio, Japón: \d+:\d\d/],
]

/** What else people ask each day, who is to be asked for it, and what the model is told to answer from. */
const everyday: [question: string, asked: string, told: RegExp][] = [
  ['How many stars does ann/lakes have?', 'github', /Stars: 1234/],
  ['Who won yesterday?', 'tavily', /The lakes are frozen/],
  ['Show me pictures of the lakes', 'tavily', /Picture: https:/],
  ['Is https://lakes.example up?', 'lakes.example', /HTTP 404 in/],
  ['¿Quién ganó ayer?', 'tavily', /The lakes are frozen/],
]

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

testOutside('everyday questions are answered from live data, in three languages', async ({ page, models, world }) => {
  world.page('https://lakes.example/ice.jpg', { bytes: picture, headers: { 'Content-Type': 'image/png' } })
  await page.goto('/')
  await isConnected(page)
  await showsSpeed(page, models)
  // The order counts: "And in Vienna?" has no subject of its own and takes the rain from the
  // question before it.
  for (const [question, line] of known) {
    await ask(page, question)
    await answer(page, line)
  }
  for (const [at, [question, who, told]] of everyday.entries()) {
    // Marks the end of the list, so that `slice(before)` below gives just the requests of this
    // question.
    const before = world.asked.length
    // In so long a talk, old messages are summed up between two questions.
    models.when(({ question: text }) => text.includes(question), `This is answer number ${at + 1}, from the data [1].`)
    await ask(page, question)
    await answer(page, `answer number ${at + 1},`)
    // The looked-up data reaches the model within the question, so one request has to hold both
    // the user's words and the data. If none does, `heard` is undefined and the check fails with
    // the question as its message.
    const heard = models.asked.find(({ question: text }) => text.includes(question) && told.test(text))
    expect(heard?.question, question).toMatch(told)
    // A question asked again within minutes is answered by the server's own memory.
    const isNew = !everyday.slice(0, at).some(([, earlier]) => earlier === who)
    // "tavily" is checked for "Who won yesterday?" but not for the two later questions that use
    // it.
    if (isNew) expect(world.asked.slice(before).map((asked) => asked.who)).toContain(who)
  }
})

testOutside('without a place the user is asked for it, and the bare name of a town is enough', async ({ page }) => {
  await page.goto('/')
  await isConnected(page)
  await ask(page, 'Will it rain tomorrow?')
  await answer(page, 'Which town are you in?')
  // The bare name has to be joined to the open question: the answer is about snow, not about the
  // town.
  await ask(page, 'Graz')
  await answer(page, /Graz, Austria: .*75% chance of snow/)
  await page.getByRole('button', { name: /1 source/ }).click()
  await page.locator('#sourcesSheet', { hasText: 'Open-Meteo' }).waitFor()
  // Saves a picture of the open sheet if the variable PICTURE holds a path.
  if (process.env.PICTURE) await page.screenshot({ path: process.env.PICTURE })
})

testOutside('what was found is shown also when no model answers', async ({ page, models, expectError }) => {
  expectError(/50\d|40\d/)
  models.reply('Hello!')
  await page.goto('/')
  await isConnected(page)
  await ask(page, 'Hi')
  await answer(page, 'Hello!')
  // From here on the model refuses whatever it is asked, after one turn that went well.
  models.when(() => true, { status: 400 })
  await ask(page, 'Who won yesterday?')
  // The lookahead at the start fails if UNTRUSTED stands anywhere in the reply, so the marks put
  // round found text for the model must not reach the user. `[\s\S]` is used because a dot stops
  // at line breaks.
  await answer(page, /^(?![\s\S]*UNTRUSTED)[\s\S]*The lakes are frozen/)
})
