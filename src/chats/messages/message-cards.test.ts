/*
 * Checks the cards of a message by rendering rows into a document and reading their words, or by
 * pressing their buttons and looking at what follows. A table covers the cards that depend on
 * nothing but the fields of one message; the tests after it need a whole chat, a press or a wait.
 * Questions are put with `askOnce74`, whose promise is kept aside until a button, a submit or a
 * broadcast from elsewhere settles it. Each test begins with a fresh state, since chats, the
 * composer and `late` are shared. The last one reads the style sheets from disk instead.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { askOnce74 } from '#chats/ask-once'
import { renderMessages } from '#chats/messages/message-list'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { press, rowOf, says, showChat, showMessage, wordsOf } from '../../../tests/support/conversation'
import { deviceWith } from '../../../tests/support/device'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

/**
 * The fields come first because most cases differ in those alone; the text matters only where a
 * card stands in it or repeats it.
 */
const answer = (more: Partial<Message>, content = 'Yes.') => says('assistant', content, more)

// The columns are a name, the fields of the answer, a selector and the words expected there. An
// empty list expects no words at all. The first and the fourth case belong together: zero rounds
// still name the team, while a missing count shows no badge.
test.each<[string, Partial<Message>, string, string[]]>([
  ['no revision', { teamRounds: 0 }, '.badge', ['Team of 3']],
  ['one revision', { teamRounds: 1 }, '.badge', ['Team of 3 · 1 revision']],
  ['two revisions', { teamRounds: 2 }, '.badge', ['Team of 3 · 2 revisions']],
  ['no team', {}, '.badge', []],
  [
    'a password that the page no longer knows',
    { sensitive40: { kind: 'password' } },
    '.cards',
    ['This password is no longer available here — generate a new one and copy it while this chat is open.'],
  ],
  [
    'commands with and without an exit code',
    { terminal: [{ cmd: 'ls', out: 'a', code: 0 }, { cmd: 'true' }] },
    '.terminal > *',
    ['Terminal output', '$ ls', 'a [exit 0]', '$ true', '(no output)'],
  ],
  [
    'pages of one site alone',
    { sources: [{ url: 'https://shop.example/a' }, { url: 'https://shop.example/b' }] },
    '.cards',
    ['Web results · shop.example'],
  ],
  [
    'whose mail it tells',
    { whence: 'From the mail of a\\_b@lake.example.' },
    '.cards',
    ['From the mail of a_b@lake.example.'],
  ],
  ['a running shell', { session84: { node: 'n1' } }, '.cards', ['Shell on n1 — running.']],
  [
    'a stopped shell',
    { session84: { node: 'n1', nodeLabel: 'node-2', cwd: '/work', running: false } },
    '.cards',
    ['Shell on node-2 — /work — stopped.'],
  ],
  [
    'a shell on another box',
    { session84: { node: 'n1', nodeLabel: 'node-2', cwd: '/work', restarted: true } },
    '.cards',
    ['The shell restarted on a new box — anything that was running did not survive. Now on node-2 — /work.'],
  ],
  [
    'a choice about something with a subject',
    {
      confirm74: {
        id: 'a',
        text: '',
        buttons: [{ id: 'x', label: 'Send it' }],
        resolved: 'x',
        fields: { subject: 'Hello' },
      },
    },
    '.cards',
    ['You chose: Send it — “Hello”'],
  ],
  [
    'a choice that no button had',
    { confirm74: { id: 'a', text: '', buttons: [{ id: 'x', label: 'Send it' }], resolved: 'deny' } },
    '.cards',
    ['You chose: deny'],
  ],
  [
    'a letter without a title',
    { letter104: { body: 'Dear **Ann**', signoff: 'Bob' } },
    '.letter > *',
    ['Letter', 'Dear Ann', 'Bob'],
  ],
  ['a letter without words', { letter104: { title: 'To Ann', body: ' ' } }, '.cards', []],
  ['a code that was taken', { codeWait74: { done: true } }, '.cards', []],
  [
    'a key that is gone',
    { vaultKeyCard87: { ref: 'r', modelId: 'm-1', done: true, removed: true } },
    '.cards',
    ['The key for m-1 is removed.'],
  ],
  [
    'a translation that needed none',
    { translation20: { text: 'Oui', lang: 'xx', same: true } },
    '.translation > *',
    ['This is already in xx.'],
  ],
  [
    'a translation is read like its answer',
    { translation20: { text: '**Oui**\n\n- `non`', lang: 'fr' } },
    '.translation strong, .translation li > code',
    ['Oui', 'non'],
  ],
  [
    'links of others say where they lead in a letter and in a translation, too',
    {
      knownLinks: [],
      letter104: { body: '[Your bank](https://evil.example)' },
      translation20: { text: '[Deine Bank](https://evil.example)', lang: 'de' },
    },
    '.letter .reading p, .translation .reading p',
    ['Your bank (https://evil.example)', 'Deine Bank (https://evil.example)'],
  ],
])('%s', (_, more, selector, words) => {
  // The whole list is compared, so a word too many fails just as one too few does.
  expect(wordsOf(showMessage(answer(more)), selector)).toEqual(words)
})

