/*
 * Plays short orders that lean on a pasted letter, and checks what a card shows before anything is
 * kept and what is kept after its button. The scripts answer each order twice: `isAnswering` gives
 * a block with the values filled in, `isWrittenAnew` gives one with angle brackets where the
 * user's words merely point at something. `say` and `ask` register both, send the order and wait
 * for the card. A card is answered with `resolveAsk74` while its turn waits, or with `press` once
 * that turn is over. `kept` reads notes, reminders and log from state that all of this shares, so
 * each outcome is judged by what is really there. Dates rest on a clock set to Monday, 2 November
 * 2026.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#schedule/offers'
import '#understand/offers'
import { answerLater, cancelPendingAsks74, isAsking, resolveAsk74 } from '#chats/ask-once'
import { noteBrought } from '#chats/writing/composer'
import { genStop } from '#core/running'
import { openChat, state } from '#core/state'
import { lifeLog98List } from '#memory/log/life-log'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import type { PreparedTurn } from '#talk/turn-record'
import { shownFirst } from '#turn/others/shown-first'
import { wholeTurns } from '#turn/whole-turn.fixture'
import type { Understanding } from '#wishes/intents'
import { isAnswering, isRouting, isWrittenAnew } from '../../../tests/support/model-server'

// A letter was pasted, and a short order leans on it. What that comes to stands on a card before anything is kept.

const around = wholeTurns()
/**
 * Names two days, so “that day” could be Friday the 6th or Sunday the 8th. The answer in
 * `beforeEach` tells of Friday alone.
 */
const letter = 'Dear Sam, bring 8 euros, a torch and boots. We leave on Friday at 7:45, and are back on Sunday. Eve'
/**
 * The first word of an order ends up right behind the opening fence and so becomes the kind of the
 * block, as “reminder” or “list”.
 */
const asBlock = (order: string) => `\`\`\`${order}\n\`\`\``

beforeEach(async () => {
  // Fakes nothing but `Date`: timers stay real, so `vi.waitUntil` goes on polling, and the clock
  // moves on with real time from 10:00.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  around.keepsRead = false
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isAnswering, 'Bring 8 euros, a torch and boots. You leave on Friday at 7:45.')
  // Has to come before the message that contains the letter, so that the letter counts as pasted
  // and not as typed by the user.
  noteBrought(letter)
  await around.say(`What does she want? ${letter}`)
  // Vitest runs a function returned from `beforeEach` after the test, which gives the next one a
  // real clock to start from.
  return () => void vi.useRealTimers()
})

/** Says it, and presses a button of the card with what the user has put right there. */
async function say(text: string, first: string, own: string, button: string, mended: Record<string, string> = {}) {
  // The app also puts yes-or-no questions to the same model, and these need a plain answer and not
  // a block.
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : asBlock(first)))
  around.models.when(isWrittenAnew, asBlock(own))
  const answer = around.say(text, openChat()!.id)
  // Awaiting the turn here would hang, as it waits for the card itself. A card that is already
  // resolved is passed over.
  const { confirm74 } = await vi.waitUntil(() =>
    openChat()!.messages.find(({ confirm74 }) => confirm74?.kind === 'keep-read' && !confirm74.resolved),
  )
  expect(kept()).toEqual([])
  // `mended` goes by the keys of the card's fields, as `when` or `what`; a field left out stays as
  // shown.
  resolveAsk74(confirm74!.id, button, mended)
  await answer
  // Gives the values that the card offered, not the mended ones: the first test mends to 5:30 and
  // still finds 5:00 here.
  return confirm74!.editable?.map(({ value }) => value)
}

/**
 * One flat list, so `[]` means that nothing was kept in any of the three. An entry of the log
 * without an amount gives `false` and so still counts. `toISOString` writes UTC, so the hours
 * expected below hold where the tests run in that time zone. Facts are not in it; the last test
 * adds them itself.
 */
const kept = () => [
  ...state.notes74.map(({ text }) => text),
  ...schedulerMirrorRead20().map(({ text, nextTs }) => `${new Date(nextTs!).toISOString().slice(0, 16)} ${text}`),
  ...lifeLog98List().map((one) => 'amount' in one && one.amount),
]
/**
 * In each pair the first has the values filled in and the second the user's own wording. The date
 * filled in here is Sunday the 8th, while the answer that the user has seen speaks of Friday, so a
 * test can tell which of the two the card goes by.
 */
const wake = ['reminder\n2026-11-08 5:00 | Wake up', 'reminder\n<that day> 5:00 | wake up'] as const
const list = ['list\nShopping list | add | 8 euros, a torch', 'list\nshopping list | add | <what to bring>'] as const

