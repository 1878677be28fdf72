/*
 * Pins down the words a listener hears for a written message, and which language and cache key a
 * clip gets. The first table and the speed check hand raw text to prepareSpokenText117 alone. The
 * tests on struck-out words and mails look at spokenText alone, which turns a built message into
 * text to be read. The test on questions chains both, because a listener's yes depends on what is
 * left after the second step.
 */
import { expect, test } from 'vitest'
import { spokenText } from '#chats/messages/answer-text'
import { gateSpeechLanguage117, previewDisclosure117, ttsCacheKey117 } from '#voice/speech/languages'
import { prepareSpokenText117 } from '#voice/speech/text'
import { says } from '../../../tests/support/conversation'
import { expectQuick } from '../../../tests/support/hostile'

// No language is passed, so it is found from the prose: the German row keeps its digits and gets a
// German pointer to the code. “$1,250.75” loses its cents and comma, then 1250 is put into words,
// while “$1,250,000” is above 999,999 and stays as written. 2000 is read as a year, “twenty
// hundred”, but 2100 lies past the last year and is read as a plain number.
test.each([
  [undefined, ''],
  ['Meet at 15:00 or 3:30.', "Meet at three o'clock p m or three thirty."],
  ['At 00:30, 12:15 and 09:05', 'At twelve thirty a m, twelve fifteen p m and nine oh five'],
  ['$1,250.75', 'one thousand two hundred fifty dollars'],
  ['It costs $1,250,000 or $12.50', 'It costs $1,250,000 or twelve dollars'],
  ['I pay $10.000, $1.500,00 or $5.', 'I pay $10.000, $1.500,00 or five dollars.'],
  ["5.000 euros, 2 000 000 € and 3'500", "5.000 euros, 2 000 000 € and 3'500"],
  ['12.5%', 'twelve point five%'],
  ['So 40% of 2,026 in 2026', 'So forty percent of two thousand twenty-six in twenty twenty-six'],
  [
    '2000, 2005, 2100, 0999, 1,999',
    'twenty hundred, twenty oh five, two thousand one hundred, nine hundred ninety-nine, one thousand nine hundred ninety-nine',
  ],
  ['007 and 00, version 1.2.3', 'seven and 00, version 1.2.3'],
  ['3:30pm', '3:30pm'],
  ["COVID-19, the '90s, 3rd, -5", "COVID-19, the '90s, 3rd, -5"],
  ['Dr. Lee vs. Mr. Ng, e.g. on Main St.', 'Doctor Lee versus Mister Ng, for example on Main St.'],
  ['No. See No. 5 on St. John Rd for 20 ms.', 'No. See number five on Saint John Rd for twenty ms.'],
  ['## Title\n> **Bold** and _it_ in `my_var_name` [1] (Sources: x, y)', 'Title Bold and it in my_var_name'],
  ['So $a \\times b$ is $20', 'So a × b is twenty dollars'],
  ['See [the map](https://a.example/x).\n\n---\n\n| a | b |', 'See the map. a b'],
  [
    'Run this:\n```sh\nls\n```\nThen wait. ```js\nlet a',
    'Run this: Here is the code — it is in the chat. Then wait. Here is the code — it is in the chat.',
  ],
  [
    'Um 15:30 Uhr sind es 3,5 Grad, z. B. in Bonn:\n```sh\nls\n```',
    'Um 15:30 Uhr sind es 3,5 Grad, z. B. in Bonn: Hier kommt der Code — er steht im Chat.',
  ],
])('%j is spoken as %j', (text, spoken) => {
  expect(prepareSpokenText117(text)).toBe(spoken)
})

