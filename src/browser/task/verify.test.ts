/*
 * Pins down when a page proves a goal of a browser task, and when a whole task may not yet be
 * called done. The cases build a task, its goals and a page with the fixture's helpers, add a run
 * whose deeds are written as strings such as "click Send", and compare the verdict with the
 * expected one. Deeds matter as much as words: the same page may prove a goal after one press and
 * nothing without it. Cases that must fail stand beside those that must pass, so a rule can be
 * made neither looser nor stricter unnoticed. One test near the end measures processor time
 * instead of a verdict.
 */
import { expect, test } from 'vitest'
import { lvRememberSnap21 } from '#browser/task/ask-goals'
import { lvAutoGate5 } from '#browser/task/autopilot'
import { lvSnapDigest5 } from '#browser/task/checklist'
import { lvAnswerPresent23 } from '#browser/task/evidence'
import { controls, goalOf, pageOf, runOf, saying, taskOf } from '#browser/task/judging.fixture'
import type { BrowserTask, Run, Snapshot, TaskGoal } from '#browser/task/record'
import {
  goalsBetween,
  lvCompletionBlocked10,
  lvCompletionBlockReason10,
  lvGoalMet5,
  lvLocateImplied17,
  proofOf,
  quotedGoals,
} from '#browser/task/verify'
import { processorTime } from '../../../tests/support/pace'

/**
 * The task's own instruction goes in as well, since the verdict may hang on what was ordered.
 * Leaving out the run judges the page with no deeds known.
 */
const met = (goal: TaskGoal, page: Snapshot, task: BrowserTask, run?: Run) =>
  lvGoalMet5(goal, page, task.instruction ?? '', task, run)

const toCart = taskOf('see the red lamp')
/**
 * What stands in a field is given through the page's elements, apart from its text. Cases can so
 * tell words that a site shows from words that merely stand typed in.
 */
const field = (value: string) => controls('textarea Notes').map((element) => ({ ...element, value }))

test.each<[boolean, string, TaskGoal['check'], Partial<Snapshot>]>([
  [true, 'www makes no other site', { type: 'url', host: 'shop.example' }, { url: 'https://www.shop.example/a' }],
  [false, 'another site', { type: 'url', host: 'shop.example' }, { url: 'https://shop.example.evil.example/' }],
  [true, 'part of an address', { type: 'url', pattern: '/Cart' }, { url: 'https://shop.example/cart' }],
  [false, 'nothing to check', { type: 'url' }, {}],
  [true, 'accents and capitals', saying('Größe: 42'), { text: 'GRÖSSE: 42' }],
  [true, 'Chinese', saying('价格：三十九'), { text: '红灯\n价格：三十九元' }],
  [true, 'three words of four', saying('red lamp with shade'), { text: 'Lamps\nRed lamp, new shade' }],
  [
    false,
    'three words of four, to the letter',
    saying('red lamp with shade', { exact: true }),
    { text: 'Red lamp, new shade' },
  ],
  [false, 'its words all over the page', saying('red lamp shade'), { text: 'Red shoes\nA lamp\nThe shade' }],
  [false, 'another number', saying('Lamp number 815'), { text: 'Lamp number 816' }],
  [false, 'one word that is missing', saying('lamp'), { text: 'Shoes' }],
  [true, 'signed in', { type: 'auth' }, { text: 'Hello Ann', url: 'https://shop.example/account/authority' }],
  [false, 'a door', { type: 'auth' }, { text: 'Hello', url: 'https://shop.example/login' }],
  [false, 'a home page with its way in', { type: 'auth' }, { text: 'Hello', elements: controls('a Anmelden') }],
  [false, 'an empty page', { type: 'auth' }, { text: '' }],
])('%s for %s', (holds, _, check, page) => {
  // Rows that set only an address still get a page with some text. The row with an empty text
  // keeps it, because ?? replaces only null and undefined.
  expect(met(goalOf('Go on', check), pageOf(page.text ?? 'Lamps', page), toCart)).toBe(holds)
})

