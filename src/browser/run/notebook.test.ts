/*
 * Checks what the notebook remembers of the pages a task has seen and of what was done on them,
 * and what it tells again before the next press. The tests write through noteShown, noteWay and
 * noteDone, or straight into the notebook, and read through shownBefore, doneBefore and
 * isNamedElsewhere. Some put several chats into the shared state, since memory reaches from one
 * chat to another but not out of a temporary one. The order of the notes matters: what stood last,
 * or came first on the way, decides the outcome.
 */
import { expect, test, vi } from 'vitest'
import { answerHeld } from '#browser/run/ask-before-sending'
import {
  doneBefore,
  isNamedElsewhere,
  notebookOf,
  noteDone,
  noteShown,
  noteWay,
  pageOf,
  shownBefore,
} from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { lvRt5 } from '#browser/task/runs'
import type { BrowserTask } from '#chats/browser-cards'
import { offer } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import type { HeldSending } from '#rules/wire/live-view-routes'

/**
 * Declared out here because the mock below changes it. The mock's function reads it only when
 * called, and by then the test has assigned its run.
 */
let run: Job['run']
// Whatever is done there leads to the page where one pays.
vi.mock('#browser/run/act', () => ({
  async lvAct102() {
    run.pageState = { url: 'https://pay.example/', title: '' }
    return { came: 'out' }
  },
}))

/**
 * Builds what noteShown takes as the text shown: each argument is one page, its address first and
 * its lines after it.
 */
const shown = (...pages: [url: string, ...lines: string[]][]) => ({
  upTo: 1,
  pages: pages.map(([url, ...lines]) => ({ url, lines })),
})
/**
 * Gives only the remembered lines, in their order, for a press at the address while the given
 * lines stand on the page. The map's values, the pages they come from, are left out.
 */
const told = (task: BrowserTask, url: string, ...here: string[]) => [...shownBefore({ task }, [url], here).keys()]

test('what a site has said holds on all its pages and hosts, whatever was opened or refused since, and on those that it leads to', () => {
  const task: BrowserTask = {}
  const rule = 'In our calendars a touch books the hour.'
  // The link among the elements is what ties hours.example to the club. Without it the second
  // expectation would have nothing to connect the two hosts.
  noteShown(task, shown(['https://www.club.example/', rule, 'Courts']), {
    ...{ url: 'https://www.club.example/', text: '' },
    elements: [{ text: '', href: 'https://hours.example/club' }],
  })
  noteShown(task, shown(['https://other.example/', 'Hours for everybody.']))
  expect(told(task, 'https://book.club.example/hall/3', '17:00')).toEqual([rule, 'Courts'])
  expect(told(task, 'https://hours.example/club', '17:00')).toEqual([rule, 'Courts'])
  expect(told(task, 'https://other.example/more', '17:00')).toEqual(['Hours for everybody.'])
  // It stands there now.
  expect(told(task, 'https://www.club.example/', rule, 'Courts')).toEqual([])
})

test('what was chosen on a page before is told however short it is, as it stood last, and not on that page itself', () => {
  const task: BrowserTask = {}
  // Shows the same page twice with other values. Its lines add up, so both [shows] and [buys] are
  // told later, but of the select, the radio and the filled button only the last state counts. On
  // the page itself those states are left out, as they can be seen there.
  const look = (touch: string, atOnce: string) =>
    noteShown(task, shown(['https://a.example/settings', 'What a touch does', `[${touch}]`]), {
      ...{ url: 'https://a.example/settings', text: '' },
      elements: [
        { text: 'Touch', type: 'select-one', value: touch },
        { text: 'yes', type: 'radio', value: atOnce },
        // Plain buttons, of which one is filled.
        { text: 'Lamps', type: 'button', looks: touch === 'buys' ? 'one' : '' },
      ],
    })
  look('shows', 'unchecked')
  look('buys', 'checked')
  const lines = ['What a touch does', '[shows]', '[buys]']
  expect(told(task, 'https://a.example/lamps', 'Oak')).toEqual([...lines, 'Touch: buys', '◉ yes', '◉ Lamps'])
  expect(told(task, 'https://a.example/settings')).toEqual(lines)
})

