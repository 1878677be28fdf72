import { closeSidebar, startImagineChat, switchChat } from '#chats/chat'
import { toggleArchiveList } from '#chats/lists/chat-list'
import { openCtx } from '#chats/lists/chat-menu'
import { openMainChat175 } from '#chats/lists/main-chat'
import { openProjectModal, openProjectNotes40, renameProject } from '#chats/lists/project-dialogs'
import { deleteProject, newChatInProject } from '#chats/lists/projects'
import { openPointerMenu } from '#chats/pointer-menu'
import { late } from '#core/late'
import { byId, onPress } from '#kit/page'
import { openMore } from '#shell/more-menu'
import { startNewChat } from '#shell/new-chat'

/** The lists stand beside the conversation on a desk and in the drawer on a phone, and answer alike. */
export function wireChatLists(): void {
  for (const root of [byId('chatsPanel175'), byId('sidebar')]) {
    onPress(root, {
      'data-panel-dots175': (id, _, event) => openCtx(event, id),
      'data-panel-chat175': switchChat,
      'data-open-main': openMainChat175,
      'data-more': (_, __, event) => openMore(event),
      'data-archive-list': toggleArchiveList,
      'data-project-new': newChatInProject,
      'data-project-more': (id, _, event) =>
        openPointerMenu(event, 'Project', [
          { key: 'notes', text: 'Project notes', icon: 'notes', act: () => openProjectNotes40(id) },
          { key: 'rename', text: 'Rename', icon: 'edit', act: () => renameProject(id) },
          { key: 'delete', text: 'Delete', icon: 'delete', danger: true, act: () => deleteProject(id) },
        ]),
      'data-collapse': (group, button) => toggleGroup(root, group, button),
      'data-do': (name) => {
        // What is made there is seen in the list.
        if (name !== 'new-project') closeSidebar()
        controls[name]?.()
      },
    })
    root.addEventListener('keydown', (event) => walk(root, event))
  }
}

/** Up and down lead from the search field through all that the lists show, past the buttons of each row. */
function walk(root: HTMLElement, event: KeyboardEvent): void {
  const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
  const stops = Array.from(
    root.querySelectorAll<HTMLElement>('[type="search"], [data-open-main], button.cp-title175, .hit'),
  )
  if (!step || !stops.includes(event.target as HTMLElement)) return
  event.preventDefault()
  const shown = stops.filter(({ offsetParent }) => offsetParent)
  shown[shown.indexOf(event.target as HTMLElement) + step]?.focus()
}

/** The buttons around the lists, by what they do. */
const controls: Record<string, () => void> = {
  'new-chat': startNewChat,
  'new-imagine-chat': startImagineChat,
  'new-project': openProjectModal,
  search: () => byId('topSearchBtn103').click(),
  settings: () => byId('settingsBtn').click(),
  status: () => late.openSettingsScreen76?.('settings-status105'),
}

const groupNames: Record<string, string> = { imagine: 'Imagine chats', projects: 'Projects', side: 'the chats' }

/** Of pictures and projects only one stands open beside the chats, once the user has begun to fold them. */
function toggleGroup(root: HTMLElement, group: string, button: HTMLElement): void {
  const isOpening = button.getAttribute('aria-expanded') === 'false'
  fold(group, button, !isOpening)
  const other = { imagine: 'projects', projects: 'imagine' }[group]
  const otherButton = root.querySelector<HTMLElement>(`[data-collapse="${other}"]`)
  if (isOpening && other && otherButton) fold(other, otherButton, true)
}

function fold(group: string, button: HTMLElement, isFolded: boolean): void {
  const head = button.closest('.section-head')!
  head.classList.toggle('collapsed186', isFolded)
  // A style rule for whatever follows a folded head would have every change of a list restyle all of it.
  head.nextElementSibling?.toggleAttribute('hidden', isFolded)
  button.setAttribute('aria-expanded', String(!isFolded))
  button.title = `${isFolded ? 'Expand' : 'Collapse'} ${groupNames[group]}`
  button.setAttribute('aria-label', button.title)
}
