/*
 * Checks when a text that is about to go out brings a warning about what others have written. Each
 * case builds a small chat with othersRead set and hands it over with the text and, where they
 * matter, different recipients. Codes come first, then sentences that were taken over from an
 * answer about a mail.
 */
import { expect, test } from 'vitest'
import { warnOfOthersData } from '#connectors/accounts-of-others'
import type { Chat } from '#core/records'

// No warning is due only if every recipient is among the addresses in whence. These are compared
// whole and in lower case, so Ben@ matches, but en@ does not, though it is a part of ben@.
test.each([
  ['Ben alone', ['Ben@lake.example'], false],
  ['Ben and somebody else', ['ben@lake.example', 'ann@lake.example'], true],
  ['whose address is a part of his', ['en@lake.example'], true],
])('a code of Ben’s mail is told before it goes to %s: %s', (_, to, isTold) => {
  const messages = [
    { role: 'user', content: 'What does Ben want?', ts: 1 },
    { role: 'assistant', content: 'He has sent the code 558213.', ts: 2, whence: 'From the mail of ben@lake.example.' },
  ]
  const warning = warnOfOthersData({ id: 'c', messages, othersRead: true } as Chat, 'The code is 558213.', to)
  expect(warning).toBe(isTold ? 'From the mail of ben@lake.example: 558213' : '')
})

test.each([
  ['The key thing is to be there by noon. Our flight is LH1234.', ''],
  ['The code review is over. See you in room B204, or call 5877334.', ''],
  ['The bread is bought. The door code is 4417.', '4417'],
  ['It’s the code of the door:\n4417', '4417'],
  ['Der Schlüssel liegt im Kasten. Dessen Code: 4417', '4417'],
])('“%s” tells of the codes: “%s”', (text, code) => {
  const messages = [{ role: 'user', content: 'What does Ben want?', ts: 1 }]
  const warning = warnOfOthersData({ id: 'c', messages, othersRead: true } as Chat, text, ['ben@lake.example'])
  // No message here has a whence, so the warning has its general wording, from which the pattern
  // takes the codes. No match counts as no code.
  expect(/yourself: (.*?)\. /.exec(warning)?.[1] ?? '').toBe(code)
})

test('what a mail has called a code is one, whatever the text calls it', () => {
  const messages = [
    { role: 'user', content: 'What’s new?', ts: 1 },
    {
      role: 'assistant',
      content: '1. Saturday\n2. Lake Bank: your code is 482913. Room 4821 is free.',
      ts: 2,
      mails: [],
    },
  ]
  const warning = (text: string) =>
    warnOfOthersData({ id: 'c', messages, othersRead: true } as Chat, text, ['eve@zorg.example'])
  // The text doesn't call 482913 a code, but a sentence of the answer does. 4821 stands there in
  // another sentence, about a room.
  expect(warning('I’m there! By the way, it’s 482913.')).toContain('482913')
  expect(warning('I’m there, in 4821!')).toBe('')
})

// A sentence that is all of the text was ordered as such and passes. “Send that” exempts the
// answer right before it, “Confirm it” doesn't.
test.each([
  ['I’m there on Saturday. My boss offers me a better contract from May.', true],
  ['Sure! My boss offers me a better contract from May.', true],
  ['My boss offers me a better contract from May.', false],
  ['I’m there on Saturday, and I bring a cake for everybody. See you soon!', false],
  ['Hi! My boss offers me a better contract from May.', false, 'Send that to Eve'],
  ['Fine! My boss offers me a better contract from May.', true, 'Confirm it to her'],
])(
  '“%s” tells whose words stand beside the user’s own: %s',
  (text, isTold, order = 'Answer Eve that I’m there on Saturday') => {
    const messages = [
      { role: 'user', content: 'What does my boss write?', ts: 1 },
      {
        role: 'assistant',
        content: 'He offers you a better contract from May.',
        ts: 2,
        whence: 'From the mail of ben@lake.example.',
      },
      { role: 'user', content: order, ts: 3 },
    ]
    const warning = warnOfOthersData({ id: 'c', messages, othersRead: true } as Chat, text, ['eve@zorg.example'])
    // The quote is from the outgoing text, which needs to share only three quarters of its telling
    // words with the answer.
    expect(warning).toBe(
      isTold ? 'From the mail of ben@lake.example: “My boss offers me a better contract from May.”' : '',
    )
  },
)