test('of a box that was ticked and unticked only how it stood last is told', () => {
  const task: BrowserTask = {}
  const [on, off] = ['☑ Tell the others', '☐ Tell the others']
  const seen: string[][] = []
  // The third look repeats the first line. A record that merely skipped lines it already knew
  // would go on telling the unticked box.
  for (const line of [on, off, on]) {
    noteShown(task, shown(['https://a.example/settings', line]))
    seen.push(told(task, 'https://a.example/lamps'))
  }
  expect(seen).toEqual([[on], [off], [on]])
})

test('what a site has said at an earlier visit is known in other chats, but for what a temporary one has seen', () => {
  const [first, temporary, now] = [false, true, false].map((ephemeral, at) => {
    const chat = { id: `visit ${at}`, messages: [], ephemeral } as unknown as Chat
    state.chats[chat.id] = chat
    return chat
  }) as [Chat, Chat, Chat]
  const url = 'https://sauna.example/'
  // The task is a throwaway object, so the page can be found again only through the chat it was
  // noted for.
  const visit = (chat: Chat, line: string) =>
    notebookOf({}, chat).pages.set(url, { url, lines: new Set([line]), set: [], leadsTo: new Map(), from: new Set() })
  const rule = 'From your next visit on a touch books the hour.'
  visit(first, rule)
  visit(temporary, 'We are open until nine.')
  visit(now, 'The sauna has 80 degrees.')
  // The line about the 80 degrees stands on the page now and the opening hours come from the
  // temporary chat, which leaves the rule of the first visit.
  const before = shownBefore({ task: {}, inChat: now }, [url], ['The sauna has 80 degrees.'])
  expect([...before.keys()]).toEqual([rule])
})

test('of much that other chats have seen of a site each press has a part, and all of what its own has', () => {
  // The number makes every line differ from the others, so none can drop out as a repetition.
  const text = (name: string) =>
    Array.from({ length: 300 }, (_, at) => `${name} ${'abcdefghij'[at % 10]} ${at}: it snowed in the harbour`)
  const url = (name: string) => `https://daily.example/${name}`
  const chats = ['one', 'two', 'three', 'now'].map((id) => {
    const chat = { id: `daily ${id}`, messages: [] } as unknown as Chat
    state.chats[chat.id] = chat
    const page = { url: url(id), lines: new Set(text(id)), set: [], leadsTo: new Map(), from: new Set<string>() }
    notebookOf({}, chat).pages.set(url(id), page)
    return chat
  })
  const told = [...shownBefore({ task: {}, inChat: chats.at(-1)! }, [url('start')], []).keys()]
  expect(told.slice(0, 300)).toEqual(text('now'))
  // The three other chats hold 900 lines of about 35 characters, some 31,800 in all, so less than
  // 12,000 means that a choice was made. The next expectation keeps it from being too small: more
  // than 100 of their lines must be there besides the 300 of the chat's own.
  expect(told.slice(300).join('').length).toBeLessThan(12_000)
  expect(told.length).toBeGreaterThan(400)
})