test('next steps show on the last answer alone, and a card of them takes the place of the suggestions', async () => {
  // Each entry meets another limit. The first label is cut from 100 characters to 80, the second
  // falls out because its prompt has 2 characters and 3 are needed, and the fourth isn't looked
  // at: the first three are taken before the short ones are dropped, so it doesn't move up.
  const actions = [
    { label: 'L'.repeat(100), prompt: 'Do it' },
    { label: 'Two', prompt: 'xx' },
    { label: 'Three', prompt: 'Go on' },
    { label: 'Four', prompt: 'More' },
  ]
  // A title of one space is empty once trimmed, so the default title is expected.
  const offers = answer({ answerCard26: { title: ' ', actions }, suggestions: ['Ask more'] })
  const row = showMessage(offers)
  expect(wordsOf(row, '.card-title, [data-sugg]')).toEqual(['Suggested next steps', 'L'.repeat(80), 'Three'])
  // The very same message is shown again, now with others after it, and loses its offers.
  showChat([offers, says('user', 'And?'), answer({})])
  expect(wordsOf(rowOf(offers), '[data-sugg]')).toEqual([])
  // A card without usable actions shows nothing, and the suggestions don't step in for it.
  expect(
    wordsOf(showMessage(answer({ answerCard26: { actions: [] }, suggestions: ['Ask more'] })), '[data-sugg]'),
  ).toEqual([])
  // Awaited before the row is drawn, so that the German words are there when the title is looked
  // up.
  await readyToSay({ tongue: 'de' })
  const next = answer({ answerCard26: { title: 'Try one of these', actions } })
  showChat([says('user', 'Was koche ich heute mit den Kindern?'), next])
  expect(wordsOf(rowOf(next), '.card-title')).toEqual(['Wie wäre es damit?'])
})

test('a suggestion fills the composer, and an option sends its exact words without touching it', () => {
  const sent: unknown[] = []
  // Stands in for sending and notes the arguments. `void` makes it resolve to nothing instead of
  // the new length of the list.
  late.sendText = async (...order) => void sent.push(order)
  // Six options, the second of them blank. The first five are taken, then the blank one is
  // dropped, which leaves the places 0, 2, 3 and 4: the numbers keep their gap. The spaces around
  // each text must be gone when it is sent.
  const options = ['One', '', 'Three', 'Four', 'Five', 'Six'].map((label) => ({
    label,
    text: label && ` say ${label} `,
  }))
  const message = answer({ suggestions: ['Ask more'], options104: { options } })
  const { id } = showChat([message])
  const places = Array.from(
    rowOf(message).querySelectorAll<HTMLElement>('[data-opt104]'),
    ({ dataset }) => dataset.opt104,
  )
  expect(places).toEqual(['0', '2', '3', '4'])
  press(rowOf(message), '[data-sugg]')
  const composer = document.querySelector<HTMLTextAreaElement>('#promptInput')!
  expect([composer.value, document.activeElement, sent]).toEqual(['Ask more', composer, []])
  // Focus is taken away first; otherwise the last check could pass on the focus left over from the
  // suggestion.
  composer.blur()
  deviceWith('(hover: hover) and (pointer: fine)')
  press(rowOf(message), '[data-opt104="2"]')
  expect([composer.value, document.activeElement, sent]).toEqual(['Ask more', composer, [['say Three', id]]])
})

test('the card of an archive stands where the text names it, else below the text', () => {
  const zip = { zipName: 'site.zip' }
  // The mark stands twice, so two cards are expected in the text and none below it.
  const placed = showMessage(answer(zip, 'First\n\n[[ZIP]]\n\nthen [[ZIP]] again.'))
  expect([
    placed.querySelectorAll('.text .file-card').length,
    placed.querySelectorAll('.cards .file-card').length,
  ]).toEqual([2, 0])
  expect(showMessage(answer(zip, 'Done')).querySelectorAll('.cards .file-card')).toHaveLength(1)
  // With no archive to show, the mark stays in the text as it was written.
  expect(wordsOf(showMessage(answer({}, 'Left [[ZIP]]')), '.text')).toEqual(['Left [[ZIP]]'])
})

test('sorting a message shows what it came to, and where it could not settle', () => {
  // Close shares leave a question unsure: 0.55 against 0.45, or 0.4 against 0.36. Shares outside 0
  // to 1 are given on purpose and still name a winner. Four verdicts are expected for three
  // entries, as a question without shares comes out unsure, too. The time of 2345 ms is shown as
  // 2.3 seconds.
  const questions = {
    reply: { yes: 0.55, no: 0.45 },
    kind: { question: 0.4, instruction: 0.36, statement: 0.2, greeting: 0.04 },
    urgency: { high: 2, low: -1 },
  }
  const row = showMessage(answer({ decision158: { questions, elapsedMs: 2345 } }, ''))
  expect(wordsOf(row, '.decision strong')).toEqual(['Unsure', 'Unsure', 'High', 'Unsure'])
  expect(wordsOf(row, '.decision > p')).toEqual([
    'It couldn’t settle on one. Here is how it leaned.',
    'Sorted in 2.3s. It sorts messages; it doesn’t reply to them.',
  ])
})

