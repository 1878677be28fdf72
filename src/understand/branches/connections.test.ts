/*
 * Puts messages about connected services through tendConnections and checks the reply that ends up
 * last in the chat. Connector states are set directly with changeConnector, and what a message
 * asks comes either from connectionAsk or from a reading handed in as a model would give it. Where
 * a yes is needed, the call stays open until the test answers the question through resolveAsk74,
 * so those tests await the result only afterwards.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { resolveAsk74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { connSignout64 } from '#connectors/check-and-sign-out'
import { changeConnector, connectorRecord } from '#connectors/records'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { connectionAsk } from '#rules/asks/connection-asks'
import type { Asked } from '#talk/given-to-branches'
import { tendConnections } from '#understand/branches/connections'
import type { Understanding } from '#wishes/intents'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

vi.mock('#connectors/check-and-sign-out', async (whole) => ({
  ...(await whole<object>()),
  connSignout64: vi.fn(async () => ({ ok: true })),
}))

let chat: Chat

beforeEach(() => {
  freshState()
  openPage()
  // A new chat for each test keeps the last message from being one of an earlier test. Within one
  // test the messages pile up, which is why only the last one is read.
  chat = newChat()
  state.chats[chat.id] = chat
})

/** What comes of a message, read by its words alone or as a model has read it. */
async function tell(text: string, connection105: Understanding['connection105'] = connectionAsk(text) ?? {}) {
  const understanding = { intent: 'connection_action', connection105 }
  // The cast lets a bare object pass as Asked: it holds just the four fields that tendConnections
  // takes out of it.
  const outcome = await tendConnections({ chat, text, said: text, understanding } as unknown as Asked)
  // An outcome that isn't handled means that the branch wrote nothing and leaves the message to
  // the ordinary talk. Without this word for it, an older message would be taken for the answer.
  return outcome?.handled ? chat.messages.at(-1)!.content : 'talk'
}

test('what is connected is told by its names', async () => {
  expect(await tell('What is connected?')).toBe(
    'Nothing is connected right now. Connect a service in Settings → Connected services.',
  )
  // Nothing is linked yet, so the first service that goes by "calendar" is named. Further down the
  // same question gets Outlook, because a linked service goes before one that isn't.
  expect(await tell('Is my calendar connected?')).toBe('Google Calendar is not connected.')
  changeConnector('gmail', { state: 'connected', email: 'ann@lake.example' })
  expect(await tell('With which address am I connected?', { action: 'status', service: 'Gmail' })).toBe(
    'Gmail (ann@lake.example) is connected.',
  )
  // The address is emptied as well, since the later answer has to read "Gmail is connected",
  // without an address in brackets after the name.
  changeConnector('gmail', { state: 'disconnected', email: '' })
  changeConnector('outlook', { state: 'connected' })
  changeConnector('gmail', { state: 'attention' })
  expect(await tell('What is connected?')).toBe('Connected: Gmail (attention), Outlook (connected).')
  expect(await tell('Is my calendar connected?')).toBe('Outlook is connected.')
  expect(await tell('Is GMAIL connected?')).toContain('Gmail is connected but needs attention')
  // Gmail and Outlook are both linked but belong to different makers, so neither may be picked for
  // the user. Each choice carries a whole order that names one service.
  expect(await tell('Disconnect my mail')).toBe('Which connection do you mean?')
  expect(chat.messages.at(-1)!.options104!.options.map(({ text }) => text)).toEqual([
    'Disconnect Gmail',
    'Disconnect Outlook',
  ])
})

test('what can be connected is told by its names, each leading there', async () => {
  changeConnector('gmail', { state: 'connected' })
  const answer = await tell('What can I connect?')
  expect(answer).toMatch(/^You can connect: .*\[Outlook\]\(vexora:\/\/connect\?service=outlook\).*, \[Notion\]/)
  // Gmail is linked already, so it is no longer among what can be connected.
  expect(answer).not.toMatch(/Gmail|Teams/)
  expect(await tell('Connect something', { action: 'connect' })).toBe(answer)
})

test('a server with an address of its own is added on its own screen', async () => {
  // The words match no service of the catalogue. The address within them is what leads to the
  // screen for servers of one's own.
  const order = { action: 'connect', service: 'my own MCP server at https://mcp.example.com/sse' } as const
  expect(await tell('I run my own MCP server, add it please', order)).toContain('(vexora://customconn)')
})

test('what is no service is left to the talk, unless a model has taken it for one', async () => {
  expect(await tell('Is the lamp connected?')).toBe('talk')
  expect(await tell('Is my Foo link up?', { action: 'status', service: 'Foo' })).toBe(
    'I could not find a connection called "Foo".',
  )
  // An action that needs a service but has none is answered with a question, even when a model has
  // read the message.
  expect(await tell('And that connection?', { action: 'revoke_always' })).toBe('Which connection do you mean?')
})