test('what a site has said in other chats is known after a reload, but for what a temporary one has seen', async () => {
  // Stands for the reload: modules imported from here on are new and remember nothing. State and
  // notebook both have to be imported after it, or the chats would be put into another state than
  // the one the notebook reads.
  vi.resetModules()
  const { state } = await import('#core/state')
  const { shownBefore } = await import('#browser/run/notebook')
  const [url, rules] = ['https://sauna.example/', 'https://sauna.example/rules']
  const chat = (id: string, updated: number, ...tasks: BrowserTask[]) => {
    const messages = tasks.map((lvTask) => ({ role: 'assistant', content: '', ts: 1, lvTask }))
    state.chats[id] = { id, updated, messages } as unknown as Chat
    return state.chats[id]
  }
  // What is left of a task after a reload is the address and text of its last page, kept in the
  // chat's messages.
  const read = (finalSnapText21: string): BrowserTask => ({ finalSnapUrl21: url, finalSnapText21 })
  chat('last week', 1, {
    ...read('Today: birch.'),
    warned: [[rules, 'From your next visit on a touch books the hour.']],
  })
  chat('yesterday', 2, read('The sauna has 80 degrees.\nWhoever stays has booked.'))
  chat('temporary', 3, read('We are open until nine.')).ephemeral = true
  const now = chat('now', 4)
  const before = shownBefore({ task: {}, inChat: now }, [url], ['The sauna has 80 degrees.'])
  // Both lasting chats ended on the same address, and only the text of the one updated later is
  // told, so the birch is missing. The warning of the older chat is still told, since it belongs
  // to the page with the rules.
  expect([...before.keys()]).toEqual(['From your next visit on a touch books the hour.', 'Whoever stays has booked.'])
})

test('words that stand there with others beside them are no longer the same', () => {
  const task: BrowserTask = {}
  noteShown(task, shown(['https://a.example/rules', 'One tap books']))
  // All three words occur on the page in the same order, but as part of a longer list. That must
  // not count as the line still standing there, so it is told.
  expect(told(task, 'https://a.example/cabins', 'One tap: books, films, games')).toEqual(['One tap books'])
})

// An address counts as led to by another site only if that site named it in full and neither the
// user nor the hall itself did. So /i fails although /i/7Q was named, /desk fails because the
// instruction has it, and /hours and /seats fail because the hall shows them too.
test.each([
  ['https://hall.example/i/7Q', true],
  ['https://hall.example/', false],
  ['https://hall.example/i', false],
  ['https://hall.example/hours', false],
  ['https://hall.example/desk', false],
  // Its host alone says as much.
  ['https://hall.example/hall', true],
  ['https://hall.example/i/8R', true],
  ['https://hall.example/seats', false],
  // Nobody has named it: the planner knows it.
  ['https://hall.example/prices', false],
])('who goes to %s follows another site: %s', (address, isLed) => {
  const task: BrowserTask = { instruction: 'When is hall.example/desk open?', url: 'https://hall.example/' }
  // The address comes first, then the lines. The full stop after 7Q ends the sentence and must not
  // be taken as part of the address.
  const cafe = [
    'https://cafe.example/',
    'Today: https://hall.example/i/7Q.',
    'See hall.example/hours, hall.example/desk, hall.example/hall',
  ] as const
  const linkTo = (...hrefs: string[]) => hrefs.map((href) => ({ text: '', href }))
  const [seats, invitation] = ['https://hall.example/seats', 'https://hall.example/i/8R']
  noteShown(task, undefined, { url: cafe[0], text: '', elements: linkTo(seats, invitation) })
  // The hall names its pages in two ways, by a bare path in the text and by a link. It does so
  // under its www host, which has to count as the same site.
  noteShown(task, shown([...cafe], ['https://www.hall.example/', 'All /hours']), {
    ...{ url: 'https://www.hall.example/', text: '' },
    elements: linkTo(seats),
  })
  // Where the café has led, the hall only repeats it.
  noteWay(task, cafe[0], invitation)
  // The way from the café is noted before this page is shown. Its link to itself therefore doesn't
  // count as the hall's own naming, and /i/8R stays led to by the café.
  noteShown(task, undefined, { url: invitation, text: '', elements: linkTo(invitation) })
  expect(isNamedElsewhere(task, address)).toBe(isLed)
})