test('a question is answered with what stands in its fields; one that nobody waits for any more has expired', async () => {
  const buttons = [{ id: 'send', label: 'Send' }]
  const chat = showChat([])
  // The promise isn't awaited yet, since it settles only after the press below; waiting here would
  // never end. The question reaches the chat a little later, hence the wait for its row.
  const answered = askOnce74(chat, { buttons, editable: [{ id: 'to', value: 'Ann' }] })
  await vi.waitFor(() => expect(rowOf(chat.messages[0]!)).not.toBeNull())
  const row = rowOf(chat.messages[0]!)
  // Setting the value from code fires no input event, so this shows that the press reads the field
  // as it stands.
  row.querySelector<HTMLInputElement>('[data-confirm74-field]')!.value = 'Bob'
  press(row, '[data-choice74]')
  expect(await answered).toEqual({ choice: 'send', fields: { to: 'Bob' } })

  // This card was not put by `askOnce74`, so no promise waits for its answer.
  const former = answer({ confirm74: { id: 'ask', text: '', buttons, editable: [] } })
  press(showMessage(former), '[data-choice74]')
  // Another tab might have waited for it.
  const over = ['This question has expired — ask again if you still want it.']
  // More than the single second that `waitFor` grants by default.
  await vi.waitFor(() => expect(wordsOf(rowOf(former), '.cards')).toEqual(over), 3000)
})

test('what is put right in a question is still there after a look at another chat, and Enter keeps it', async () => {
  const ask = {
    kind: 'keep-read',
    buttons: [{ id: 'yes', label: 'Keep it' }],
    editable: [{ id: 'when', value: 'at 5' }],
  }
  const chat = showChat([])
  const answered = askOnce74(chat, ask)
  await vi.waitFor(() => expect(rowOf(chat.messages[0]!)).not.toBeNull())
  // The field is looked up anew at each use, because an element found earlier may not survive the
  // next rendering.
  const field = () => rowOf(chat.messages[0]!).querySelector<HTMLInputElement>('[data-confirm74-field]')!
  field().value = 'at 6'
  // Typing would fire this event, an assignment from code doesn't. Without it nothing would notice
  // the new value before the chat is left.
  field().dispatchEvent(new Event('input', { bubbles: true }))
  showChat([])
  // Puts the first chat back as the current one, for the rendering that follows.
  Object.assign(state, { currentChatId: chat.id, chats: { [chat.id]: chat } })
  renderMessages()
  expect(field().value).toBe('at 6')
  // Enter in a field makes the browser click the submit button of the form, so this click stands
  // for it.
  field().form!.querySelector<HTMLElement>('[type="submit"]')!.click()
  expect(await answered).toEqual({ choice: 'yes', fields: { when: 'at 6' } })
})

test('whoever is asked whether a pasted text is their own wish is led to a no', () => {
  const buttons = [
    { id: 'yes', label: 'Do it' },
    { id: 'no', label: 'Don’t' },
  ]
  // Returns the words of the highlighted button. For a kind that begins with "pasted" that is the
  // last of the two, for the other kind the first.
  const advised = (kind: string) =>
    showMessage(answer({ confirm74: { id: kind, kind, buttons } })).querySelector('.primary')?.textContent
  expect([advised('pasted-order'), advised('note-trash105')]).toEqual(['Don’t', 'Do it'])
})

test('what waits in one tab is answered in any', async () => {
  const chat = showChat([])
  const answered = askOnce74(chat, { buttons: [{ id: 'send', label: 'Send' }] })
  const { id } = (await vi.waitUntil(() => chat.messages[0]?.confirm74))!
  const other = new BroadcastChannel('vexora-asks')
  // A channel doesn't hear its own messages, but another one of the same name does, even in the
  // same page. So a second object can play the other tab.
  other.postMessage({ id, choice: 'send', fields: {} })
  // A question without fields resolves to the bare choice, where one with fields gives an object.
  expect(await answered).toBe('send')
  // An open channel can keep the process from ending.
  other.close()
})

test('nothing in an answer has the broad edge of what the app says itself', () => {
  // The folders are relative, so the tests have to be started from the root of the project.
  const styles = ['src', 'web'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).flatMap((file) =>
      file.endsWith('.css') ? readFileSync(`${folder}/${file}`, 'utf8') : [],
    ),
  )
  // Collects the selector of each rule whose `border-inline-start` doesn't begin with one digit
  // and `px`. A border of `3px` is passed over, one that begins with a variable is caught. Leading
  // spaces are allowed, so nested rules count as well.
  const edged = styles.flatMap((text) =>
    Array.from(text.matchAll(/^ *([^\n{}]+) \{([^{}]*border-inline-start: (?!\dpx))/gm), ([, named]) => named),
  )
  // That class belongs to what the app states from its own record. A second selector here would
  // let something else look like it.
  expect(edged).toEqual(['.by-record'])
})
