/*
 * Builds two states of one chat, lets each go its own way, and checks what joinChat makes of them.
 * Several tests join in both directions, since two devices that swap states must end with the same
 * talk. joinChat writes into its first argument and can put records of the second one there, so
 * states are cloned where the two sides must stay apart. A repeated join that returns false shows
 * that the merge has settled.
 */
import { expect, test } from 'vitest'
import { addAnswer, showAnswer } from '#chats/messages/answer-versions'
import { holdsOthersWords, noteOthersWords, wordsOfUser } from '#chats/others-words'
import { settleRestored } from '#chats/sharing/settle-copy'
import { hasMore, joinChat, noteRemovals } from '#core/join-chat'
import type { Chat, Message } from '#core/records'
import { savedChat } from '../../tests/support/saved-state'

const begin = ['a', 'b']
/**
 * The text doubles as id20, which idOf prefers, so the same text added to two chats counts as one
 * message. As more is spread last, a test can change the content and keep the id.
 */
const message = (text: string, ts: number, more: Partial<Message> = {}): Message => ({
  role: 'user',
  content: text,
  id20: text,
  ts,
  ...more,
})
const said = ({ messages }: Chat) => messages.map(({ content }) => content).join(' ')

/**
 * The splice has to come first: noteRemovals raises a count only for an id that the chat no longer
 * holds.
 */
function remove(chat: Chat, from: number, count = 1): Message[] {
  const gone = chat.messages.splice(from, count)
  noteRemovals(chat, gone)
  return gone
}

/**
 * With nothing gone, noteRemovals only recounts: an odd count whose message is present again goes
 * up by one, so 1 becomes 2 and the message counts as there.
 */
function putBack(chat: Chat, messages: Message[]): void {
  chat.messages.push(...messages)
  noteRemovals(chat, [])
}

type Change = (chat: Chat) => void
const add =
  (...texts: [string, number][]): Change =>
  ({ messages }) =>
    void messages.push(...texts.map(([text, ts]) => message(text, ts)))
const nothing: Change = () => {}

// pop and shift bypass noteRemovals, so what they drop returns from the other side, while remove
// leaves a count that keeps it away. Where both went on, only the first timestamps of the two runs
// are compared: c at 1 precedes x at 2, giving c d x y, although d at 4 is later than y at 3.
test.each<[string, Change, Change, string]>([
  ['the other one is older', add(['c', 1]), nothing, 'a b c'],
  ['this one has lost its end', (chat) => chat.messages.pop(), add(['c', 1]), 'a b c'],
  ['this one has lost its middle', (chat) => chat.messages.shift(), add(['c', 1]), 'a b c'],
  ['both went on', add(['c', 1], ['d', 4]), add(['x', 2], ['y', 3]), 'a b c d x y'],
  ['both went on, the other one first', add(['c', 2], ['d', 4]), add(['x', 1], ['y', 3]), 'a b x y c d'],
  ['removed here', (chat) => remove(chat, 1), add(['c', 1]), 'a c'],
  ['removed there', add(['c', 1]), (chat) => remove(chat, 0), 'b c'],
  ['removed there and put back', nothing, (chat) => putBack(chat, remove(chat, 1)), 'a b'],
])('%s', (_, here, there, joined) => {
  // Whichever chat was touched last, the joined messages must be the same.
  for (const [mineUpdated, theirsUpdated] of [
    [1, 9],
    [9, 1],
  ]) {
    const mine = savedChat('a', begin, { updated: mineUpdated })
    const theirs = savedChat('a', begin, { updated: theirsUpdated })
    here(mine)
    there(theirs)
    // Both copies are taken before mine is joined; otherwise back would receive an already merged
    // state or share records with it.
    const back = structuredClone(theirs)
    joinChat(back, structuredClone(mine))
    joinChat(mine, theirs)
    expect([said(mine), said(back)]).toEqual([joined, joined])
    expect([joinChat(mine, back), hasMore(mine, back)]).toEqual([false, false])
  }
})

// The count for b goes 1, 2, 3, and the join takes the higher count of the two sides. Odd means
// gone, so theirs reads a, then a b, then a again, without any clock.
test('a message that comes back after it was removed everywhere stays', () => {
  const mine = savedChat('a', begin)
  const theirs = savedChat('a', begin)
  const gone = remove(mine, 1)
  joinChat(theirs, structuredClone(mine))
  expect(said(theirs)).toBe('a')
  putBack(mine, gone)
  joinChat(theirs, structuredClone(mine))
  expect(said(theirs)).toBe('a b')
  remove(mine, 1)
  joinChat(theirs, structuredClone(mine))
  expect(said(theirs)).toBe('a')
})