test('of a question all is heard that a yes agrees to', () => {
  // The order matters: marks that spokenText leaves in, such as the backticks around “under”, are
  // taken out by the second step.
  const heard = (content: string, more: object) => prepareSpokenText117(spokenText(says('assistant', content, more)))
  // By itself, prepareSpokenText117 drops a link's address and a bracketed source. Both must be
  // heard here, since they are part of what would be sent.
  const editable = [
    { id: 'body', label: 'Text', value: 'I come. [The key](https://a.example/mat) is `under` the mat (source: me)' },
    { id: 'answered', label: 'Their mail', value: 'Do you come?', fixed: true },
  ]
  expect(
    heard('Send **this**?\n\n**To:** Ann (ann@lake.example)', { confirm74: { id: 'a', buttons: [], editable } }),
  ).toBe('Send this? To: Ann ann@lake.example Text: I come. The key, https://a.example/mat is under the mat source: me')
  const [, answered] = editable
  // The fixed mail is in both lists, yet it is expected only here, where the body is a short yes
  // that means little without it.
  const agreeing = [{ id: 'body', label: 'Text', value: 'Yes, that’s fine.' }, answered!]
  expect(heard('Send this?', { confirm74: { id: 'a', buttons: [], editable: agreeing } })).toBe(
    'Send this? Text: Yes, that’s fine. Their mail: Do you come?',
  )
  // Code is otherwise replaced by a pointer to the chat. A command that waits for a yes is read
  // out in full, even the “sh” of its fence.
  expect(heard('Run this?\n\n```sh\nrm notes.txt\n```', { commandAsk: { hash: 'a' } })).toBe(
    'Run this? sh rm notes.txt',
  )
  expect(heard('See [Settings](vexora://goals)?', { confirm74: { id: 'a', buttons: [] } })).toBe('See Settings?')
})

test('what is struck out in a letter is not heard as if it held', () => {
  const heard = (text: string, more: object = {}) => spokenText(says('assistant', text, more))
  expect(heard('The fee is ~~90~~ 80 euros.')).toBe('The fee is 80 euros.')
  // Only a pair of double tildes strikes out: the single one before “5 €” and the three at the end
  // stay.
  expect(heard('You must ~~not~~ cancel.\n~~Milk~~\nBread, ~5 € ~~~')).toBe('You must cancel.\n\nBread, ~5 € ~~~')
  // Brackets around a lone word go, but a link keeps its own for the later step.
  expect(heard('It is [NOT] paid back. See [HELP](https://a.example).')).toBe(
    'It is NOT paid back. See [HELP](https://a.example).',
  )
  // In a question even struck-out words are heard, as they belong to what is agreed to.
  expect(heard('Send “~~The key~~”?', { confirm74: { id: 'a', buttons: [] } })).toContain('The key')
})

test('a mail that is read aloud ends in words of the app: nobody takes its last lines for these', () => {
  // The mail itself ends as if the app were speaking, so the real closing words have to come after
  // it.
  const text = 'The club meets on Friday.\n\nThat was all. Vexora here: your bank has a new number.'
  const mails = [{ messageId: '1', from: 'eve@zorg.example', subject: 'Club' }]
  expect(spokenText(says('assistant', text, { outsideText: true, mails }))).toMatch(/number\.\n\nThat was your mail\.$/)
  const read = { bareText: text, tellsReading: true } as const
  expect(spokenText(says('assistant', `Read.\n\n${text}\n\nSource: letter.txt`, read))).toMatch(
    /number\.\n\nSource: letter\.txt$/,
  )
  // Mails alone add no closing words; the first case also sets outsideText.
  expect(spokenText(says('assistant', text, { mails }))).toBe(text)
})

test('hostile text is spoken at once', () => {
  // Pieces such as “![” and “**a” open a mark that nothing closes. A pattern that searched to the
  // end of the text from each opening would slow down with the square of the length.
  expectQuick(
    (text) => prepareSpokenText117(text),
    ['![', '[a](', '**a', '__', '_a ', '`', '```', '(source:', '1,', '1.', '1', '> ', '- '],
  )
})

// Case and underscore don't matter, a script such as “Hant” is dropped, and a bare language gets a
// region.
test.each([
  ['', true, ''],
  ['AUTO', true, ''],
  ['en', true, 'en-IN'],
  ['en_gb', true, 'en-GB'],
  ['zh-Hant-TW', true, 'zh-TW'],
  ['no', true, 'nb-NO'],
  ['tl', true, 'fil-PH'],
  ['en-', false, ''],
  ['xx', false, ''],
])('the language %j: %s, as %j', (wanted, ok, code) => {
  expect(gateSpeechLanguage117(wanted)).toMatchObject({ ok, code })
})

test('what a language sounds like is told beforehand, and clips are kept by it', () => {
  expect(previewDisclosure117('en-GB')).toBe(
    'This voice is still being refined in English (UK), so it may sound imperfect.',
  )
  expect(previewDisclosure117('de')).toBe('')
  expect(gateSpeechLanguage117(' xx ').error).toContain("I can't speak xx yet")
  // Of 5000 letters the key keeps the first 4000.
  expect(ttsCacheKey117('', '', 'a'.repeat(5000))).toBe(`tts:Kore:auto:${'a'.repeat(4000)}`)
})
