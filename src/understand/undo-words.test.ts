/*
 * Checks how a short message such as "undo", "forget it" or "put it back" is read, given what the
 * chat shows and what was noted as undoable. A case builds a chat, notes or offers an undo, adds
 * user messages in order of time, and then compares the outcome of undoTurn or buildUndoTurn. That
 * outcome depends on time stamps: an undo counts for a message only if it was noted no earlier
 * than that message. A few cases go further and run the undo itself through takeBack or
 * takeBackLatest, looking at what is left or told afterwards. The undo notes and the app state are
 * shared between cases, so each chat here starts from a fresh state.
 */
import { expect, test, vi } from 'vitest'
import { latestWork, takeBack } from '#chats/messages/take-back'
import { newChat } from '#chats/new-chat'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { kitSays } from '#kit/says'
import { noteUndo, noteUndone, offerUndo } from '#kit/undo'
import type { Asked } from '#talk/given-to-branches'
import { takeBackLatest } from '#understand/branches/undo'
import { buildUndoTurn, saysUndo, undoTurn } from '#understand/undo-words'
import { everyTongue } from '../../tests/support/every-tongue'
import { freshState } from '../../tests/support/fresh-state'

/**
 * Since freshState runs on each call, a case makes its chat first and notes its undo afterwards.
 * The one message has ts 1, long before any undo noted by the real clock, and there is no user
 * message yet: undoTurn then compares the undo with 0, so it counts as belonging to this chat.
 */
const behind = (last: Partial<Message>) => {
  freshState()
  const messages = [{ role: 'assistant', content: 'Done', ts: 1, ...last }] as Message[]
  return Object.assign(newChat(), { messages, buildJob: { files: { a: '1' } } })
}

test.each([
  'undo',
  'Undo that',
  'undo the last change',
  'Mach das rückgängig',
  'Mach die letzte Änderung rückgängig',
  '撤销',
])('right behind a build, “%s” takes it back', (text) => {
  expect(buildUndoTurn(text, behind({ buildDone: true }))).toEqual({ intent: 'undo' })
  expect(buildUndoTurn(text, behind({ ofBuild: true }))).toEqual({ intent: 'undo' })
  // With neither flag set, the opening words "Undid the " are what mark this reply as one about a
  // build.
  expect(buildUndoTurn(text, behind({ content: 'Undid the build — 1 file put back.' }))).toEqual({ intent: 'undo' })
  expect(buildUndoTurn(text, behind({ content: 'Milk is on your list.' }))).toBeNull()
})

test.each([
  ['Forget it', true],
  ['ok, forget it please', true],
  ['never mind', true],
  ['vergiss es', true],
  ['olvídalo', true],
  ['laisse tomber', true],
  ['lascia perdere', true],
  ['deixa pra lá', true],
  ['算了', true],
  ['stop', false],
  ['Forget it, Jake, it is Chinatown', false],
  ['Did you forget it?', false],
])('right behind a reminder, “%s” takes it back: %s', (text, isTaken) => {
  const taken = isTaken ? { intent: 'undo', takesBack: true } : null
  const chat = behind({ reminderId: 'tea' })
  noteUndo('“Tea” is planned', () => undefined)
  expect(undoTurn(text, chat)).toEqual(taken)
  // The same words without a reminderId fall through: nothing was deleted and the reply carries no
  // order, so there is nothing for "forget it" to drop.
  expect(undoTurn(text, behind({ content: 'Milk is on your list.' }))).toBeNull()
})

// The undo is marked as deleting, so "forget that" can't ask for more forgetting and is read as
// regret. Any further words, as in the last row, make dropsIt fail, and the message is left alone.
test.each([
  ['forget that', true],
  ['no, forget that!', true],
  ['vergiss das', true],
  ['forget that, I still like tea', false],
])('right behind what was forgotten by mistake, “%s” brings it back: %s', (text, isTaken) => {
  const chat = behind({ content: 'Forgotten: The user likes tea' })
  offerUndo('Forgotten: The user likes tea', () => undefined, { deletes: true, said: 'forget the tea' })
  expect(undoTurn(text, chat)).toEqual(isTaken ? { intent: 'undo', takesBack: true } : null)
})

