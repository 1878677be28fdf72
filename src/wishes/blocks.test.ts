import { expect, test } from 'vitest'
import { deedsOf, isProven, ordersIn, restOfMenu, untilOrder } from '#wishes/blocks'

test.each([
  ['```podcast\nmake | bread', ''],
  ['I’ll do that.\n\n```podcast', 'I’ll do that.'],
  ['```reminder 6 pm', ''],
  ['```python\nprint(1)', '```python\nprint(1)'],
])('of %j the user sees %j while it is written', (reply, shown) => {
  expect(untilOrder(reply)).toBe(shown)
})

const plumber = { time: 'Wednesday 13:00', what: 'plumber comes' }
test.each([
  '```reminder\nWednesday 13:00 | plumber comes\n```',
  'reminder: Wednesday 13:00 | plumber comes',
  '```\nreminder\nWednesday 13:00 | plumber comes\n```',
  '```\nreminder: Wednesday 13:00 | plumber comes\n```',
  '```reminder Wednesday 13:00 | plumber comes```',
  '```json\n{"reminder": "Wednesday 13:00 | plumber comes"}\n```',
  '```Reminder\nWednesday 13:00 | plumber comes\n```',
  '~~~reminder\nWednesday 13:00 | plumber comes\n~~~',
  '**reminder**\nWednesday 13:00 | plumber comes',
  '```reminder\nWednesday 13:00 | plumber comes | \n```',
  '`reminder Wednesday 13:00 | plumber comes`',
  '```reminder\ntime: Wednesday 13:00 | what: plumber comes\n```',
  '{"reminder": {"time": "Wednesday 13:00", "what": "plumber comes"}}',
  '{"name": "reminder", "arguments": {"time": "Wednesday 13:00", "what": "plumber comes"}}',
  '<tool_call>{"name": "reminder", "arguments": {"what": "plumber comes", "time": "Wednesday 13:00"}}</tool_call>',
  'reminder(time="Wednesday 13:00", what="plumber comes")',
])('a small model orders with %j', (reply) => {
  const { orders, rest } = ordersIn(reply)
  expect([orders.map(({ wish, found }) => [wish.name, found]), rest]).toEqual([[['reminder', plumber]], ''])
})

test.each([
  '```reminder\n6:05 | get up\n6:15 | get up now\n```',
  '```json\n{"reminder": "6:05 | get up"}\n```\n```json\n{"reminder": "6:15 | get up now"}\n```',
  '[{"reminder": "6:05 | get up"}, {"reminder": "6:15 | get up now"}]',
  '{"reminder": "6:05 | get up"}\n{"reminder": "6:15 | get up now"}',
])('both reminders are in %j', (reply) => {
  const both = [
    { time: '6:05', what: 'get up' },
    { time: '6:15', what: 'get up now' },
  ]
  expect(ordersIn(reply).orders.map(({ found }) => found)).toEqual(both)
})

test('a day is skipped of what was set before', () => {
  const rows = ['reminder\nevery Thursday 18:30 | band practice', 'planned\nband practice | skip once | 2026-12-24']
  const orders = rows.map((row) => `\`\`\`${row}\n\`\`\``)
  const written = ordersIn(orders.join('\n')).orders.map((order) => ({ ...order, clause: '' }))
  expect(deedsOf(written).map(({ block }) => block)).toEqual(orders)
})

test.each([
  // A new name comes last where another order calls the thing as before, and what was there ends before another one is called so.
  [['edit\nrun 5k | rename | 10,000 steps', 'edit\nrun 5k | postpone | 2027-03-28']],
  [['reminder\nTuesday 11:00 | physio', 'planned\nphysio | delete | ']],
])('%j are done the other way round', (rows) => {
  const orders = rows.map((row) => `\`\`\`${row}\n\`\`\``)
  const written = ordersIn(orders.join('\n')).orders.map((order) => ({ ...order, clause: '' }))
  expect(deedsOf(written).map(({ block }) => block)).toEqual(orders.toReversed())
})

test.each([
  '{"reminder": "Wednesday 13:00 | plumber comes"}',
  '{"name": "reminder", "time": "Wednesday 13:00", "what": "plumber comes"}',
])('beside %s, the answer to another question stays', (order) => {
  const { orders, rest } = ordersIn(`Canberra is the capital.\n\n\`\`\`json\n${order}\n\`\`\``)
  expect([orders.map(({ found }) => found), rest]).toEqual([[plumber], 'Canberra is the capital.'])
})

