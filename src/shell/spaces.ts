/*
 * Runs a panel that lists the channels of the state and the named projects as places to go to.
 * Opening paints the rows, raises the panel as a layer and listens for presses outside it; closing
 * takes the listener and the layer away again. The row handlers and the create button close the
 * panel before they go on. The variable `lower` joins both halves: it is set while the panel is
 * open and undefined otherwise.
 */
import { openProjectModal } from '#chats/project-dialogs'
import { channelName, namedProjects, openProject } from '#chats/projects'
import { late } from '#core/late'
import { state } from '#core/state'
import { icon } from '#kit/icons'
import { raise } from '#kit/layers'
import { html, type Markup, paint } from '#kit/markup'
import { byId, onPress } from '#kit/page'

let lower: (() => void) | undefined

export function wireSpaces(): void {
  byId('spacesCreate175').addEventListener('click', () => {
    closeSpacesPanel175()
    openProjectModal()
  })
  onPress(byId('spacesPanelList175'), {
    'data-space175': (space) => {
      // The capture group keeps the rest in one piece, so an id may itself hold colons:
      // `project:a:b` gives `project` and `a:b`.
      const [kind, id = ''] = space.split(/:(.*)/s)
      if (kind === 'project') openSpaceProject175(id)
      else openSpaceChannel175(id)
    },
  })
}

export function toggleSpacesPanel175(): void {
  if (lower) closeSpacesPanel175()
  else openSpacesPanel175()
}

/** Work, Personal and the projects: each a place for its own chats. */
export function openSpacesPanel175(): void {
  late.closeSettings76?.()
  paint(byId('spacesPanelList175'), [
    ...Object.keys(state.channels76).map((id) => spaceRow(`channel:${id}`, 'channel', channelName(id), 'Channel')),
    ...namedProjects().map(({ id, name }) => spaceRow(`project:${id}`, 'folder', name, 'Project')),
  ])
  show(true)
  lower = raise(byId('spacesPanel175'), { close: closeSpacesPanel175 })
  // In the capture phase, so a handler further down that stops the event can't keep the panel
  // open.
  document.addEventListener('pointerdown', closeFromOutside, true)
}

export function closeSpacesPanel175(): void {
  // Closing a closed panel does nothing, so the functions that go to a place can call this however
  // they were reached.
  if (!lower) return
  document.removeEventListener('pointerdown', closeFromOutside, true)
  show(false)
  lower()
  lower = undefined
}

export function openSpaceChannel175(id: string): void {
  closeSpacesPanel175()
  void import('#chats/channel-screen').then(({ openChannelSheet76 }) => openChannelSheet76(id))
}

export function openSpaceProject175(id: string): void {
  closeSpacesPanel175()
  openProject(id)
}

function show(open: boolean): void {
  const panel = byId('spacesPanel175')
  panel.classList.toggle('open', open)
  panel.setAttribute('aria-hidden', String(!open))
  document.querySelector('[data-rail173="more"]')?.classList.toggle('more-on175', open)
}

/** Its own button closes it by itself. */
function closeFromOutside({ target }: Event): void {
  const inside = '#spacesPanel175, [data-rail173="more"], #chatsPanelMore175'
  if (!(target as Element).closest(inside)) closeSpacesPanel175()
}

function spaceRow(space: string, drawing: 'channel' | 'folder', name: string, kind: string): Markup {
  return html`<button type="button" class="cp-row175" data-space175="${space}">${icon(drawing)}<span class="cp-title175" dir="auto">${name}</span><span class="cp-tag175">${kind}</span></button>`
}
