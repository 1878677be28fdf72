/*
 * Runs whole turns against scripted models and checks how a looked-up figure reaches the user. The
 * line may be the entire answer, stand before the words of a model, or replace them where they
 * deny or contradict it. The helper answers scripts the model, around.say runs the turn, and the
 * expectations read the finished message. The last cases cover questions that should get no
 * forecast and denials that give way to web results.
 */
import { expect, test, vi } from 'vitest'
import { openChat } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isLearning, isSuggesting } from '../../tests/support/model-server'

const around = wholeTurns()

/** As many a model does, whatever stands before it. */
const denial = 'I don’t have access to real-time data. Please check a website.'

/**
 * With an order, the model first replies with that tool block and gives the plain reply only once
 * the prompt carries one of the bracketed leads, such as the note that the user already reads the
 * line. Without an order it gives the reply at once. Requests for learning and suggesting are left
 * to other rules.
 */
function answers(reply: string, order = ''): void {
  const isOpen = (question: string) => order !== '' && !/\[(?:The user al|The results|Answer|Question)/.test(question)
  around.models.when(
    (one) => !isLearning(one) && !isSuggesting(one),
    ({ question }) => (isOpen(question) ? `\`\`\`${order}\n\`\`\`` : reply),
  )
}

// Number style follows the language of the question: fifty dollars come to ten thousand and
// seventy-five euros, written 10.075 in German and Spanish but 10,075 in English. Tesla is
// expected as AAPL too, so the share rows check the wording of a quote and not the choice of
// share.
test.each([
  [
    'weather in graz',
    /^Graz, Austria: \*\*3 °C\*\*, rain, feels like 1 °C, wind 10 km\/h, 81% humidity\n\n- .*: \*\*0 °C to 5 °C\*\*/,
  ],
  ['whats the weather like in london rn', /^London, United Kingdom: \*\*3 °C/],
  ['wetter wien heut abend', /^Wien, Österreich: .*–.*Regenrisiko/],
  ['How humid will it be tonight in Vienna?', /^Vienna, Austria: .*, 80% humidity$/],
  ['wie feucht wird es heute abend in wien', /^Wien, Österreich: .*, 80 % Luftfeuchtigkeit$/],
  ['wie ist das wetter in münchen beim marathon', /^München, Deutschland: \*\*3 °C\*\*, Regen, gefühlt 1 °C/],
  ['wetter am wochenende in wien', /^Wien, Österreich:(?:\n\n- |\s)(?:Samstag[^\n]*\n- )?Sonntag[^\n]*$/],
  ['qué tiempo hace en madrid', /^Madrid, España: \*\*3 °C\*\*, lluvia/],
  ['météo paris demain', /^Paris, France: [^\n]*: \*\*de −2 °C à 2 °C\*\*, neige, 75 % de risque de neige/],
  ['明天东京会下雨吗', /^东京, 日本: [^\n]*雪, 降雪概率 75%$/],
  ["what's the time in tokyo rn", /^Tokyo, Japan: \*\*\d\d:\d\d\*\*/],
  ['wie spät ist es in new york', /^New York, Vereinigte Staaten: \*\*\d\d:\d\d\*\*/],
  ['whats the time', /^Today is .* The time now is \d\d:\d\d/],
  ['wie viel uhr ist es', /^Heute ist .* Es ist \d+:\d\d Uhr\.$/],
  ['how much is one bitcoin', /^1 BTC = \*\*67,890\.5 USD\*\* = \*\*60,000 EUR\*\* \(−1\.23 %; /],
  ['cuántos euros son 50 dólares', /^50 USD = \*\*10\.075 EUR\*\*/],
  ['Will it rain in Graz tomorrow?', /^Graz, Austria: [^\n]*75% chance of snow/],
  ['Wie wird das Wetter morgen in Wien?', /^Wien, Österreich: [^\n]*Schnee/],
  ['Wie viel sind 50 Dollar in Euro?', /^50 USD = \*\*10\.075 EUR\*\*/],
  ['Weather in Paris, Texas', /^Paris, Texas, United States: /],
  ['¿Qué hora es en Tokio?', /^Tokio, Japón: \*\*\d+:\d\d\*\*/],
  ['What is the share price of Apple?', /^AAPL: \*\*201\.5 USD\*\*/],
  ['Wie steht der Bitcoin?', /^1 BTC = \*\*67\.890,5 USD\*\*/],
  ['Tesla Aktie', /^AAPL: \*\*201,5 USD\*\* \(\+0,8 %; /],
  ['wetter in hintertupfing', /^Einen Ort namens „hintertupfing“ habe ich nicht gefunden\.$/],
  ['will it rain tomorrow', /^Which town are you in\?$/],
])('“%s” is answered at once, and by no model', async (text, line) => {
  // Pins the browser languages, so that the expected lines do not depend on the machine that runs
  // the tests.
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['en-GB'])
  answers(denial)
  const { content } = await around.say(text)
  expect(content).toMatch(line)
  // Learning and suggesting also call models around a turn, so only the other requests have to be
  // absent.
  expect(around.models.asked.filter((one) => !isLearning(one) && !isSuggesting(one))).toEqual([])
})

// Asking about an umbrella or a jacket wants more than a figure, so a model is asked as well. Its
// words stay only where they fit the facts: snow at -2 °C agrees with the forecast, while sun at
// 28 °C contradicts it and leaves the line alone.
test.each([
  ['do i need an umbrella in graz tomorrow', 'Yes, it will snow at -2 °C.', true],
  ['do i need an umbrella in graz tomorrow', 'No, it will be sunny at 28 °C.', false],
  ['do i need an umbrella in graz tomorrow', denial, false],
  ['brauch ich morgen in graz eine jacke', 'Ich habe keinen Zugriff auf Wetterdaten.', false],
  ['明天在东京要带伞吗', '会有28°C。', false],
])('“%s”: the line comes first, and “%s” follows it: %s', async (text, reply, follows) => {
  answers(reply)
  const { content } = await around.say(text)
  expect(content).toMatch(/^(?:Graz|东京), /)
  expect(content.includes(reply)).toBe(follows)
})

test.each([
  ['how hot is it gonna get over in vienna mate', 'weather\nVienna | today', /^Vienna, Austria: /],
  [
    'i wonder how much 50 dollars would be in euros these days',
    'price\n50 dollars in euros',
    /^50 USD = \*\*10,075 EUR/,
  ],
])('the same where a model has looked it up: %s', async (text, order, line) => {
  // The model looks the figure up and then denies having it, so leadWithKnown puts the line in
  // place of the denial.
  answers(denial, order)
  expect((await around.say(text)).content).toMatch(line)
  expect((await around.say(text)).content).not.toContain(denial)
})

test.each([
  ['what’s the weather in graz and what’s 15% of 80?', '15% of 80 is 12.'],
  ['wie ist das wetter in graz, und wer hat das thermometer erfunden?', 'Das war Galileo Galilei.'],
])('beside what was looked up, the other question is answered too: %s', async (text, reply) => {
  answers(reply, 'weather\nGraz | today')
  // Only the clause left over may be put to this check. If the whole text were passed, it would
  // contain "graz", the verdict would be "No." and the reply would be lost.
  around.models.when(
    ({ question }) => question.includes('Does the reply answer'),
    ({ question }) => (question.includes('graz') ? 'No.' : 'Yes.'),
  )
  const { content } = await around.say(text)
  expect(content).toMatch(/^Graz, /)
  expect(content).toContain(reply)
})

test('what follows goes on from the town that was found, and from the day', async () => {
  answers(denial)
  await around.say('will it rain in london tomorrow')
  const { id } = openChat()!
  // Ending in snow shows that tomorrow was carried over from the question before, as the weather
  // for today is rain.
  expect((await around.say('and in vienna', id)).content).toMatch(/^Vienna, Austria: [^\n]*snow$/)
  expect((await around.say('weather in london rn', id)).lookedUp).toMatchObject({ city: 'london' })
})

// These mention cold or a thermometer, or could tempt a model to look up the weather. The exact
// match proves that no line was put in front.
test.each(['tell me something nice', 'which soups are good on a cold day', 'who invented the thermometer'])(
  '“%s” gets no forecast',
  async (text) => {
    answers('Here you are.')
    expect((await around.say(text)).content).toBe('Here you are.')
  },
)

test.each([
  ['who won the election', denial, 'Here is what I found:'],
  ['wer hat die wahl gewonnen', 'Ich kann leider nicht im Internet suchen.', 'Das habe ich gefunden:'],
  ['quién ganó las elecciones', 'No tengo acceso a internet.', 'Esto he encontrado:'],
])('“%s”: what the web says takes the place of “%s”', async (text, reply, lead) => {
  answers(reply)
  const { content } = await around.say(text)
  // The lead is in the language of the question, and the denial is gone from the start of the
  // answer.
  expect(content.startsWith(`${lead}\n\n`)).toBe(true)
  expect(content).toContain('The lakes are frozen')
})