// Both goals have the same check and both pages the same text, so only the address of the page and
// the shop named in the goal can tell them apart.
test('the price of one shop proves nothing about the other', () => {
  const urls170 = ['https://www.lights.example/red', 'https://bulbs.example/']
  const goals = ['Price at lights.example', 'Price at bulbs.example'].map((desc) => goalOf(desc, saying('Price')))
  const task = taskOf('Compare the prices at lights.example and bulbs.example', goals, { urls170 })
  const at = (url: string) => goals.map((goal) => met(goal, pageOf('Price: 39 euros', { url }), task))
  expect([at(urls170[0]!), at(urls170[1]!)]).toEqual([
    [true, false],
    [false, true],
  ])
  // The planner counts goals from 1 and claims both with one quote. On the first shop's page only
  // the first claim may be accepted, although the quote does stand there.
  const proofs = [1, 2].map((goal) => ({ goal, quote: 'Price: 39 euros' }))
  const quoted = quotedGoals(task, runOf(), pageOf('Price: 39 euros', { url: urls170[0] }), { action: 'done', proofs })
  expect([...quoted.keys()]).toEqual([goals[0]])
})

const placed = 'Your order is complete'

// The last column is the text of the page before anything was sent. Words that stood there already
// can't be the site's answer: the second row has the same page as the first and differs only in
// that.
test.each<[boolean, string, string, Partial<Snapshot>, string]>([
  [true, 'the page says so after the press', placed, {}, 'Lamps'],
  [false, 'it stood there before', placed, {}, `Lamps\n${placed}`],
  [
    false,
    'an advert leads elsewhere',
    placed,
    { elements: controls(`a ${placed}`).map((one) => ({ ...one, href: 'https://ads.example/x' })) },
    'Lamps',
  ],
  [false, 'an advert is marked', `Anzeige\n${placed}`, {}, 'Lamps'],
  [
    false,
    "it is the user's own text",
    placed,
    { elements: controls(`div ${placed}`).map((one) => ({ ...one, role: 'textbox' })) },
    'Lamps',
  ],
  [false, 'it is denied', `We are sorry. ${placed.replace('is', 'is not')}`, {}, 'Lamps'],
])('an order is proved (%s) where %s', (holds, _, text, more, before) => {
  const task = taskOf('order the red lamp', [], { taken: ['Sent?'], preSubmitText26: before })
  const run = runOf('click Place order')
  // The three kinds of check must agree in all rows. Otherwise a plan could get round the stricter
  // proof of an order by asking for the same words as mere text.
  for (const check of [
    { type: 'order', pattern: placed },
    saying(placed),
    { type: 'submitted', pattern: placed },
  ] as const)
    expect(met(goalOf('Order it', check), pageOf(text, more), task, run)).toBe(holds)
})

// The denials keep nearly all words of the pattern, so counting words isn't enough. In the Chinese
// row, 已提交 and 未提交 differ in a single character.
test.each([
  [
    'Bestelle die Lampe',
    'Bestellung aufgegeben',
    'Vielen Dank! Bestellung aufgegeben.',
    'Die Bestellung wurde nicht aufgegeben',
  ],
  ['compra la lámpara', 'Pedido realizado', 'Pedido realizado con éxito', 'El pedido no se ha realizado'],
  ['购买这盏灯', '订单已提交', '谢谢！订单已提交', '订单未提交'],
])('in other languages too: %s', (instruction, pattern, yes, no) => {
  const task = taskOf(instruction, [], { taken: ['Sent?'], preSubmitText26: '' })
  const goal = goalOf('Order', saying(pattern))
  expect([yes, no].map((text) => met(goal, pageOf(text), task, runOf('click OK')))).toEqual([true, false])
  // The page of thanks is the same, but nothing was taken and no deed was done: words alone don't
  // prove an order.
  expect(met(goal, pageOf(yes), taskOf(instruction), runOf())).toBe(false)
})

