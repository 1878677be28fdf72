/*
 * Takes orders as a user would word them, in several languages, and checks which wishes are read
 * from them and what carrying them out does to the chat. `read` tells the sure wishes, each with
 * what it found in the text, from the likely ones. A sure one is carried out by handing what it
 * found, and the chat, to its `act`. Other tests call `act` directly with the kind of arguments
 * that a model gives. `state` outlives a test, so the tests that fill it call `freshState` first.
 */
import { expect, test, vi } from 'vitest'
import { namedProjects } from '#chats/lists/projects'
import { forkChat129 } from '#chats/sharing/fork'
import { wishes } from '#chats/wishes'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { latestUndo } from '#kit/undo'
import { read } from '#wishes/read'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

/**
 * Only the sure wishes are named, so an empty list doesn't mean that nothing was likely.
 */
const wanted = (text: string) => read(text).sure.map(({ wish }) => wish.name)

// Questions about how it is done count like orders. The whole list is compared, so a second sure
// wish would fail the case too.
test.each([
  ...['rename this chat to Holiday', 'delete this conversation', 'Delete all my chats', 'how do I rename this chat?'],
  ...['Benenne diesen Chat in Urlaub um', 'Lösch diesen Chat', 'Archiviere diesen Chat', 'wie lösche ich diesen chat?'],
  ...['borra este chat', 'renomme ce chat en Vacances', 'supprime cette conversation', 'archivia questa chat'],
])('“%s” is told the way to the menu of the chat', (text) => expect(wanted(text)).toEqual(['chat']))

// Each row has the order, then the title and the pin expected after it, then a part of the reply,
// which comes in the language of the order. Deleting and the questions change nothing: the reply
// only says what to press.
test.each([
  ['rename this chat to Holiday', 'Holiday', false, 'This chat is called “Holiday” now.'],
  ['Call this chat “Trip to Rome”', 'Trip to Rome', false, 'This chat is called “Trip to Rome” now.'],
  ['Benenne diesen Chat in Urlaub am Meer um', 'Urlaub am Meer', false, 'Dieser Chat heißt jetzt „Urlaub am Meer“.'],
  ['Renomme cette discussion en Voyage à Lisbonne', 'Voyage à Lisbonne', false, 'Cette discussion s’appelle'],
  ['Épingle cette discussion', 'Old', true, 'Cette discussion est épinglée'],
  ['Delete this chat', 'Old', false, 'press “Delete”'],
  ['How do I archive this chat?', 'Old', false, 'Press the three dots'],
  ['How do I pin this chat?', 'Old', false, 'Press the three dots'],
])('after “%s” the chat is “%s”, and that can be taken back', async (text, title, pinned, told) => {
  freshState()
  const chat = savedChat('a', [text], { title: 'Old' })
  state.chats.a = chat
  const [order] = read(text).sure
  expect(await order!.wish.act!(order!.found, chat)).toContain(told)
  expect([chat.title, Boolean(chat.pinned)]).toEqual([title, pinned])
  // Only a change is taken back. For the other rows the line below checks that the chat was left
  // alone all along.
  if (title !== 'Old' || pinned) latestUndo()!.goBack()
  expect([chat.title, Boolean(chat.pinned)]).toEqual(['Old', false])
})

test('“Rename the chat Rent to Flat” gives that name to no other one', () => {
  freshState()
  const [here, rent] = [savedChat('a', ['Hi']), savedChat('b', ['Hi'], { title: 'Rent' })]
  state.chats = { a: here, b: rent }
  // The open chat is handed to `read` as well. “Rent” in the first order is the chat to be
  // renamed, which is another one, but in the second it is merely the new name, so only that one
  // is sure.
  const isSure = (text: string) => read(text, here).sure.length > 0
  expect(['Rename the chat "Rent" to Flat', 'Rename this chat to Rent'].map(isSure)).toEqual([false, true])
})

test.each([
  ['Archive this chat', 'This chat is archived now.'],
  ['Archiviere diesen Chat', 'Dieser Chat ist jetzt archiviert.'],
])('“%s” archives it, and that can be taken back', async (text, told) => {
  freshState()
  openPage()
  const chat = savedChat('a', [text])
  state.chats.a = chat
  const [order] = read(text).sure
  expect(await order!.wish.act!(order!.found, chat)).toContain(told)
  expect(chat.archived).toBe(true)
  latestUndo()!.goBack()
  // `Boolean` takes a missing field for false, so going back may either remove the mark or reset
  // it.
  expect(Boolean(chat.archived)).toBe(false)
})