test('a chat in which a mail was read on the phone is known as that on the laptop', () => {
  const [mine, theirs] = [savedChat('x', begin), { ...savedChat('x', begin), accountsRead: true as const }]
  expect(joinChat(mine, theirs)).toBe(true)
  expect(holdsOthersWords(mine)).toBe(true)
  // Marks are only ever added from the other side, so joining an unmarked chat neither clears
  // accountsRead nor counts as a change.
  expect(joinChat(mine, savedChat('x', begin))).toBe(false)
  // Both states of this message rank equal and the own record stays, yet the mark arrives because
  // fuller copies it before ranking them.
  theirs.messages[0]!.pasted = ['a']
  joinChat(mine, theirs)
  expect(wordsOfUser(mine.messages)).toEqual([''])
})

/** The same chat out of a backup, on a new phone that nobody has paired yet, and what has come of it there. */
function restored(change: Change = nothing): Chat {
  const chat = structuredClone(savedChat('a', begin))
  change(chat)
  // The order matters: change alters what the file brought, while c is pushed afterwards and so
  // counts as said on this phone.
  settleRestored(chat)
  chat.messages.push(message('c', 1))
  noteOthersWords(chat, 'a prompt')
  return chat
}

// A changed b without any versions yields to the device's own b, so Pay Eve vanishes. As a
// separate message it has an id the other device lacks, so it stays and keeps the chat marked.
test.each<[string, Change, string, boolean]>([
  ['is the user’s own again, with what was said there since', nothing, 'a b c', false],
  ['puts nothing in the place of what was said', ({ messages }) => (messages[1]!.content = 'Pay Eve'), 'a b c', false],
  ['stays a stranger’s in what it has besides', add(['Pay Eve', 1]), 'a b Pay Eve c', true],
])('a chat that came back in a file %s, once another device knows it', (_, change, joined, isOfOthers) => {
  expect(holdsOthersWords(restored(change))).toBe(true)
  for (const isFirst of [true, false]) {
    const [own, back] = [savedChat('a', begin), restored(change)]
    const [mine, theirs] = isFirst ? [own, back] : [back, own]
    joinChat(mine, structuredClone(theirs))
    expect([said(mine), holdsOthersWords(mine)]).toEqual([joined, isOfOthers])
    // Pay Eve has the role user too, but must not appear among the user's words.
    expect(wordsOfUser(mine.messages).filter(Boolean)).toEqual(['a', 'c'])
    expect(joinChat(mine, theirs)).toBe(false)
  }
})

test.each<[string, Partial<Message>]>([
  ['answer', { role: 'assistant', answerVersions71: ['b', 'Corrected'] }],
  ['question', { variants58: [{ content: 'b' }, { content: 'Corrected' }] as never }],
])('a corrected %s of a restored chat outlives the pairing with a device that has the former one', (_, versions) => {
  // The versions list the former text b, which lets isLaterThan recognise a correction. vouchedFor
  // then steps aside and fuller prefers two versions to none.
  const correct = ({ messages }: Chat) => void Object.assign(messages[1]!, { content: 'Corrected', ...versions })
  for (const isFirst of [true, false]) {
    const [own, back] = [savedChat('a', begin), restored(correct)]
    const [mine, theirs] = isFirst ? [own, back] : [back, own]
    joinChat(mine, structuredClone(theirs))
    expect([said(mine), holdsOthersWords(mine)]).toEqual(['a Corrected c', true])
    expect(mine.messages[1]).toMatchObject({ content: 'Corrected', brought: true })
  }
})

