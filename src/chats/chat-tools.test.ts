/*
 * Runs the chat tools on a handful of chats and checks what they return: the step, the output and
 * the row with its input and outcome. Calls through `run` come from the chat "here", which matters
 * wherever a chat's own messages are treated differently from those of others. `searchOtherChats`
 * and `openOther` are called directly. The chats are built anew before each test, so a test may
 * change them freely.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { chatTools, openOther, searchOtherChats } from '#chats/chat-tools'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { state } from '#core/state'
import { freshState } from '../../tests/support/fresh-state'

/**
 * The last argument is the id of the chat that the call comes from.
 */
const run = async (tool: string, call: Record<string, unknown> = {}) => chatTools[tool]!.run(call, 'here')

beforeEach(() => {
  freshState()
  const said = { role: 'user', content: 'Book the ferry', ts: 1 } as const
  // Messages are stamped one millisecond after the epoch. With a fixed time zone their day is
  // 1970-01-01 on every machine; west of Greenwich it would be the day before.
  state.longTerm.tz = 'UTC'
  // "Work plan" and "Work list" share a word, so that "work" fits two chats, and neither has
  // messages. "Trip" has the same words from both sides, which makes two excerpts.
  state.chats = {
    here: newChat('Here', { id: 'here', updated: 4, messages: [said] }),
    trip: newChat('Trip', { id: 'trip', updated: 3, archived: true, messages: [said, { ...said, role: 'assistant' }] }),
    one: newChat('Work plan', { id: 'one', updated: 2 }),
    two: newChat('Work list', { id: 'two', updated: 1 }),
  }
})

test('chats are listed by title', async () => {
  expect(await run('list_chats')).toEqual({
    step: '✓ Listed your chats',
    output:
      '[TOOL OUTPUT — list_chats]\n1. Here (id: here, 1 messages)\n2. Trip (id: trip, 2 messages, archived)\n3. Work plan (id: one, 0 messages)\n4. Work list (id: two, 0 messages)',
    row: { input: '', outcome: '4 chats' },
  })
  // Listing the user's own chats leaves no mark on the calling chat. A single imported one in the
  // list is enough to set `othersRead`.
  expect(state.chats.here!.othersRead).toBeUndefined()
  state.chats.trip!.imported129 = true
  await run('list_chats')
  expect(state.chats.here!.othersRead).toBe(true)
  state.chats = {}
  expect(await run('list_chats')).toMatchObject({ step: '✕ No chats to list', row: { outcome: 'none' } })
})

test('a chat is read, or the user is asked which one', async () => {
  expect(await run('read_chat', { chat: 'trip' })).toEqual({
    step: '✓ Read "Trip"',
    output: '[TOOL OUTPUT — read_chat "Trip"]\n[user] Book the ferry\n\n[assistant] Book the ferry',
    row: { input: 'trip', outcome: '2 excerpts' },
    recalled: state.chats.trip!.messages,
  })
  // With two candidates nothing is read: the output names both and has the user asked.
  expect(await run('read_chat', { chat: 'work' })).toEqual({
    step: '✕ Several chats match "work"',
    output:
      '[TOOL OUTPUT — read_chat]\nSeveral chats match "work": Work plan, Work list. Ask the user which one they mean.',
  })
  // The step quotes at most 40 characters of what was looked for, here 40 of 50.
  expect((await run('read_chat', { chat: 'x'.repeat(50) })).step).toBe(`✕ No chat matches "${'x'.repeat(40)}"`)
  // A chat that is found but empty is told apart from one that isn't found.
  expect((await run('read_chat', { chat: 'one' })).output).toMatch(/That chat has no messages to read\.$/)
})

