/*
 * Gives the Library its projects as entries, and draws the rows for channels and projects. The
 * projects passed to `spaceRows` are entries already, so their rows open by the same press as
 * other entries.
 */
import { chatsOf, countInSpace, namedProjects, spaceName } from '#chats/lists/projects'
import { state } from '#core/state'
import type { Markup } from '#kit/markup'
import { actionRow } from '#kit/setting-rows'
import { entry, type LibraryEntry } from '#library/entries'

const chats = (count: number) => `${count} ${count === 1 ? 'chat' : 'chats'}`

export function projectEntries(): LibraryEntry[] {
  // The number of chats and the notes are functions, so they are read when asked for and not when
  // the entry is made.
  return namedProjects().map(({ id, name, projectNotes40 }) =>
    entry('project', `project:${id}`, name, { about: () => chats(chatsOf(id).length), text: () => projectNotes40 }),
  )
}

/** Where chats belong together: Work and Personal, then these projects. */
export function spaceRows(projects: readonly LibraryEntry[]): Markup[] {
  const channels = Object.keys(state.channels76).map((id) => {
    const about = chats(countInSpace(id))
    return actionRow({ title: spaceName(id), about, value: 'Channel', icon: 'channel', press: 'openChannel', id })
  })
  const others = projects.map(({ id, title, about }) =>
    actionRow({ title, about: about(), value: 'Project', icon: 'folder', press: 'openKept', id }),
  )
  return [...channels, ...others]
}