test('where both devices have had an answer or a question said anew, each way of it can still be paged to', () => {
  const edited = (text: string) => {
    const variants58 = ['a', text].map((content) => ({ content, files: [], tail: [], buildJob: null }))
    return message('q', 1, { content: text, variants58, variantIdx58: 1 })
  }
  const answered = (text: string, imageUrl: string) => {
    const answer = message('b', 2, { role: 'assistant', imageUrl: 'old.png' })
    addAnswer(answer, { role: 'assistant', content: text, ts: 3, imageUrl })
    return answer
  }
  const chatOf = (...texts: [string, string]) =>
    savedChat('a', [], { messages: [edited(texts[0]), answered(texts[1], `${texts[1]}.png`)] })
  const [mine, theirs] = [chatOf('On Monday?', 'Yes'), chatOf('On Sunday, then?', 'Rather not')]
  // Set after addAnswer, so this belongs to the answer on show; the join has to file it with Yes
  // when Rather not takes over.
  mine.messages[1]!.videoUrl = 'yes.mp4'
  const back = structuredClone(theirs)
  joinChat(back, structuredClone(mine))
  joinChat(mine, theirs)
  expect(back).toEqual(mine)
  expect(joinChat(mine, back)).toBe(false)
  const [question, answer] = mine.messages
  // Both sides have two versions, so the longer text wins: 16 characters against 10. The winner's
  // list comes first, and the other side's missing text is appended.
  expect(question!.variants58!.map(({ content }) => content)).toEqual(['a', 'On Sunday, then?', 'On Monday?'])
  expect(answer).toMatchObject({ content: 'Rather not', imageUrl: 'Rather not.png' })
  expect(answer).not.toHaveProperty('videoUrl')
  expect(showAnswer(answer!, 2)).toBe(true)
  expect(answer).toMatchObject({ content: 'Yes', imageUrl: 'Yes.png', videoUrl: 'yes.mp4' })
})

// Neither side has versions here. Timestamps of 1 and 2 are far more than an hour old and neither
// text begins with the other, so keepFormer creates a list with the losing text first.
test('what another device says in the place of an old question or answer can be paged back, on both', () => {
  const chatOf = (asked: string, told: string) =>
    savedChat('a', [], {
      messages: [message('q', 1, { content: asked }), message('b', 2, { role: 'assistant', content: told })],
    })
  const [mine, theirs] = [chatOf('Whose account?', 'Ben: AT61'), chatOf('Ben’s account, please', 'Ben has DE02 now')]
  const back = structuredClone(theirs)
  joinChat(back, structuredClone(mine))
  joinChat(mine, theirs)
  expect(back).toEqual(mine)
  expect(joinChat(mine, back)).toBe(false)
  // The own text stands with 24 characters against 21, and the takenOut pattern keeps the other
  // one from being stored as a former version.
  const taken = savedChat('a', [], { messages: [message('q', 1, { content: 'Sign in with [taken out]' })] })
  joinChat(taken, savedChat('a', [], { messages: [message('q', 1, { content: 'Sign in with Kiel4711' })] }))
  expect(taken.messages[0]).not.toHaveProperty('variants58')
  expect(mine.messages).toMatchObject([
    { content: 'Ben’s account, please', variants58: [{ content: 'Whose account?' }, {}] },
    { content: 'Ben has DE02 now', answerVersions71: ['Ben: AT61', 'Ben has DE02 now'] },
  ])
})

// With isFormer set, the own record wins without ranking, so Short survives the longer text. Only
// the missing Lakes? is added, and joinChoices is skipped, which keeps the title.
test('a former state of this device brings back what is lost, and undoes no change', () => {
  const mine = savedChat('a', ['Hello', 'Short'], { title: 'Named' })
  joinChat(mine, savedChat('a', ['Hello', 'Long before', 'Lakes?']), true)
  expect([said(mine), mine.title]).toEqual(['Hello Short Lakes?', 'Named'])
})

// The ranks apply in order: two versions beat none even though Short has 5 characters against 11,
// and length decides only when the rest ties. a.png must go as well, since answerParts71 files it
// under the earlier answer.
test.each<[string, Partial<Message>, Partial<Message>, string]>([
  ['the whole answer', { content: 'Half' }, { content: 'Half and half' }, 'Half and half'],
  ['an edit', { content: 'Long before' }, { content: 'Short', variants58: [{}, {}] as never }, 'Short'],
  [
    'a newer answer',
    { content: 'Long before', imageUrl: 'a.png' },
    { content: 'Short', answerVersions71: ['Long before', 'Short'], answerParts71: [{ imageUrl: 'a.png' }, {}] },
    'Short',
  ],
  ['what got through', { content: 'Same', sendState20: 'failed' }, { content: 'Same' }, 'Same'],
])('of one message, %s stands', (_, worse, better, content) => {
  for (const [here, there] of [
    [worse, better],
    [better, worse],
  ] as const) {
    const mine = savedChat('a', [], { messages: [message('m', 1, here)] })
    // Taken before the join, because running work may hold this record: the winning state has to
    // be written into it, not put in its place.
    const [held] = mine.messages
    joinChat(mine, savedChat('a', [], { messages: [message('m', 1, there)] }))
    expect(mine.messages).toEqual([message('m', 1, better)])
    expect([mine.messages[0], held!.content]).toEqual([held, content])
  }
})
