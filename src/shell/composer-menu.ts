import { openMenu } from '#kit/menus'

/** The composer's menus stand above their buttons, and move with them when a keyboard lifts the composer. */
export function openAbove(button: HTMLElement, menu: HTMLElement): void {
  const show = (open: boolean) => {
    menu.classList.toggle('hidden', !open)
    button.setAttribute('aria-expanded', String(open))
  }
  button.addEventListener('click', () => {
    // There the focus returns to, and not every browser gives it to a pressed button.
    button.focus({ preventScroll: true })
    show(true)
    openMenu(menu, null, () => show(false))
  })
}