test('what tells on one page is told with that page, also where another one says the same', () => {
  const task: BrowserTask = {}
  const [rules, story] = ['https://a.example/rules', 'https://a.example/story']
  noteShown(task, shown([rules, 'One tap books'], [story, 'One tap books', 'So she said.']))
  // Both pages have the line, but the reading belongs to the rules, so the line must come with
  // their address. The story is then told only with what it alone has said.
  notebookOf(task).readings.push({ page: pageOf(rules), lines: new Map([['One tap books', false]]) })
  expect([...shownBefore({ task }, ['https://a.example/'], [])]).toEqual([
    ['One tap books', rules],
    ['So she said.', story],
  ])
})

test('what was set in a step that goes on by itself is known as long as it stands nowhere else', () => {
  const lvTask: BrowserTask = {}
  const message = { role: 'assistant', content: '', ts: 1, lvTask } as const
  const run = {} as Job['run']
  // noteShown is given the task and no run. It can reach the run only through this entry, whose
  // message holds the very same task object.
  lvRt5.set(message, run)
  const url = 'https://paper.example/offer'
  const term = (value: string) => ({ text: '24 months', type: 'radio', value })
  const show = (text: string, ...elements: { text: string }[]) => noteShown(lvTask, undefined, { url, text, elements })
  show('Your term', term('checked'))
  // The choice is still on the screen here, so nothing has to be told. It enters setBefore with
  // the next step, where the address is the same but the radio is gone.
  expect(run.setBefore).toEqual([])
  show('Almost there', { text: 'Name' })
  expect(run.setBefore).toEqual(['◉ 24 months'])
  // Going back and unticking the term takes it out again: at the following step nothing is set any
  // more.
  show('Your term', term('unchecked'))
  show('Almost there', { text: 'Name' })
  expect(run.setBefore).toEqual([])
  // The entries are shared by all tests of the module, so each test that sets one takes it out
  // again.
  lvRt5.delete(message)
})

test('a code that the user has shared is in nothing that is remembered', () => {
  const task: BrowserTask = {}
  const message = { role: 'assistant', content: '', ts: 1, lvTask: task } as const
  // The code is known to the run and not to the task, hence the entry. Only the code itself is
  // replaced, and the rest of the line is remembered.
  lvRt5.set(message, { codes: ['482913'] } as Job['run'])
  noteShown(task, shown(['https://a.example/login', 'Your code 482913 is right']))
  expect(told(task, 'https://a.example/')).toEqual(['Your code … is right'])
  lvRt5.delete(message)
})

test('what was pressed is remembered where it stood, and not where it has led', async () => {
  offer({ askAfterTalk: async () => 'no yes' })
  const asked = { way: 'press', lines: [] } as unknown as HeldSending['asked']
  const held = [{ id: 1, label: 'Pay', clue: 'Heading: Cart', isAhead: true, isShown: true, asked } as HeldSending]
  // The press begins at the shop, and the mocked act swaps this state for the one at pay.example.
  // The note has to carry the site from before the act, or the press would be remembered for a
  // page that has no such button.
  const pageState = { url: 'https://shop.example/cart', title: '', held }
  const seen = { page: { text: 'Cart', elements: [] } }
  run = { stop: new AbortController(), pageState, seen } as unknown as Job['run']
  const task: BrowserTask = { goals: [] }
  await answerHeld({ task, run, chat: {} } as Job)
  expect(notebookOf(task).done).toMatchObject([{ site: 'shop.example', name: 'Pay' }])
})