test('what was wanted on the way is not done by what had been done before', () => {
  // The wish came after two deeds, so a deed counts for it from the third on. In the first count
  // below there is none; in the second, "type Two" is the third and fits "two guests".
  const wish = { ...goalOf('Make it for two guests'), after: 2 }
  const goals = [goalOf('Send it', saying('Thank you'), 'done'), wish]
  const page = pageOf('Thank you, Ann Lee')
  const task = taskOf('book a table', goals, { taken: ['Sent?'] })
  const count = (...deeds: string[]) => goalsBetween(task, runOf(...deeds), page).length
  expect(count('type Ann Lee', 'click Send')).toBe(0)
  expect(count('type Ann Lee', 'click Next', 'type Two', 'click Send')).toBe(1)
})

test('words count that came with the latest deed', () => {
  const task = taskOf('change my name to Ann and save it')
  const run = runOf()
  const goal = goalOf('Save', saying('Changes saved'))
  const look = (text: string) => {
    const page = pageOf(text)
    // The page has to be remembered before it is judged: that is how the run learns which lines
    // are new since its latest deed.
    lvRememberSnap21(task, page, run)
    return met(goal, page, task, run)
  }
  // The words stood there before anything was pressed, so they tell nothing of a save.
  expect(look('Name\nChanges saved automatically')).toBe(false)
  run.performed.push({ kind: 'click', text: 'Next', tag: 'button' })
  expect([look('Profile'), look('Profile')]).toEqual([false, false])
  run.performed.push({ kind: 'click', text: 'Save', tag: 'button' })
  // Marks that the page was waited for after the second deed and brought nothing more. The second
  // look at the same page must still say yes: remembering a page doesn't make its news old.
  run.restedAfter = run.performed.length
  expect([look('Profile\nChanges saved'), look('Profile\nChanges saved')]).toEqual([true, true])
})

// Page and deed are the same three times, and the goal's wording decides. "Enter the name" is done
// once the field holds it; "stored" and "on the guest list" claim something that a typed value
// can't show.
test('what is only to be written is proved by its field', () => {
  const task = taskOf('fill in the name Ann Lee, but do not send it')
  const page = pageOf('Name', { elements: field('Ann Lee') })
  expect(met(goalOf('Enter the name', saying('Ann Lee')), page, task, runOf('type Ann Lee'))).toBe(true)
  expect(met(goalOf('Name is stored', saying('Ann Lee')), page, task, runOf('type Ann Lee'))).toBe(false)
  expect(met(goalOf('Put Ann Lee on the guest list', saying('Ann Lee')), page, task, runOf('type Ann Lee'))).toBe(false)
})

test('an entry is on a list that no site knows of once it has left its field', () => {
  const goal = goalOf('Put Milk on the list', saying('Milk'))
  const run = runOf('type Milk', 'key Enter')
  // The string of a deed gives only its kind and text. The field's name is added here, and has to
  // be the label that the field helper uses.
  Object.assign(run.performed[0]!, { into: 'Notes' })
  run.restedAfter = run.performed.length
  const shows = (text: string, value: string) =>
    met(goal, pageOf(text, { elements: field(value) }), taskOf('put milk on the list', [goal]), run)
  // The entry must stand on a line of its own and be gone from its field. Still in the field it
  // may not have been entered, and "Milk and more" is another text that only begins with it.
  expect([shows('Eggs\nMilk', ''), shows('Eggs\nMilk', 'Milk'), shows('Milk and more', '')]).toEqual([
    true,
    false,
    false,
  ])
})

// A label and its amount may stand on two lines and are joined in the proof. "Subtotal" doesn't
// pass for "total", and a bare "$" doesn't say which amount is meant, so both give no proof.
test.each([
  ['total', 'Subtotal $64.50\nTotal:\n$265.24', 'Total: $265.24'],
  ['total', 'Subtotal $64.50\nPaid', undefined],
  ['$', 'Fancy lamp\n$40.00', undefined],
])('an amount that was asked for is proved by its number: “%s”', (pattern, text, line) => {
  const goal = goalOf('Find the total', saying(pattern))
  expect(proofOf(goal, pageOf(text), taskOf('What is the total of the invoice?', [goal]))?.line).toBe(line)
})

