/*
 * Checks how changes made in two tabs are merged by `takeOver`. There is only one real state, so
 * `meet` plays the tabs one after the other: it stores the common beginning, lets the other tab
 * change it and stores that, then starts again from the same beginning for this tab. What
 * `takeOver` then does to the live state is compared with what each side did.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Chat, Message } from '#core/records'
import { genStart } from '#core/running'
import { type State, state } from '#core/state'
import { storedText } from '#core/stored-text'
import { takeOver } from '#core/take-over'
import { freshState } from '../../tests/support/fresh-state'
import { savedChat } from '../../tests/support/saved-state'

beforeEach(freshState)

/**
 * Goes through the stored text, so the snapshots share no objects with the live state and later
 * changes can't reach them.
 */
const stored = () => JSON.parse(storedText())
const said = ({ messages }: Chat) => messages.map(({ content }) => content)
/**
 * Rows of a list are matched by `id20`, so each message needs one of its own to count as a
 * separate addition.
 */
const message = (id20: string): Message => ({ role: 'user', content: id20, ts: 1, id20 })

/** Both tabs begin with the same state; then each changes its own. */
function meet(begin: Partial<State>, there: (state: State) => void, here: (state: State) => void): ReadonlySet<string> {
  // The clone keeps `begin` as it was. Without it, the changes made by `there` would still be
  // present when this tab starts over below.
  Object.assign(state, structuredClone(begin))
  const before = stored()
  there(state)
  const theirs = stored()
  Object.assign(state, structuredClone(begin))
  here(state)
  return takeOver(before, theirs)
}

// With 9 here against 5 there, this tab's title stands; with 5 against 9, the other's does. The
// messages are joined either way.
test.each([
  ['here', 9, 5, 'here'],
  ['there', 5, 9, 'there'],
])('both add to a chat and name it: both are heard, and the later name stays: %s', (_, mine, theirs, title) => {
  const rename = (title: string, updated: number) => (tab: State) => {
    tab.chats.a!.messages.push(message(`said ${title}`))
    Object.assign(tab.chats.a!, { title, updated })
  }
  const begin = { chats: { a: savedChat('a', ['Hi', 'Hello'], { updated: 1 }) } }
  expect(meet(begin, rename('there', theirs), rename('here', mine))).toEqual(new Set(['a']))
  expect(said(state.chats.a!).sort()).toEqual(['Hello', 'Hi', 'said here', 'said there'])
  expect(state.chats.a!.title).toBe(title)
})

test('running work keeps the records it holds, with what lasts as long as the page', () => {
  let held: Message | undefined
  meet(
    { chats: { a: savedChat('a', ['Hi', 'Hello', 'Bye']) } },
    ({ chats }) => {
      chats.a!.messages[0]!.content = 'Hi there'
      chats.a!.messages.splice(1, 1)
    },
    ({ chats }) => {
      held = Object.assign(chats.a!.messages[0]!, { pdfBlobUrl: 'blob:x' })
    },
  )
  // `toBe` asks for the very same object: `join` has to write the new content into the record that
  // running work holds, not replace it. `pdfBlobUrl` survives because neither stored text has that
  // key, so `join` never visits it.
  expect(state.chats.a!.messages[0]).toBe(held)
  expect([held!.content, held!.pdfBlobUrl, said(state.chats.a!)]).toEqual(['Hi there', 'blob:x', ['Hi there', 'Bye']])
})

test('what each tab learns, adds or takes away counts in both', () => {
  const begin = { facts: ['old', 'gone'], projects: { p: { id: 'p', name: 'P' } }, tone20: 'balanced' as const }
  meet(
    begin,
    (tab) => {
      tab.facts.push('learnt there')
      tab.projects.q = { id: 'q', name: 'Q' }
      tab.tone20 = 'warm'
      tab.assistantName76 = 'Nova'
    },
    (tab) => {
      tab.facts = ['old', 'learnt here']
      tab.projects.r = { id: 'r', name: 'R' }
      tab.tone20 = 'concise'
    },
  )
  // Sorted, since the merge sets its own order. The row before "learnt there" is "gone", which
  // this tab removed, so the new fact finds no place to follow and lands at the front.
  expect([...state.facts].sort()).toEqual(['learnt here', 'learnt there', 'old'])
  expect(Object.keys(state.projects).sort()).toEqual(['p', 'q', 'r'])
  // Both tabs changed the tone, so this tab's value stays; the name was changed only there, so it
  // comes in.
  expect([state.tone20, state.assistantName76]).toEqual(['concise', 'Nova'])
})

test.each([
  ['nothing was said since', 1, false],
  ['something was said since', 2, true],
])('a deleted chat, when %s in the other tab', (_, updated, stays) => {
  // Pinning makes the chat differ from the beginning even where `updated` stays 1. Such a change
  // alone doesn't outweigh a deletion; only a later `updated` does.
  const speak = ({ chats }: State) => Object.assign(chats.a!, { updated, pinned: true })
  const remove = ({ chats }: State) => delete chats.a
  const begin = { chats: { a: savedChat('a', ['Hi'], { updated: 1 }) } }
  // Both directions matter, as they take different branches: a chat deleted here may be put back,
  // and one deleted there may be dropped.
  for (const [there, here] of [
    [speak, remove],
    [remove, speak],
  ] as const) {
    meet(begin, there, here)
    expect(Object.hasOwn(state.chats, 'a')).toBe(stays)
  }
})

test('what an older version in another tab doesn’t know of is kept', () => {
  state.facts = ['learnt']
  const before = stored()
  const { facts, ...theirs } = before
  // A field absent from the other text counts as unknown there, not as emptied, so `facts` is
  // neither changed nor reported.
  expect(takeOver(before, { ...theirs, assistantName76: 'Nova' })).toEqual(new Set(['assistantName76']))
  expect(state.facts).toEqual(facts)
})

test('a reply ends with its chat, wherever that is deleted', () => {
  const generation = genStart('a')
  meet(
    { chats: { a: savedChat('a', ['Hi']) }, currentChatId: 'a' },
    ({ chats }) => delete chats.a,
    () => {},
  )
  // The open chat is closed by dropping it, not by the other tab's value, because `takeOver` skips
  // `currentChatId`.
  expect([generation.controller.signal.aborted, state.currentChatId]).toEqual([true, null])
})
