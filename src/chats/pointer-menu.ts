import { guard } from '#core/guard'
import { type IconName, icon } from '#kit/icons'
import { html, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { byId } from '#kit/page'

export interface MenuEntry {
  key: string
  text: string
  icon: IconName
  act: () => unknown
  /** Stands below a line. */
  isApart?: true
  /** So does what takes something away, in its own colour. */
  danger?: true
}

/** Where a press was, and on what. One with the keyboard has no place. */
export interface Pressed {
  clientX: number
  clientY: number
  target: EventTarget | null
}

/** The one menu of the lists, filled anew for what it is opened on. */
export function openPointerMenu({ clientX, clientY, target }: Pressed, name: string, entries: MenuEntry[]): void {
  closeMenu()
  const menu = byId('ctxMenu')
  menu.setAttribute('aria-label', name)
  paint(
    menu,
    entries.map(
      ({ key, text, icon: drawing, danger, isApart = danger }) =>
        html`${isApart && html`<hr>`}<button type="button" role="menuitem" data-ctx="${key}"${danger && html` class="danger"`}>${icon(drawing)} ${text}</button>`,
    ),
  )
  menu.onclick = (event) => {
    const key = (event.target as Element).closest<HTMLElement>('[data-ctx]')?.dataset.ctx
    const entry = entries.find((one) => one.key === key)
    if (!entry) return
    closeMenu()
    void guard(`An entry of the menu: ${entry.key}`, async () => entry.act(), undefined)
  }
  const button = target instanceof Element ? target.closest('button') : null
  // There the focus returns to, and not every browser gives it to a pressed button.
  button?.focus({ preventScroll: true })
  const { left = 0, bottom = 0 } = button?.getBoundingClientRect() ?? {}
  menu.classList.remove('hidden')
  openMenu(menu, clientX || clientY ? { x: clientX, y: clientY } : { x: left, y: bottom }, () =>
    menu.classList.add('hidden'),
  )
}