test('the question on the page proves nothing until something follows it', () => {
  const question = 'What is the capital of France'
  const task = taskOf(`ask the chat: ${question}?`)
  const run = runOf(`type ${question}`, 'key Enter')
  const shows = (desc: string, text: string) => met(goalOf(desc, saying(question)), pageOf(text), task, run)
  expect(shows('Ask it', `You: ${question}?\nNew chat`)).toBe(false)
  expect(shows('Ask it', `You: ${question}?\nParis is it.`)).toBe(true)
  expect(shows('Verify it', `You: ${question}?\nSettings, help and more`)).toBe(true)
  expect(shows('Verify it', `You: ${question}?`)).toBe(false)
  // The line after the question is the label of a button here. A control that appears is no
  // answer, even though its words are new.
  const page = pageOf(`You: ${question}?\nShow results`, { elements: controls('button Show results') })
  expect(met(goalOf('Ask it', saying(question)), page, task, run)).toBe(false)
})

// The check has no pattern, so the typed text is the evidence. While "Ann Lee" is still in its
// field, the form hasn't gone; once the field is away it has, but only if something was taken.
test('a form without a word of thanks has gone when its texts have', () => {
  const goal = goalOf('Send the form', { type: 'submitted' })
  const task = taskOf('send the form', [], { taken: ['Sent?'], preSubmitText26: 'Name' })
  const run = runOf('type Ann Lee')
  expect(met(goal, pageOf('Please give an e-mail', { elements: field('Ann Lee') }), task, run)).toBe(false)
  expect(met(goal, pageOf('Welcome'), task, run)).toBe(true)
  expect(met(goal, pageOf('Welcome'), taskOf('send the form'), run)).toBe(false)
})

// A goal without a check can only be inferred from deeds. It takes a matching press and another
// goal that is done already: with none done, even the right presses count for nothing. Pressing
// "Red lamp" doesn't buy it either.
test('a step that no page shows is done with all the others, if it was done', () => {
  const arrival = goalOf('Open the shop', { type: 'url', host: 'shop.example' }, 'done')
  const between = (goals: TaskGoal[], ...deeds: string[]) =>
    goalsBetween(taskOf('open the shop and press Start', goals), runOf(...deeds), pageOf('Shop')).length
  expect(between([arrival, goalOf('Press Start')], 'click Start')).toBe(1)
  expect(between([arrival, goalOf('Press Start')], 'click Other')).toBe(0)
  expect(between([arrival, goalOf('Buy the red lamp')], 'click Red lamp')).toBe(0)
  expect(between([goalOf('Press Start')], 'click Start')).toBe(0)
  expect(between([goalOf('Press Start'), goalOf('Press Stop')], 'click Start', 'click Stop')).toBe(0)
})

test('whoever got an answer had found the field', () => {
  const goals = [goalOf('Locate the search box'), goalOf('Ask for lamps', saying('lamps'), 'done')]
  expect(lvLocateImplied17(taskOf('ask for lamps', goals), runOf('type lamps'))).toEqual([goals[0]])
  // Without the typing the field isn't known to have been found, though the later goal is marked
  // as done.
  expect(lvLocateImplied17(taskOf('ask for lamps', goals), runOf())).toEqual([])
})

/**
 * Both count as done already. The first proves only that the site was reached, the second that its
 * page showed something.
 */
const arrived = goalOf('Open it', { type: 'url', host: 'shop.example' }, 'done')
const shown = goalOf('See it', saying('Key 815'), 'done')

// Being there is enough for "open", but not for a question, which needs something found, such as
// "39.90 euros". To create something takes both a deed and a shown result: either alone stays
// blocked. In "check my order" the word "order" is a noun and demands no deed.
test.each<[boolean, string, TaskGoal[], string[], string[]]>([
  [false, 'open the weather site', [arrived], [], []],
  [true, 'create an API key', [arrived], ['click Create'], []],
  [false, 'create an API key', [arrived, shown], ['click Create'], []],
  [true, 'create an API key', [arrived, shown], [], []],
  [true, 'what does the lamp cost', [arrived], [], []],
  [false, 'what does the lamp cost', [arrived], [], ['39.90 euros']],
  [true, '创建一个项目', [arrived], ['click 创建'], []],
  [true, 'Bestelle die Lampe', [arrived], ['click Weiter'], []],
  [false, 'check my order', [arrived, shown], [], []],
])('may not be called done (%s): %s', (isBlocked, instruction, goals, deeds, found14) => {
  expect(lvCompletionBlocked10(taskOf(instruction, goals, { found14 }), runOf(...deeds))).toBe(isBlocked)
})