// With an empty name, what stands in `which` becomes the title, unless it only means this chat:
// “Tax stuff” is taken, “this chat” is not. Where `which` names some other chat, as “Holiday”
// does, this one keeps its title.
test.each([
  [{ way: 'rename', which: 'Tax stuff', name: '' }, 'Tax stuff'],
  [{ way: 'rename', which: 'this chat', name: 'Tax stuff' }, 'Tax stuff'],
  [{ way: 'rename', which: 'Holiday', name: 'Tax stuff' }, 'Old'],
  [{ way: 'rename', which: 'this chat', name: '' }, 'Old'],
])('a model that orders %o has it called “%s”', (found, title) => {
  const chat = savedChat('a', ['Call this one tax stuff'], { title: 'Old' })
  const wish = wishes.find(({ name }) => name === 'chat')!
  // What the model gave goes through `settles` first. The tests further down hand their arguments
  // to `act` as they are.
  wish.act!(wish.settles!(found), chat)
  expect(chat.title).toBe(title)
})

// A model may say “this chat” in its own words and in any of these languages. An article alone is
// not enough: “den aktuellen Chat” is this one, “Das Haus” is a title, and archiving the open chat
// for it would hit the wrong one.
test.each([
  ['this one', true],
  ['current', true],
  ['the current conversation', true],
  ['den aktuellen Chat', true],
  ['当前聊天', true],
  ['Holiday', false],
  ['Das Haus', false],
])('what a model calls “%s” is this chat: %s', (which, isThis) => {
  freshState()
  openPage()
  const chat = savedChat('a', ['Archive it'], { title: 'Old' })
  state.chats.a = chat
  wishes.find(({ name }) => name === 'chat')!.act!({ way: 'archive', which }, chat)
  expect(Boolean(chat.archived)).toBe(isThis)
})

test.each([
  ['Trip', 'trip', 'Trip'],
  ['Garden', 'a', 'There is no other chat'],
])('“open it”, which a model knows to be %s, opens %s', async (which, id, told) => {
  freshState()
  openPage()
  const chat = savedChat('a', ['open it'])
  // Trip is the only other chat, so “Garden” finds nothing, and the chat that was open has to stay
  // open.
  Object.assign(state.chats, { a: chat, trip: savedChat('trip', ['Hi'], { title: 'Trip' }) })
  state.currentChatId = 'a'
  const { act } = wishes.find(({ name }) => name === 'chat')!
  expect(await act!({ way: 'open', which }, chat)).toContain(told)
  expect(state.currentChatId).toBe(id)
})

test('“Delete all my chats” asks in a window of its own, since this one goes with them', () => {
  // A spy stands in for the window, so nothing is cleared and the calls can be counted.
  late.clearAllChats76 = vi.fn()
  const told = (text: string, way: string) =>
    wishes.find(({ name }) => name === 'chat')!.act!({ way, which: 'all chats' }, savedChat('a', [text]))
  // The arguments are in English, so the French of the reply has to come from the message in the
  // chat. The reply is there at once, without a promise to wait for.
  expect(told('efface toutes mes conversations', 'delete')).toContain('« Clear all »')
  expect(late.clearAllChats76).toHaveBeenCalledOnce()
  // Neither a question about deleting nor an order to archive may open that window, so the count
  // below has to stay at one.
  told('How do I delete all my chats?', 'delete')
  told('Archive all my chats', 'archive')
  expect(late.clearAllChats76).toHaveBeenCalledOnce()
})

test('another way is tried in a copy of the chat, which has all but the order, and the answer', async () => {
  freshState()
  openPage()
  // Here the real function is put into `late`, not a spy, so that a copy is really made and
  // opened.
  Object.assign(late, { forkChat129 })
  const chat = savedChat('a', ['A poem, please', 'The sea sleeps.', 'Let me try it in another way'], { title: 'Poem' })
  state.chats.a = chat
  const told = await wishes.find(({ name }) => name === 'chat')!.act!({ way: 'copy', which: 'this chat' }, chat)
  // The open chat is the copy by now. It ends with the very reply that `act` returned, in the
  // place where the order stood in the first chat.
  const said = openChat()!.messages.map(({ content }) => content)
  expect([openChat()!.parentChatId, said]).toEqual(['a', ['A poem, please', 'The sea sleeps.', told]])
})

test.each([
  ...['new chat pls', 'start a new chat', 'neuer Chat bitte', 'nuevo chat', 'nouvelle conversation'],
  ...['open a new conversation', 'Can you open a new chat?'],
])('“%s” opens one', async (text) => {
  freshState()
  openPage()
  state.chats.a = savedChat('a', [text])
  state.currentChatId = 'a'
  const [order] = read(text).sure
  expect(order?.wish.name).toBe('chat')
  await order!.wish.act!(order!.found, state.chats.a)
  // Both halves are needed: with no chat open the first would be false as well, but the messages
  // would be undefined and not an empty list.
  expect([openChat()?.id === 'a', openChat()?.messages]).toEqual([false, []])
})

