/*
 * Keeps a list of toasts, ends them by timer or by hand, and paints them where the caller wants.
 * The list and the timers live in the closure of one service, with the toast's id joining the two.
 * Additions and removals go through `change`, which puts a new list in place and tells the
 * subscribers. A mounted stack is just such a subscriber, so it repaints by itself; its `destroy`
 * ends that one stack, while the `destroy` of the service ends timers and subscriptions for all.
 */
import { paintRows } from '#kit/keyed-rows'
import { html } from '#kit/markup'
import { onPress } from '#kit/page'
import { adapterOf } from '#operations/kit/adapters'
import { audience } from '#operations/kit/audience'
import { type Given, numberFrom, numberWithin, textFrom } from '#operations/kit/read'
import { make } from '#operations/ui-r16/elements'
import { clean, type Refusal, refuse, text } from '#operations/ui-r16/frame'
import { recordOf } from '#rules/record'
import { safely } from '#rules/text'

export interface Toast {
  id: string
  message: string
  type: 'success' | 'warning' | 'error' | 'info'
  /** In milliseconds. With 0 it stays until it is dismissed. */
  duration: number
  createdAt: number
}

export const toastTypes = ['success', 'warning', 'error', 'info'] as const

export interface ToastService {
  show: (message: unknown, type?: unknown, duration?: unknown) => string
  dismiss: (id: unknown) => boolean
  /** Told at once, and at each change. The answer ends it. */
  subscribe: (listener: unknown) => () => void
  list: () => Toast[]
  /** Shows the newest in a place of the page. */
  mount: (container: unknown) => { element: HTMLElement; destroy: () => void } | Refusal
  maxVisible: number
  destroy: () => void
}

/** In milliseconds, some 24 days. Browsers end a longer one at once. */
const longestTimer = 2_147_483_647

/** Toasts in a place of the caller's own. Those of the app itself are `toast132`. */
export function createToastServiceR16(options?: Given<'maxVisible' | 'onShow'>): ToastService {
  // Limits only what a mounted stack paints. `list` and the subscribers get all toasts.
  const maxVisible = Math.floor(numberWithin(recordOf(options).maxVisible, 1, 8, 4))
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  let toasts: Toast[] = []
  const listeners = audience<Toast[]>()
  let count = 0

  const list = () => toasts.map(clean)
  const change = (next: Toast[]) => {
    toasts = next
    listeners.tell(list())
  }

  const show = (message: unknown, type?: unknown, given?: unknown) => {
    count += 1
    // `null` asks for a toast that stays. A negative number becomes 0 and stays too, and what is
    // no finite number gets 4000.
    const wanted = given === null ? 0 : numberFrom(given)
    const toast: Toast = {
      id: `toast-r16-${count}`,
      message: clean(text(message)),
      type: toastTypes.find((one) => one === type) ?? 'info',
      duration: Number.isFinite(wanted) ? Math.max(0, wanted) : 4000,
      createdAt: Date.now(),
    }
    const { id, duration } = toast
    // The timer is set before anyone is told, so a listener that dismisses the toast at once finds
    // it and clears it. A duration above `longestTimer` gets no timer, and the toast stays until
    // it is dismissed.
    if (duration > 0 && duration <= longestTimer) timers.set(id, setTimeout(dismiss, duration, id))
    change([...toasts, toast])
    // Runs after the toast is listed, on a copy. If the hook fails, the caller still gets the id.
    safely(() => adapterOf(options, 'onShow')?.({ ...toast }), undefined)
    return id
  }

  const dismiss = (given: unknown) => {
    const id = textFrom(given)
    clearTimeout(timers.get(id))
    timers.delete(id)
    const staying = toasts.filter((toast) => toast.id !== id)
    // An id that is gone already changes nothing, so the subscribers aren't told and the answer is
    // `false`.
    if (staying.length === toasts.length) return false
    change(staying)
    return true
  }

  const subscribe = (given: unknown) => {
    if (typeof given !== 'function') return () => undefined
    const listener = given as (toasts: Toast[]) => unknown
    const end = listeners.add(listener)
    safely(() => listener(list()), undefined)
    return end
  }

  const mount = (container: unknown) => {
    if (typeof document === 'undefined' || !(container instanceof Element)) {
      return refuse('MISSING', 'Toast display area is not connected.')
    }
    const element = make(
      html`<div class="vui-r16-toast-stack" role="region" aria-label="Notifications" aria-live="polite"></div>`,
    )
    container.append(element)
    onPress(element, { 'data-dismiss': dismiss })
    // With six toasts and a limit of four, the last four are painted. When one of those goes, an
    // older one comes back into view.
    const end = subscribe((now: Toast[]) => paintRows(element, now.slice(-maxVisible).map(row)))
    const destroy = () => {
      end()
      element.remove()
    }
    return { element, destroy }
  }

  const destroy = () => {
    for (const timer of timers.values()) clearTimeout(timer)
    timers.clear()
    // The empty list is told before the listeners are dropped; the other way round, mounted stacks
    // would keep their last toasts. Their elements stay in the page until the `destroy` of each
    // mount.
    change([])
    listeners.clear()
  }

  return { show, dismiss, subscribe, list, mount, maxVisible, destroy }
}

/**
 * The id comes first as the key of the row, and again in `data-dismiss`, which is what the press
 * handler of the stack listens for.
 */
const row = ({ id, message, type }: Toast) =>
  [
    id,
    html`<div class="vui-r16-toast vui-r16-toast-${type} notice ${type}">
      <span>${message}</span>
      <button type="button" class="button quiet" aria-label="Dismiss notification" data-dismiss="${id}">Dismiss</button>
    </div>`,
  ] as const
