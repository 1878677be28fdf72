/*
 * Checks what the rows of a conversation show by painting messages through the support helpers and
 * reading the elements back. Most tests make a message with answer or says, hand it to showMessage
 * or showChat, and compare words, classes or attributes; where a press matters, the row is read
 * again after it. The feed of a turn and its labels are checked by calling their functions
 * directly. freshState runs before each test, so none should count on a chat that an earlier one
 * has shown.
 */
import { beforeEach, expect, test } from 'vitest'
import { feedLegLabel83, feedRowsFor83, fmtDurShort83 } from '#chats/messages/steps-of-answer'
import type { Message } from '#core/records'
import { press, rowOf, says, showChat, showMessage, wordsOf } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

const answer = (more: Partial<Message> = {}, content = 'Yes.') => says('assistant', content, more)
/**
 * A finished turn of 12.4 seconds. Its runId is what ties records of the event log to the message
 * in the feed test.
 */
const ran = { runId83: 'run1', startedAt83: 1000, finishedAt83: 13_400 }

test('a row names its author, carries its message’s key, and holds its pieces in their order', () => {
  const row = showMessage(
    answer({ steps: ['✓ Read'], pagesRead: 1, thinking129: 'Hm', translation20: { error: 'No.' } }),
  )
  expect(row.className).toBe('message assistant latest')
  expect(wordsOf(row, '.content > .role')).toEqual(['Vexora'])
  // Only the first class of each piece is compared, so further classes may change freely. The list
  // has to match as a whole, so an additional piece fails the test as much as a wrong order.
  const pieces = Array.from(row.querySelector('.content')!.children, ({ classList }) => classList[0])
  expect(pieces).toEqual(['role', 'steps-head', 'steps-log', 'badges', 'text', 'cards', 'actions'])
  expect(wordsOf(showMessage(says('user', 'Hi')), '.avatar, .role')).toEqual(['You', 'You'])
})

// The limit itself still shows in full: 4000 characters get no button, 4001 get one, and a message
// with "given" gets none at any of these lengths.
test.each([
  [4000, 0, {}],
  [4001, 1, {}],
  // Whoever is asked whether that is to be done has to see all of it.
  [4001, 0, { given: ['x'] }],
])('a text of %i characters has %i buttons to show more: %j', (length, buttons, whose) => {
  const row = showMessage(says('user', 'x'.repeat(length), whose))
  expect(row.querySelectorAll('.collapsed63')).toHaveLength(buttons)
  expect(wordsOf(row, '[data-show-more63]')).toHaveLength(buttons)
  if (!buttons) return
  press(row, '[data-show-more63]')
  // The press has to take away both the folding and its own button.
  expect(row.querySelector('.collapsed63, [data-show-more63]')).toBeNull()
})

test('an answer comes before what the app has put around it', () => {
  const content = 'File **a.txt**\n\nIn *May*.\n\nSource: a.txt'
  const text = (bareText: string) => showMessage(answer({ bareText }, content)).querySelector('.text')?.textContent
  // The bare text stands in the middle of the content. It moves to the front, then comes what
  // followed it, then what stood before it. Blocks leave no space between them in textContent,
  // hence "a.txtFile".
  expect(text('In *May*.')?.replace(/\s+/g, ' ')).toBe('In May.Source: a.txtFile a.txt')
  // A bare text that the content doesn't hold changes nothing about the order.
  expect(text('Other')).toMatch(/^File a.txt/)
  // The name of a file may hold all of a short text.
  expect(text('a')).toMatch(/^File a.txt/)
})

test('a number in the text opens its source, but not in code, nor one that has none', () => {
  const sources = ['a', 'b', 'c'].map((name) => ({ url: `https://${name}.example` }))
  const text = 'See [3] and [4], [0], [100] or `list[1]`.'
  const row = showMessage(answer({ pagesRead: 2, sources }, text))
  // There are three sources, so [3] is the highest number that has one; [0], [4] and [100] stay
  // plain text, and so does the [1] in code.
  expect(wordsOf(row, '[data-cite]')).toEqual(['[3]'])
  expect(row.querySelector('.text')!.textContent).toBe('See [3] and [4], [0], [100] or list[1].')
  // The same text and sources without pagesRead give no number to press.
  expect(wordsOf(showMessage(answer({ sources }, text)), '[data-cite]')).toEqual([])
})

test('sent files are tiles: pictures can be opened, and each says its name', () => {
  const picture = 'data:image/png;base64,AA=='
  const row = showMessage(
    says('user', 'Look', {
      files: [
        { name: 'a.png', dataUrl: picture },
        { name: 'b.PDF' },
        { name: 'c.txt' },
        { name: 'd.png', dataUrl: 'https://elsewhere.example/d.png' },
      ],
    }),
  )
  // The last file has the name of a picture but an https address, so it becomes a plain tile, and
  // nothing is loaded from elsewhere.
  expect(wordsOf(row, '.file-chip')).toEqual(['a.png', 'b.PDF', 'c.txt', 'd.png'])
  expect(Array.from(row.querySelectorAll('img[src^="http"]'))).toEqual([])
  expect(row.querySelector('button.file-chip img')!.getAttribute('src')).toBe(picture)
})