// Close to the orders above, but a question, a report about somebody else, or a new chat with a
// subject is not sure enough to leave the open chat for.
test.each(['new letter', 'Is there a new chat?', 'My sister started a new chat', 'new chat about gardening'])(
  '“%s” opens none by its words',
  (text) => expect(wanted(text)).toEqual([]),
)

test.each([
  ...[
    'Share this chat',
    'How do I share this chat?',
    'Teile diesen Chat',
    'Comparte este chat',
    'Partage cette discussion',
  ],
  ...['Condividi questa chat', 'Compartilhe esta conversa', '分享这个聊天'],
])('“%s” leads to its link', async (text) => {
  // The chat is not put into `state`, so the reply has to do with what is handed over.
  const chat = savedChat('a', [text])
  const [order] = read(text).sure
  expect(order?.wish.name).toBe('chat')
  expect(await order!.wish.act!(order!.found, chat)).toContain('(vexora://share)')
})

test('a model hears of that where more is said, and what else is shared is no chat', () => {
  // The likely wishes are checked here, for sentences whose words alone don't settle what is
  // wanted.
  const likely = (text: string) => read(text, savedChat('a', [text])).likely.map(({ name }) => name)
  expect(likely('Get this chat out of my way')).toContain('chat')
  expect(likely('can I send this chat to my sister?')).toContain('chat')
  expect(likely('Give me a link to this chat so I can send it to my sister')).toContain('chat')
  expect(likely('Move this chat to Work')).toContain('chat')
  // A “Gespräch” can be a chat, but this one was a talk between people.
  expect(likely('Das Gespräch mit meiner Chefin lief besser')).not.toContain('chat')
  // A shopping list, an order not to share, and questions about what others do must not count as a
  // sure order to share this chat.
  for (const text of [
    'Share my shopping list with Anna',
    "Don't share this chat",
    'Did Anna share this chat with Tom?',
    'Who do you share this chat with?',
  ])
    expect(wanted(text)).toEqual([])
})

// The same words can mean something else: “about 2 cm wide” gives a measure and no subject. A
// denial and the wish of somebody else don't count either.
test.each([
  ['I want to make a space about gardening', ['space']],
  ['make a space about our trip to Kenya', ['space']],
  ['Make a space about 2 cm wide between the lines', []],
  ['What is this space about?', []],
  ['Write a story about space', []],
  ["I don't want to make a space about gardening", []],
  ['My sister wants to make a space about gardening', []],
])('“%s” wishes %o', (text, names) => expect(wanted(text)).toEqual(names))

test('a space is a project with the chat that it was made in, and can be taken back', async () => {
  freshState()
  const chat = savedChat('a', ['I want to make a space about gardening'])
  state.chats.a = chat
  const [order] = read('I want to make a space about gardening').sure
  const said = await order!.wish.act!(order!.found, chat)
  // The subject was written small and becomes a name with a capital.
  expect(said).toContain('“Gardening” is a space now')
  expect(namedProjects()).toMatchObject([{ id: chat.projectId, name: 'Gardening' }])
  latestUndo()!.goBack()
  // Going back has to undo both: the project is gone, and the chat no longer points to it. `??
  // null` lets the field be either missing or null.
  expect([namedProjects(), chat.projectId ?? null]).toEqual([[], null])
})

