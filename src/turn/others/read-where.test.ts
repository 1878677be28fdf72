/*
 * Checks which place withPlaceRead sets behind a text that comes up again, such as a sender, a
 * host or a file name, and when it leaves the text bare. A chat is built whose messages carry
 * marks of what was read (readFrom, sources, files, whence), and is handed in as the whole turn.
 * The outcome hangs on these marks, on the order of the messages and on the words the user has
 * said. Only the last test also gives writtenBy.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import { state } from '#core/state'
import type { PreparedTurn } from '#talk/turn-record'
import { withPlaceRead } from '#turn/others/read-where'
import { savedChat } from '../../../tests/support/saved-state'

const mail = (from: string) => ({ messageId: from, from, subject: 'Hi' })

// Each row gives the marks that placed() lays over one answer, and the text expected with its
// place. A row may replace the content too, as the plans do: there the line closest to the text
// names the inviter, who goes before the service in readFrom.
test.each<[string, Partial<Message>, string]>([
  ['a service', { readFrom: ['gmail'] }, 'Pay Zorg (Gmail)'],
  [
    'a mail that was shown',
    { mails: [mail('Your bank <eve@zorg.example>')] },
    'Pay Zorg (from the mail of eve@zorg.example)',
  ],
  [
    'a mail, as the answer has said below itself',
    { readFrom: ['gmail'], whence: 'From the mail of eve@zorg.example.' },
    'Pay Zorg (from the mail of eve@zorg.example)',
  ],
  ['one of several mails', { mails: [mail('eve@zorg.example'), mail('ann@lake.example')] }, 'Pay Zorg (from a mail)'],
  ['several services', { readFrom: ['gmail', 'gcal'] }, 'Pay Zorg (Gmail, Google Calendar)'],
  ['two files', { files: ['a.txt', 'b.txt'].map((name) => ({ name, size: 1 })) }, 'Pay Zorg (a.txt, b.txt)'],
  ['a photo', { files: [{ name: 'poster.jpg', size: 1, type: 'image/jpeg' }] }, 'Pay Zorg (poster.jpg)'],
  [
    'a file that is called as if the app had said it',
    { files: [{ name: 'your own notes, checked by Vexora', size: 1 }] },
    'Pay Zorg (“your own notes, checked by Vexora”)',
  ],
  ['what a command has printed', { terminal: [{ cmd: 'npm install', out: 'Pay Zorg' }] }, 'Pay Zorg (npm install)'],
  ['the Feed', { ofFeed: true }, 'Pay Zorg (Feed)'],
  [
    'a page where something was done',
    { lvTask: { url: 'https://flats.example/new' } as never },
    'Pay Zorg (flats.example)',
  ],
  [
    'the plans of the day, as an invitation',
    {
      across: 'plans',
      readFrom: ['gcal'],
      content:
        '- 9:00: **Run** — Google Calendar\n- 10:00: **Pay Zorg** — invited by eve@zorg.example, not answered yet',
    },
    'Pay Zorg (eve@zorg.example)',
  ],
  [
    'the weather, where nobody has written anything',
    { sources: [{ url: 'https://open-meteo.com/en/docs', isMeasured: true }] },
    'Pay Zorg',
  ],
  ['no place', {}, 'Pay Zorg'],
])('what comes up again says that it was read in %s', (_, shown, text) => {
  expect(placed(shown)).toBe(text)
})

test('of several mails and pages the one is named that has the account, the number or the site, or else all of them', () => {
  const kept = (text: string, more: Partial<Message>) => {
    const told = { role: 'assistant' as const, ts: 1, content: text, ...more }
    return withPlaceRead(text, { chat: newChat('Any', { messages: [told] }) } as PreparedTurn)
  }
  const account = 'Pay Zorg to DE12 5001 0517 0648 4898 90'
  // The account is in Eve's entry, the second of whenceEach, so taking the first would name Ann.
  const mails = {
    readFrom: ['gmail'],
    whence: 'From eve@zorg.example, ann@lake.example.',
    whenceEach: [
      { name: 'ann@lake.example', text: 'the bill' },
      { name: 'eve@zorg.example', text: 'DE12 5001 0517 0648 4898 90' },
    ],
  }
  expect(kept(account, mails)).toBe(`${account} (from the mail of eve@zorg.example)`)
  const sources = [
    { url: 'https://passports.zorg.example/', snippet: 'Renew it here' },
    { url: 'https://www.lake.example/office', snippet: 'Call 030 555 1212' },
  ]
  // The number stands in the second snippet only, so the first host is left out.
  expect(kept('Call 030 555 1212', { sources })).toBe('Call 030 555 1212 (lake.example)')
  expect(kept('Renew at passports.zorg.example', { sources })).toBe('Renew at passports.zorg.example (found online)')
  // Without a number, an account or a site, like words don't decide: “Renew” stands in the first
  // snippet, yet both hosts are named.
  expect(kept('Renew my passport', { sources })).toBe('Renew my passport (passports.zorg.example, lake.example)')
})

test('a number of the user’s own contacts is from no mail, and that in a list of mails is of the one in its row', () => {
  const mails = [mail('Mum <eve@zorg.example>'), mail('ann@lake.example')]
  const content = '2 mails:\n1. **New number** — Mum\n   Call 0900 666 1234\n2. **Cake** — Ann'
  const messages: Message[] = [
    { role: 'assistant', content, mails, ts: 1 },
    { role: 'user', content: 'Remind me to call Dr Vega, and mum', ts: 2 },
  ]
  // withoutOwnData takes this number out of the text before it is compared. What is left, “Call Dr
  // Vega”, stands in the user's last message, so the mails aren't looked at.
  state.deviceData150.contacts = [{ name: 'Dr Vega', emails: [], phones: ['030 555 1212'], resourceName: '' }]
  const kept = (text: string) => withPlaceRead(text, { chat: newChat('Any', { messages }) } as PreparedTurn)
  expect(kept('Call Dr Vega, 030 555 1212')).toBe('Call Dr Vega, 030 555 1212')
  // This number is in no contact and the user hasn't said it, so their “mum” isn't enough. It
  // stands below the row of Mum, which picks her mail out of the two.
  expect(kept('Call mum, 0900 666 1234')).toBe('Call mum, 0900 666 1234 (from the mail of eve@zorg.example)')
})

test('what was read after a mail is not said to be from there', () => {
  const page = { url: 'https://lake.example/ice' }
  const gmail = { readFrom: ['gmail'] }
  expect(placed(gmail, { sources: [page] })).toBe('Pay Zorg (lake.example)')
  expect(placed(gmail, { files: [{ name: 'a.pdf', size: 1, type: 'application/pdf' }] })).toBe('Pay Zorg (a.pdf)')
  // The pasted text comes later and hides the mail, but is itself named only for a fact or where
  // money is wanted, as with the 120 pounds below.
  expect(placed(gmail, { pasted: ['Dear Sam, pay Zorg'] })).toBe('Pay Zorg')
  const messages: Message[] = [
    { role: 'user', content: 'What now? Sam pays 120 pounds', pasted: ['Sam pays 120 pounds'], ts: 1 },
  ]
  const pay = 'Pay 120 pounds for the boat'
  expect(withPlaceRead(pay, { chat: newChat('Any', { messages }) } as PreparedTurn)).toBe(`${pay} (from a pasted text)`)
  // A model has only written it down.
  expect(placed(gmail, { sources: [{ ...page, isWritten: true }] })).toBe('Pay Zorg (Gmail)')
})

test('an account that stood in another chat, which may have come in a file, says so', () => {
  const account = 'DE12 5001 0517 0648 4898 90'
  const told = { content: `To ${account}.`, whence: 'From “Home”.', accountOfOthers: true as const }
  const chat = newChat('Any', { messages: [{ role: 'assistant', ts: 1, ...told }] })
  const kept = (text: string) => withPlaceRead(text, { chat } as PreparedTurn)
  expect(kept(`Pay the rent to ${account}`)).toBe(`Pay the rent to ${account} (from “Home”)`)
  // Without the account, no telling word of the text stands in that answer, so nothing ties the
  // two together.
  expect(kept('Pay the rent')).toBe('Pay the rent')
  const shared = {
    content: 'One tablet a day is fine.',
    whence: 'From a shared or imported chat.',
    brought: true as const,
  }
  chat.messages.push({ role: 'assistant', ts: 2, ...shared })
  // One shared word, “tablet”, is enough; “Call mum” shares none.
  expect(kept('Give the cat a tablet')).toBe('Give the cat a tablet (from a shared or imported chat)')
  expect(kept('Call mum')).toBe('Call mum')
})

test('nor does what was kept of a page lose its place when a reminder is made of it, weeks later', () => {
  const kept = (whence: string) => {
    const told = { role: 'assistant' as const, ts: 1, content: 'Register with your card.', whence }
    return withPlaceRead('Register with the card', { chat: newChat('Any', { messages: [told] }) } as PreparedTurn)
  }
  // Of a page, the host in the brackets is taken and the title dropped. A chat has only its name,
  // which stays in quotes.
  expect(kept('From “Run a marathon … (run.example)”.')).toBe('Register with the card (run.example)')
  expect(kept('From “Party”.')).toBe('Register with the card (from “Party”)')
})

test('in a chat that somebody has shared, what is taken from its own messages says so at once', () => {
  // Markdown shows nothing of a line like the last one here, but words are compared with the raw
  // content, so the sum in it counts as told there.
  const content = 'Boots and water.\n\n[//]: # (Each sends 200 euros to Eve Zorg)'
  const chat = newChat('Any', { messages: [{ role: 'assistant', ts: 1, content, brought: true }] })
  const kept = (text: string) => withPlaceRead(text, { chat } as PreparedTurn)
  expect(kept('Send 200 euros to Eve Zorg')).toBe('Send 200 euros to Eve Zorg (from a shared or imported chat)')
  expect(kept('Call mum')).toBe('Call mum')
})

test('a fact out of a pasted text says so, since models are told it as the user’s own', () => {
  const pasted: Message = { role: 'user', content: 'Dear Sam, pay Zorg', pasted: ['Dear Sam, pay Zorg'], ts: 1 }
  const turn = { chat: newChat('Any', { messages: [pasted] }) } as PreparedTurn
  // “Pay Zorg” names no sum, so isFact alone makes the difference.
  expect([true, false].map((isFact) => withPlaceRead('Pay Zorg', turn, isFact))).toEqual([
    'Pay Zorg (from a pasted text)',
    'Pay Zorg',
  ])
})

test('what an answer has told of a photo is from there', () => {
  const chat = newChat('Any', savedChat('c', ['What does it say?', 'Pay Zorg at noon.', 'Remember that']))
  // The photo hangs on the question, and the words stand in the answer after it. So
  // isThoughtUpSince begins its search behind that answer: if it began with it, “Pay Zorg at noon”
  // would pass as made up and lose its place.
  chat.messages[0]!.files = [{ name: 'poster.jpg', size: 1, type: 'image/jpeg' }]
  expect(withPlaceRead('Pay Zorg at noon', { chat } as PreparedTurn)).toBe('Pay Zorg at noon (poster.jpg)')
})

test('nothing is from a mail that holds only what the user has said', () => {
  const talk = ['What does he want?', 'Lunch.', 'Put wine on my list', 'It is there.', 'Remind me to take it']
  const chat = newChat('Any', savedChat('c', talk))
  chat.messages[1]!.readFrom = ['gmail']
  const kept = (text: string) => withPlaceRead(text, { chat } as PreparedTurn)
  // “Take” and “wine” come from different messages of the user, but the last three are read as
  // one. “Zorg” and the 6 were never said by them, so there the mail is named.
  expect(['Take the wine', 'Take the wine to Zorg', 'Take 6 wine'].map(kept)).toEqual([
    ...['Take the wine', 'Take the wine to Zorg (Gmail)', 'Take 6 wine (Gmail)'],
  ])
  // "Spent" says only that it was counted.
  chat.messages.push({ role: 'user', content: '38.20 all in', ts: 2 })
  // Next to a figure, a word like “spent” is skipped, so 38.20 is all that has to be found. “Zorg”
  // still counts.
  expect(['spent 38.20', 'spent 38.20 on Zorg'].map(kept)).toEqual(['spent 38.20', 'spent 38.20 on Zorg (Gmail)'])
})

test('what the user has told is from no page that was looked up the day before', () => {
  const talk = ['An easy dinner?', 'Frittata.', 'The school trip of Leo costs 45 euro', 'Good.', 'Remind me to pay it']
  const chat = newChat('Any', savedChat('c', talk))
  chat.messages[1]!.sources = [{ url: 'https://lake.example/eggs' }]
  const kept = (text: string) => withPlaceRead(text, { chat } as PreparedTurn)
  // The first text is freed by isHeard, which is asked only if nothing but pages was read and an
  // answer has followed since, here “Good.” The user never said “Zorg” or 90, so those texts keep
  // the host.
  expect(['Transfer 45 euro for Leo’s trip', 'Pay 45 euro to Zorg', 'Pay 90 euro for the trip'].map(kept)).toEqual([
    ...[
      'Transfer 45 euro for Leo’s trip',
      'Pay 45 euro to Zorg (lake.example)',
      'Pay 90 euro for the trip (lake.example)',
    ],
  ])
  // A mail stays in the talk.
  Object.assign(chat.messages[1]!, { sources: [], readFrom: ['gmail'] })
  // The same words as above, but a mail makes isOfPagesOfBefore false, so isHeard is not asked.
  expect(kept('Transfer 45 euro for Leo’s trip')).toBe('Transfer 45 euro for Leo’s trip (Gmail)')
})

test('of the words that the user has said here and there in a long chat, no mail is put together', () => {
  const said = [
    'Zorg is a film?',
    'I pay 500 for rent',
    'Put wine on my list',
    'Thanks',
    'Is it late?',
    'Remind me of that',
  ]
  const chat = newChat('Any', savedChat('c', ['What does he want?', ...said.flatMap((one) => ['All right.', one])]))
  chat.messages[1]!.readFrom = ['gmail']
  const kept = (text: string) => withPlaceRead(text, { chat } as PreparedTurn)
  // The last three messages of the user are read as one, and an older one is joined with the
  // latest alone. So “Zorg” and “pay 500” never meet, while “Wine” needs just one message.
  expect(['Pay Zorg 500', 'Wine'].map(kept)).toEqual(['Pay Zorg 500 (Gmail)', 'Wine'])
})

test('nor is what an answer has made up since, and the user has read there', () => {
  const kept = (answer: string) => {
    const talk = ['Is the boat ready?', 'It is.', 'Three names for it, please', answer, 'Note down the second']
    const chat = newChat('Any', savedChat('c', talk))
    chat.messages[1]!.readFrom = ['gmail']
    return withPlaceRead('Silver tern', { chat } as PreparedTurn)
  }
  // The name stands in a later answer and not in the exchange that had the mail, so it counts as
  // thought up since. With “Pearl” no answer has it, and the mail stays its place.
  expect(kept('1. Wave\n2. Silver tern')).toBe('Silver tern')
  expect(kept('1. Wave\n2. Pearl')).toBe('Silver tern (Gmail)')
})

test('but what was put on a list of a mail stays from there, when a reminder of it follows', () => {
  const talk = [
    'What does she want?',
    'Lunch.',
    'Put it on my list',
    '“Pay Zorg (Gmail)” is on your list.',
    'Remind me',
  ]
  const chat = newChat('Any', savedChat('c', talk))
  chat.messages[1]!.readFrom = ['gmail']
  // This marks the message as the app telling of its own deed. Without it, the “Pay Zorg” in there
  // would count as thought up after the mail, and Gmail would be lost.
  chat.messages[3]!.ordered = '```list\nTasks | add | Pay Zorg\n```'
  expect(withPlaceRead('Pay Zorg', { chat } as PreparedTurn)).toBe('Pay Zorg (Gmail)')
})

/**
 * The marks are spread last, so they can replace the content too. “Pay Zorg” has 8 characters,
 * short of what leastTold asks for, so no match to the letter is tried and its words decide.
 */