// None of these tasks has a goal, so the reason follows from the instruction: a question,
// something to be created, or any other deed.
test('the reason says what is missing', () => {
  const reasons = ['what is new?', 'create an API key', 'buy a lamp'].map((one) =>
    lvCompletionBlockReason10(taskOf(one)),
  )
  expect(reasons).toEqual([
    'The page did not provide a verified answer.',
    'The page did not show evidence that the requested item was created. A click, typed value, or key press alone is not proof.',
    'The page did not provide evidence that the requested result happened. A click, typed value, or key press alone is not proof.',
  ])
})

const words =
  'Die Größe der roten Lampe und ihr Preis stehen in Zeile; más información aquí, naturally in every language'.split(
    ' ',
  )

/** 200,000 characters, none of them like those of another page. */
function longPage(seed: number) {
  const lines = Array.from({ length: 2600 }, (_, line) =>
    Array.from(
      { length: 11 },
      (_, place) => `${words[(line * 7 + place * (seed + 3)) % words.length]}${place % 4 ? '' : line + seed}`,
    ).join(' '),
  )
  const elements = controls(...Array.from({ length: 500 }, (_, place) => `a Link ${place}`)).map((element) => ({
    ...element,
    href: `https://other${element.i}.example/`,
  }))
  return pageOf(lines.join('\n').slice(0, 200_000), { elements })
}

test('the longest page is judged in no time', () => {
  // Eight patterns that the page doesn't hold, so no search can end early with a hit.
  const goals = [
    ...Array.from({ length: 8 }, (_, place) => goalOf(`Find ${place}`, saying(`nothing like number ${place} there`))),
    goalOf('Order it', { type: 'order', pattern: 'Your order is complete' }),
    goalOf('Read the answer', saying('what does the red lamp cost')),
  ]
  const task = taskOf('ask what the red lamp costs, then order it', goals)
  const run = runOf()
  const times = Array.from({ length: 12 }, (_, step) => {
    // Made outside the measured part, and different at each step, so that the time is that of
    // judging a page new to the run.
    const page = longPage(step)
    if (step === 3) run.performed.push({ kind: 'type', text: 'what does the red lamp cost', tag: 'input' })
    if (step === 4) run.performed.push({ kind: 'key', text: 'Enter', tag: '' })
    return processorTime(() => {
      lvRememberSnap21(task, page, run)
      for (const goal of goals) lvGoalMet5(goal, page, task.instruction!, task, run)
      lvAnswerPresent23(task, run, page, page)
      lvAutoGate5(page)
      lvSnapDigest5(page)
    })
  })
  // Only steps from the sent question on count, when there is an answer to look for. The fastest
  // of these eight is taken, since a busy machine can slow single ones down.
  expect(Math.min(...times.slice(4))).toBeLessThan(100)
})

test('nothing is booked by a heading, nor by a press that only cleared the way', () => {
  const goals = [goalOf('Open it', { type: 'url', host: 'shop.example' }, 'done'), goalOf('reserva una mesa')]
  const task = taskOf('Abre shop.example y reserva una mesa', goals)
  const run = runOf('click Reject all')
  // Marks the press as one that only cleared the way, so this run has done nothing towards the
  // booking.
  run.performed[0]!.isAside = true
  const page = pageOf('Book a table\nName')
  const step = { action: 'done', proofs: [{ goal: 2, quote: 'Book a table' }] } as const
  expect(quotedGoals(task, run, page, step as never).size).toBe(0)
  const proved = { ...task, goals: [goalOf('reserva una mesa', saying('Book a table'), 'done')] }
  expect(lvCompletionBlocked10(proved, run)).toBe(true)
  expect(lvCompletionBlocked10({ ...proved, taken: ['Sent?'] }, run)).toBe(false)
  // Something was let out after a yes and the site hasn't answered to it. A goal proved by "Book"
  // doesn't settle that, while "Thank you" below does.
  const isUnclear = { ...proved, taken: ['Sent?'], unclear: [4], goals: [goalOf('Tisch', saying('Book'), 'done')] }
  expect(lvCompletionBlocked10(isUnclear, run)).toBe(true)
  const isTold = { ...isUnclear, goals: [goalOf('Tisch', saying('Thank you'), 'done')] }
  expect(lvCompletionBlocked10(isTold, run)).toBe(false)
})

