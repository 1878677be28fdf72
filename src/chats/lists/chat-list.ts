import { ageGroup } from '#chats/lists/age-groups'
import { chatRow } from '#chats/lists/chat-row'
import { isInPlace, type Lists, listedChats } from '#chats/lists/listed-chats'
import { MAIN_CHAT_ID78 } from '#chats/lists/main-chat'
import { namedProjects } from '#chats/lists/projects'
import { chatHits, chatSearch, mainChatMatches, titleHolds } from '#chats/lists/search'
import { readChatPending164 } from '#chats/lists/status-in-list'
import type { Chat } from '#core/records'
import { type Changed, shows } from '#core/shows'
import { openChat, state } from '#core/state'
import { icon } from '#kit/icons'
import { isInView } from '#kit/in-view'
import { type KeyedRow, paintRows } from '#kit/keyed-rows'
import { type LongRows, paintLongList } from '#kit/long-list'
import { html } from '#kit/markup'
import { findId, setText } from '#kit/page'

/** The same lists stand beside the conversation on a desk and in the drawer on a phone. */
const panel = {
  main: 'chatsPanelMain175',
  imagine: 'chatsPanelImagineList177',
  projects: 'chatsPanelProjectsList177',
  side: 'chatsPanelList175',
}
const drawer = {
  main: 'drawerMainChat176',
  imagine: 'drawerImagineList177',
  projects: 'projectsList',
  side: 'drawerChatsList176',
}

let lists: Lists | null = null

/**
 * When each chat was last touched as the drawer was opened. Somebody reaches for its rows with a thumb: they stay where
 * they are, whatever happens in their chats meanwhile.
 */
const held = new Map<string, number>()

function touchedAt(chat: Chat): number {
  const time = held.get(chat.id) ?? (chat.updated || 0)
  held.set(chat.id, time)
  return time
}

/** As the drawer opens. While it was closed, nothing may have been painted. */
export function letRowsMove(): void {
  held.clear()
}

shows(renderChatList)
shows(nameOpenChat)

/** Follows every change of a chat, by itself. */
export function renderChatList(changed: Changed = null): void {
  const places = [panel, drawer].filter(({ side }) => isInView(findId(side)?.closest('aside')))
  // On a desk the lists always stand there, and follow.
  if (places[0] !== drawer) letRowsMove()
  if (places.length === 0) {
    lists = null
    return
  }
  readChatPending164()
  const known = lists
  const isSame = known && changed && Array.from(changed).every((chat) => isInPlace(chat, known, titleHolds, touchedAt))
  lists = isSame ? known : listedChats(titleHolds, touchedAt)
  const { imagine, projects, normal, archived } = lists
  const isEmpty = normal.length + archived.length === 0
  const isAlone = imagine.length + projects.length === 0
  const isFound = chatHits().messageCount > 0
  for (const place of places) {
    show(place.imagine, () => imagine.map(toRow))
    show(place.projects, () => projectRows(projects))
    show(place.side, function* () {
      yield* underDays(normal)
      yield* archivedRows(archived)
      if (isEmpty && !isFound && (isAlone || place === drawer))
        yield note(chatSearch() ? 'No chats match that search.' : 'No chats yet.')
    })
    markMainChat(place.main)
  }
}

/** Above the conversation and on the browser's tab. An empty chat has no name yet. */
function nameOpenChat(): void {
  const chat = openChat()
  const title = chat?.messages.length ? chat.title : ''
  const tab = title ? `${title} · Vexora` : 'Vexora'
  if (document.title === tab && findId('topTitle')?.textContent === title) return
  setText('topTitle', title)
  document.title = tab
}

/** Pinned chats first, then each under the day on which it was last touched. What a search leaves needs no order. */
function* underDays(chats: Chat[]): Generator<KeyedRow> {
  let last = ''
  for (const chat of chats) {
    const age = chat.pinned || chatSearch() ? '' : ageGroup(touchedAt(chat))
    if (age && age !== last) yield [`age ${age}`, html`<p class="list-age">${age}</p>`]
    last = age
    yield toRow(chat)
  }
}

let isArchiveOpen = false

export function toggleArchiveList(): void {
  isArchiveOpen = !isArchiveOpen
  renderChatList()
}

/** Behind one row at the end, until they are wanted. A search shows those that it has found. */
function* archivedRows(chats: Chat[]): Generator<KeyedRow> {
  if (chats.length === 0) return
  const isOpen = isArchiveOpen || chatSearch() !== ''
  yield [
    'archive',
    html`<button type="button" class="list-age" data-archive-list aria-expanded="${String(isOpen)}">Archived (${chats.length}) ${icon('collapse')}</button>`,
  ]
  if (isOpen) for (const chat of chats) yield toRow(chat)
}

/** While something is searched for, only the projects that hold some of it are shown. */
function projectRows(chats: Chat[]): KeyedRow[] {
  const projects = namedProjects()
  const rows = projects.flatMap(({ id, name }): KeyedRow[] => {
    const own = chats.filter(({ projectId }) => projectId === id).map(toRow)
    if (own.length === 0 && chatSearch()) return []
    const head = html`<div class="project-head"><span class="cp-title175" title="${name}" dir="auto">${icon('folder')} ${name}</span><button type="button" class="icon-button" data-project-new="${id}" title="New chat in project" aria-label="New chat in ${name}">${icon('add')}</button><button type="button" class="icon-button" data-project-more="${id}" title="More" aria-label="More options for ${name}" aria-haspopup="menu">${icon('more')}</button></div>`
    return [[`project ${id}`, head], ...(own.length > 0 ? own : [note('Empty — move a chat here', id)])]
  })
  // Their project is on another device.
  const others = chats.filter(({ projectId }) => !projects.some(({ id }) => id === projectId)).map(toRow)
  if (rows.length + others.length > 0 || chatSearch()) return [...rows, ...others]
  return [note('No projects yet')]
}

function toRow(chat: Chat): KeyedRow {
  return [chat.id, chatRow(chat)]
}

function note(text: string, of = ''): KeyedRow {
  return [`note ${of}`, html`<p class="cp-empty175">${text}</p>`]
}

function show(id: string, rows: LongRows): void {
  const list = findId(id)
  if (!list) return
  // What comes with the next frames would push down whatever stands below.
  const isLast = id === panel.side || id === drawer.side
  if (isLast) paintLongList(list, rows, chatSearch())
  else paintRows(list, [...rows()])
  // A heading over nothing would only be in the way of what was found.
  list.closest('.chat-group')?.classList.toggle('hidden', !list.firstElementChild && chatSearch() !== '')
}

function markMainChat(id: string): void {
  const row = findId(id)
  if (!row) return
  const { currentChatId, chats } = state
  const isOpen = currentChatId === MAIN_CHAT_ID78
  row.classList.toggle('is-active', isOpen)
  row.closest('.chat-group')?.classList.toggle('hidden', !mainChatMatches(chats[MAIN_CHAT_ID78]))
}