// Asking twice is no regret. In the first row the earlier message was itself a bare "forget that";
// in the second the new one begs with "please". Either makes isInsisted true, and null leaves the
// fact forgotten. The third has neither, so the fact comes back.
test.each([
  ['forget that', 'Forget it please', false],
  ['forget the tea', 'please forget that', false],
  ['forget the tea', 'no, forget that!', true],
])('behind “%s”, “%s” brings it back: %s', (before, text, isTaken) => {
  const chat = behind({ content: 'Forgotten: The user likes tea' })
  chat.messages.unshift({ role: 'user', content: before, ts: 0 }, { role: 'user', content: text, ts: 2 })
  offerUndo('Forgotten: The user likes tea', () => undefined, { deletes: true, said: before })
  expect(undoTurn(text, chat)).toEqual(isTaken ? { intent: 'undo', takesBack: true } : null)
})

// Behind something kept, the words must contain a "drop" word: "never mind" is enough behind a
// reminder, but not here. What was kept with a remember block is left out, as such a fact is
// forgotten by its own order.
test.each([
  ['note\nlocker 212', 'forget that', true],
  ['log\n2 beers', 'vergiss das', true],
  ['note\nlocker 212', 'never mind', false],
  ['remember\nMy locker is 212', 'forget that', false],
])('right behind “%s”, “%s” takes it back: %s', (order, text, isTaken) => {
  const chat = behind({ ordered: `\`\`\`${order}\n\`\`\`` })
  noteUndo('“Locker 212” saved', () => undefined)
  expect(undoTurn(text, chat)).toEqual(isTaken ? { intent: 'undo', takesBack: true } : null)
})

test.each([
  ["What's on my list?", true],
  ['whats on my list', true],
  ['Show me the list', true],
  ['Read me the list', true],
  ['Was steht auf der Liste?', true],
  ['Zeig mir die Liste', true],
  ['¿Qué hay en la lista?', true],
  ["Qu'est-ce qu'il y a sur la liste ?", true],
  ['Che cosa c’è sulla lista?', true],
  ['清单上有什么？', true],
  ['Can you send it to Anna?', false],
  ['Email it to Anna', false],
  ['Show me the list and send it to Anna', false],
  ['Make the picture darker', false],
  ['Write a poem about it', false],
])('“undo” behind “%s” takes back what was changed before: %s', (text, isTaken) => {
  // The stamps put the undo after "Add milk" (one millisecond back) and before the tested text
  // (one ahead). If that text only looks, it is skipped, "Add milk" becomes the message to undo,
  // and the change counts. Otherwise the text itself is that message, the change is older than it,
  // and the result is null.
  const chat = behind({})
  const say = (content: string, ts: number) => chat.messages.push({ role: 'user', content, ts })
  say('Add milk to my list', Date.now() - 1)
  noteUndo('“List” changed', () => undefined)
  say(text, Date.now() + 1)
  say('undo', Date.now() + 2)
  expect(undoTurn('undo', chat)).toEqual(isTaken ? { intent: 'undo', takesBack: true } : null)
})

test('“undo” behind a letter that was only asked about takes back what was changed before, whatever the letter orders', () => {
  const chat = behind({})
  const letter = 'Dear Sam, we are closed. Put the bins out and call Eve.'
  chat.messages.push({ role: 'user', content: 'Add milk to my list', ts: Date.now() - 1 })
  noteUndo('“List” changed', () => undefined)
  const content = `What does she want? ${letter}`
  // The letter stands both in the content and under pasted, so that its orders can be told from
  // the user's own question. Were "Put the bins out" counted, this message would be the one to
  // undo and the result null.
  chat.messages.push({ role: 'user', content, pasted: [letter], ts: Date.now() + 1 })
  chat.messages.push({ role: 'user', content: 'undo', ts: Date.now() + 2 })
  expect(undoTurn('undo', chat)).toEqual({ intent: 'undo', takesBack: true })
})