test.each([
  ['Connect Telegram', 'Telegram', 'Telegram yet — its token sits in the web address itself'],
  ['Connect OpenWeather', 'openweather', 'OpenWeather yet — its key goes in the web address itself'],
  ['Kannst du bitte Telegram verbinden?', 'Telegram', 'Sein Token steht in der Webadresse selbst'],
])('“%s” is told why that can’t be', async (text, service, why) => {
  // The replies are looked up without waiting, so whatever the language of the row needs has to be
  // there before tell is called.
  await readyToSay(text)
  expect(await tell(text, { action: 'connect', service })).toContain(why)
})

test('a service is signed out after a yes', async () => {
  expect(await tell('Disconnect Dropbox')).toBe('Dropbox is not connected — nothing to disconnect.')
  changeConnector('dropbox', { state: 'connected' })
  // The no comes first: it leaves Dropbox connected, so the second round can ask the same question
  // again.
  for (const [answer, line] of [
    ['no', 'Kept it — still connected.'],
    ['yes', 'Dropbox is disconnected.'],
  ] as const) {
    // Not awaited here, since the call ends only once its question is answered. Awaiting it at
    // once would wait forever.
    const told = tell('Disconnect Dropbox')
    // Until the question is there, the first expectation throws and the block is tried again. The
    // answer is given last, so it goes only to a question with the right words.
    await vi.waitFor(() => {
      const { content, confirm74 } = chat.messages.at(-1)!
      expect(content).toBe('Disconnect Dropbox? This signs it out of Vexora.')
      expect(resolveAsk74(confirm74!.id, answer)).toBe(true)
    })
    expect(await told).toBe(line)
  }
})

test.each([
  'Disconnect my google account',
  'Trenne mein Google-Konto',
  'Desconecta mi cuenta de google',
  'Déconnecte mon compte google',
])('“%s” ends all that is connected there, after one yes', async (text) => {
  await readyToSay(text)
  // Outlook is connected too, to show that an order about Google leaves the services of another
  // maker alone.
  for (const id of ['gmail', 'gcal', 'outlook']) changeConnector(id, { state: 'connected' })
  const told = tell(text)
  await vi.waitFor(() => {
    const { content, confirm74 } = chat.messages.at(-1)!
    expect(content).toContain('Gmail, Google Calendar')
    expect(resolveAsk74(confirm74!.id, 'yes')).toBe(true)
  })
  expect(await told).toMatch(/^Gmail .+\nGoogle Calendar .+$/)
  // The calls of the mock may add up over the rows, so only the last two count. Each has one
  // argument, the id, and flat makes a plain list of them.
  expect(vi.mocked(connSignout64).mock.calls.slice(-2).flat()).toEqual(['gmail', 'gcal'])
})

test.each([
  ['Is my Notion account connected?', 'Notion is not connected.'],
  ['Trenne mein Dropbox-Konto', 'Dropbox'],
  ['Is my bank account connected?', 'talk'],
])('“%s” is about “%s”', async (text, line) => {
  expect(await tell(text)).toContain(line)
})

// One of the account's services is linked and another isn't, so the answer lists what is left of
// that account instead of explaining how to connect a single service.
test('whoever wants a whole account connected is shown what it has', async () => {
  changeConnector('gmail', { state: 'connected' })
  const answer = await tell('Connect my google account', { action: 'connect', service: 'google account' })
  expect(answer).toContain('[Google Calendar](vexora://connect?service=gcal)')
  expect(answer).not.toMatch(/Gmail|Outlook|Notion/)
})

test.each([
  ['Turn off reading for GitHub', 'Reading from GitHub is turned off now.'],
  ['Schalte das Lesen für GitHub wieder ein', 'Bei GitHub darf ich jetzt lesen.'],
  ['Desactiva la lectura de GitHub', 'Ya no leo en GitHub.'],
])('“%s” is answered with “%s”', async (order, line) => {
  // Without a link the answer would be that there is nothing to read. No question comes up in any
  // row, not even for turning reading on, because the user's own words ask for it.
  changeConnector('github', { state: 'connected' })
  expect(await tell(order)).toBe(line)
})

test('mail to somebody is asked about again', async () => {
  changeConnector('gmail', { alwaysAllow: { 'ann@mail.example': true } })
  // The text stays the same and only the recipient changes, so the differing answers come from the
  // recipient and from the addresses still on the list.
  const asksFor = (recipient: string) => tell('Ask me first', { action: 'revoke_always', service: 'gmail', recipient })
  expect(await asksFor('')).toBe('Which address should stop being always allowed?')
  // "Ann" has no @, so it is looked up among the allowed addresses. Exactly one fits, and that one
  // is taken off without asking back.
  expect(await asksFor('Ann')).toBe('ann@mail.example will no longer send without asking.')
  expect(connectorRecord('gmail')!.alwaysAllow).toEqual({})
  // With an @ the address is taken as it was written, capital letter included. The list is empty
  // by now, so nothing changes.
  expect(await asksFor('Ann@mail.example')).toBe('Ann@mail.example was not always allowed for Gmail — nothing changed.')
  expect(await asksFor('')).toBe('I send no mail without asking you first.')
})