test.each([
  '```python\nopen("notes.txt")\n```',
  '```\nlist\nadd(1)\nshow()\n```',
  'Open it with open("notes.txt").',
  '```json\n{"note": "x", "width": 3}\n```',
  '```json\n{"name": "note", "text": "x"}\n```',
  'Use `list` for that.',
  'Here it is:\n```json\n{"list": ["milk", "eggs"]}\n```',
  '**Weather**\nGraz | sunny\nVienna | rain',
  'Run `open notes.txt | less` there.',
])('%j is an answer', (reply) => {
  expect(ordersIn(reply)).toEqual({ orders: [], rest: reply })
})

const episode = { way: 'make', what: 'honey' }
test.each([
  ['make | honey\nseries: Morning Bees\nvoice: Ara', { ...episode, series: 'Morning Bees', voice: 'Ara' }],
  // What it was told, and what says nothing, is no name.
  ['make | honey\nseries: its series\nvoice: none', episode],
  ['make | honey\nFlavour: sweet', { ...episode, what: 'honey\nFlavour: sweet' }],
])('what is seldom said stands in a line of its own: %j', (columns, found) => {
  expect(ordersIn(`\`\`\`podcast\n${columns}\n\`\`\``).orders[0]?.found).toEqual(found)
})

test.each([
  ['library\npublish |  | ', { what: '', way: 'publish', name: '' }],
  ['feed\nOnly good news | ', { way: 'start', about: 'Only good news' }],
  ['feed\nStop | ', { way: 'stop', about: '' }],
  ['records\nGarden | Delete it', { what: 'Garden', way: 'delete' }],
  ['podcast\nDelete the old one | Bees', { way: 'delete', what: 'Bees' }],
  ['list\nShopping | Delete | all', { list: 'Shopping', way: 'remove', what: 'all' }],
  ['goal\nRead 12 books | 2027-12-31', { what: 'Read 12 books', until: '2027-12-31' }],
  ['goal\nRead 12 books | 2027-12-31 | number 4', { what: 'Read 12 books', until: '2027-12-31', done: 'number 4' }],
  ['goal\nRead 12 books | | number 4', { what: 'Read 12 books', done: 'number 4' }],
])('what %j does is settled before anybody judges it', (order, found) => {
  expect(ordersIn(`\`\`\`${order}\n\`\`\``).orders).toMatchObject([{ found }])
})

test.each([
  ['library\nthe old shop page', 'library'],
  ['chat\n', 'chat'],
  ['chat\nrename | this chat | Holiday', ''],
  ['connection\nlist', ''],
  ['picture\na fox', ''],
  ['list\nmilk', ''],
  ['setting\ndark mode', 'look'],
  ['setting\ndisconnect Gmail', 'connection'],
  ['setting\nprivacy', ''],
  // The menu has told of it.
  ['setting\nuse my own Chrome', ''],
])('whoever orders %j is told the columns of “%s”', (order, name) => {
  expect(
    restOfMenu(`\`\`\`${order}\n\`\`\``)
      .map((wish) => wish.name)
      .join(),
  ).toBe(name)
})

test.each([
  ['娘の名前はゆいです。覚えておいて', 'ユーザーの娘の名前はゆい', true],
  ['私はピーナッツアレルギーです', 'ユーザーはピーナッツアレルギー', true],
  ['ピーナッツを買った', 'ユーザーの娘の名前はゆい', false],
  ['딸 이름은 유이야, 기억해 줘', '사용자의 딸 이름은 유이', true],
  ['내일 아침 7시에 깨워 줘', '기상', true],
  ['우유를 샀어', '사용자의 딸 이름은 유이', false],
  ['ho preso tutto', 'all', true],
  ['ho preso il pane', 'all', false],
  ['delete it', 'all', true],
  ['delete the bread', 'all', false],
])('“%s” says “%s”: %s', (message, what, isSaid) => {
  expect(isProven({ wish: { name: '', told: {} }, found: { what } }, message, '')).toBe(isSaid)
})
