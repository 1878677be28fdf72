import {
  addPieces,
  type Control,
  type ControlHook,
  controlHooks,
  type Press,
  rowControls,
} from '#chats/messages/row-parts'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { onPress } from '#kit/page'

addPieces({
  actions: (message, chat) =>
    html`<div class="actions">${controlsOf(message, chat, 'menu').map((entry) => button(entry, message, chat))}</div>`,
})

interface Entry {
  hook: ControlHook
  control: Control
  title: string
}

/** In the order of the bar. Each row of a chat asks for them at each change, so nothing is reckoned for those left out. */
function controlsOf(message: Message, chat: Chat, without: Control['in']): Entry[] {
  return controlHooks.flatMap((hook) => {
    const control = rowControls[hook]
    if (!control || control.in === without || (control.rows && !control.rows.includes(message.role))) return []
    if (control.when && !control.when(message, chat)) return []
    const { title } = control
    return { hook, control, title: typeof title === 'string' ? title : title(message) }
  })
}

function button({ hook, control, title }: Entry, message: Message, chat: Chat): Markup {
  const name = html`${hook}=""`
  if (control.in === 'more') {
    return html`<button type="button" class="act-more185" ${name} title="${title}" aria-label="${title}"></button>`
  }
  const isOn = control.isOn?.(message, chat)
  const states = [
    isOn !== undefined && html` aria-pressed="${String(isOn)}"`,
    hook === 'data-more' && html` aria-haspopup="menu" aria-expanded="false"`,
  ]
  const words = control.words?.(message)
  const kinds = [isOn && ' voted63', words && ' worded']
  return html`${control.before?.(message)}<button type="button" class="icon-button${kinds}" ${name} title="${title}" aria-label="${title}"${states}>${icon(control.icon)}${words && html` ${words}`}</button>`
}

/** What an answer offers beyond the buttons that are in view. The menu is made when it opens, and never kept. */
export function openMore(press: Press): void {
  const { element, row, message, chat } = press
  const bar = row.querySelector('.actions') ?? row
  const isOpen = bar.querySelector('.more-menu68') !== null
  closeMenu()
  if (isOpen) return
  const menu = document.createElement('div')
  menu.className = 'menu more-menu68'
  menu.setAttribute('role', 'menu')
  menu.setAttribute('aria-label', 'More')
  const entries = controlsOf(message, chat, 'bar')
  paint(menu, entries.map(menuRow))
  onPress(menu, {
    'data-entry': (place, row, event) => {
      // For the list, this would be a press on the control itself.
      event.stopPropagation()
      closeMenu()
      const { hook, control } = entries[Number(place)]!
      // Some go on telling on their button in the bar, though it's out of view, how they are getting on.
      if (control.in === 'more') bar.querySelector<HTMLElement>(`[${hook}]`)?.click()
      else void guard('An entry of the More menu', async () => control.press({ ...press, element: row }), undefined)
    },
  })
  // In the top layer: the row clips what reaches over its edge.
  menu.popover = 'manual'
  bar.append(menu)
  menu.showPopover?.()
  element.setAttribute('aria-expanded', 'true')
  openMenu(menu, element, () => {
    menu.remove()
    element.setAttribute('aria-expanded', 'false')
  })
}

function menuRow({ hook, control, title }: Entry, place: number): Markup {
  const name = control.in === 'menu' ? html`${hook}=""` : html`data-more-act185="${hook.replace('data-', '')}"`
  return html`<button type="button" role="menuitem" data-entry="${place}" ${name}>${icon(control.icon)} ${title}</button>`
}