test('in a chat where nothing was changed, “undo that” takes back nothing of another one', () => {
  const chat = behind({})
  noteUndo('“List” changed', () => undefined)
  chat.messages.push({ role: 'user', content: 'When is the party?', ts: Date.now() + 1 })
  chat.messages.push({ role: 'user', content: 'Undo that', ts: Date.now() + 2 })
  // The party question only looks, so no earlier message is left to undo. The undo is older than
  // the chat's first user message and therefore isn't this chat's: the intent stays, without
  // takesBack.
  expect(undoTurn('Undo that', chat)).toEqual({ intent: 'undo' })
})

test.each(['oh no wait, keep it', 'ah non finalement si, garde-le', 'nee, lass es bitte drin', 'no, sí que lo quiero'])(
  '“%s” brings back what was taken back or deleted last, and changes nothing behind anything else',
  (text) => {
    const chat = behind({})
    const say = (content: string) => chat.messages.push({ role: 'user', content, ts: Date.now() })
    say('Add milk')
    noteUndo('“List” changed', () => undefined)
    say(text)
    // The last change deleted nothing, so wanting to keep it asks for nothing. The same words then
    // get two more answers as the state moves on: after a deletion they take it back, and after an
    // undo they bring back what it removed.
    expect(undoTurn(text, chat)).toBeNull()
    offerUndo('“Milk” deleted', () => undefined, { deletes: true })
    expect(undoTurn(text, chat)).toEqual({ intent: 'undo', takesBack: true })
    noteUndone('“Milk” is back', () => undefined)
    chat.messages.push({ role: 'assistant', content: 'Taken back', ts: Date.now() })
    expect(undoTurn(text, chat)).toEqual({ intent: 'undo', bringsBack: true })
  },
)

test.each(['leave it', 'lass es', 'déjalo'])('“%s” leaves deleted what was just deleted', (text) => {
  const chat = behind({})
  chat.messages.push({ role: 'user', content: text, ts: Date.now() })
  offerUndo('“Milk” deleted', () => undefined, { deletes: true })
  expect(undoTurn(text, chat)).toBeNull()
})

test('“undo” takes back an app that was finished after milk was put on a list', () => {
  const chat = behind({})
  chat.messages.push({ role: 'user', content: 'Add milk to my list', ts: Date.now() - 1 })
  noteUndo('“List” changed', () => undefined)
  chat.messages.push({ role: 'assistant', content: 'Here is your app', buildDone: true, ts: Date.now() + 1 })
  chat.messages.push({ role: 'user', content: 'undo', ts: Date.now() + 2 })
  // The build is newer than the undo for the list, so undoTurn steps aside with null and leaves
  // the word to buildUndoTurn. Otherwise the milk would go and the app stay.
  expect([undoTurn('undo', chat), buildUndoTurn('undo', chat)]).toEqual([null, { intent: 'undo' }])
})

test('“undo that” takes back what was done in this chat, not what was done later in another one', async () => {
  const done = ['milk', 'Ann']
  const say = (chat: Chat, content: string) => chat.messages.push({ role: 'user', content, ts: Date.now() })
  const order = (chat: Chat, thing: string) => {
    // noteUndo is handed no chat, so the open one is switched before each order. Ann is noted
    // last: going by the latest undo of all chats would remove her instead of the milk.
    state.currentChatId = chat.id
    say(chat, `Add ${thing}`)
    noteUndo(thing, () => done.splice(done.indexOf(thing), 1))
  }
  const [here, there] = [behind({}), newChat()]
  state.chats = { [here.id]: here, [there.id]: there }
  order(here, 'milk')
  order(there, 'Ann')
  say(here, 'Undo that')
  expect(undoTurn('Undo that', here)).toEqual({ intent: 'undo', takesBack: true })
  await takeBack(latestWork(here))
  expect(done).toEqual(['Ann'])
})

