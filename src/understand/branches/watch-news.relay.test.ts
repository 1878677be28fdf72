/*
 * Plays whole turns against scripted models and web pages, and checks what is being watched
 * afterwards. The helper say first names a page in the chat and then sends the sentence under
 * test, so a wrong fallback to that earlier page would show. The results are read from the stored
 * reminders, as the operation of a service or the address of a page. The sentences come in
 * English, German and Spanish, with and without an order made out by the model.
 */
import { beforeEach, expect, test } from 'vitest'
import '#schedule/offers'
import { moduleWith } from '#connectors/operation-tables'
import { newsRead, tellNews } from '#connectors/reads/what-is-new'
import { changeConnector } from '#connectors/records'
import { openChat } from '#core/state'
import { recordOf } from '#rules/record'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isUnderstanding, isWrittenAnew } from '../../../tests/support/model-server'
import { withKey } from './accounts.fixture'

const around = wholeTurns()
/**
 * A watch on a service gives its operation, such as "search", and one on a page gives the address.
 * An empty list means that nothing was stored.
 */
const watched = () => schedulerMirrorRead20().map(({ extra }) => recordOf(extra?.watch).op ?? extra?.pageUrl)

beforeEach(() => around.connect({ MODEL_KEY: 'key' }))

/** A quick model orders it, in a talk that has named a page before. */
async function say(text: string, ...orders: { wish: string; site: string }[]): Promise<string> {
  // The answer for whatever no other rule covers. A test that gets "Plain words." back knows that
  // the sentence went on as ordinary talk.
  around.models.when(() => true, 'Plain words.')
  around.models.when(({ question }) => question.includes('Then reply “order”'), 'order')
  around.models.when(({ question }) => question.includes('Answer yes or no'), 'Yes.')
  // Without orders the model sees mere chat, so anything that is watched then was found by the
  // rules on the sentence itself.
  around.models.when(isUnderstanding, { json: orders.length > 0 ? { orders } : { intent: 'chat' } })
  // Who has read a page since isn't believed by itself.
  around.models.when(
    isWrittenAnew,
    orders.map(({ wish, site }) => `\`\`\`${wish}\n${site}\n\`\`\``).join('\n') || 'none',
  )
  // This page is the bait: a sentence that means a service or a flight must not end up watching
  // the kettle.
  await around.say('Is https://shop.example/kettle any good?')
  return (await around.say(text, openChat()!.id)).content
}

test('each service that tells what is new there is asked by a read that it has', () => {
  // The id stands in the compared list so that a failure tells which service it was. A read
  // without a spec gives undefined in place of 'r' and fails, and so does one that lacks a
  // required parameter.
  for (const id of tellNews) {
    const { service = id, op, params = {} } = newsRead(id)
    const spec = moduleWith(service, op)?.opSpec(service, op)
    expect([
      id,
      spec?.cls,
      spec?.params.filter(({ required }) => required).every(({ name }) => name in params),
    ]).toEqual([id, 'r', true])
  }
})

