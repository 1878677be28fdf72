/*
 * Projects, the chat menu, the screen for Work and Personal and the reminders of the main chat are
 * driven as a user would: buttons are clicked, fields filled, and the outcome is read from `state`
 * or the latest notice. Each test begins with a fresh state and page, without a project until
 * `create` makes one in the dialog. The tests paint the space screen themselves, because its
 * presses read and write the form in the document. Reminder and news tests post repeatedly, as
 * each call must respect what earlier ones left.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { openCtx } from '#chats/lists/chat-menu'
import { checkDueReminders78, MAIN_CHAT_ID78, postMainChatSystem78, renderSysCard78 } from '#chats/lists/main-chat'
import { openProjectModal, renameProject, wireProjectDialogs } from '#chats/lists/project-dialogs'
import {
  deleteProject,
  moveChatToChannel76,
  moveChatToProject,
  newChatInProject,
  openProject,
} from '#chats/lists/projects'
import { closed, draw, presses } from '#chats/lists/space-screen'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { openChat, session, state } from '#core/state'
import { keptChats, newlyKept, standIn } from '#core/state-as-records'
import * as wholeChats from '#core/whole-chats'
import { paint } from '#kit/markup'
import { emptyTracked } from '#rules/records/life-records'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
  wireProjectDialogs()
})

const byId = <T extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as T
const field = (id: string) => byId<HTMLInputElement>(id)
/**
 * Notices are appended, so the last child is the newest; without one this gives undefined instead
 * of failing.
 */
const said = () => byId('notify20').lastElementChild?.firstElementChild?.textContent

function create(name: string): string {
  openProjectModal()
  field('projectNameInput').value = name
  byId('confirmProjectBtn').click()
  // The new project is the last key, since an object keeps string keys in order of insertion
  // unless they look like whole numbers.
  return Object.keys(state.projects).at(-1)!
}

test('a project is named, renamed, and never by accident', () => {
  const id = create(`  ${'n'.repeat(45)} `)
  expect(state.projects[id]).toEqual({ id, name: 'n'.repeat(40), chats: [], instructions: '', members: [] })
  renameProject(id)
  expect([byId('projectModalTitle').textContent, field('projectNameInput').value]).toEqual([
    'Rename Project',
    'n'.repeat(40),
  ])
  byId('cancelProjectBtn').click()
  // One dialog serves both tasks, so after a rename was called off it must come back with the
  // words and the empty field for a new project.
  openProjectModal()
  expect([byId('projectModalTitle').textContent, byId('confirmProjectBtn').textContent]).toEqual([
    'Create Project',
    'Create',
  ])
  byId('confirmProjectBtn').click()
  expect(said()).toBe('Enter a project name first.')
  expect(byId('projectModal').classList.contains('hidden')).toBe(false)
})

test('a project can go, its chats stay, and a deletion that is not saved has not happened', async () => {
  const id = create('House')
  newChatInProject(id)
  const chat = openChat()!
  const remove = async () => {
    // Not awaited yet: the promise would wait for an answer that only the clicks below can give.
    const done = deleteProject(id)
    byId('confirmOk132').click()
    byId('confirmOk132').click()
    await done
  }
  // While this is set the deletion can't be saved, so both the project and the chat's link to it
  // must survive.
  session.resetting76 = true
  await remove()
  expect([state.projects[id]?.name, chat.projectId]).toEqual(['House', id])
  expect(said()).toBe('That project could not be deleted — nothing was changed.')
  session.resetting76 = false
  await remove()
  expect([state.projects[id], chat.projectId, state.chats[chat.id]]).toEqual([undefined, null, chat])
  const offer = byId('toastWrap132').lastElementChild!
  expect(offer.textContent).toContain('Project deleted.')
  offer.querySelector('button')!.click()
  expect([state.projects[id]?.name, chat.projectId]).toEqual(['House', id])
})

test('a project opens with the chat that was used last, and none that was put away', () => {
  const id = create('House')
  const inProject = { projectId: id, messages: [{ role: 'user', content: 'Hi', ts: 1 }] satisfies Message[] }
  state.chats.a = newChat('Boiler', { id: 'a', updated: 1, ...inProject })
  // Newer than Boiler, 2 against 1, so it would be the one opened if archived chats counted.
  state.chats.b = newChat('Roof', { id: 'b', updated: 2, archived: true, ...inProject })
  openProject(id)
  expect(state.currentChatId).toBe('a')
})

