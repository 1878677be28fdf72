import { expect, test, vi } from 'vitest'
import { lvElByRef5, lvPlanGoals5, lvSnapDigest5 } from '#browser/task/checklist'
import { controls, pageOf } from '#browser/task/judging.fixture'
import { lvTaskNeedsResult10 } from '#browser/task/needs-result'

const shop = ['https://shop.example/', 'shop.example', false] as const
const arrival = { desc: 'Open shop.example', check: { type: 'url', host: 'shop.example' }, state: 'pending' }

test('without a planner the words themselves are the plan', async () => {
  const ask = vi.fn(async () => null)
  const goals = await lvPlanGoals5('open the shop, find the red shoes and add them to the cart', ...shop, ask)
  expect(ask).toHaveBeenCalledTimes(2)
  expect([...goals]).toEqual([
    arrival,
    { desc: 'find the red shoes', check: { type: 'none' }, state: 'pending' },
    { desc: 'add them to the cart', check: { type: 'none' }, state: 'pending' },
  ])
  expect(goals.planFailed).toBe(true)
  const details = await lvPlanGoals5('book a table, my name is Ann Lee, ann@lee.example, 030 123', ...shop, ask)
  expect(details.map(({ desc }) => desc)).toEqual(['Open shop.example', 'book a table'])
})

test('a site that is only to be opened costs no call', async () => {
  const ask = vi.fn()
  expect(await lvPlanGoals5('open the news site', ...shop, ask)).toEqual([arrival])
  expect(ask).not.toHaveBeenCalled()
})

test.each([
  [
    false,
    'Book a cut at Salon Wren for Ann Lee, 0770 900 321|Buy the red lamp|Cancel my appointment on Friday, its number is 4711|Storniere meinen Termin am Freitag|Please reserve two tickets for Sunday (http://hall.example/)|Buche mir einen Tisch für zwei am Freitag, Ann Lee, 0770 900 321|What does delivery cost?|How late is the museum open on Thursday? (http://museum.example/)|Was kostet ein Kinderhaarschnitt?|Wann hat das Bürgeramt offen?|Quanto costa il fritto misto?|¿Cuánto cuesta la entrada?|Combien coûte une consultation ?|Hoe laat gaat de winkel open?|Hvad koster en billet?|Quando abre a piscina?|Which potato do people recommend there?|¿Qué horas quedan libres para un corte el jueves 14 de enero?|How cold can the rose Hilda stand?|Was kostet ein Doppelzimmer vom 12. bis 14. Februar?|Is the library open on Sunday?|Is there a flat below 1200 euros?|Ist das Schwimmbad am Montag offen?|Y a-t-il un train dimanche ?',
  ],
  [
    true,
    'Book a table and tell me what it costs|Order the lamps by price|Book one ticket for Monday, one for Tuesday|Buy the lamp if it costs less than 40 euros|Book the cheapest room, tell me the price|Fill in the form|Book a room, which is the cheapest|Book reviews by Ann Lee|Download my invoice|Delete or archive, which is better|What does it cost? Then book it.|When can you get me a table?|How much is it, and order two|Wann kannst du mir einen Termin buchen?|Can you book me a table?|Why don’t you order it?|How about a table at eight?|Wie wäre es mit einem Tisch um acht?|Wer macht mir einen Termin?|Kan du boka ett bord?|Hvornår åbner de? Bestil to billetter.|Where is the form; send it|Which table can you book for me?|Which one is cheapest? Buy that.|¿Qué horas quedan libres? Reserva la primera.|Wo ist das Formular? Füll es aus.|What does it cost to send a parcel?|Book a table for when Ann is free|Ask them: when do you open?|Quanto costa? Compralo.|Wat kost het en reserveer er een|Is there a way to book me a table?|Is there a table at eight? Take it.|Is it possible to order two?|Is it ok to cancel my plan?|Does it work if you send the form?|Are there tickets left, and buy two|Ist es möglich, mir einen Tisch zu reservieren?|Gibt es noch Karten? Nimm zwei.|Gibt es eine Möglichkeit, den Termin abzusagen?|Was kostet es am 12.? Buch es.',
  ],
])('whether a model has to say what is to be different afterwards: %s', async (needs, instructions) => {
  const asked = new Set<string>()
  for (const one of instructions.split('|'))
    await lvPlanGoals5(one, ...shop, async () => {
      asked.add(one)
      return '{"goals":[{"desc":"Look"}]}'
    })
  expect([...asked]).toEqual(needs ? instructions.split('|') : [])
})

test('one order is one goal, without the details of whom it is for', async () => {
  const order = 'Book a cut at Salon Wren for Ann Lee, 0770 900 321, ann@lee.example'
  expect(await lvPlanGoals5(order, ...shop, async () => null)).toEqual([
    arrival,
    { desc: 'Book a cut at Salon Wren for Ann Lee', check: { type: 'none' }, state: 'pending', changes: true },
  ])
})

