import { html, type Markup, paint } from '#kit/markup'
import { addNotice, takeAway } from '#kit/notices'
import { findId } from '#kit/page'
import { exitTime, wantsLessMotion } from '#kit/screen-size'

export interface Toast {
  message?: string
  title?: string
  /** Anything but the first two is a plain piece of information. */
  variant?: 'success' | 'error' | 'info'
  /** Until it is dismissed, or the screen on which it lies is left. */
  stays?: true
}

const showTimes = { error: 8000, success: 3500, info: 3500 }

/** Tells of something that has just happened. It is gone soon, and is kept nowhere. */
export function toast132({ message, title, variant, stays }: Toast): HTMLElement | undefined {
  const stack = findId('toastWrap132')
  const main = (message || title || '').trim()
  if (!stack || !main) return undefined
  const kind = variant === 'error' || variant === 'success' ? variant : 'info'

  const toast = document.createElement('div')
  toast.className = `notice toast132 ${kind}`
  toast.setAttribute('role', kind === 'error' ? 'alert' : 'status')
  paint(
    toast,
    html`<span class="toast-msg132">${message && title ? `${title} — ${main}` : main}</span>${dismissButton}`,
  )
  addToast(toast, stack)
  if (!stays) setTimeout(() => dismissToastEl177(toast), showTimes[kind])
  return toast
}

export function addToast(toast: HTMLElement, stack: HTMLElement | null = findId('toastWrap132')): void {
  if (stack && !wired.has(stack)) wired.set(stack, bindToastDismiss(stack))
  addNotice(toast, stack)
}

/** A notice that lies on what one wants to read is put away with it. */
export const dismissButton: Markup = html`<button type="button" class="icon-button toast-x132" aria-label="Dismiss notification" data-toast-dismiss>✕</button>`

const wired = new WeakMap<HTMLElement, () => void>()

const anyToast = '[role="status"], [role="alert"], .toast132, .notify-row20, .toast, .toast-item, [data-toast-id]'

/** One listener for all that comes to stand in the stack. The answer takes it off again. */
export function bindToastDismiss(stack: HTMLElement | null | undefined, controls = '[data-toast-dismiss]'): () => void {
  if (!stack) throw new Error('A toast root is required.')
  const onClick = (event: MouseEvent) => {
    const control = (event.target as Element).closest(controls)
    if (!control || !stack.contains(control)) return
    event.preventDefault()
    event.stopPropagation()
    dismissToastEl177(control.closest<HTMLElement>(anyToast))
  }
  stack.addEventListener('click', onClick, true)
  return () => stack.removeEventListener('click', onClick, true)
}

/** True when the toast is on its way out now, and wasn't before. */
export function dismissToastEl177(toast: HTMLElement | null | undefined): boolean {
  if (!toast?.isConnected || toast.dataset.closing === 'true') return false
  toast.dataset.closing = 'true'
  if (wantsLessMotion()) takeAway(toast)
  else setTimeout(takeAway, exitTime, toast)
  return true
}