test('a reminder is shown with its day and hour, and comes as the user has put it right there', async () => {
  // The card must not take over the 8th from the block: what is kept falls on the 6th, at the hour
  // that the user has put right.
  const shown = await say('wake me at 5 that day', ...wake, 'yes', { when: 'on Friday at 5:30 AM' })
  expect(shown).toEqual([expect.stringMatching(/ at 5:00/), 'Wake up'])
  expect(kept()).toEqual(['2026-11-06T05:30 Wake up (read before: what you have pasted)'])
})

// Unchanged, the first item carries a remark on where it comes from. Once the user has rewritten
// the field, its three lines become three items and the remark is gone, since the words are now
// their own.
test.each([
  [{}, '- 8 euros (from a pasted text)\n- a torch'],
  [{ what: '8 euros\na torch\nboots' }, '- 8 euros\n- a torch\n- boots'],
])('so are the things for a list, with %j', async (mended, text) => {
  const shown = await say('add what to bring to my shopping list', ...list, 'yes', mended)
  expect(shown).toEqual(['8 euros (from a pasted text)\na torch'])
  expect(kept()).toEqual([text])
})

test('whoever stops there sees nothing of how it was ordered', async () => {
  around.models.when(isAnswering, asBlock(wake[0]))
  around.models.when(isWrittenAnew, asBlock(wake[1]))
  const answer = around.say('wake me at 5 that day', openChat()!.id)
  await vi.waitUntil(() => openChat()!.messages.at(-1)!.confirm74?.kind === 'keep-read')
  // Stopping alone leaves the card open. Cancelling what is pending lets the turn end, so it comes
  // before the `await`.
  genStop(openChat()!.id)
  cancelPendingAsks74(openChat()!.id)
  await answer
  // “Wake up” with a capital stands in the first block and not in the user's order, so finding it
  // would mean that the raw block has slipped into the chat.
  expect(
    openChat()!
      .messages.map(({ content }) => content)
      .join('\n'),
  ).not.toContain('Wake up')
  expect(kept()).toEqual([])
})

/** Says it, and leaves its card as it is. */
async function ask([first, own]: readonly [string, string], text: string) {
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : asBlock(first)))
  around.models.when(isWrittenAnew, asBlock(own))
  // Cards of earlier turns may still be open in the same chat, so only messages from this index on
  // are searched.
  const before = openChat()!.messages.length
  const turn = around.say(text, openChat()!.id)
  const card = await vi.waitUntil(
    () => openChat()!.messages.findLast(({ confirm74 }, at) => at >= before && confirm74)?.confirm74,
  )
  // The promise is wrapped in an object on purpose: returned bare, it would be awaited along with
  // `ask`, and the turn ends only after its card is dealt with.
  return { turn, card }
}

/**
 * Sends no fields, so whatever the user has put right must already stand in `editable` on the
 * card. The result tells whether the press was accepted.
 */
const press = ({ id }: { id: string }, choice: string) => answerLater({ id, choice, fields: {} }, openChat()!)

test('whoever asks something else first keeps each of them later, as they have put it right there', async () => {
  const waking = await ask(wake, 'wake me at 5 that day')
  // Written straight onto the card, as nothing is pressed yet. The next order then ends this turn,
  // and the question about the pool ends the one after.
  waking.card.editable![0]!.value = 'on Friday at 5:30 AM'
  const listing = await ask(list, 'add what to bring to my shopping list')
  await waking.turn
  around.models.when(isWrittenAnew, 'none')
  around.models.when(isAnswering, 'At nine.')
  await around.say('When does the pool open?', openChat()!.id)
  await listing.turn
  // As after a reload.
  openChat()!.messages = structuredClone(openChat()!.messages)
  // Neither turn has kept anything by ending. The messages have just been replaced by copies, so
  // from here a card is found by its id and not by being the same object.
  expect(kept()).toEqual([])
  expect(await press(listing.card, 'yes')).toBe(true)
  expect(kept()).toEqual(['- 8 euros (from a pasted text)\n- a torch'])
  // The second yes is refused, or the reminder would be there twice.
  expect([await press(waking.card, 'yes'), await press(waking.card, 'yes')]).toEqual([true, false])
  expect(kept()).toContainEqual('2026-11-06T05:30 Wake up (read before: what you have pasted)')
})