test.each([
  ['Book a table for two at 19:30 on Friday at the Harbour Room. Ann Lee, 0770 900 321', 0],
  ['Reserviere einen Tisch für zwei am Freitag um 19:30. Jonas Wirth, 0151 2345678', 0],
  ['Book a table at 19:30. Then tell me the menu. Ann Lee, 0770 900 321', 2],
  ['Book a table at 19:30 and email Bob. Ann Lee, 0770 900 321', 2],
])('the goals of “%s” take %i calls', async (order, calls) => {
  const ask = vi.fn(async () => null)
  await lvPlanGoals5(order, ...shop, ask)
  expect(ask).toHaveBeenCalledTimes(calls)
})

test('ten goals at once, each of them once, and only checks that exist', async () => {
  const goals = Array.from({ length: 13 }, (_, place) => ({
    desc: `Step ${place}`,
    check: { type: 'url', host: 'a.b' },
  }))
  const answer = {
    goals: [{ desc: 'Click Send', check: { type: 'click' } }, { desc: 'click send' }, { check: {} }, ...goals],
  }
  const reply = `<think>As {"goals": …}.</think>Sure: ${JSON.stringify(answer)} Good luck {Ann}!`
  const plan = await lvPlanGoals5('buy shoes', ...shop, async () => reply)
  expect(plan).toHaveLength(10)
  expect(plan[0]).toEqual({ desc: 'Click Send', check: { type: 'none' }, state: 'pending' })
  expect(plan.overflow?.map(({ desc }) => desc)).toEqual(['Step 9', 'Step 10', 'Step 11', 'Step 12'])
})

test.each([
  [
    false,
    'open the news site|open shop.example|go to the New York Times website|shop.example|please open www.shop.example for me|open the chat site',
  ],
  [
    false,
    'öffne shop.example|Öffne bitte die Seite shop.example|abre shop.example|打开 shop.example|geh auf shop.example',
  ],
  [
    true,
    'open the news site and search for rain|find the red shoes|buy milk at shop.example|open the shop, add shoes|open the site to buy shoes',
  ],
  [true, 'open the cheapest offer on shop.example|what does the lamp cost on shop.example'],
  [
    true,
    'öffne shop.example und suche rote Schuhe|suche auf shop.example nach Schuhen|abre shop.example y busca zapatos|打开 shop.example 然后找红鞋|在shop.example上买牛奶',
  ],
])('more than an opening is wanted: %s', (needs, instructions) => {
  const all = instructions.split('|')
  expect(all.filter((one) => lvTaskNeedsResult10(one) !== needs)).toEqual([])
})

test('a crowded page keeps what can be pressed', () => {
  const elements = controls(...Array.from({ length: 300 }, (_, place) => `button Button ${place}`)).map((element) => ({
    ...element,
    interactable: element.i % 6 !== 0,
  }))
  const lines = lvSnapDigest5(pageOf('Hello', { elements })).split('\n')
  const listed = lines.filter((line) => /^\d+: </.test(line)).map((line) => Number.parseInt(line, 10))
  expect(listed).toHaveLength(220)
  expect(listed).toEqual([...listed].sort((one, other) => one - other))
  expect(listed.filter((place) => place % 6 === 0)).toEqual([])
  expect(lines).toEqual(
    expect.arrayContaining([
      'Elements truncated: true',
      'Elements omitted by planner cap: 80 (interactable kept first)',
      'Visible controls: 300 (list partial)',
    ]),
  )
})

test('whoever plans is told which days can’t be had', () => {
  const [first, second] = controls('button 4', 'button 5')
  const lines = lvSnapDigest5(pageOf('January', { elements: [{ ...first!, disabled: true }, second!] })).split('\n')
  expect(lines.map((line) => /^\d: .* disabled /.test(line)).filter(Boolean)).toHaveLength(1)
})

test('a control is meant by its number or its label', () => {
  const elements = controls('button SIGN IN', 'a Home').map((element) => ({ ...element, i: element.i + 7 }))
  const name = (ref: unknown) => lvElByRef5({ elements }, ref)?.text
  expect([7, '8', 1, 'Sign in', ' ', null, 99].map(name)).toEqual([
    'SIGN IN',
    'Home',
    'Home',
    'SIGN IN',
    undefined,
    undefined,
    undefined,
  ])
})

test('checks hold however a model writes them', async () => {
  const goals = [
    { desc: 'Arrive', check: { type: 'url', host: 'https://Shop.example/lamps' } },
    { desc: 'Order', check: { type: 'order', pattern: 4711, host: null } },
  ]
  const plan = await lvPlanGoals5('order a lamp', 'https://shop.example/', 'shop.example', false, async () =>
    JSON.stringify({ goals }),
  )
  expect(plan.map(({ check }) => check)).toEqual([
    { type: 'url', host: 'shop.example' },
    { type: 'order', pattern: '4711' },
  ])
})
