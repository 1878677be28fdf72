/*
 * Turns a query into the sections that the palette shows. Each call makes one matcher and hands it
 * to the sources of chats, goals, builds, files and commands, so they share the same word rules
 * and the same limit. The matcher keeps the order it is given, so a source that cares about order
 * sorts before matching. Matches become rows whose `open` does nothing until the row is chosen.
 */
import { switchChat } from '#chats/chat'
import { findChats, type Hit } from '#chats/lists/search'
import { searchEverywhere } from '#chats/lists/search-panel'
import { openMessageById103 } from '#chats/messages/go-to-message'
import { late } from '#core/late'
import { state } from '#core/state'
import { savedChats } from '#core/temporary'
import type { IconName } from '#kit/icons'
import { notify20 } from '#kit/notices'
import { safeHref } from '#render/links'
import { excerpt103, holdsWords, type SearchWord, searchForm, searchWords, wholeWords } from '#rules/language/words'
import { withoutMarks } from '#rules/text'
import { builtCommands } from '#shell/palette-commands'
import { openTab105 } from '#shell/sections'
import { isSidebarShown, toggleSidebar161 } from '#shell/sidebar'
import { attachStoredFile103, type StoredFile } from '#shell/stored-files'

/** One thing that can be chosen. */
export interface Found {
  title: string
  detail?: string
  open(): unknown
  /** Enter alone doesn't open it. */
  mustBeChosen?: true
}

export interface PaletteSection {
  name: string
  icon: IconName
  found: Found[]
}

/** Everything, chats alone, or files alone. */
export type PaletteMode = 'palette' | 'jump' | 'files'

/**
 * Chats and messages are cut separately, so Conversations can hold five of each and the row that
 * leads on.
 */
const most = 5

/** What holds every word of the query, in the order in which it is shown. Without a query, the latest of each kind. */
export function buildPaletteSections103(
  query: string,
  mode: PaletteMode,
  files: readonly StoredFile[],
): PaletteSection[] {
  const words = searchWords(query)
  const wanted: Wanted = (list, textOf) => {
    // A blank query skips matching, and the source's own order decides which rows are kept.
    if (!query.trim()) return list.slice(0, most)
    const holding = (some: SearchWord[]) => list.filter((one) => holdsWords(searchForm(textOf(one)), some))
    // Matches on whole words go first, and the set drops their second appearance. With an old "Cat
    // food" and six newer "Category" chats, "cat" gives "Cat food" and then the four newest of the
    // others.
    return [...new Set([...holding(wholeWords(words)), ...holding(words)])].slice(0, most)
  }
  const chats = mode === 'files' ? [] : chatsBy(wanted)
  // An empty query has no hits here, which keeps conversations out of the files mode.
  const { titles, latest } = findChats(mode === 'files' ? '' : query)
  const messages = latest.slice(0, most)
  // With one title and six messages found, the count is 7 but only 1 + 5 rows fit, so the row that
  // leads on is added.
  const count = titles.length + latest.length
  const all = mode === 'palette'
  const sections: PaletteSection[] = [
    {
      name: 'Conversations',
      icon: 'chat',
      found: [
        ...chats.map(chatFound),
        ...messages.map((hit) => messageFound(hit, query)),
        ...(count > chats.length + messages.length ? [moreFound(query.trim(), count)] : []),
      ],
    },
    { name: 'Goals', icon: 'goals', found: all ? goalsBy(wanted) : [] },
    {
      name: 'Finished builds',
      icon: 'build',
      found: all ? buildsBy(wanted, new Set(chats.map(({ id }) => id))) : [],
    },
    { name: 'Files', icon: 'file', found: mode === 'jump' ? [] : filesBy(wanted, files) },
    { name: 'Commands', icon: 'forward', found: all ? commandsBy(wanted) : [] },
  ]
  // An empty section is left out altogether, so no heading stands without rows.
  return sections.filter(({ found }) => found.length > 0)
}

/** The first that hold the words. Before “Catalogue”, “cat” finds “Cat food”, however old that is. */
type Wanted = <One>(list: readonly One[], textOf: (one: One) => string) => One[]

/**
 * Newest first, with undated chats last. An untitled chat gets its shown name before matching, so
 * "new" finds it. The sort works on the filtered copy.
 */
