import { randomDigits } from '#core/ids'
import { raise } from '#kit/layers'
import { html } from '#kit/markup'
import { placeBeside } from '#kit/menus'
import { adapterOf } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import { make } from '#operations/ui-r16/elements'
import { type Refusal, refuse, text } from '#operations/ui-r16/frame'
import { recordOf } from '#rules/record'
import { safely } from '#rules/text'

export interface Tooltip {
  element: HTMLElement
  show: () => void
  hide: () => void
  destroy: () => void
}

/** A few words beside a control, while the pointer is on it or it has the focus. */
export function createTooltipR16(target: unknown, content: unknown, options?: Given<'container'>): Tooltip | Refusal {
  if (!(target instanceof HTMLElement)) return refuse('MISSING', 'Tooltip needs a connected control.')
  const id = `vui-r16-tip-${randomDigits(7)}`
  const element = make(html`<span class="vui-r16-tooltip" role="tooltip" id="${id}" hidden>${text(content)}</span>`)
  const { container } = recordOf(options)
  const place = container instanceof Element ? container : target.parentElement
  place?.append(element)
  target.setAttribute('aria-describedby', id)

  const show = () => {
    element.hidden = false
    placeBeside(element, target.getBoundingClientRect())
  }
  const hide = () => {
    element.hidden = true
  }
  const listening = new AbortController()
  const { signal } = listening
  for (const type of ['pointerenter', 'focus']) target.addEventListener(type, show, { signal })
  for (const type of ['pointerleave', 'blur']) target.addEventListener(type, hide, { signal })
  const destroy = () => {
    listening.abort()
    target.removeAttribute('aria-describedby')
    element.remove()
  }
  return { element, show, hide, destroy }
}

export interface Modal {
  element: HTMLDialogElement
  close: () => void
  destroy: () => void
}

type ModalOptions = Given<'parent' | 'label' | 'heading' | 'content' | 'message' | 'closeLabel' | 'onClose'>

/** Open as soon as it is built. It keeps the keys to itself until it is closed. */
export function createFocusTrappedModalR16(options?: ModalOptions): Modal {
  const { parent, label, heading, content, message, closeLabel } = recordOf(options)
  const name = text(label, 100, 'Dialog')
  const element = make<HTMLDialogElement>(
    html`<dialog class="vui-r16-modal dialog" aria-label="${name}" tabindex="-1">
      <h2 class="dialog-title">${text(heading, 120, name)}</h2>
      ${text(message, 1000) && html`<p>${text(message, 1000)}</p>`}
      <div class="dialog-buttons"><button type="button" class="button">${text(closeLabel, 40, 'Close')}</button></div>
    </dialog>`,
  )
  // Looked up before the content is there, which may bring buttons of its own.
  const closer = element.querySelector('.dialog-buttons > button')!
  if (content instanceof Node) {
    element.querySelector('p')?.remove()
    element.querySelector('h2')!.after(content)
  }
  ;(parent instanceof Element ? parent : document.body).append(element)
  const close = () => {
    element.remove()
    lower()
    safely(() => adapterOf(options, 'onClose')?.(), undefined)
  }
  // Before it is shown, since it takes the focus then and gives it back in the end.
  const lower = raise(element, { close })
  try {
    element.showModal()
  } catch {
    element.open = true
  }
  element.addEventListener('cancel', (event) => {
    event.preventDefault()
    close()
  })
  closer.addEventListener('click', close)
  return { element, close, destroy: close }
}
