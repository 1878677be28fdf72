import { beforeEach, expect, test, vi } from 'vitest'
import { answerInWords } from '#chats/answer-in-words'
import { askOnce74, cancelPendingAsks74, hasPicture, isAsking, resolveAsk74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { pictureBeside } from '#chats/picture-beside'
import { noteTyping } from '#chats/writing/composer'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { decideApproval105, dropResolver105, recordApproval105 } from '#settings/status/records'
import { freshState } from '../../tests/support/fresh-state'

let chat: Chat

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
  Object.assign(late, { recordApproval105, dropResolver105 })
  chat = newChat()
  state.chats[chat.id] = chat
})

const cards = () => chat.messages.map(({ confirm74 }) => confirm74!)
const buttons = [
  { id: 'yes', label: 'Send it' },
  { id: 'no', label: 'Don’t' },
]

test('the button that is pressed is the answer, and the first decision counts', async () => {
  const answer = askOnce74(chat, { text: 'Send this mail?', buttons })
  await vi.advanceTimersByTimeAsync(0)
  const [card] = cards()
  expect([chat.messages[0]!.content, card!.resolved]).toEqual(['Send this mail?', ''])
  expect([resolveAsk74(card!.id, 'no'), resolveAsk74(card!.id, 'yes')]).toEqual([true, false])
  expect([await answer, card!.resolved]).toEqual(['no', 'no'])
})

test('of several things, whoever is asked elsewhere reads which one a yes would choose', async () => {
  const people = ['Ben · ben@lake.example', 'Ben · b@zorg.example'].map((label, place) => ({ id: `${place}`, label }))
  void askOnce74(chat, { text: 'Which Ben?', buttons: people })
  await vi.advanceTimersByTimeAsync(0)
  expect(state.approvals105.list[0]!.detail).toBe('Which Ben?\nBen · ben@lake.example')
  cancelPendingAsks74(chat.id)
})

test('what the user has corrected comes with the answer', async () => {
  const answer = askOnce74(chat, {
    buttons,
    editable: [{ id: 'to', value: 'Ann' }, { id: 'subject', value: 'Hi' }, { id: '' }],
  })
  await vi.advanceTimersByTimeAsync(0)
  resolveAsk74(cards()[0]!.id, 'yes', { to: 'Bob', other: 'x' })
  expect(await answer).toEqual({ choice: 'yes', fields: { to: 'Bob', subject: 'Hi' } })
  expect(cards()[0]!.fields).toEqual({ to: 'Bob', subject: 'Hi' })
})

test('what a question is about can be seen until it is answered, and stands in no saved chat', async () => {
  const picture = { image: 'data:image/jpeg;base64,AA', w: 2, h: 1 }
  const ends = [(id: string) => resolveAsk74(id, 'yes'), () => cancelPendingAsks74(chat.id)]
  for (const end of ends) {
    let come = (_: typeof picture) => {}
    void askOnce74(chat, { text: 'Order it?', buttons, picture: Promise.resolve(picture) })
    void askOnce74(chat, { text: 'And this?', buttons, picture: new Promise((done) => (come = done)) })
    await vi.advanceTimersByTimeAsync(0)
    const [first, second] = cards()
      .slice(-2)
      .map(({ id }) => id) as [string, string]
    expect([pictureBeside(first), pictureBeside(second), JSON.stringify(state).includes(picture.image)]).toEqual([
      picture,
      null,
      false,
    ])
    // On the Status screen nobody sees it.
    expect(state.approvals105.list.filter(({ id }) => hasPicture(id)).length).toBe(1)
    end(first)
    end(second)
    // It comes too late.
    come(picture)
    await vi.advanceTimersByTimeAsync(0)
    expect([first, second].map(pictureBeside)).toEqual([null, null])
  }
})

test('without a place for the question the answer is no, and after ten minutes a yes is none', async () => {
  expect(await askOnce74(null, { text: 'May I?' })).toBe('deny')
  const answer = askOnce74(chat, { text: 'May I?' })
  await vi.advanceTimersByTimeAsync(600_001)
  expect(resolveAsk74(cards()[0]!.id, 'allow')).toBe(true)
  expect([await answer, cards()[0]!.resolved]).toEqual(['expired', 'expired'])
})

test('a question that nobody answers ends by itself, and not under the hands of whoever corrects it', async () => {
  const answer = askOnce74(chat, { text: 'Send this?', editable: [{ id: 'to', value: 'Ann' }] })
  await vi.advanceTimersByTimeAsync(0)
  const { id } = cards()[0]!
  document.body.innerHTML = `<div class="confirm74"><input><button data-confirm74="${id}"></button></div>`
  document.querySelector('input')!.focus()
  await vi.advanceTimersByTimeAsync(700_000)
  expect(cards()[0]!.resolved).toBe('')
  document.body.replaceChildren()
  await vi.advanceTimersByTimeAsync(700_000)
  expect([await answer, cards()[0]!.resolved]).toEqual(['expired', 'expired'])
})

