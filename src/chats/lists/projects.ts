import { createBeside, switchChat } from '#chats/chat'
import { sortChatRows164 } from '#chats/lists/listed-chats'
import type { Chat, Project } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { closeSheet132, confirmDlg132, openSheet132 } from '#kit/dialogs'
import { html } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { onPress } from '#kit/page'
import { offerUndo } from '#kit/undo'
import { channelForChat76 } from '#rules/records/spaces'
import { cut, quoted } from '#rules/text'

declare module '#core/records' {
  interface Project {
    /** Empty: a chat names its project, not the other way round. */
    chats?: []
    instructions?: string
    members?: string[]
    /** What every chat of the project is told. */
    projectNotes40?: string
  }
}

export type NamedProject = Project & { id: string; name: string }

/** The projects that the user has made, in the order in which they were made. */
export function namedProjects(): NamedProject[] {
  return Object.values(state.projects).filter((project): project is NamedProject =>
    Boolean(project?.id && project.name),
  )
}

export const longestName = 40

/** The id of the new project. */
export function addNamedProject(wanted: string): string {
  const id = `p_${Date.now()}`
  state.projects[id] = { id, name: cut(wanted, longestName), chats: [], instructions: '', members: [] }
  return id
}

/** Makes the new chat an ordinary one of the project and opens it. */
export function newChatInProject(projectId: string): void {
  const chat = state.chats[createBeside()]!
  chat.projectId = projectId
  save()
  switchChat(chat.id)
}

/** Opens the project's chat that the lists put first. What was archived last was also touched last, and is done with. */
export function openProject(projectId: string): void {
  const [first] = chatsOf(projectId)
    .filter((chat) => !isTemporary(chat) && !chat.archived)
    .sort(sortChatRows164)
  if (first) switchChat(first.id)
  else newChatInProject(projectId)
}

/** The chats stay, in the channel that they would be in without it. */
export async function deleteProject(id: string): Promise<void> {
  const project = state.projects[id]
  if (!project) return
  const detail = `Delete "${quoted(project.name ?? '')}"? Its chats stay in the list.`
  if (!(await confirmDlg132('Delete project?', detail))) return
  const { projects } = state
  const chats = chatsOf(id)
  for (const chat of chats) chat.projectId = null
  state.projects = Object.fromEntries(Object.entries(projects).filter(([key]) => key !== id))
  const bringBack = () => {
    // In its former place, among what has come and gone since then.
    const isLeft = ([key]: [string, Project]) => key === id || key in state.projects
    state.projects = { ...Object.fromEntries(Object.entries(projects).filter(isLeft)), ...state.projects }
    // Another tab may have put copies in their place.
    for (const chat of chats) if (state.chats[chat.id]) state.chats[chat.id]!.projectId ??= id
  }
  const deleted = save()
  if (!deleted) bringBack()
  repaint()
  if (!deleted) return void notify20('fail', 'That project could not be deleted — nothing was changed.')
  offerUndo('Project deleted.', () => {
    bringBack()
    save()
    repaint()
  })
}

export function moveChatToProject(chatId: string): void {
  const projects = namedProjects()
  if (projects.length === 0) {
    notify20('action', 'Create a project first — tap + under Projects.')
    return
  }
  const rows = projects.map(
    ({ id, name }) =>
      html`<button type="button" class="row" data-project="${id}"><span class="row-text" dir="auto">${name}</span></button>`,
  )
  const body = openSheet132(
    'Move to project',
    html`<div>${rows}<div class="dialog-buttons"><button type="button" class="button" data-project="">Cancel</button></div></div>`,
  )
  if (!body) {
    notify20('fail', 'Could not open the project list just now.')
    return
  }
  onPress(body.firstElementChild as HTMLElement, {
    'data-project': (projectId) => {
      closeSheet132()
      const project = state.projects[projectId]
      const chat = state.chats[chatId]
      if (!project || !chat) return
      moveTo(chat, { projectId })
      notify20('done', `Moved to ${project.name}.`)
    },
  })
}

export function moveChatToChannel76(chatId: string, channel: string): void {
  const chat = state.chats[chatId]
  if (chat) moveTo(chat, { projectId: null, channel76: channel === 'work' ? 'work' : 'personal' })
}

/** How many chats are in it, whatever project they belong to. */
export function countInSpace(channel: string): number {
  return Object.values(state.chats).filter((chat) => channelForChat76(chat, []) === channel).length
}

/** "Work", "Personal". */
export function spaceName(id: string): string {
  return id.charAt(0).toUpperCase() + id.slice(1)
}

export function moveTo(chat: Chat, place: Partial<Pick<Chat, 'projectId' | 'channel76'>>): void {
  Object.assign(chat, place)
  save()
}

export function chatsOf(projectId: string): Chat[] {
  return Object.values(state.chats).filter((chat) => chat.projectId === projectId && !chat.deletedAt)
}