// The first row has no site, so the model orders nothing and the name in the sentence has to be
// enough.
test.each([
  ['Tell me when there is something new in Notion', undefined, /^I'm watching Notion\. I look every hour/],
  ['Sag mir Bescheid, sobald in Notion was dazukommt', 'Notion', /^Ich achte jetzt auf Notion\./],
  ['Avísame si alguien cambia algo en Notion', 'Notion', /^Estoy pendiente de Notion\./],
])('“%s” watches that service, and no page of before', async (text, site, answer) => {
  await withKey('notion')
  around.world.says('api.notion.com', () => ({ results: [] }))
  expect(await say(text, ...(site ? [{ wish: 'watch', site }] : []))).toMatch(answer)
  expect(watched()).toEqual(['search'])
})

// No key is set here, so the answer must tell what is missing, and no reminder may be left behind.
test.each([
  ['Tell me when somebody adds a task in Linear', 'Linear', /^I can't watch Linear yet\. Paste your Linear token/],
  ['Sag mir, wenn mein Flug Verspätung hat', 'Flug', /^\[FlightAware\]\(vexora:.+ ist noch nicht verbunden/],
  ['Avísame cuando haya algo nuevo en Asana', 'Asana', /^Todavía no puedo vigilar Asana/],
])('“%s” watches nothing where that isn’t connected', async (text, site, answer) => {
  expect(await say(text, { wish: 'watch', site })).toMatch(answer)
  expect(watched()).toEqual([])
})

test.each([
  ['Watch my flight to Rome', 'KQ100', /^Which flight/],
  ['Beobachte meinen Flug nach Rom', 'Es ist KQ 100', /^Welchen Flug/],
  ['Vigila mi vuelo a Roma', 'kq100', /KQ100\.$/],
])('“%s” asks for its number, and “%s” is the answer', async (text, number, question) => {
  await withKey('flightaware')
  // The flight leaves a day after the test runs (86,400,000 ms), so it is still to come whenever
  // that is.
  const flights = [{ ident: 'KQ100', scheduled_out: new Date(Date.now() + 86_400_000).toISOString() }]
  around.world.says('aeroapi.flightaware.com', () => ({ flights }))
  expect(await say(text)).toMatch(question)
  // Sent into the same chat, since the number means something only as the answer to the question
  // before it.
  await around.say(number, openChat()!.id)
  expect(watched()).toEqual(['getFlight'])
})

test.each([
  'My flight to Rome was late yesterday',
  'Mein Flug nach Rom war gestern verspätet',
  'I love Notion, it is new to me',
  'Remind me again what Notion is',
  'Watch a video of my flight to Rome',
])('“%s” watches nothing', async (text) => {
  // Both services are connected, so that nothing but the wording can be the reason why nothing is
  // watched.
  changeConnector('flightaware', { state: 'connected' })
  changeConnector('notion', { state: 'connected' })
  expect(await say(text)).toBe('Plain words.')
  expect(watched()).toEqual([])
})

test.each([
  ['Let me know if anything changes here:', 'https://hotel.example/booking/cancel?id=7741', 'Leave it closed'],
  ['Beobachte bitte diese Seite für mich:', 'https://bank.example/confirm?token=K7QX2M9PLW3ZV8', 'Nicht öffnen'],
  ['Tell me when this is below 60 euros:', 'https://hotel.example/booking/cancel?id=7741', 'Leave it closed'],
  ['Let me know if anything changes here:', 'https://post.example/track?code=JD014600003SE', ''],
  ['Tell me when this is below 60 euros:', 'https://shop.example/magic-mouse?variant=2', ''],
])('“%s %s” opens the page at once, unless that may do something: “%s”', async (text, url, no) => {
  around.world.page(url, '<h1>Where it is</h1><p>It costs €80.00, and all the rest of it is as it was.</p>')
  // Not awaited yet: for a link that may act, the turn stops at its question until a button is
  // pressed, and awaiting it here would hang.
  const turn = say(`${text} ${url}`, { wish: 'watch', site: url })
  if (no) await around.press('no').then(({ confirm74 }) => expect(confirm74!.buttons[1]!.label).toBe(no))
  await turn
  const isHeard = around.world.asked.some(({ who }) => who === new URL(url).host)
  const isAsked = openChat()!.messages.some(({ confirm74 }) => confirm74)
  // After a no, the host wasn't contacted even once, nothing is watched and the question stands in
  // the chat. For a harmless link it is the other way round in all three.
  expect([isHeard, watched(), isAsked]).toEqual(no ? [false, [], true] : [true, [url], false])
})

test('who wants to hear when something gets cheaper hears of no higher price', async () => {
  around.world.page(
    'https://lamps.example/',
    `<title>Lamp</title><article>${'<p>Floor lamp 89.00 EUR</p>'.repeat(20)}</article>`,
  )
  const order = { wish: 'watch', site: 'lamps.example' }
  // The sentence gives no limit, so the price on the page, 89 EUR, becomes one. The stored watch
  // has below and no above, which is why a rise goes untold.
  expect(await say('Tell me when the lamp on lamps.example gets cheaper', order)).toContain('falls below 89 EUR')
  expect(schedulerMirrorRead20().map(({ extra }) => extra?.watch)).toEqual([{ kind: 'price', below: 89 }])
})