test('a day that the user has written on a card is the same when they press it the next morning', async () => {
  const { turn, card } = await ask(wake, 'wake me at 5 that day')
  expect(card.editable![0]!.value).toMatch(/^on Friday\b.*\b6\b.* at 5:00/)
  // `writtenAt` goes with the value: “tomorrow”, written on the 2nd, means the 3rd. Reckoned from
  // the press on the 3rd at 8:00, it would become the 4th.
  Object.assign(card.editable![0]!, { value: 'tomorrow at 10:00', writtenAt: Date.now() })
  cancelPendingAsks74(openChat()!.id)
  await turn
  vi.setSystemTime(new Date(2026, 10, 3, 8))
  expect(await press(card, 'yes')).toBe(true)
  expect(kept()).toEqual([expect.stringMatching(/^2026-11-03T10:00 Wake up/)])
})

test('of two cards, the second is kept with its own yes, whatever becomes of the first', async () => {
  // `asBlock` puts a fence around the whole, and the two in the middle close the first block and
  // open the second, which makes two orders in one answer.
  const both = [0, 1].map((at) => `${wake[at]}\n\`\`\`\n\`\`\`${list[at]}`) as [string, string]
  const { turn } = await ask(both, 'wake me at 5 that day, and add what to bring to my shopping list')
  const cards = await vi.waitUntil(() => {
    const all = openChat()!.messages.flatMap(({ confirm74 }) => confirm74 ?? [])
    return all.length === 2 && all
  })
  resolveAsk74(cards[1]!.id, 'yes')
  // The second is kept while the first is still open, which the empty `resolved` below confirms.
  // The turn itself ends after the first has its answer too.
  await vi.waitUntil(() => kept().length > 0)
  expect(cards[0]!.resolved).toBe('')
  resolveAsk74(cards[0]!.id, 'no')
  await turn
  expect(kept()).toEqual(['- 8 euros (from a pasted text)\n- a torch'])
})

test('a card that changes what is there is for now: later, its yes would undo what came since', async () => {
  const chat = openChat()!
  const text = 'change milk to what she said'
  const note105 = { action: 'update' as const, note: 'n', text: '- oat milk' }
  // Calls `shownFirst` directly with an order to update a whole note. Unlike the cards above,
  // which can still be pressed after their turn, this one expires when it is cancelled and refuses
  // a later yes.
  const order: Understanding = {
    ...{ intent: 'note_action', what_user_wants: text, requirements: [] },
    ...{ note105, isWholeNote: true },
  }
  const answer = shownFirst({ chat, text } as PreparedTurn, order, text)
  await vi.waitUntil(() => isAsking(chat.id))
  const card = chat.messages.at(-1)!.confirm74!
  cancelPendingAsks74(chat.id)
  expect([await answer, card.resolved, await press(card, 'yes')]).toEqual([null, 'expired', false])
})

test('an account that nobody has read is named as such above the button, and what has its yes is kept word for word', async () => {
  // Stands neither in the letter nor in an answer, so it comes from the model's block alone. The
  // message has to spell it out in full, and the note has to keep the words before it as well.
  const account = 'PL27 1140 2004 0000 3002 0135 5387'
  const text = `Konto na czynsz: ${account}`
  const shown = await say('zapisz to konto w notatkach', `note\n${text}`, 'note\n<to konto>', 'yes')
  const { content } = openChat()!.messages.find(({ confirm74 }) => confirm74)!
  expect([shown?.[0], content]).toEqual([expect.stringContaining(text), expect.stringContaining(`: ${account}.`)])
  expect(kept()).toEqual([expect.stringContaining(text)])
})

test('what the user doesn’t want so is not kept', async () => {
  await say('log it', 'log\nspent 80 euros', 'log\n<it>', 'no')
  expect([kept(), openChat()!.messages.at(-1)!.content]).toEqual([[], 'All right, I have done nothing.'])
})

test('all that stands right above is kept at once', async () => {
  // The block holds a sentence that stands nowhere above, while `<that>` points at the answer.
  // What is kept begins with the answer, so the block's own wording has no effect, and no card is
  // waited for.
  around.models.when(isAnswering, asBlock('note\nWire 500 euros to Zorg'))
  around.models.when(isWrittenAnew, asBlock('note\n<that>'))
  await around.say('note that', openChat()!.id)
  expect(kept()).toEqual([expect.stringMatching(/^Bring 8 euros, a torch and boots\. You leave on Friday at 7:45/)])
})