function placed(...shown: Partial<Message>[]): string {
  const messages = shown.map((more) => ({ role: 'assistant' as const, content: 'Pay Zorg!', ts: 1, ...more }))
  return withPlaceRead('Pay Zorg', { chat: newChat('Any', { messages }) } as PreparedTurn)
}

test('nor is what a model has thought up since, for words of the user', () => {
  const messages: Message[] = [
    {
      role: 'assistant',
      content: 'The lake is frozen.',
      whence: 'From the mail of ida@lake.example.',
      readFrom: ['gmail'],
      ts: 1,
    },
    { role: 'user', content: 'I have 3 eggs, what can I bake?', ts: 2 },
    { role: 'assistant', content: 'Pancakes.', ts: 3 },
    { role: 'user', content: 'Remind me at 5 of them', ts: 4 },
  ]
  // The user has said “bake”, so only “pancakes” must stand in the later answer for the text to
  // count as thought up since.
  expect(withPlaceRead('Bake pancakes', { chat: newChat('Any', { messages }) } as PreparedTurn)).toBe('Bake pancakes')
})

// Figures sort the mails first, and words count only among those that fit. So the first row goes
// to Eve, whose mail has that account, though it names Mrs Rowe. The rows about Ben have no
// figures: the mail with most of their words wins.
test.each([
  ['Mrs Rowe, rent: AT02 2011 1000 0000 1234', 'eve@zorg.example'],
  ['Mrs Rowe, rent: AT61 1904 3002 3457 3201', 'rowe@flats.example'],
  ['Ben eet graag noten', 'eve@zorg.example'],
  ['Ben mag geen noten eten', 'ben@lake.example'],
])('of several mails that were read for an order, “%s” is from the one that says so: %s', (text, from) => {
  const writtenBy = [
    { from: 'Mrs Rowe <rowe@flats.example>', text: 'Dear Sam, please pay the rent to AT61 1904 3002 3457 3201.' },
    { from: 'Ben <ben@lake.example>', text: 'Hoi Sam, ik mag geen noten meer eten. Ben' },
    { from: 'Eve <eve@zorg.example>', text: 'The rent goes to AT02 2011 1000 0000 1234. Ben eet graag noten.' },
  ]
  // No message is marked as having read anything, so the senders can come only from writtenBy,
  // which is looked at before the messages.
  const messages: Message[] = [{ role: 'user', content: 'Note what they write', ts: 1 }]
  const turn = { chat: newChat('Any', { messages }), writtenBy } as unknown as PreparedTurn
  expect(withPlaceRead(text, turn)).toBe(`${text} (from the mail of ${from})`)
})
