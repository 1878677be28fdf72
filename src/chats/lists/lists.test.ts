/*
 * Checks what the chat lists show and how their order comes about, from the status text of a
 * single row to the painted panel and drawer. Tests put chats straight into the shared state, then
 * either call a rule directly or paint the lists and read the titles back from the page. State and
 * page are shared by all the modules involved, so both are made anew before each test. Timers,
 * stubbed jobs and the search word are put back by the tests that change them.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { askOnce74, cancelPendingAsks74 } from '#chats/ask-once'
import { ageGroup } from '#chats/lists/age-groups'
import { toggleArchive103, undoChatClose164 } from '#chats/lists/archive'
import { renderChatList, toggleArchiveList } from '#chats/lists/chat-list'
import { isInPlace, listedChats, railPanelGroup177 } from '#chats/lists/listed-chats'
import { movePinnedChat164, movePinnedChatBefore164, pinnedChatsForChannel164 } from '#chats/lists/pinned-chats'
import { setChatSearch } from '#chats/lists/search'
import { chatActivity164, readChatPending164 } from '#chats/lists/status-in-list'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
})

/**
 * The id also serves as the title unless `fields` brings one, which is why the painted lists can
 * be compared with ids. The returned chat is the very object held in the state, so changing it
 * changes what the lists read.
 */
function addChat(id: string, fields: Partial<Chat> = {}): Chat {
  const chat = newChat(id, { id, ...fields })
  state.chats[id] = chat
  return chat
}

const task = (lvTask: Message['lvTask']): Message => ({ role: 'assistant', content: '', ts: 1, lvTask })
/**
 * Titles in the order of the page, so an expected array checks order as well as presence. A list
 * that isn't on the page gives an empty array.
 */
const titles = (list: string) =>
  Array.from(document.querySelectorAll(`#${list} .cp-title175`), (title) => title.textContent)

describe('what a chat tells of itself', () => {
  // The third value is the expected text, and undefined means that the row stays silent. A stored
  // status isn't enough by itself: "building" says nothing when no build is running, "paused"
  // speaks only together with `cutOff`, and a failure falls silent once `attentionSeen172` is set.
  test.each<[string, Partial<Chat>, string | undefined]>([
    ['nothing', {}, undefined],
    ['a task that waits', { messages: [task({ status: 'needs-you' })] }, 'Needs review'],
    [
      'a task under way',
      { messages: [task({ status: 'working' }), task({ status: 'working', ended: true })] },
      'Browsing…',
    ],
    ['a build of a page that is gone', { buildJob: { status: 'building' } }, undefined],
    ['a failed build', { buildJob: { status: 'error' } }, 'Needs attention: build failed'],
    ['a failed build that was seen', { buildJob: { status: 'error' }, attentionSeen172: true }, undefined],
    [
      'a build that a reload has cut off',
      { buildJob: { status: 'paused', cutOff: true } },
      'Needs attention: build stopped',
    ],
    ['a stopped build', { buildJob: { status: 'paused' } }, undefined],
    [
      'an old failure before a success',
      { messages: [task({ status: 'failed', ended: true }), task({ status: 'completed', ended: true })] },
      'Needs attention: browser task failed',
    ],
    ['a task that ended with the user’s no', { messages: [task({ status: 'failed', declined: ['Send'] })] }, undefined],
  ])('%s', (_, fields, text) => {
    expect(chatActivity164(addChat('a', fields))?.text).toBe(text)
  })

  test('a question that waits for the user is no work', async () => {
    const chat = addChat('a')
    const generation = genStart('a')
    expect(chatActivity164(chat)?.text).toBe('Working…')
    // Not awaited, since nobody answers the question here. The row changes some time after the
    // call, so the expectation is repeated until it holds.
    void askOnce74(chat, { text: 'Throw it away?' })
    await vi.waitFor(() => expect(chatActivity164(chat)?.text).toBe('Needs review'))
    cancelPendingAsks74('a')
    genEnd81(generation)
  })

  test.each([
    ['running', '7', 'Working…'],
    ['expired', '7', 'Needs attention: job failed'],
    ['failed', null, undefined],
  ])('a job that is %s', (status, jobId, text) => {
    Object.assign(late, { VexoJobs20: { _readPending: () => [{ chatId: 'a', jobId, status }] } })
    readChatPending164()
    expect(chatActivity164(addChat('a'))?.text).toBe(text)
    // The emptied list has to be read once more, or the job of this case would still be known in
    // the next one.
    Object.assign(late, { VexoJobs20: { _readPending: () => [] } })
    readChatPending164()
  })
})

