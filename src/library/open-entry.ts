import { openProject } from '#chats/lists/projects'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { whenShown } from '#kit/page'
import { apps } from '#library/apps'
import type { Place } from '#library/entries'
import { files, made } from '#library/files'
import type { At } from '#library/what-can-be-done'

function show(screen: string, id: string, showOne: (id: string) => void): void {
  late.openSettingsScreen76?.(screen)
  showOne(id)
  repaint()
}

/** Where each entry lives. A screen is told first which of its records to show. */
export const places: Readonly<Record<Place, At>> = {
  build: apps,
  file: files,
  made,
  note: {
    async open(id) {
      const { showNote } = await import('#memory/notes/notes-tab')
      late.openSettingsScreen76?.('settings-memory')
      showNote(id)
      await late.showMemoryTab?.('notes')
    },
    /** As by an order in a chat, it lies among what was thrown away. */
    async remove(id) {
      const { revertible } = await import('#memory/change-with-undo')
      const note = state.notes74.find((one) => one.id === id)
      if (!note) return null
      const goBack = revertible(['notes74'], () => Object.assign(note, { trashed: true }))
      save()
      return goBack
    },
  },
  goal: { open: (id) => late.openGoal104?.(id) },
  task: { open: async (id) => show('settings-tasks104', id, (await import('#memory/lists/tasks-screen')).showTask) },
  idea: { open: async (id) => show('settings-ideas105', id, (await import('#memory/goals/ideas-screen')).showIdea) },
  meeting: {
    open: async (id) => show('settings-meetings', id, (await import('#memory/notes/meetings-screen')).showMeeting),
  },
  project: {
    open(id) {
      late.closeSettings76?.()
      openProject(id)
    },
  },
  course: { open: async (id) => show('settings-study76', id, (await import('#memory/notes/study-screen')).showCourse) },
}

/** Of these, each stands among others of its kind. */
const listed = new Set<Place>(['note', 'goal', 'task', 'idea', 'meeting', 'course'])

export async function openEntry(entryId: string): Promise<void> {
  const { at, id } = placeOf(entryId)
  await at.open(id)
  if (listed.has(entryId.slice(0, entryId.indexOf(':')) as Place)) await bringIntoView(id)
}

/** Its row may be far below the first. A screen is filled within a few frames, after what draws it has come. */
async function bringIntoView(id: string): Promise<void> {
  for (let frames = 0; frames < mostFrames; frames += 1) {
    await whenShown()
    const rows = document.querySelectorAll(`[data-press][data-id="${CSS.escape(id)}"]`)
    const row = Array.from(rows).find((one) => one.checkVisibility())
    if (row) return row.scrollIntoView({ block: 'start' })
  }
}
const mostFrames = 30

/** Where an entry is, and what it is called there. */
export function placeOf(entryId: string): { at: At; id: string } {
  const colon = entryId.indexOf(':')
  return { at: places[entryId.slice(0, colon) as Place], id: entryId.slice(colon + 1) }
}