// A number counts only in its role: 25 in a request number is no day, and 19:00 is 7 pm while
// "Request 19" is not. Where a wish has two parts, the page must bear out both: "Guests: 3" fails
// beside 24 December when the 25th was wanted.
test.each<[boolean, string, string, string, string[]]>([
  [false, 'Nimm lieber den 25.', 'Your request number is 4711', 'Your request number is 4711', []],
  [false, 'Nimm lieber den 25.', 'Request number 25', 'Request number 25', ['type 25.12.2026']],
  [false, 'Nimm lieber den 25.', 'R-25-12', 'Thank you for your request\nR-25-12', []],
  [true, 'Nimm lieber den 25.', '25 December', 'Table for two on 25 December', []],
  [true, 'Nimm lieber den 25.', '25.12.2026', 'Datum\n25.12.2026', []],
  [false, 'Make it 3 guests', 'Guests: 2', 'Guests: 2', []],
  [true, 'Make it 3 guests', 'Guests: 3', 'Guests: 3', []],
  [false, 'Lieber die blaue', 'Your request was received', 'Your request was received', ['type Blue']],
  [true, 'Lieber die blaue', 'Blue lamp', 'Blue lamp, 39 euros', ['type Blue']],
  [true, 'Make it 7 pm', 'Time: 19:00', 'Time: 19:00', []],
  [false, 'Make it 7 pm', 'Time: 18:00', 'Time: 18:00\nRequest 19', []],
  [true, '3 guests on the 25th', 'Guests: 3', 'Guests: 3\n25 December', []],
  [false, '3 guests on the 25th', 'Guests: 3', 'Guests: 3\n24 December', []],
  [true, '换成蓝色的', '蓝色台灯', '蓝色台灯', []],
])('a wish made on the way is proved (%s): %s by "%s"', (isProved, wish, quote, text, deeds) => {
  const goals = [goalOf('Send it', saying('Thank you'), 'done'), { ...goalOf(wish), after: 1 }]
  const task = taskOf('book a table', goals, { taken: ['Sent?'], preSubmitText26: 'Book a table' })
  const step = { action: 'done', proofs: [{ goal: 2, quote }] } as const
  // The wish came after the first deed, the typed name. The row's own deeds stand between it and
  // the sending, where they could have carried it out.
  const run = runOf('type Ann Lee', ...deeds, 'click Send request')
  expect(quotedGoals(task, run, pageOf(text), step as never).size).toBe(Number(isProved))
})

test('a planner can pass off neither the question nor a menu as the answer', () => {
  const question = 'What is the capital of France?'
  const goals = [goalOf('Open it', { type: 'url', host: 'shop.example' }, 'done'), goalOf('Read the answer')]
  const page = pageOf(`You: ${question}\nNew chat\nIt is Paris.`)
  const proved = (quote: string) => {
    const step = { action: 'done', proofs: [{ goal: 2, quote }] } as const
    const task = taskOf(`Ask the chat: ${question}`, goals, { taken: ['Sent?'], preSubmitText26: 'Hello' })
    return quotedGoals(task, runOf(`type ${question}`, 'key Enter'), page, step as never).size
  }
  // The quotes all stand on the page. The first is what the run itself typed, the second belongs
  // to the menu, and only the third is something the site has answered.
  expect([question, 'New chat', 'It is Paris.'].map(proved)).toEqual([0, 0, 1])
})
