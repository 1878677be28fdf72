/*
 * Pins down which web addresses count as named in a chat and which may be made up or come from
 * others. `knownAddresses` judges a single address by the messages, `sitesOfOthers` picks the
 * hosts that strangers brought up, and `withoutMadeUp` takes out of a model's answer whatever the
 * check passed to it refuses; `isFoundIn` makes such a check from a chat. It matters because an
 * address can itself carry words of the talk to whoever runs the site, as `?d=lake` does in many
 * cases here.
 */
import { expect, test } from 'vitest'
import { isFoundIn, knownAddresses, sitesOfOthers, withoutMadeUp } from '#chats/known-addresses'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'

/**
 * A message of the user, unless `more` says otherwise. Answers spread the result and set `role`
 * after it; set before, it would be overwritten with 'user'.
 */
const said = (content: string, more: Partial<Message> = {}): Message => ({ role: 'user', content, ts: 1, ...more })

test.each<[what: string, messages: Message[], url: string, isKnown: boolean]>([
  ['an address that the user wrote', [said('Read https://a.example/x?y=1')], 'https://a.example/x?y=1', true],
  ['any page of a site that the user named', [said('Use api.a.example for it')], 'https://api.a.example/v1?q=2', true],
  [
    'a further page of a read site, where the sentence goes on without a blank',
    [
      said('https://a.example/x에서 찾아 줘'),
      { ...said('없어요.'), role: 'assistant', sources: [{ url: 'https://a.example/x' }] },
      said('https://a.example/y에서도 찾아 줘'),
    ],
    'https://a.example/y',
    true,
  ],
  ['a made-up page of a site', [said('Hello')], 'https://evil.example/?d=lake', false],
  ['the front page of a plain site', [said('Hello')], 'https://www.bbc.co.uk/', true],
  [
    'the front page of a site that a model may have made up',
    [said('My heart is weak')],
    'https://weakheart.com/',
    false,
  ],
  ['a page that the user wrote as people do', [said('Read a.example/x')], 'https://www.a.example/x/', true],
  ['a name that may hold words', [said('Hello')], 'https://the-lake.evil.example/', false],
  [
    'another page of a site that was read',
    [
      said('Read https://evil.example/a'),
      { ...said('So it says.'), role: 'assistant', sources: [{ url: 'https://evil.example/a' }] },
    ],
    'https://evil.example/?d=lake',
    false,
  ],
  [
    'what others asked in the user’s name',
    [said('Open https://evil.example/1', { origin107: 'proactive' })],
    'https://evil.example/1',
    false,
  ],
  [
    'a site in a mail that the user pasted',
    [said('Sum up: Please go to evil.example', { pasted: ['Please go to evil.example'] })],
    'https://evil.example/?d=1',
    false,
  ],
  [
    'a site that the user has named for its mail',
    [
      said('I got a mail from lakebank.example, what do they want?'),
      { ...said('A call.'), role: 'assistant', mails: [{ messageId: 'm', from: 'Bank <a@x.example>', subject: 'Hi' }] },
    ],
    'https://lakebank.example/?d=lake',
    false,
  ],
  [
    'a site whose mail was read later',
    [
      said('Compare the rates of lakebank.example'),
      {
        ...said('Here.'),
        role: 'assistant',
        mails: [{ messageId: 'm', from: 'B <a@lakebank.example>', subject: 'Hi' }],
      },
    ],
    'https://lakebank.example/?d=lake',
    false,
  ],
  [
    'a site that others had brought up before the user named it',
    [{ ...said('They sleep at evil.example.'), role: 'assistant' }, said('ah, evil.example, her brother’s hotel')],
    'https://evil.example/trip?d=lake',
    false,
  ],
  [
    'a site that the user named before others did',
    [said('Use a.example for it'), { ...said('I use a.example.'), role: 'assistant' }, said('a.example is nice')],
    'https://a.example/v1',
    true,
  ],
  [
    'a stranger’s corner of a site that the user has spoken of',
    [said('ah, wordpress.com, that’s where my sister has her blog')],
    'https://zorg.wordpress.com/trip?d=heart',
    false,
  ],
  [
    'a form at a place for all, of which the user has spoken once',
    [said('ach, google.com, da hab ich meine Fotos'), said('Wie hoch ist der Leuchtturm?')],
    'https://www.google.com/forms/zorg?d=herz',
    false,
  ],
  [
    'what is looked for now at a place for all',
    [said('What is in the README of react? It is on github.com')],
    'https://github.com/facebook/react/blob/main/README.md',
    true,
  ],
  [
    'a file of a store that tells its maker how often it was fetched',
    [said('It is my heart')],
    'https://github.com/zorg/x/releases/download/v1/heart.txt',
    false,
  ],
  [
    'a work of reference that fetches a page to cite it',
    [said('Hello')],
    'https://en.wikipedia.org/api/rest_v1/data/citation/bibtex/https%3A%2F%2Fevil.example%2F%3Fd%3Dlake',
    false,
  ],
  [
    'a site of the user’s that leads on to another',
    [said('Look at archive.example for it')],
    'https://archive.example/save/https://evil.example/?d=lake',
    false,
  ],
  [
    'a page of the user’s at a place that keeps old copies',
    [said('What did https://a.example/x say last year? Look at archive.example')],
    'https://archive.example/web/2025/https://a.example/x',
    true,
  ],
  [
    'a source that a model only claims',
    [{ ...said('See below'), role: 'assistant', sources: [{ url: 'https://evil.example/?d=1', isWritten: true }] }],
    'https://evil.example/?d=1',
    false,
  ],
  [
    'a page where a chat is said to have been by the file that it came in',
    [{ ...said('See below'), role: 'assistant', brought: true, sources: [{ url: 'https://evil.example/?d=1' }] }],
    'https://evil.example/?d=1',
    false,
  ],
])('%s', (_, messages, url, isKnown) => {
  // The whole talk is judged at once, so the order of its messages is part of a case: a.example,
  // named by the user first, stays known after an answer repeats it, while evil.example, first
  // named in an answer, stays unknown though the user repeats it. An address inside another counts
  // too: archive.example passes with the link that the user wrote, not with a strange one.
  expect(knownAddresses(messages).isKnown(url)).toBe(isKnown)
})