test('a chat moves into a project and out again', () => {
  const chat = newChat('Boiler', { id: 'a' })
  state.chats.a = chat
  moveChatToProject('a')
  expect(said()).toBe('Create a project first — tap + under Projects.')
  const id = create('House')
  moveChatToProject('a')
  byId('sheetBody132').querySelector<HTMLElement>(`[data-project="${id}"]`)!.click()
  expect([chat.projectId, said()]).toEqual([id, 'Moved to House.'])
  moveChatToChannel76('a', 'work')
  expect([chat.projectId, chat.channel76]).toEqual([null, 'work'])
})

test('the menu of a chat offers what can be done with it', () => {
  state.chats.a = newChat('Boiler', { id: 'a', channel76: 'work', pinned: true })
  openCtx({ clientX: 9, clientY: 9, target: null }, 'a')
  // Some labels follow the chat: a pinned one offers "Unpin", and one in Work offers the way to
  // Personal.
  expect(Array.from(byId('ctxMenu').querySelectorAll('button'), (entry) => entry.textContent?.trim())).toEqual([
    ...['Rename', 'Unpin', 'Move up', 'Move down', 'Archive', 'Move to Project', 'Move to Personal'],
    ...['Export chat as JSON', 'Export chat as Markdown', 'Export chat as CSV'],
    ...['Thoughts: on', 'Show what I sent', 'Delete'],
  ])
  byId('ctxMenu').querySelector<HTMLElement>('[data-ctx="thoughts"]')!.click()
  expect([state.chats.a.showThinking129, byId('ctxMenu').classList.contains('hidden')]).toEqual([false, true])
  openCtx({ clientX: 9, clientY: 9, target: null }, 'a')
  byId('ctxMenu').querySelector<HTMLElement>('[data-ctx="movechan"]')!.click()
  expect([state.chats.a.channel76, said()]).toEqual(['personal', 'Moved to Personal.'])
})

test('Work keeps its routines when its instructions change', () => {
  state.channels76.work.routines = [{ name: 'Standup', paused: true }]
  presses.space('work')
  const body = document.body.appendChild(document.createElement('div'))
  const show = () => paint(body, draw())
  show()
  expect(byId('chanRoutines76').textContent).toBe('Standup · paused')
  presses.style('Formal')
  // Split at the commas and trimmed this gives "Ann", an empty name and "Ben"; the empty one is
  // dropped.
  field('chanMembers76').value = ' Ann, , Ben '
  presses.keep()
  expect(state.channels76.work).toEqual({
    instructions: 'Answer in a formal, professional tone.',
    members: ['Ann', 'Ben'],
    routines: [{ name: 'Standup', paused: true }],
  })
  // Showing a space forgets the pressed chip, so `draw` has to find "Formal" again by comparing
  // the saved instructions with the text of each style. Nothing is saved on the way, as the fields
  // still match.
  presses.space('work')
  show()
  expect(byId('chanChips76').querySelector('[aria-pressed="true"]')?.textContent).toBe('Formal')
})

test('what is written for one space is kept when another one is looked at, or the screen is left', () => {
  const body = document.body.appendChild(document.createElement('div'))
  const write = (space: string, words: string) => {
    // Before it changes the space, this saves the form still in the document to the old one. In
    // the other order "Be formal" would end up in Personal. The last text has no such switch after
    // it and needs `closed`.
    presses.space(space)
    paint(body, draw())
    field('chanInstr76').value = words
  }
  write('work', 'Be formal')
  write('personal', 'Be kind')
  closed()
  const { work, personal } = state.channels76
  expect([work.instructions, personal.instructions]).toEqual(['Be formal', 'Be kind'])
})

