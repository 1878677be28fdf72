/*
 * Builds the "More" menu anew at each press from the channels and projects in the state, followed
 * by fixed entries, and hands it to openPointerMenu. Each action is wrapped so that the sidebar
 * closes first. Creating a space sends nothing by itself: it opens a new chat and puts the
 * beginning of a message into the composer.
 */
import { closeSidebar } from '#chats/chat'
import { namedProjects, openProject, spaceName } from '#chats/lists/projects'
import { type MenuEntry, openPointerMenu, type Pressed } from '#chats/pointer-menu'
import { chatsSays } from '#chats/says'
import { writeInComposer } from '#chats/writing/composer'
import { late } from '#core/late'
import { readyToSay } from '#core/says'
import { openChat, state } from '#core/state'
import { notify20 } from '#kit/notices'
import { importChat } from '#shell/import-chat'
import { startNewChat } from '#shell/new-chat'
import { openTab105 } from '#shell/sections'

/** What few need every day, a press away from the rail, the chats and the drawer: the spaces first. */
export function openMore(event: Pressed): void {
  const channels = Object.keys(state.channels76).map(
    (id): MenuEntry => ({ key: id, text: spaceName(id), icon: 'channel', act: () => openSpaceChannel175(id) }),
  )
  const projects = namedProjects().map(
    ({ id, name }): MenuEntry => ({ key: id, text: name, icon: 'folder', act: () => openSpaceProject175(id) }),
  )
  const entries: MenuEntry[] = [
    ...channels,
    ...projects,
    { key: 'space', text: 'Create space', icon: 'add', act: createSpace },
    { key: 'import', text: 'Import chat', icon: 'import', isApart: true, act: importChat },
    { key: 'builds', text: 'Builds live in Library', icon: 'library', act: () => openTab105('library') },
    {
      key: 'sections',
      text: 'Arrange sections',
      icon: 'list',
      // A late call, which does nothing as long as no part has offered that screen.
      act: () => late.openSettingsScreen76?.('settings-sections'),
    },
  ]
  // The result is passed on, so that a promise from an asynchronous action still reaches whoever
  // called it.
  const act = (entry: MenuEntry) => () => {
    closeSidebar()
    return entry.act()
  }
  openPointerMenu(
    event,
    'More',
    entries.map((entry) => ({ ...entry, act: act(entry) })),
  )
}

/**
 * The sheet's code is fetched only when a channel is opened.
 */
async function openSpaceChannel175(id: string): Promise<void> {
  const { openChannelSheet76 } = await import('#chats/lists/space-screen')
  openChannelSheet76(id)
}

function openSpaceProject175(id: string): void {
  late.closeSettings76?.()
  openProject(id)
}

/** The user says what it is about, and the message makes it. */
async function createSpace(): Promise<void> {
  late.closeSettings76?.()
  startNewChat()
  // The order matters: the new chat must be open before its words are awaited, and chatsSays is
  // asked only after that wait. openChat is called again then, so the text suits the chat that is
  // open by that time.
  await readyToSay(openChat())
  writeInComposer(chatsSays(openChat())('space.begin'), 'typed')
  notify20('action', 'Describe your space — nothing is sent until you send it.')
}
