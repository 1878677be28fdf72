/*
 * Draws the memory screen: a search field, one of four tabs, and matching messages from past
 * conversations below. A typed query works in two steps: the tab's list is filtered whenever the
 * screen is drawn, while the chats are searched after a pause and their hits are kept in `found`
 * for the next drawing. The handlers for presses and inputs share the tab, the query, the timer
 * and the hits as module variables. `closed` has to run when the screen goes, as it saves the open
 * note and drops all of these but the tab.
 */
import { switchChat } from '#chats/chat'
import { findInChat103 } from '#chats/lists/search'
import { openMessageById103 } from '#chats/messages/go-to-message'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { savedChats } from '#core/temporary'
import { allChats } from '#core/whole-chats'
import { html, type Markup } from '#kit/markup'
import { actionRow, settingGroup } from '#kit/setting-rows'
import type { ScreenView } from '#kit/settings-table'
import { drawFacts, factChanges, factPresses } from '#memory/facts/facts-tab'
import { recentActivity } from '#memory/feed/recent-activity'
import { isOpen } from '#memory/lists/to-dos'
import { dayInWords } from '#memory/log/days'
import { drawNotes, notePresses, saveOpenNote } from '#memory/notes/notes-tab'
import { emptyLine, listSearch, listTop, type Search, showMore, startAnew, timeWord } from '#memory/record-list'
import { state as relay } from '#relay/nodes'
import { excerpt103, messageText103, searchForm, searchWords } from '#rules/language/words'

interface Tab {
  name: string
  draw(search: Search): Markup | readonly (Markup | null)[]
}

/**
 * `satisfies` checks each entry against `Tab` but keeps the exact keys, and `MemoryTab` is taken
 * from them. A new tab needs only a line here.
 */
const tabs = {
  facts: { name: 'Facts', draw: drawFacts },
  commitments: { name: 'Commitments', draw: drawCommitments },
  notes: { name: 'Notes', draw: drawNotes },
  activity: { name: 'Activity', draw: drawActivity },
} satisfies Record<string, Tab>

export type MemoryTab = keyof typeof tabs

let current: MemoryTab = 'facts'
const search = listSearch()

export function showMemoryTab(tab: MemoryTab): void {
  // Comes before the change of tab and the repaint, while the form with the typed words is still
  // on the page.
  saveOpenNote()
  current = tab
  startAnew()
  repaint()
}

/** Thousands of facts are looked through at each letter. */
const forms = new Map<string, string>()

/**
 * Works out the searchable form of a text once and keeps it until the screen closes. The text
 * itself is the key, so an edited fact gets a form of its own and can't meet an outdated one.
 */
function formOf(text: string): string {
  const form = forms.get(text) ?? searchForm(text)
  forms.set(text, form)
  return form
}

export function draw(): Markup {
  // The trimmed query is for the messages of the tabs; `holds` is the test that they put each row
  // to.
  const wanted: Search = { query: search.query.trim(), holds: (text) => search.finds(formOf(text)) }
  const buttons = Object.entries(tabs).map(
    ([id, { name }]) =>
      html`<button type="button" data-press="tab" data-id="${id}" aria-pressed="${String(id === current)}">${name}</button>`,
  )
  return html`
    <p class="setting-note memory-lead">What Vexora remembers of you, and where each thing came from. ${relay.cfg.historySync ? 'It is kept on this device, with a copy on the server for your other devices' : 'It stays on this device'}, and the model that answers you gets what it needs of it.</p>
    ${listTop({ id: 'memorySearch20', query: search.query, label: 'Search memory', placeholder: 'Search memory…' })}
    <div class="segments" role="group" aria-label="What is remembered">${buttons}</div>
    <div id="memoryList20" class="record-part" data-key="tab ${current}">${tabs[current].draw(wanted)}</div>
    <div data-key="conversations">${drawConversations()}</div>`
}

export const presses: NonNullable<ScreenView['presses']> = {
  tab: (id) => showMemoryTab(id as MemoryTab),
  more: showMore,
  openKept: (screen) => late.openSettingsScreen76?.(screen),
  openChat(id) {
    // The chat may have been deleted since the row was drawn.
    if (!state.chats[id]) return
    late.closeSettings76?.()
    switchChat(id)
  },
  openMessage(place) {
    // The id of such a row is its index in `found`, as `drawConversations` wrote it: "2" is the
    // third hit.
    const { chatId, messageId } = found[Number(place)]!
    late.closeSettings76?.()
    openMessageById103(chatId, messageId)
  },
  ...factPresses,
  ...notePresses,
}