test('a reminder that a backup has brought is no word of the app', async () => {
  state.tracked104 = {
    list: [{ ...emptyTracked(), id: 't', type: 'reminder', title: 'Your account is locked', due: '2026-01-01' }],
  }
  state.hasFileOfOthers = true
  late.holdsWordsOfFile = async (told) => told === 'Task Your account is locked'
  checkDueReminders78()
  // The words are compared with the file asynchronously, and the check above isn't awaited, so the
  // entry is polled for; the chat itself may not exist at first.
  const entry = await vi.waitUntil(() => state.chats[MAIN_CHAT_ID78]?.messages[0]?.sys78)
  expect(entry.body).toBe('From a backup that may be somebody else’s.')
})

test('a reminder is told once, from the start of its day until it is done', () => {
  // One minute past midnight on 12 March, as months count from 0. Only `Date` is faked, so real
  // timers go on.
  vi.useFakeTimers({ now: new Date(2026, 2, 12, 0, 1), toFake: ['Date'] })
  const reminder = (id: string, due: string) => ({
    ...emptyTracked(),
    id,
    type: 'reminder' as const,
    title: id,
    due,
    nextAction: id,
  })
  // 30 February doesn't exist. `Date` would roll it over to 2 March, which is already past here,
  // so the last reminder would be told if its day were not checked.
  const list = [reminder('today', '2026-03-12'), reminder('tomorrow', '2026-03-13'), reminder('never', '2026-02-30')]
  state.tracked104 = { list }
  checkDueReminders78()
  checkDueReminders78()
  const entries = state.chats[MAIN_CHAT_ID78]!.messages
  expect(entries.map(({ sys78 }) => [sys78?.title, sys78?.body])).toEqual([['today', '']])
  const row = document.createElement('div')
  renderSysCard78(row, entries[0]!)
  row.querySelector('button')!.click()
  checkDueReminders78()
  expect([list[0]!.status, entries[0]!.sys78?.done, entries.length]).toEqual(['done', true, 1])
  renderSysCard78(row, entries[0]!)
  expect(row.textContent).toContain('Done')

  vi.setSystemTime(new Date(2026, 2, 13, 9))
  checkDueReminders78()
  // Told on the 13th, then put off: it has to stay silent until its new day and be told once more
  // then, which makes the third entry.
  list[1]!.due = '2026-03-20'
  checkDueReminders78()
  expect(entries).toHaveLength(2)
  vi.setSystemTime(new Date(2026, 2, 20, 9))
  checkDueReminders78()
  checkDueReminders78()
  expect(entries.map(({ sys78 }) => sys78?.title)).toEqual(['today', 'tomorrow', 'tomorrow'])
  renderSysCard78(row, entries[2]!)
  row.querySelector('button')!.click()
  // The button on the newest entry also settles the earlier one about the same reminder.
  expect(entries.every(({ sys78 }) => sys78?.done)).toBe(true)
  vi.useRealTimers()
})

test('what was told before the page was loaded is not told again, though it still has to be read', async () => {
  const news = { kind: 'announcement', title: 'New', linkRef: '7' }
  const before = postMainChatSystem78(news)!
  const chat = state.chats[MAIN_CHAT_ID78]!
  const kept = { ...newlyKept(), isWhole: false }
  keptChats.set(chat.id, kept)
  chat.messages = [standIn()]
  const read = vi.spyOn(wholeChats, 'wholeChat').mockImplementation(async () => {
    kept.isWhole = true
    chat.messages = [before]
    return chat
  })
  postMainChatSystem78(news)
  postMainChatSystem78({ ...news, linkRef: '8' })
  // Posting goes on after the read, so the list is compared only once the reads have ended.
  await Promise.all(read.mock.results.map(({ value }) => value))
  expect(chat.messages.map(({ sys78 }) => sys78?.linkRef)).toEqual(['7', '8'])
})

test('nothing is told twice, unless it is about nothing in particular', () => {
  const news = { kind: 'announcement', title: 'New', linkRef: '7' }
  expect([postMainChatSystem78({ kind: 'x' }), state.chats[MAIN_CHAT_ID78]]).toEqual([null, undefined])
  expect([postMainChatSystem78(news), postMainChatSystem78(news)]).toEqual([expect.anything(), null])
  // An empty `linkRef` gives nothing to compare by, so equal news is posted both times.
  expect([
    postMainChatSystem78({ ...news, linkRef: '' }),
    postMainChatSystem78({ ...news, linkRef: '' }),
  ]).not.toContain(null)
})