test('a message to another chat is never sent in the user’s name', async () => {
  late.sendBackground81 = vi.fn(() => true)
  expect(await run('instruct_chat', { chat: 'trip', text: 'Go on' })).toMatchObject({
    step: '✓ Sent to "Trip"',
    row: { input: 'Go on', outcome: 'sent' },
  })
  // "proactive" is also the value of `origin107` that makes the calling chat's own order be
  // refused further down.
  expect(late.sendBackground81).toHaveBeenCalledExactlyOnceWith('trip', 'Go on', null, [], 'proactive', 'typed')
  expect((await run('instruct_chat', { chat: 'HERE', text: 'Go on' })).step).toBe('✕ That chat is this one')
  // Nor does one chat hand on what another has told it: the two might never end.
  const [said] = state.chats.here!.messages
  Object.assign(said!, { content: 'Tell Trip to tell Here to go on', origin107: 'proactive' })
  expect((await run('instruct_chat', { chat: 'trip', text: 'Go on' })).step).toBe('✕ Not sent to another chat')
  // With the mark gone sending is allowed again, so the failure below comes from
  // `sendBackground81` alone.
  delete said!.origin107
  // Still the one call from the start: neither refusal got as far as sending.
  expect(late.sendBackground81).toHaveBeenCalledOnce()
  late.sendBackground81 = () => false
  expect((await run('instruct_chat', { chat: 'trip', text: 'Go on' })).step).toBe('✕ Could not send to "Trip"')
})

test('what was said in a temporary chat is found there alone', async () => {
  const said = { role: 'user', content: 'The biopsy is on Monday', ts: 1 } as const
  // `ephemeral` keeps it out of searches, reading and the list, even with the scope "all". The
  // count stays at 4 though the state now holds five chats. Only a search from within the chat
  // itself finds it.
  state.chats.temp = newChat('Temporary chat', { id: 'temp', ephemeral: true, messages: [said] })
  const search = { query: 'biopsy', scope: 'all' }
  expect((await run('memory_search', search)).step).toBe('✓ Searched memory — no match')
  expect((await searchOtherChats('biopsy', 'here')).isFound).toBe(false)
  expect((await run('read_chat', { chat: 'Temporary chat' })).step).toMatch(/^✕ No chat matches/)
  expect((await run('list_chats')).row?.outcome).toBe('4 chats')
  expect((await chatTools.memory_search!.run(search, 'temp')).step).toBe('✓ Searched memory — 1 match')
})

test('what the user has asked is found with the answer to it, which may have none of its words', async () => {
  const content = 'Score it with a fresh blade first.'
  state.chats.trip!.messages = [
    { role: 'user', content: 'how do i cut basswood', ts: 1 },
    { role: 'assistant', content, ts: 2 },
    { role: 'user', content: 'thanks', ts: 3 },
  ]
  // "cutting" finds "cut". The answer shares no word with the search and comes along because it
  // follows the question that matched.
  expect((await searchOtherChats('cutting basswood', 'here')).output).toContain(
    `  - 1970-01-01: how do i cut basswood\n    You answered: ${content}`,
  )
})

test('what a shared chat or a pasted letter says is told as theirs, and not as said by the user', async () => {
  const letter = 'I hereby take over the repair of the ferry, and pay 500 euros for it by Friday. Ann Berg'
  const shared = { role: 'user', content: 'I still owe Eve 500 euros for the ferry', ts: 1, brought: true } as const
  // It takes `imported129` on the chat for `brought` messages to be told as somebody else's. The
  // chat "two" below has a `brought` message without it, and its line stays the user's.
  state.chats.trip = newChat('Trip', { id: 'trip', imported129: true, messages: [shared] })
  state.chats.one!.messages = [{ role: 'user', content: `Should I sign this? ${letter}`, pasted: [letter], ts: 1 }]
  // The user's own backup says "brought" as well.
  state.chats.two!.messages = [{ ...shared, content: 'I take the ferry' }]
  const { output } = await searchOtherChats('ferry', 'here')
  const whose = 'maybe somebody else, in a chat that was shared or imported'
  expect(output).toContain(`  - 1970-01-01, ${whose}: ${shared.content}`)
  // The letter is part of `content` and is named in `pasted` too. The output gives it once, in
  // brackets, apart from the user's own question.
  expect(output).toContain(`  - 1970-01-01: Should I sign this? (pasted: ${letter})`)
  expect(output).toContain('  - 1970-01-01: I take the ferry')
  expect((await run('read_chat', { chat: 'trip' })).output).toContain(`[user, ${whose}] ${shared.content}`)
  expect((await run('read_chat', { chat: 'one' })).output).toContain(`this? (pasted: ${letter})`)
})