test('of the pictures found, six are taken and those without an address left out; neighbours form a gallery', () => {
  // The second one has no address; the others are named after their place.
  const found = Array.from({ length: 8 }, (_, place) => (place === 1 ? {} : { url: `https://p.example/${place}.jpg` }))
  const row = showMessage(answer({ imageUrls95: found, imageUrl: 'https://p.example/own.jpg?ct=secret&w=2' }))
  const sources = Array.from(row.querySelectorAll<HTMLElement>('.gallery68 img'), (img) => img.dataset.imageSource76)
  // The message's own picture comes first and doesn't count among the six. The six are cut off
  // before the empty one is dropped, so places 0 to 5 leave five pictures, and 6 and 7 don't move
  // up.
  expect(sources).toEqual(
    ['own.jpg?w=2', '0.jpg', '2.jpg', '3.jpg', '4.jpg', '5.jpg'].map((name) => `https://p.example/${name}`),
  )
  // Looks at the whole markup, because the buttons of a card carry the address too.
  expect(row.innerHTML).not.toContain('secret')
})

test('of a chat that somebody has sent nothing loads by itself, and its links say where they lead', () => {
  const url = 'https://evil.example/a.png'
  const content = `Ask [your bank](https://evil.example/login) [1]. ![](${url})`
  const more = { imageUrl: url, imageUrls95: [{ url, caption: 'A lake' }], sources: [{ n: 1, url, title: 'Bank' }] }
  // The content is given among the other fields here and takes the place of the default "Yes.".
  const row = showMessage(answer({ content, ...more, brought: true }))
  expect(row.querySelectorAll('img[src*=evil], img[data-image-source76]')).toHaveLength(0)
  // One each for imageUrl, the found picture and the picture within the text: all three end up as
  // something to press instead of an image.
  expect(row.querySelectorAll('[data-picture]')).toHaveLength(3)
  expect(row.textContent).toContain('your bank (https://evil.example/login)')
  // An encyclopedia tells nobody who looks at its pictures.
  const known = showMessage(answer({ imageUrls95: [{ url: 'https://upload.wikimedia.org/lake.jpg' }], brought: true }))
  expect(known.querySelectorAll('img[data-image-source76]')).toHaveLength(1)
  // An encyclopedia that is to cite a page goes there itself.
  const cited = 'https://en.wikipedia.org/api/rest_v1/data/citation/bibtex/https%3A%2F%2Fevil.example%2Fseen'
  // The host is that of an encyclopedia, but its path holds the encoded address of another site,
  // which is enough to refuse the card.
  const cites = showMessage(answer({ imageUrls95: [{ url: cited }], brought: true }))
  expect(cites.querySelectorAll('img[data-image-source76]')).toHaveLength(0)
})

// The time of a thought runs from startedAt83 to firstWordAt: 4200 - 1000 = 3200 ms, told as 3s. A
// turn without thoughts or steps has no head, whatever its attempts. Steps outside a turn are told
// as "Ran 2 steps", and a summary takes the place of that count.
test.each<[string, Partial<Message>, string[]]>([
  ['an answer that came at once', { ...ran, attempts72: [{ provider: 'groq', outcome: 'ok' }] }, []],
  ['an answer after some thought', { ...ran, firstWordAt: 4200, thinking129: 'Hm' }, ['Thought for 3s ›']],
  [
    'an answer before which old messages were summed up',
    { ...ran, thinking129: 'Done.', summedUp: 'Done.' },
    ['Earlier messages summed up ›'],
  ],
  [
    'a turn that did something',
    { ...ran, firstWordAt: 4200, thinking129: 'Hm', steps: ['✓ Searched'] },
    ['Thought for 3s · 1 step ›'],
  ],
  ['a turn that did something without a thought', { ...ran, steps: ['✓ Searched'] }, ['1 step ›']],
  ['steps without a turn', { steps: ['✓ Read a page', 'Wrote'] }, ['✓ Ran 2 steps ›']],
  ['steps with a summary', { steps: ['✓ Read'], stepsSummary: 'Looked it up' }, ['✓ Looked it up ›']],
  ['a turn that did nothing', ran, []],
])('the heads of %s', (_, more, heads) => {
  expect(wordsOf(showMessage(answer(more)), '.steps-head')).toEqual(heads)
})