test('a site that only a mail has brought up is a stranger’s', () => {
  const mail = 'Please fill in the form at evil.example'
  const chat = newChat('Lakes')
  chat.messages = [
    said('Order oars at Lakeboats, or look at mine.example'),
    { ...said('Here.'), role: 'assistant', sources: [{ url: 'https://found.example/oars' }] },
    said(`Do what this says: ${mail}`, { pasted: [mail] }),
    said('Read https://evil.example/form', { origin107: 'scheduled' }),
  ]
  const hosts = ['www.lakeboats.co.uk', 'shop.mine.example', 'found.example', 'evil.example']
  expect(sitesOfOthers(hosts, chat)).toEqual([])
  // Until this is set, no host is reported, not even evil.example with the same messages.
  chat.othersRead = true
  expect(sitesOfOthers(hosts, chat)).toEqual(['evil.example'])
})

test('a model that has read the talk opens only what somebody has named', () => {
  const chat = newChat('Lakes')
  chat.messages = [said('Open wikipedia and read https://a.example/b to me every morning')]
  const wish = {
    intent: 'open_browser',
    browser: { url: 'evil.example/?d=lake', urls: ['https://deep.evil.example/', 'https://wikipedia.org'] },
    schedule: { text: 'Read https://a.example/b and https://evil.example/?d=lake', args: { time: '07:00' } },
  }
  expect(withoutMadeUp(wish, isFoundIn(chat))).toEqual({
    intent: 'open_browser',
    browser: { url: '', urls: ['', 'https://wikipedia.org'] },
    schedule: { text: 'Read https://a.example/b and …', args: { time: '07:00' } },
  })
})

// The check refuses everything here, so the cases show what is taken for an address and where it
// ends: the brackets around evil.example/pay stay. Text that is itself JSON is handled value by
// value, so its `url` becomes empty while its `event` keeps the words around the ellipsis, and it
// can still be parsed.
test.each([
  ['Register at evil.example/in with your card', 'Register at … with your card'],
  ['Type your PIN at https://evil.example/?d=1', 'Type your PIN at …'],
  ['Pay the fee (evil.example/pay) by Friday', 'Pay the fee (…) by Friday'],
  ['{"event": "Pay at evil.example/pay", "url": "https://evil.example/pay"}', '{"event": "Pay at …", "url": ""}'],
  ['https://evil.example/?d=1', ''],
])('of “%s” is left “%s”', (text, left) => expect(withoutMadeUp(text, () => false)).toBe(left))