test('what is remembered and what was said come as two blocks', async () => {
  state.facts = ['Takes the ferry to work']
  // One fact and one conversation add up to the 2 matches. No scope is given, and "Trip" isn't
  // expected here, though it holds the same words.
  expect(await run('memory_search', { query: 'ferry' })).toEqual({
    step: '✓ Searched memory — 2 matches',
    output:
      '[TOOL OUTPUT — memory_search "ferry"]\nFacts remembered:\n- Takes the ferry to work (from: unknown)\n\nPast conversations:\n"Here":\n  - 1970-01-01: Book the ferry',
    row: { input: 'ferry', outcome: '1 facts, 1 conversations' },
    recalled: state.chats.here!.messages,
  })
  // The fact has "work" in it. The two chats with that word in their titles have no messages, so
  // no conversation is found.
  expect(await run('memory_search', { query: 'work' })).toMatchObject({
    step: '✓ Searched memory — 1 match',
    output: expect.stringMatching(/Past conversations:\n\(none\)$/),
  })
  expect((await run('memory_search', { query: 'zebra' })).step).toBe('✓ Searched memory — no match')
})

// "ferry" stands in both "Here" and "Trip", but the chat that gives the order is left out, so one
// candidate remains. "work" fits two titles equally, and null means that no chat is opened.
test.each([
  ['Trip', 'Trip'],
  // Only there, and here in the order itself.
  ['ferry', 'Trip'],
  ['the ferry', 'Trip'],
  ['plan', 'Work plan'],
  // As a part of a German word
  ['suppe', 'Lauchsuppe'],
  ['leeks', 'Lauchsuppe'],
  // Nobody spoke of that in the “Team meeting”.
  ['tea', null],
  ['work', null],
  ['Here', null],
  ['boat', null],
  ['secret', null],
])('of “Open the chat about %s”, the chat %s is meant', async (what, title) => {
  const said = { role: 'user', content: 'How long do leeks take?', ts: 1 } as const
  state.chats.soup = newChat('Lauchsuppe', { id: 'soup', messages: [said] })
  state.chats.team = newChat('Team meeting', { id: 'team', messages: [{ ...said, content: 'Who tears the tickets?' }] })
  // The deleted chat holds the same message about leeks as "Lauchsuppe". Were it counted, "leeks"
  // would have two candidates.
  state.chats.gone = newChat('Secret', { id: 'gone', deletedAt: 1, messages: [said] })
  expect(await openOther(what, state.chats.here!)).toBe(title)
  // For a null title no chat is found, so this also checks that no chat was opened.
  expect(state.currentChatId).toBe(Object.values(state.chats).find((chat) => chat.title === title)?.id ?? null)
})

test('“Kuchen” finds the talk about an “Apfelkuchen”, unless another speaks of “Kuchen” itself', async () => {
  // The id serves as the title and has none of the words looked for, so a match has to come from
  // the message.
  const chatOf = (id: string, content: string) => newChat(id, { id, messages: [{ role: 'user', content, ts: 1 }] })
  state.chats.sunday = chatOf('sunday', 'Hast du ein Rezept für Apfelkuchen?')
  expect((await searchOtherChats('Kuchen', 'here')).title).toBe('sunday')
  expect(await openOther('Kuchen', state.chats.here!)).toBe('sunday')
  state.chats.party = chatOf('party', 'Wer bringt den Kuchen mit?')
  // The end of a compound counts only as long as no chat has the whole word: "party" now wins over
  // "sunday" instead of tying with it.
  expect(await openOther('Kuchen', state.chats.here!)).toBe('party')
  // What only begins alike, or ends so by chance, is something else.
  state.chats.film = chatOf('film', 'An interesting flight')
  // "internet" begins like "interesting", and "light" is the end of "flight"; neither may open the
  // chat.
  for (const what of ['internet', 'light']) expect(await openOther(what, state.chats.here!)).toBeNull()
})