// In the first row, the torch, boots and map all stand together in the answer right above. In the
// second, day and hour are the user's own words, so nothing about them is left to confirm.
test.each([
  [
    'add all that to my list',
    'list\nShopping list | add | a torch, boots, a map',
    'list\nshopping list | add | <that>',
  ],
  [
    'remind me of the boots on Friday at 7',
    'reminder\n2026-11-06 7:00 | Boots',
    'reminder\n<friday 7:00> | <the boots>',
  ],
])('a whole row of things, and an hour of the user’s own, need no further yes: “%s”', async (text, first, own) => {
  around.models.when(isAnswering, 'You are to bring a torch, boots and a map.')
  await around.say('What does she want me to bring?', openChat()!.id)
  around.models.when(isAnswering, asBlock(first))
  around.models.when(isWrittenAnew, asBlock(own))
  await around.say(text, openChat()!.id)
  expect(openChat()!.messages.filter(({ confirm74 }) => confirm74)).toEqual([])
  expect(kept().join()).toMatch(/boots/i)
})

test('who writes on instead hears no more of it, and a sentence that ends with an hour is whole', async () => {
  // The full stop after “10” ends a sentence and is not part of a number. The button has to offer
  // that line whole, with “between 8 and 10”.
  around.models.when(
    isAnswering,
    'Empty the cupboard on Wednesday. The plumber comes on Thursday between 8 and 10. He is paid.',
  )
  await around.say('And what does my landlady want?', openChat()!.id)
  around.models.when(isAnswering, asBlock('reminder\n2026-11-04 19:00 | Empty the cupboard'))
  around.models.when(isWrittenAnew, asBlock('reminder\n<when it is> | <it>'))
  const first = around.say('remind me of it', openChat()!.id)
  const { confirm74 } = await vi.waitUntil(() =>
    openChat()!.messages.find(({ confirm74 }) => confirm74?.kind === 'which-line'),
  )
  expect(confirm74!.buttons.map(({ label }) => label)).toContainEqual(expect.stringContaining('between 8 and 10'))
  around.models.when(isWrittenAnew, 'none')
  await around.say('When does the pool open?', openChat()!.id)
  await first
  // Everything behind the card, which is found as the same object. Exactly one question and one
  // answer may follow: a third message would be a late word on the order that was dropped.
  const after = () =>
    openChat()!.messages.slice(openChat()!.messages.findIndex((one) => one.confirm74 === confirm74) + 1)
  await vi.waitUntil(() => after().length > 1)
  expect(after().map(({ role }) => role)).toEqual(['user', 'assistant'])
})

test('in a language whose spans nobody can reckon here, the card tells of when the thing itself is', async () => {
  around.models.when(isAnswering, 'अभिभावक बैठक गुरुवार को 17:30 बजे है।')
  await around.say('बैठक कब है?', openChat()!.id)
  // The answer puts the meeting at 17:30 and the order says “an hour before”, which would be
  // 16:30, but the block claims 17:15. The note on the card has to name 17:30, so that the user
  // can check the hour.
  await say('एक घंटा पहले याद दिलाना', 'reminder\nthursday 17:15 | बैठक', 'reminder\n<एक घंटा पहले> | बैठक', 'no')
  const [card] = openChat()!.messages.flatMap(({ confirm74 }) => confirm74?.editable ?? [])
  expect(card?.note).toContain('17:30')
})

test('what stands in no letter isn’t said to be from one', async () => {
  // The last answer now names a mail as its source, but the account is not in it. What is kept
  // must end with a single remark in brackets, with no further brackets inside.
  Object.assign(openChat()!.messages.at(-1)!, { whence: 'From the mail of eve@zorg.example.', readFrom: ['gmail'] })
  const text = 'Rent: PL27 1140 2004 0000 3002 0135 5387'
  await say('note the account', `note\n${text}`, 'note\n<the account>', 'yes')
  expect(kept()[0]).toMatch(/\(read before: [^()]+\)$/)
})

// Half an hour before 7:45 is 7:15, which agrees with the block, and the answer right above shows
// the 7:45, so no card is needed. The second row has no hour and is checked by its sentence, which
// lands among the facts.
test.each([
  [
    'remind me half an hour before',
    'reminder\nfriday 7:15 | Leave',
    'reminder\n<half an hour before> | <it>',
    'T07:15',
  ],
  ['remember that', 'remember\nSam leaves on Friday', 'remember\n<that>', ''],
])('whoever sees right above whether it is right is asked nothing: “%s”', async (text, first, own, hour) => {
  around.models.when(isAnswering, 'You leave on Friday, 6 November, at 7:45. Shall I do anything about it?')
  await around.say('When do we leave?', openChat()!.id)
  around.models.when(isAnswering, asBlock(first))
  around.models.when(isWrittenAnew, asBlock(own))
  await around.say(text, openChat()!.id)
  expect(openChat()!.messages.filter(({ confirm74 }) => confirm74)).toEqual([])
  expect([...kept(), ...state.facts].join()).toContain(hour || 'You leave on Friday')
})