function chatsBy(wanted: Wanted): { id: string; title: string }[] {
  const chats = savedChats()
    .filter(({ archived }) => !archived)
    .sort((one, other) => (other.updated || 0) - (one.updated || 0))
    .map(({ id, title }) => ({ id, title: title || 'New chat' }))
  return wanted(chats, ({ title }) => title)
}

function chatFound({ id, title }: { id: string; title: string }): Found {
  return { title, open: () => openChat(id, 'That chat could not be opened right now.') }
}

/** What was said, with its chat behind it. */
function messageFound({ chat: { id, title }, messageId, text = '' }: Hit, query: string): Found {
  const open = () => {
    openTab105('chat')
    openMessageById103(id, messageId)
  }
  return { title: excerpt103(withoutMarks(text), query), detail: title || 'New chat', open }
}

/** Goes on where there is room for all of them. */
function moreFound(query: string, count: number): Found {
  const open = () => {
    openTab105('chat')
    // This is a toggle, so calling it with the sidebar already shown would hide it.
    if (!isSidebarShown()) toggleSidebar161()
    searchEverywhere(query)
  }
  return { title: 'More in “Search chats”', detail: `${count} chats`, open }
}

function openChat(id: string | null | undefined, otherwise: string): void {
  // Looked up on opening, since the chat may have gone after the row was drawn.
  if (!id || !state.chats[id]) return void notify20('action', otherwise)
  openTab105('chat')
  switchChat(id)
}

/** What this reads of the user's goals. */
interface Goal {
  id?: string
  parentId?: string | null
  title?: string
  description?: string
  status?: string
}

function goalsBy(wanted: Wanted): Found[] {
  const { openGoal104 } = late
  if (!openGoal104) return []
  // Goals under another goal are left out, and so are those without a title.
  const goals = (state.goals104.list as Goal[]).filter(({ parentId, title }) => !parentId && title)
  // A goal without a status counts as active. Active goals come first, and both groups keep the
  // order of the list.
  const isActive = ({ status = 'active' }: Goal) => status === 'active'
  const sorted = [...goals.filter(isActive), ...goals.filter((goal) => !isActive(goal))]
  return wanted(sorted, ({ title, description = '' }) => `${title} ${description}`).map(
    ({ id = '', title = '', status }) => ({
      title,
      detail: status === 'completed' ? 'Done' : 'Goal',
      open: () => openGoal104(id),
    }),
  )
}

/** A build is listed once: not beside its own chat, and not again for each time that it was built. */
function buildsBy(wanted: Wanted, shown: Set<string>): Found[] {
  // `toSorted` makes a copy, so the shelf in the state keeps its own order.
  const builds = state.jobShelf20.toSorted((one, other) => (other.at || 0) - (one.at || 0))
  return wanted(builds, ({ name }) => name || 'Build').flatMap(({ name, chatId, workerUrl, nodeUrl }) => {
    // Builds of the same chat share a key, and only the newest is kept. One without a chat goes by
    // its name. The set starts with the chats already listed, and it is added to here.
    const key = chatId || `build ${name}`
    if (shown.has(key)) return []
    shown.add(key)
    // If neither address yields a usable link, the row falls back to the build's chat.
    const page = safeHref(workerUrl || nodeUrl)
    const open = () => {
      if (page) window.open(page, '_blank', 'noopener,noreferrer')
      else openChat(chatId, 'That build could not be opened right now.')
    }
    return { title: name || 'Build', detail: page ? 'Published page' : 'Saved build', open }
  })
}

function filesBy(wanted: Wanted, files: readonly StoredFile[]): Found[] {
  return wanted(files, ({ id, name }) => name || id).map((file) => ({
    title: file.name || file.id,
    detail: sizeOf(file.size),
    open: () => attachStoredFile103(file),
  }))
}

function sizeOf(bytes: number): string {
  if (!bytes) return ''
  // Exactly 1_048_576 bytes still reads "1024 KB" and one byte more "1.0 MB". A file of 100 bytes
  // rounds to 0 and is raised to "1 KB".
  if (bytes > 1_048_576) return `${(bytes / 1_048_576).toFixed(1)} MB`
  return `${Math.max(1, Math.round(bytes / 1024))} KB`
}

function commandsBy(wanted: Wanted): Found[] {
  // The leading "Open" lets a query such as "open identity" match settings whose own text lacks
  // that word.
  return wanted(builtCommands(), ({ title, detail, words = '' }) => `Open ${title} ${detail} ${words}`)
}