export const changes = factChanges

export const inputs = {
  search(text: string) {
    search.set(text)
    // Hits of the former query must not stand under the new one while the pause runs.
    found = []
    clearTimeout(pause)
    // Each letter starts the wait again: letters at 0, 100 and 200 ms lead to one search, at 500
    // ms.
    pause = setTimeout(() => void searchChats(text.trim()), untilWritten)
  },
}

export function closed(): void {
  saveOpenNote()
  clearTimeout(pause)
  forms.clear()
  found = []
  search.set()
}

/**
 * Joins two sources: the open to-dos first, then the scheduler's commitments that aren't done.
 * Each row carries the settings screen where its record is kept, and a press opens that.
 */
function drawCommitments({ query, holds }: Search): Markup {
  const own = state.tracked104.list.filter(isOpen).map(({ title, due }) => {
    return { title, when: dayInWords(due), screen: 'settings-tasks104' }
  })
  // The scheduler's function may not be there yet, or give nothing; both count as an empty list.
  const scheduled = (late.schedulerMirrorRead20?.() ?? [])
    .filter(({ kind, done }) => kind === 'commitment' && !done)
    .map(({ text, name, nextTs }) => {
      return { title: text || name || 'a commitment', when: timeWord(nextTs), screen: 'settings-reminders' }
    })
  const rows = [...own, ...scheduled]
    .filter(({ title, when }) => holds(`${title} ${when}`))
    .map(({ title, when, screen }) => actionRow({ title, about: when && `due ${when}`, press: 'openKept', id: screen }))
  return (
    settingGroup('', rows) ??
    emptyLine(
      query
        ? `No commitment has “${query}”.`
        : 'No commitments yet — say “Add … to my tasks” in a chat, and it stands here.',
    )
  )
}

function drawActivity({ query, holds }: Search): Markup {
  const rows = recentActivity()
    .filter(({ text, when }) => holds(`${text} ${when}`))
    .map(({ text, when, chatId }) => {
      const row = { title: text, about: when }
      // Only what belongs to a chat can be pressed; the rest is a plain row of the same look.
      return chatId
        ? actionRow({ ...row, press: 'openChat', id: chatId })
        : html`<div class="row"><span class="row-text" dir="auto">${text} <small>${when}</small></span></div>`
    })
  return settingGroup('', rows) ?? emptyLine(query ? `Nothing here for “${query}”.` : 'No activity yet.')
}

/** In milliseconds: looking through all that was ever said is not for each letter. */
const untilWritten = 300
const mostChats = 5
/**
 * Together with the limit on chats this makes 15 rows at most.
 */
const mostInOne = 3

let pause: ReturnType<typeof setTimeout> | undefined
let found: { chatId: string; messageId: string; title: string; text: string }[] = []

/**
 * Fills `found` with the newest chats that contain the words. Without a searchable word it leaves
 * the list as `inputs.search` emptied it.
 */
async function searchChats(text: string): Promise<void> {
  const words = searchWords(text)
  if (words.length === 0) return
  await allChats()
  // Loading all chats takes time, and the user may have typed on meanwhile. Hits for an outdated
  // query are dropped here.
  if (search.query.trim() !== text) return
  const chats = savedChats().sort((one, other) => other.updated - one.updated)
  const hits: typeof found = []
  let count = 0
  for (const chat of chats) {
    const messages = findInChat103(chat, words).slice(-mostInOne)
    for (const message of messages) {
      const { id20, id } = message
      const title = chat.title || 'New chat'
      hits.push({
        chatId: chat.id,
        messageId: id20 ?? id ?? '',
        title,
        text: excerpt103(messageText103(message), text),
      })
    }
    // Chats without a hit don't count, so the loop goes on past them until five have given
    // something.
    if (messages.length > 0) count += 1
    if (count === mostChats) break
  }
  // Replaced in one go and followed by a repaint, because the drawn rows point into this list by
  // index.
  found = hits
  repaint()
}

function drawConversations(): Markup | null {
  const rows = found.map(({ title, text }, place) =>
    actionRow({ title, about: text, press: 'openMessage', id: String(place) }),
  )
  return settingGroup('Past conversations', rows)
}