describe('pinned chats', () => {
  // The list is asked for from the side of A. W belongs to it in spite of its other channel, while
  // P is left out for its project and U because it isn't pinned.
  const order = () => pinnedChatsForChannel164(state.chats.A!).map(({ id }) => id)
  beforeEach(() => {
    for (const [place, id] of ['A', 'B', 'C'].entries()) addChat(id, { pinned: true, pinOrder164: place })
    addChat('W', { pinned: true, pinOrder164: 3, channel76: 'work' })
    addChat('P', { pinned: true, pinOrder164: 4, projectId: 'p' })
    addChat('U')
  })

  // The direction decides on which side of the target a chat lands. C moved up onto A stands
  // before it, but A moved down onto C stands behind it: A B C W becomes B C A W. An empty string
  // stands for a refused move, which returns false and leaves the order alone.
  test.each([
    ['C', 'A', 'C A B W'],
    ['A', 'C', 'B C A W'],
    ['W', 'B', 'A W B C'],
    ['A', 'P', ''],
    ['A', 'U', ''],
  ])('%s dropped on %s', (source, target, after) => {
    expect(movePinnedChatBefore164(source, target)).toBe(after !== '')
    expect(order().join(' ')).toBe(after || 'A B C W')
  })

  test('the first one goes no further up', () => {
    expect([movePinnedChat164('A', -1), movePinnedChat164('B', -1)]).toEqual([false, true])
    // After B has passed A the order is B A C W, and the places still run from 0 without a gap or
    // a duplicate.
    expect(order().map((id) => state.chats[id]!.pinOrder164)).toEqual([0, 1, 2, 3])
  })

  test('an archive is taken back within ten seconds, and not later', () => {
    // Has to come before the first archiving, so that the time limit of the undo runs on the faked
    // clock.
    vi.useFakeTimers()
    toggleArchive103('A')
    toggleArchive103('B')
    // The undo is called first, and the two fields are read after it. It takes back the latest
    // archiving alone: B returns to undefined, the value it had before, and A stays archived.
    expect([undoChatClose164(), state.chats.A!.archived, state.chats.B!.archived]).toEqual([true, true, undefined])
    toggleArchive103('C')
    expect(document.getElementById('chatUndoToast164')?.textContent).toBe('Chat archivedUndo✕')
    vi.advanceTimersByTime(10_500)
    expect([undoChatClose164(), state.chats.C!.archived]).toEqual([false, true])
    expect(document.getElementById('chatUndoToast164')).toBeNull()
    vi.useRealTimers()
  })
})

// A project outweighs the mode, because `railPanelGroup177` looks at `projectId` first. The title
// counts only when it is exactly "Imagine".
test.each<[string, Partial<Chat>, string]>([
  ['by its mode', { mode: 'imagine' }, 'imagine'],
  ['in a project', { mode: 'imagine', projectId: 'p' }, 'projects'],
  ['not by a made picture', { messages: [{ role: 'assistant', content: '', ts: 1, imageSourceUrl: 'x' }] }, 'normal'],
  ['by no small letter', { title: 'imagine' }, 'normal'],
])('a chat is told apart %s', (_, fields, group) => {
  expect(railPanelGroup177(newChat('Boat', fields))).toBe(group)
})

// Calendar days count, not spans of 24 hours: 11 March 23:05 is less than ten hours before 12
// March 9:00 and is still "Yesterday". A time in the future falls under "Today", 5 March is the
// last day within "Last 7 days", and a chat without a time (0) goes to "Earlier".
test('chats stand under the day on which they were last touched', () => {
  const now = new Date(2026, 2, 12, 9).getTime()
  const at = (day: number, hour = 14) => ageGroup(new Date(2026, 2, day, hour, 5).getTime(), now)
  expect([at(12, 8), at(13), at(11, 23), at(10, 23), at(5), at(4), ageGroup(0, now)]).toEqual([
    ...['Today', 'Today', 'Yesterday', 'Last 7 days', 'Last 7 days', 'Earlier', 'Earlier'],
  ])
})

test('an archived chat is found by its title, and listed where its menu brings it back', () => {
  addChat('a', { title: 'Boat' })
  addChat('b', { title: 'Invoice for the roof', archived: true })
  const list = () => titles('chatsPanelList175')
  renderChatList()
  expect(list()).toEqual(['Boat'])
  toggleArchiveList()
  expect(list()).toEqual(['Boat', 'Invoice for the roof'])
  toggleArchiveList()
  // The archive is folded again by now, so the row can only come from the search, which also
  // ignores capitals.
  setChatSearch('invoice')
  renderChatList()
  expect(list()).toEqual(['Invoice for the roof'])
  expect(document.querySelector('#chatsPanelList175 [data-panel-dots175="b"]')).not.toBeNull()
  setChatSearch('')
})

test('the lists show each chat once, and the archived only in their project', () => {
  state.projects = { p: { id: 'p', name: 'House' }, e: { id: 'e', name: 'Empty' }, workspace: {} }
  addChat('side', { updated: 1 })
  addChat('new', { updated: 2 })
  addChat('pinned', { pinned: true, updated: 0 })
  addChat('kitchen', { projectId: 'p', archived: true })
  // Its project doesn't exist, yet the chat must not vanish: it is listed after the known
  // projects.
  addChat('lost', { projectId: 'elsewhere' })
  addChat('away', { archived: true })
  addChat('secret', { ephemeral: true })
  renderChatList()
  for (const [side, projects] of [
    ['chatsPanelList175', 'chatsPanelProjectsList177'],
    ['drawerChatsList176', 'projectsList'],
  ]) {
    expect(titles(side!)).toEqual(['pinned', 'new', 'side'])
    expect(titles(projects!)).toEqual([' House', 'kitchen', ' Empty', 'lost'])
  }
})

