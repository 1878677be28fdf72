import { stepInRing } from '#kit/arrows'
import { raise } from '#kit/layers'

type Point = { x: number; y: number }

/** The space between a menu and what it was opened at, and at least between it and the window's edge. */
const gap = 6

let close: (() => void) | null = null
let isLeftOver: () => boolean = () => false

/**
 * Shows a menu beside its button or at the pointer, within the window, and gives it the keys; where neither is named,
 * its styles say where it stands. A press elsewhere closes it before anything else hears of that press, and one on its
 * own button does nothing more. One at a time; `onClose` takes the element away or hides it.
 */
export function openMenu(
  menu: HTMLElement,
  at: HTMLElement | Point | null,
  onClose: () => void,
  /** The edge that menu and button have in common. */
  edge: 'left' | 'right' = 'left',
): void {
  closeMenu()
  const opener = at instanceof HTMLElement ? at : document.activeElement?.closest('button')
  const settle = () => {
    if (at instanceof HTMLElement && !at.isConnected) closeMenu()
    else if (at) place(menu, at, edge)
  }
  const onPress = (event: Event) => {
    const target = event.target as Node
    if (menu.contains(target)) return
    if (opener?.contains(target)) event.stopPropagation()
    closeMenu()
  }
  const { signal, abort } = stoppable()
  // There the focus returns to, and not every browser gives it to a pressed button.
  if (at instanceof HTMLElement) at.focus({ preventScroll: true })
  if (at) menu.style.position = 'fixed'
  settle()
  const lower = raise(menu, { close: closeMenu })
  menu.addEventListener('keydown', (event) => walk(menu, event), { signal })
  window.addEventListener('resize', settle, { signal })
  document.addEventListener('scroll', settle, { signal, capture: true, passive: true })
  // The press that opens the menu is still on its way up.
  setTimeout(() => signal.aborted || document.addEventListener('click', onPress, { signal, capture: true }))
  isLeftOver = () => !menu.isConnected || (at instanceof HTMLElement && !at.isConnected)
  close = () => {
    abort()
    lower()
    onClose()
  }
}

export function closeMenu(): void {
  const closing = close
  close = null
  closing?.()
}

/** After a repaint: a menu goes with the row that it belongs to, and outlasts a change of any other. */
export function closeMenuLeftOver(): void {
  if (close && isLeftOver()) closeMenu()
}

function stoppable() {
  const controller = new AbortController()
  return { signal: controller.signal, abort: () => controller.abort() }
}

function place(menu: HTMLElement, at: HTMLElement | Point, edge: 'left' | 'right'): void {
  menu.style.maxHeight = ''
  if (at instanceof HTMLElement) placeBeside(menu, at.getBoundingClientRect(), edge)
  else placeAtPointer(menu, at)
}

/** Below where there is room, else above; the menu itself scrolls where it's taller than both. */
export function placeBeside(menu: HTMLElement, anchor: DOMRect, edge: 'left' | 'right' = 'left'): void {
  const { innerWidth: width, innerHeight: height } = window
  const below = height - anchor.bottom - 2 * gap
  const above = anchor.top - 2 * gap
  const isBelow = menu.offsetHeight <= below || below >= above
  menu.style.maxHeight = `${Math.max(isBelow ? below : above, 0)}px`
  const top = isBelow ? anchor.bottom + gap : anchor.top - gap - menu.offsetHeight
  const wanted = edge === 'left' ? anchor.left : anchor.right - menu.offsetWidth
  const left = Math.min(wanted, width - menu.offsetWidth - gap)
  menu.style.top = `${top}px`
  menu.style.left = `${Math.max(gap, left)}px`
}

/** Its corner stands where the pointer is, unless it would reach over the window's edge. */
function placeAtPointer(menu: HTMLElement, { x, y }: Point): void {
  const edge = 8
  const { innerWidth: width, innerHeight: height } = window
  menu.style.maxHeight = `${height - 2 * edge}px`
  menu.style.left = `${Math.max(edge, Math.min(x, width - 180, width - menu.offsetWidth - edge))}px`
  menu.style.top = `${Math.max(edge, Math.min(y, height - menu.offsetHeight - edge))}px`
}

const steps: Record<string, (place: number, count: number) => number> = {
  ArrowDown: (place, count) => stepInRing(place, count, true),
  ArrowUp: (place, count) => stepInRing(place, count, false),
  Home: () => 0,
  End: (_, count) => count - 1,
}

function walk(menu: HTMLElement, event: KeyboardEvent): void {
  const step = steps[event.key]
  if (!step) return
  const rows = Array.from(menu.querySelectorAll<HTMLElement>('[role^="menuitem"]'))
  event.preventDefault()
  rows[step(rows.indexOf(document.activeElement as HTMLElement), rows.length)]?.focus()
}