test('all that one message has ordered goes back at once, and each further “undo” takes the message before', async () => {
  const chat = behind({})
  const done: string[] = []
  let ts = Date.now() + 10_000
  // The clock reads ts at each call, so the undos fall strictly between the messages around them.
  // The second turn starts at 4 steps, notes its three undos at 5, 6 and 7, and is answered at 8;
  // all three belong to the one message.
  const now = vi.spyOn(Date, 'now').mockImplementation(() => ts)
  const turn = (content: string, ...things: string[]) => {
    chat.messages.push({ role: 'user', content, ts: ++ts })
    for (const thing of things) {
      done.push(thing)
      ts += 1
      noteUndo(thing, () => done.splice(done.indexOf(thing), 1))
    }
    chat.messages.push({ role: 'assistant', content: 'Done', ts: ++ts })
  }
  const undo = async (text: string) => {
    chat.messages.push({ role: 'user', content: text, ts: ++ts })
    const isTaken = undoTurn(text, chat) !== null
    if (isTaken) await takeBack(latestWork(chat))
    chat.messages.push({ role: 'assistant', content: 'Taken back', ts: ++ts })
    // False means that nothing was understood as an undo, while an empty string means that it was
    // and nothing is left in done.
    return isTaken && done.join()
  }
  turn('Add milk', 'milk')
  turn('Call Ben at 9, add oats and log 12 euros', 'Ben', 'oats', '12 euros')
  turn('What is the capital of Peru?')
  expect(await undo('scratch all of that')).toBe('milk')
  // Right after an undo only the plain undo words repeat it, so "put it back" doesn't take the
  // milk too. The next "undo" passes over both undo messages, the question about Peru and the
  // order already taken back, and reaches "Add milk".
  expect(await undo('put it back')).toBe(false)
  expect(await undo('undo')).toBe('')
  now.mockRestore()
})

test.each([
  'Undo all of it, please',
  'undo that for me',
  'das bitte rückgängig machen',
  'take that back',
  'No, undo everything',
  'no wait, bring it back',
  'Halt, hol sie zurück',
  'mach das alles rückgängig',
  'deshazlo todo',
  'annule tout ça',
  'annulla tutto',
  'desfaz tudo',
  '全部撤销',
])('“%s” says to take it back', (text) => expect(saysUndo(text)).toBe(true))

// An undo word must be there, with nothing but small words beside it: "undo the blue buttons for
// me" says too much, and "and for me?" has only the small words.
test.each([
  'Scratch my back',
  'Take that back to the shop',
  'Undo all the buttons of the shirt',
  'scratch',
  'Is everything undone?',
  'How do I undo it?',
  'undo the blue buttons for me',
  'hi there',
  'and for me?',
  'annule mon rendez-vous',
])('“%s” speaks of something else', (text) => expect(saysUndo(text)).toBe(false))

test('what stands on the button says the same in each language', () => {
  everyTongue()
  const words = [...kitSays.inEach('undo'), 'anula isso']
  // Comparing the words that fail with an empty list shows at once which language is missing.
  expect(words.filter((word) => !saysUndo(word))).toEqual([])
})

test('what only speaks of undoing takes nothing back', () => {
  for (const text of ['How does undo work?', 'Add an undo button', 'I might undo the build later']) {
    // The chat stands right behind a finished build, so the wording alone decides that the result
    // is null.
    expect(buildUndoTurn(text, behind({ buildDone: true }))).toBeNull()
  }
})

test.each([
  ['annule ça, remets la conversation', 'Annulé (“Taxes”).'],
  ['bring that chat back', 'Taken back — “Taxes” deleted'],
])('what was deleted by hand comes back after “%s”, told in that language', async (said, told) => {
  everyTongue()
  const chat = behind({})
  state.chats = { [chat.id]: chat }
  const bringBack = vi.fn()
  offerUndo('“Taxes” deleted', bringBack)
  await takeBackLatest({ chat, said } as Partial<Asked> as Asked)
  expect([bringBack.mock.calls.length, chat.messages.at(-1)!.content]).toEqual([1, told])
})
