/*
 * Renders chat messages that carry a browser task or a page that was read, and compares the words
 * found in the markup with expected lists. `beforeEach` resets the state and puts two functions on
 * `late`, which the card code asks when a row is rendered. The helpers build partial records, so a
 * case names just the fields it is about.
 */
import { beforeEach, expect, test } from 'vitest'
import type { BrowserTask } from '#chats/browser-cards'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { rowOf, says, showChat, showMessage, wordsOf } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

let isOpen: boolean

beforeEach(() => {
  freshState()
  isOpen = true
  const open = () => undefined
  Object.assign(late, {
    // Reads `isOpen` when it is called: the button cases set the variable after this hook has run
    // and before the row is rendered.
    lvTaskReopenable32: () => isOpen,
    lvSecureStoreOpen170: open,
  })
})

const show = (more: Partial<Message>) => showMessage(says('assistant', 'Hi', more))
/**
 * Without a host the task piece yields null and no card is rendered.
 */
const task = (more: Partial<BrowserTask>): Partial<Message> => ({ lvTask: { host: 'shop.example', ...more } })
/**
 * `goals(8, 6)` makes G1 to G6 done, G7 and G8 pending. G7 is under way but lies beyond the five
 * rows, so it takes the fifth place from G5, and 8 − 5 leaves "3 more steps".
 */
const goals = (count: number, done: number): BrowserTask['goals'] =>
  Array.from({ length: count }, (_, place) => ({ desc: `G${place + 1}`, state: place < done ? 'done' : 'pending' }))
const result20 = { verified: true }

test.each<[string, Partial<BrowserTask>, string[]]>([
  [
    'the goal under way is in view, however far down',
    { status: 'working', goals: goals(8, 6) },
    ['✓ G1', '✓ G2', '✓ G3', '✓ G4', '⟳ G7', '• …and 3 more steps'],
  ],
  [
    'nothing is under way in a task that is over',
    { status: 'completed', goals: goals(7, 5) },
    ['✓ G1', '✓ G2', '✓ G3', '✓ G4', '✓ G5', '• …and 2 more steps'],
  ],
  [
    'a result and the latest lines',
    { result20: { verified: false }, lines: ['1', '2', '3', '4', '5', '6', '7'] },
    ['Not verified — the result could not be confirmed', '2', '3', '4', '5', '6', '7'],
  ],
  ['a result that was checked', { result20 }, ['✓ Verified on shop.example']],
])('%s', (_, more, lines) => {
  expect(wordsOf(show(task(more)), '.trail-line')).toEqual(lines)
})

// The last line, "Completed", is dropped because the task is told. `ofTask` has to equal the key
// of the task's message, or nothing is shown below the answer.
test('the steps below an answer don’t repeat how they have ended, which stands on their card', () => {
  const more = task({ status: 'completed', isTold: true, lines: ['Planning the steps…', 'Completed'] })
  const done = says('assistant', '', more)
  const told = says('assistant', 'At 8:10', { ofTask: done.id20!, details: { title: 'How I did it', text: '' } })
  showChat([done, told])
  expect(wordsOf(rowOf(told), '.trail-line')).toEqual(['Planning the steps…'])
})

// The expected order is that of the markup: the secure store's "Add" precedes the task's buttons,
// and "Close browser" comes last, since it sits in the hidden menu panel after them.
test.each<[string, Partial<BrowserTask>, boolean, string[]]>([
  [
    'that needs the user, with a saved login',
    { status: 'needs-you', canVault: true },
    true,
    ['…', 'Sign in with saved login', "I've done it — continue", 'Close browser'],
  ],
  [
    'in the user’s own browser',
    { status: 'needs-you', canVault: true, mcMode19: true },
    true,
    ['…', "I've done it — continue", 'Close browser'],
  ],
  [
    'before a sign-in without a saved login',
    { status: 'needs-you', wallKind77: 'sign-in', wallHost: 'login.example' },
    true,
    ['Add', '…', "I've done it — continue", 'Close browser'],
  ],
  ['that is over', { status: 'completed', result20, ended: true }, false, ['Build from this', 'Save as document']],
  ['that never reached the own browser', { status: 'failed', mcFailed19: true }, false, ['Switch to Vexora’s browser']],
])('the buttons of a task %s', (_, more, canReopen, buttons) => {
  isOpen = canReopen
  expect(wordsOf(show(task(more)), '.bw-task-trail button')).toEqual(buttons)
})

test.each<[Message['browse91'], string[]]>([
  [{ url: 'https://www.news.example/a', title: 'News' }, ['News', 'www.news.example · read in the browser']],
  [
    { url: 'https://a.example', state: 'consent_wall' },
    ['a.example', 'a.example · consent page · read in the browser'],
  ],
  [{ url: 'nowhere' }, ['Web page', '· read in the browser']],
])('a page that was read: %o', (browse91, words) => {
  const row = show({ browse91: { ...browse91, shot: 'https://stranger.example/x.png' } })
  expect(wordsOf(row, '.browser-card strong, .browser-card .card-note')).toEqual(words)
  const opens = row.querySelector<HTMLElement>('[data-lv-open]')
  // "nowhere" can't be parsed, so it has no host and its card no buttons: both sides are
  // undefined.
  expect(opens?.dataset.lvOpen).toBe(URL.canParse(browse91!.url!) ? browse91!.url : undefined)
  // A picture from anywhere else would tell a stranger that the chat is open.
  expect(row.querySelector('.browse-shot91')).toBeNull()
})