test('whoever goes on in the chat takes its questions back, and no others', async () => {
  const other = newChat('Other', { id: 'other' })
  state.chats.other = other
  const [first, second] = [askOnce74(chat, { text: 'May I?' }), askOnce74(other, { text: 'And I?' })]
  await vi.advanceTimersByTimeAsync(0)
  cancelPendingAsks74(chat.id)
  expect([await first, cards()[0]!.resolved, other.messages[0]!.confirm74!.resolved]).toEqual([null, 'expired', ''])
  expect(state.approvals105.list.map(({ chatId }) => chatId)).toEqual(['other'])
  resolveAsk74(other.messages[0]!.confirm74!.id, 'allow')
  expect([await second, state.approvals105.list[0]!.status]).toEqual(['allow', 'allowed'])
})

test('the Status screen answers with the first button or a no, and says when that came too late', async () => {
  const decide = async (decision: string, after = 0) => {
    const answer = askOnce74(chat, { kind: 'connector-write', buttons })
    await vi.advanceTimersByTimeAsync(after)
    const approval = decideApproval105(state.approvals105, state.approvals105.list[0]!.id, decision)!
    return [await answer, approval.status, approval.late]
  }
  expect(await decide('allowed')).toEqual(['yes', 'allowed', undefined])
  expect(await decide('denied')).toEqual(['deny', 'denied', undefined])
  expect(await decide('allowed', 600_001)).toEqual(['expired', 'allowed', true])
})

test('a yes that was begun before the question stood there is none to it, until it could be read', async () => {
  document.body.innerHTML = '<textarea id="promptInput">y</textarea>'
  noteTyping({ data: 'y' })
  await vi.advanceTimersByTimeAsync(100)
  const answer = askOnce74(chat, { text: 'Send this mail?', buttons })
  await vi.advanceTimersByTimeAsync(300)
  expect([await answerInWords(chat.id, 'yes'), isAsking(chat.id)]).toEqual(['unread', true])
  await vi.advanceTimersByTimeAsync(900)
  expect([await answerInWords(chat.id, 'yes'), await answer]).toEqual([true, 'yes'])
  document.body.replaceChildren()
})

test('a written yes or no is the answer to the one question that waits, and nothing else is', async () => {
  expect(await answerInWords(chat.id, 'yes')).toBe(false)
  for (const [text, choice] of [
    ['Ja!', 'yes'],
    ['Yes, please.', 'yes'],
    ['No, thanks', 'no'],
    ['nein', 'no'],
    ['send it', 'yes'],
  ] as const) {
    const answer = askOnce74(chat, { text: 'Send this mail?', buttons })
    await vi.advanceTimersByTimeAsync(0)
    expect([await answerInWords(chat.id, 'yes, and book a table'), isAsking(chat.id)]).toEqual([false, true])
    expect([await answerInWords(chat.id, text), await answer, isAsking(chat.id)]).toEqual([true, choice, false])
  }
})

test.each([
  ['Claire Dubois', '0'],
  ['dubois, please', '0'],
  ['La deuxième', '1'],
  ['the last one', '2'],
  ['choir.example', '1'],
  ['Claire', null],
  ['the fourth', null],
  ['not the first one', null],
  ['the first and the second', null],
  ['yes', null],
  ['Is Claire Dubois ill?', null],
  ['Write to Claire Dubois and to Tom', null],
])('of several people “%s” means the one at %s', async (text, place) => {
  const people = [
    'Claire Dubois · claire@lycee.example',
    'Claire Martin · c.m@choir.example',
    'Claire Roy · roy@x.example',
  ]
  const which = people.map((label, at) => ({ id: String(at), label }))
  const answer = askOnce74(chat, { text: 'Which Claire?', buttons: which })
  await vi.advanceTimersByTimeAsync(0)
  expect(await answerInWords(chat.id, text)).toBe(place !== null)
  if (place === null) cancelPendingAsks74(chat.id)
  expect(await answer).toBe(place)
})

test('“Ja, schick sie ab” sends the mail as it stands in its fields', async () => {
  const send = [
    { id: 'send', label: 'Send' },
    { id: 'cancel', label: 'Don’t send' },
    { id: 'always', label: 'Always' },
  ]
  const answer = askOnce74(chat, { buttons: send, editable: [{ id: 'body', value: 'Late' }] })
  await vi.advanceTimersByTimeAsync(0)
  const { id } = cards()[0]!
  const button = document.createElement('button')
  Object.assign(button.dataset, { confirm74: id, choice74: 'send' })
  button.onclick = () => void resolveAsk74(id, 'send', { body: 'Very late' })
  expect(await answerInWords(chat.id, 'Ja, schick sie ab')).toBe(false)
  document.body.append(button)
  expect([await answerInWords(chat.id, 'yes, but tell her why'), isAsking(chat.id)]).toEqual([false, true])
  expect(await answerInWords(chat.id, 'Ja, schick sie ab')).toBe(true)
  expect(await answer).toEqual({ choice: 'send', fields: { body: 'Very late' } })
})

test('“stop” is said to the task that asks, and “cancel” to its question', async () => {
  Object.assign(late, { taskAtWork: () => ({}) })
  const answer = askOnce74(chat, { kind: 'browser-step', text: 'Shall I let it go out?', of: 'm1' })
  await vi.advanceTimersByTimeAsync(0)
  expect([await answerInWords(chat.id, 'Stop!'), cards()[0]!.resolved]).toEqual([false, ''])
  expect([await answerInWords(chat.id, 'Cancel'), await answer]).toEqual([true, 'deny'])
})