test.each<[what: string, id: string, change: (chat: Chat) => unknown, isInPlace: boolean]>([
  ['a new message in the latest', 'c', (chat) => Object.assign(chat, { updated: 9 }), true],
  ['a new title', 'b', (chat) => Object.assign(chat, { title: 'Boat' }), true],
  ['a new message in another', 'b', (chat) => Object.assign(chat, { updated: 9 }), false],
  ['a pin', 'b', (chat) => Object.assign(chat, { pinned: true }), false],
  ['its way into the archive', 'c', (chat) => Object.assign(chat, { archived: true }), false],
  ['its way into a project', 'c', (chat) => Object.assign(chat, { projectId: 'p' }), false],
  ['its end', 'c', ({ id }) => delete state.chats[id], false],
  ['a word in a temporary one', 't', (chat) => Object.assign(chat, { updated: 9 }), true],
  ['that it is kept', 't', (chat) => Object.assign(chat, { ephemeral: false }), false],
])('of thousands of chats only one is looked at after %s', (_, id, change, isSame) => {
  for (const [place, name] of ['a', 'b', 'c'].entries()) addChat(name, { updated: place + 1 })
  addChat('t', { ephemeral: true, updated: 0 })
  const isWanted = () => true
  // Sorted by `updated`, the normal list is c, b, a. It holds the same objects as the state, so
  // the later change shows in them at once and only their places can be out of date. With
  // `updated` at 9, c still leads, whereas b would have to pass c. The temporary t stands in no
  // list, so its change leaves them right until it is kept.
  const lists = listedChats(isWanted)
  const chat = state.chats[id]!
  change(chat)
  expect(isInPlace(chat, lists, isWanted)).toBe(isSame)
})

test('a chat that somebody writes in rises in its list', () => {
  for (const [place, name] of ['a', 'b'].entries()) addChat(name, { updated: place + 1 })
  save()
  paintNow()
  expect(titles('chatsPanelList175')).toEqual(['b', 'a'])
  // The list isn't rendered directly here, so the test covers the way from a saved change to the
  // painted rows.
  save(Object.assign(state.chats.a!, { updated: 9 }))
  paintNow()
  expect(titles('chatsPanelList175')).toEqual(['a', 'b'])
})

test('in the open drawer no row moves under the thumb, but for what is done to it there', () => {
  document.querySelector('#chatsPanelList175')!.remove()
  const drawer = document.querySelector('#drawerChatsList176')!
  const setOpen = (isOpen: boolean) => {
    // Taking the id away stands in for closing the drawer. The element is kept in a variable
    // because it can't be found by that id in the meantime.
    drawer.id = isOpen ? 'drawerChatsList176' : 'closed'
    renderChatList()
  }
  const change = (id: string, fields: Partial<Chat>) => {
    save(Object.assign(state.chats[id]!, fields))
    paintNow()
    renderChatList()
    return titles(drawer.id)
  }
  for (const [place, name] of ['a', 'b', 'c'].entries()) addChat(name, { updated: place + 1 })
  setOpen(false)
  setOpen(true)
  // By time a would now lead, but it keeps its row while the drawer is open. The pin below does
  // move b, and a passes c only after the drawer has been closed and opened again.
  expect(change('a', { updated: 9 })).toEqual(['c', 'b', 'a'])
  expect(change('b', { pinned: true })).toEqual(['b', 'c', 'a'])
  setOpen(false)
  setOpen(true)
  expect(titles(drawer.id)).toEqual(['b', 'a', 'c'])
})

test('a turn that begins changes one row, and the row that has the focus keeps it', () => {
  addChat('a', { updated: 2 })
  addChat('b', { updated: 1 })
  renderChatList()
  const rows = () => Array.from(document.querySelectorAll('#chatsPanelList175 .cp-row175'))
  const [first, second] = rows()
  first!.querySelector<HTMLElement>('.cp-dots175')!.focus()
  genStart('a')
  renderChatList()
  // Identity is compared, not content: the changed row is a new element, while the untouched one
  // must be the same element as before.
  expect(rows()[0]).not.toBe(first)
  expect(rows()[0]!.textContent).toContain('Working…')
  expect(rows()[1]).toBe(second)
  expect(document.activeElement).toBe(rows()[0]!.querySelector('.cp-dots175'))
  delete state.chats.a
  renderChatList()
  // The row with the focus is gone, so the focus passes to the same button of the row that now has
  // its place, here that of b.
  expect(document.activeElement).toBe(rows()[0]!.querySelector('.cp-dots175'))
})
