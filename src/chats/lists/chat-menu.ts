/*
 * Builds the menu of one chat from its present state and hands each choice to the code that
 * carries it out. The entries are made anew at every opening, so texts such as "Pin" or "Unpin"
 * fit the chat as it is then. Most actions keep only the chat's id. Moving to another space adds a
 * notice, and the JSON export first asks about secrets in a sheet.
 */
import { pinChat, switchChat } from '#chats/chat'
import { toggleArchive103 } from '#chats/lists/archive'
import { deleteChat } from '#chats/lists/delete-chat'
import { movePinnedChat164 } from '#chats/lists/pinned-chats'
import { moveChatToChannel76, moveChatToProject, spaceName } from '#chats/lists/projects'
import { renameChat } from '#chats/lists/titles'
import { type MenuEntry, openPointerMenu, type Pressed } from '#chats/pointer-menu'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { closeSheet132, openSheet132 } from '#kit/dialogs'
import { html } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { onPress } from '#kit/page'
import { channelForChat76 } from '#rules/records/spaces'

/** All that can be done with a chat in a list. */
export function openCtx(pressed: Pressed, id: string): void {
  // The menu opens with what is in `state` now: loading the whole chat is started but not waited
  // for.
  const chat = state.chats[id]
  // What can be chosen may need what was said there.
  void wholeChat(id)
  if (chat) openPointerMenu(pressed, chat.title || 'New Chat', entriesFor(chat))
}

function entriesFor(chat: Chat): MenuEntry[] {
  const { id, pinned, archived } = chat
  // A chat in "work" is offered "personal", and one in whatever other space is offered "work".
  const other = channelForChat76(chat, state.projects) === 'work' ? 'personal' : 'work'
  const forks = late.forksOf129?.(id) ?? []
  // A chat without this field counts as on; only a stored `false` turns it off.
  const thinks = chat.showThinking129 !== false
  const entries: (MenuEntry | false | undefined)[] = [
    { key: 'rename', text: 'Rename', icon: 'edit', act: () => renameChat(id) },
    { key: 'pin', text: pinned ? 'Unpin' : 'Pin', icon: pinned ? 'unpin' : 'pin', act: () => pinChat(id) },
    pinned && { key: 'move-up', text: 'Move up', icon: 'up', act: () => movePinnedChat164(id, -1) },
    pinned && { key: 'move-down', text: 'Move down', icon: 'down', act: () => movePinnedChat164(id, 1) },
    { key: 'archive', text: archived ? 'Restore' : 'Archive', icon: 'archive', act: () => toggleArchive103(id) },
    { key: 'move', text: 'Move to Project', icon: 'folder', act: () => moveChatToProject(id) },
    {
      key: 'movechan',
      text: `Move to ${spaceName(other)}`,
      icon: 'channel',
      act: () => moveToSpace(id, other),
    },
    { key: 'export', text: 'Export chat as JSON', icon: 'download', act: () => askToExport(id) },
    { key: 'export-md', text: 'Export chat as Markdown', icon: 'download', act: () => late.exportChatMarkdown159(id) },
    { key: 'export-csv', text: 'Export chat as CSV', icon: 'download', act: () => late.exportChatCsv(id) },
    { key: 'thoughts', text: `Thoughts: ${thinks ? 'on' : 'off'}`, icon: 'memory', act: () => toggleThoughts(chat) },
    forks.length > 0 && {
      key: 'forks',
      text: `Forks (${forks.length})`,
      icon: 'fork',
      // The entry exists only when `forks.length > 0`, so the first fork is there to open.
      act: () => switchChat(forks[0]!.id),
    },
    { key: 'show-sent', text: 'Show what I sent', icon: 'info', act: () => late.showSent132(id) },
    { key: 'delete', text: 'Delete', icon: 'delete', danger: true, act: () => deleteChat(id) },
  ]
  // Conditions that fail leave `false` or `undefined` in the list, and neither may reach the menu.
  // An unpinned chat thus has no "Move up" or "Move down".
  return entries.filter((entry) => entry !== false && entry !== undefined)
}

/** The list holds the chats of all spaces, so nothing else would be seen of it. */
function moveToSpace(id: string, space: string): void {
  moveChatToChannel76(id, space)
  notify20('done', `Moved to ${spaceName(space)}.`)
}

function toggleThoughts(chat: Chat): void {
  // From a missing field the first press stores `false`, the next one `true`: it never goes back
  // to missing.
  chat.showThinking129 = chat.showThinking129 === false
  save(chat)
}

/** Whoever backs out exports nothing. */
function askToExport(id: string): void {
  const body = openSheet132(
    'Hide secrets in the export?',
    html`<div class="dialog-buttons"><button type="button" class="button" data-secrets="keep">Keep them</button><button type="button" class="button primary" data-secrets="hide">Hide them</button></div>`,
  )
  // Without a sheet there are no buttons to listen to, and nothing is exported.
  if (!body) return
  onPress(body.firstElementChild as HTMLElement, {
    'data-secrets': (choice) => {
      // The export starts only from a pressed button, after the sheet has closed. "hide" passes
      // `true`, "keep" passes `false`.
      closeSheet132()
      void late.exportChat129(id, choice === 'hide')
    },
  })
}