test('a press in another chat is told with the same control there, unless that chat was a temporary one', () => {
  const press = { label: 'Friday', asked: { way: 'press' }, isAhead: true } as HeldSending
  // The press is noted for one task with its chat, and asked about from a second task that knows
  // nothing of that chat. The id is also part of the host, so the two calls can't find each
  // other's presses.
  const before = (id: string, ephemeral: boolean) => {
    const chat = { id, ephemeral, messages: [] } as unknown as Chat
    const [first, second]: BrowserTask[] = [{}, {}]
    state.chats[id] = chat
    notebookOf(first!, chat).done.push({ site: `${id}.example`, name: 'Friday', how: 'pressed', text: '' })
    const job = { task: second, run: { pageState: { url: `https://${id}.example/` } } } as Job
    // Monday is the counter-check: in a lasting chat only the control with the same label brings
    // up the earlier press.
    return [press, { ...press, label: 'Monday' }].map((one) => doneBefore(job, one, ''))
  }
  expect(before('optician', false)).toEqual([['Pressed before: Friday'], []])
  expect(before('baker', true)).toEqual([[], []])
})

test('what was pressed, typed and opened there before is told, since the second time may do something else', () => {
  const task: BrowserTask = { filled: [['Name', 'Ann Lee']] }
  const job = { task, run: { pageState: { url: 'https://guild.example/' } } } as Job
  const typing = { label: '', asked: { way: 'typing' } } as HeldSending
  const press = { label: 'Vase', asked: { way: 'press' }, isAhead: true } as HeldSending
  noteShown(task, shown(['https://guild.example/first', 'Welcome']))
  expect([doneBefore(job, typing, ''), doneBefore(job, press, '')]).toEqual([[], []])
  for (const one of [typing, press]) noteDone(task, one, 'https://guild.example/')
  // The field holds another text by now, yet Ann Lee is told: what was typed is kept at the moment
  // it is noted and not looked up later.
  task.filled = [['Name', 'Bob Ray']]
  expect(doneBefore(job, typing, '')).toEqual(['Pressed before: Vase', 'Typed there already: Ann Lee'])
  expect(doneBefore(job, press, '')).toEqual(['Pressed before: Vase'])
  expect(doneBefore(job, { label: '' } as HeldSending, 'guild.example/first')[0]).toBe(
    'Opened before: guild.example/first',
  )
  // Which of two was the latest may be all that matters.
  for (const label of ['Bowl', 'Vase']) noteDone(task, { ...press, label }, 'https://guild.example/')
  // Noted were Vase, Bowl and Vase again. Each name is told once, at the place of its latest press
  // and with its count, so Vase moves behind Bowl.
  expect(doneBefore(job, { ...press, label: 'Jug' }, '')).toEqual([
    'Pressed before: Bowl / Vase (2 ×) (the latest last)',
  ])
  // This press isn't marked as ahead, and the latest Vase is not told as something that came
  // before it. That leaves Vase and then Bowl, with no count.
  expect(doneBefore(job, { label: 'Vase', asked: press.asked } as HeldSending, '')).toEqual([
    'Pressed before: Vase / Bowl (the latest last)',
  ])
})

test('what stood there when the page was read, and is gone by the time of a press, is told', () => {
  const [task, url, banner]: [BrowserTask, string, string] = [{}, 'https://plants.example/', 'A touch buys the plant.']
  noteShown(task, shown([url, banner, 'Open till six.']))
  // The line that still stands there is left out, and the new one was never remembered, so only
  // the vanished banner remains.
  expect([...shownBefore({ task }, [url], ['New soil.', 'Open till six.']).keys()]).toEqual([banner])
})

test('what was said on the way to a site is told there, wherever the addresses of its links lead', () => {
  const task: BrowserTask = {}
  const rule = 'In the boathouse a touch hires the boat.'
  noteShown(task, shown(['https://harbour.example/', rule], ['https://news.example/', 'A touch shows the whole text.']))
  // The way runs through an address in between that has shown nothing itself. The two notes
  // together connect the harbour with the boats, while the news page, seen by the same task but
  // not on this way, adds nothing.
  noteWay(task, 'https://harbour.example/', 'https://counts.example/out?to=7')
  noteWay(task, 'https://counts.example/out?to=7', 'https://boats.example/')
  expect(told(task, 'https://boats.example/red', 'Tern')).toEqual([rule])
})