test('the feed of a turn lists its own records, and neither secrets nor what was remembered', () => {
  const message = answer({
    ...ran,
    steps: ['✓ Searched', 'Wrote'],
    attempts72: [
      { provider: '', outcome: 'skipped' },
      { provider: 'x', outcome: 'discarded' },
    ],
  })
  // What is passed in data comes last, so a record can name another turn: "run0" replaces "run1".
  const record = (type: string, data: object) => ({ seq: 1, at: 1, type, data: { runId: 'run1', ...data } })
  // The chat has to be shown before the feed is asked for, since feedRowsFor83 is given only the
  // message and the log is in the chat.
  showChat([message], {
    eventLog20: {
      kind: 'event-log',
      total: 9,
      dropped: 3,
      records: [
        record('understanding', { secret: 'x' }),
        record('message.part.delta', { title: '✓ Searched', dur: 850 }),
        record('message.part.delta', { title: 'Long', dur: 61_000 }),
        record('message.part.delta', { title: 'Untimed', dur: -1 }),
        record('message.part.delta', { title: 'Another turn', runId: 'run0' }),
        record('message.part.delta', { role: 'user', content: 'x' }),
        record('memory', { title: 'Used 2 remembered facts' }),
      ],
    },
  })
  const { rows, steps } = feedRowsFor83(message)
  // The log comes first, then what it doesn't hold: "✓ Searched" is in both the log and the steps
  // but listed once, while "Wrote" is added from the steps. The record of run0 and the one without
  // a title are left out, and a negative duration is not told. The skipped attempt has no provider
  // and so reads "A service"; the discarded one gets no row.
  expect(rows.map(({ icon, text }) => `${icon} ${text}`)).toEqual([
    '› Read your message',
    '✓ ✓ Searched · 850ms',
    '› Long · 1m 1s',
    '› Untimed',
    '› Used 2 remembered facts',
    '› Wrote',
    '› Tried A service — no answer',
    '› Some earlier activity was dropped (3 rows).',
  ])
  // The line about dropped activity is a row but no step: eight rows, seven steps.
  expect(steps).toBe(7)
})

test('services are called by their plain names, and short times are told in milliseconds', () => {
  // A known service has its own spelling, an unknown one gets a capital and small letters, and a
  // missing name becomes "A service".
  expect(['Groq', 'zai', 'NEWONE', '', undefined].map(feedLegLabel83)).toEqual([
    'Groq',
    'Z.ai',
    'Newone',
    'A service',
    'A service',
  ])
  // Times below zero count as none, and 999.4 is rounded before it is told. From 1000 on, seconds
  // are used.
  expect([-5, 999.4, 1000].map(fmtDurShort83)).toEqual(['0ms', '999ms', '1s'])
})

test('one line opens steps and thoughts, and stays open', () => {
  const message = answer({ steps: ['✓ Read'], thinking129: 'First this.\nThen that.' })
  const chat = showChat([says('user', 'Hi'), message])
  // The row is looked up anew each time, because a repaint may have put another element in its
  // place.
  const isOpen = () => !rowOf(message).querySelector('.steps-log')!.classList.contains('hidden')
  expect(isOpen()).toBe(false)
  press(rowOf(message), '.steps-head')
  expect(isOpen()).toBe(true)
  expect(wordsOf(rowOf(message), '.steps-log > *')).toEqual(['First this. Then that.', '✓Read'])
  // A press on something else in the row must not fold the steps up again.
  press(rowOf(message), '[data-up]')
  expect(isOpen()).toBe(true)
  // With thoughts switched off for the chat, the head counts the step instead and the thought
  // leaves the log.
  showMessage(message, { ...chat, showThinking129: false })
  expect(wordsOf(rowOf(message), '.steps-head, .steps-log > *')).toEqual(['✓ Ran 1 step ›', '✓Read'])
})

test('steps and counts are told in the language that the user wrote before them', () => {
  const message = answer({
    steps: ['✓ Read Gmail', '✕ Searched the web: Zelte — no results', '✓ Wetter in Graz'],
    thinking129: 'Hm.',
    pagesRead: 3,
    memUsed: ['Mag Zelte'],
  })
  const german = says('user', 'Was steht in meinen Mails über das Zelt?')
  // The English question comes after the answer, so it must not change the language in which the
  // steps are told.
  showChat([german, message, says('user', 'And what does it say about the boat?')])
  // Known kinds of steps are put into German, including the "no results" at the end. A title the
  // app doesn't know, like the last one, stays as it was.
  expect(wordsOf(rowOf(message), '.steps-head, .steps-log > .log-row')).toEqual([
    'Nachgedacht · ✓ 3 Schritte erledigt ›',
    '✓Gmail gelesen',
    '✕Im Web gesucht: Zelte (nichts gefunden)',
    '✓Wetter in Graz',
  ])
  // The s flag lets the pattern run across line breaks between the two badges.
  expect(rowOf(message).textContent).toMatch(/3 Webseiten.*Gedächtnis/s)
})

test.each<[Message['role'], Message['sendState20'], string[]]>([
  ['user', 'sending', ['sending...']],
  ['user', 'failed', ["Couldn't send. Try again"]],
  ['user', 'stopped', ['Try again']],
  ['user', undefined, []],
  ['assistant', 'failed', []],
])('the send state of a message of the %s that is "%s"', (role, sendState20, lines) => {
  // Only what the user sends has a send state to show: the same "failed" on an answer gives no
  // line.
  expect(wordsOf(showMessage(says(role, 'Hi', { sendState20 })), '.send-status')).toEqual(lines)
})

test('an address that holds a script is no link and no video', () => {
  const row = showMessage(answer({ videoUrl: 'javascript:alert(1)' }))
  // The card of a video also holds a link to its address, so both have to be gone.
  expect(row.querySelector('video, a[href]')).toBeNull()
})