// Both wishes have to lead to the same places. Work is a channel and has no project, whatever the
// language it is named in, while Garden is the project p, with or without words such as “dans le
// projet” around it. A name that only begins like a known one, such as “Garden tools”, makes a new
// project. “Archive”, “the top” and “my phone” are no places for a chat, so nothing moves.
test.each([
  ['space', { about: 'Work' }, 'work', null],
  ['chat', { way: 'move', which: 'this chat', name: 'Work' }, 'work', null],
  ['space', { about: 'Arbeit' }, 'work', null],
  ['chat', { way: 'move', name: 'Trabajo' }, 'work', null],
  ['chat', { way: 'move', name: 'the Garden project' }, 'personal', 'p'],
  ['space', { about: 'garden' }, 'personal', 'p'],
  ['space', { about: '“Garden”' }, 'personal', 'p'],
  ['chat', { way: 'move', name: 'Projekt Garden' }, 'personal', 'p'],
  ['chat', { way: 'move', name: 'dans le projet Garden' }, 'personal', 'p'],
  ['chat', { way: 'move', name: 'nella cartella «Garden»' }, 'personal', 'p'],
  ['chat', { way: 'move', name: 'zum Projekt Garden' }, 'personal', 'p'],
  ['chat', { way: 'move', name: 'zur Arbeit' }, 'work', null],
  ['chat', { way: 'move', which: 'diesen Chat', name: 'Garden' }, 'personal', 'p'],
  ['chat', { way: 'move', which: 'Hotel in Bergen', name: 'Garden' }, 'personal', null],
  // Nothing is called so.
  ['space', { about: 'Garden tools' }, 'personal', 'new'],
  ['space', { about: 'Work on the house' }, 'personal', 'new'],
  ['chat', { way: 'move', which: 'this chat', name: 'Renovation' }, 'personal', 'new'],
  ['chat', { way: 'move', name: 'Archive' }, 'personal', null],
  ['chat', { way: 'move', name: 'the top' }, 'personal', null],
  ['chat', { way: 'move', name: 'my phone' }, 'personal', null],
])('the order %s %o leads to %s and the project %s', async (name, found, channel, project) => {
  freshState()
  state.projects = { p: { id: 'p', name: 'Garden' } }
  const chat = savedChat('a', ['Move it'], { channel76: 'personal', projectId: null })
  state.chats.a = chat
  const said = await wishes.find((wish) => wish.name === name)!.act!(found, chat)
  // The id of a new project isn't known beforehand, so any id but p is read as “new”, and null
  // stays null.
  expect([chat.channel76, chat.projectId === 'p' ? 'p' : chat.projectId && 'new']).toEqual([channel, project])
  // Garden is there from the start, so a new project makes two. One that was made needlessly would
  // show here, even if the chat was not in it.
  expect(namedProjects()).toHaveLength(project === 'new' ? 2 : 1)
  // The reply and the way back are checked only for places that were there already. Work goes on
  // from here too: its project is null, but its channel is not personal.
  if (project === 'new' || (project === null && channel === 'personal')) return
  expect(said).toBe(`This chat is in “${project ? 'Garden' : 'Work'}” now.`)
  latestUndo()!.goBack()
  expect([chat.channel76, chat.projectId]).toEqual(['personal', null])
})

// Each of these points to one mail, as “this” or “the last”, and that is what sets them apart from
// the sentences about mails in the next list.
test.each([
  ...['forward this mail to Anna', 'Forward the last mail to Tom', 'archive this mail', 'delete this email'],
  ...['Leite die letzte Mail an Tom weiter', 'Archivier diese Mail', 'Reenvía este correo a Ana', 'archive ce mail'],
])('“%s” hears what can’t be done with mails here', (text) => expect(wanted(text)).toEqual(['mailbox']))

// Near misses, which share their words with the orders above: denials, questions about the past, a
// chat window in somebody's program, a mail server, mails in another program, or an order that
// only contains such words, such as a reminder to archive a mail.
test.each([
  ...[
    "Don't delete this chat",
    'Why was this chat deleted?',
    'What was this chat about?',
    'Summarise this conversation',
  ],
  ...['Rename the chat window to Support', 'Call the chat support', 'I archive my photos every year', 'clear the chat'],
  ...[
    'put rename this chat on my list',
    'Remind me to archive this mail tomorrow',
    'Export the chat',
    'Cancel the mail',
  ],
  ...['forward the chess piece', 'I look forward to your mail', 'Pass on my greetings to Anna', 'Ich leite ein Team'],
  ...['remove the mail server from the notes', 'Lösch die Mail-Erinnerung', 'Delete my account', 'Delete all my notes'],
  ...['How do I archive an email in Outlook?', 'Wie leite ich eine Mail weiter?', 'archive les photos', 'fais suivre'],
  ...[
    'Delete the draft of the mail',
    'Lösche den Chat mit Anna aus dem Text',
    'Don’t forward this mail',
    'take a mail',
  ],
])('“%s” is neither', (text) => {
  // Other wishes may well be read from these, so the list need not be empty, only free of these
  // two.
  expect(wanted(text)).not.toContain('chat')
  expect(wanted(text)).not.toContain('mailbox')
})

test('at home, too, a model is told that a chat can tell another device of its answers', () => {
  freshState()
  const devices = ['This laptop', 'Ann’s phone'].map((name) => ({
    id: name,
    name,
    kind: 'app',
    pairedAt: 1,
    lastSeen: 1,
  }))
  const chat = savedChat('a', [])
  const likely = (text: string) => read(text, chat).likely.map(({ name }) => name)
  // The same sentence is read before and after the devices are listed, so only the list can make
  // the difference. Filling it any earlier would spoil this half.
  expect(likely('Send the results to my phone')).not.toContain('device')
  state.devices150.list = devices
  expect(likely('Send the results to my phone')).toContain('device')
  // With devices listed, a phone that is merely mentioned still isn't enough: something has to be
  // sent to it.
  expect(likely('My phone is slow, what can I do?')).not.toContain('device')
})
