import { guard } from '#core/guard'
import { raise, topDialog } from '#kit/layers'

export interface ModalOptions {
  /** Runs the dialog's own close, with its exit. */
  onClose?: (reason: string) => void
  closeOnEscape?: boolean
  /** What inside the dialog has the focus first. */
  initialFocus?: string
}

interface OpenModal {
  dialog: HTMLElement
  putBack(): void
  lower(): void
  overflow: string
  onClose: ModalOptions['onClose']
}

let open: OpenModal | null = null

/**
 * Lifts a dialog that is already shown above everything else on the page, the settings included. One at a time.
 * True when it is open afterwards.
 */
export function openModal177(dialog: HTMLElement | null | undefined, options: ModalOptions = {}): boolean {
  if (!dialog) return false
  if (open?.dialog === dialog) return true
  closeModal177(null, 'replaced')
  const { parentNode, nextSibling } = dialog
  const lift = () => {
    portal().append(dialog)
    return true
  }
  if (!guard('Opening a dialog', lift, false)) return false

  dialog.setAttribute('aria-hidden', 'false')
  if (!dialog.hasAttribute('tabindex')) dialog.tabIndex = -1
  open = {
    dialog,
    putBack() {
      if (parentNode?.isConnected)
        parentNode.insertBefore(dialog, nextSibling?.parentNode === parentNode ? nextSibling : null)
    },
    overflow: document.body.style.overflow,
    onClose: options.onClose,
    lower: raise(dialog, {
      close: options.closeOnEscape === false ? undefined : () => closeModal177(dialog, 'escape'),
      focus: options.initialFocus ? dialog.querySelector<HTMLElement>(options.initialFocus) : null,
    }),
  }
  document.body.style.overflow = 'hidden'
  return true
}

/** True when it closed the open dialog. With another dialog than that it does nothing. */
export function closeModal177(dialog?: HTMLElement | null, reason: string = 'close'): boolean {
  if (!open || (dialog && dialog !== open.dialog)) return false
  const closed = open
  // First, since the dialog's own close may well call this again.
  open = null
  closed.putBack()
  closed.dialog.setAttribute('aria-hidden', 'true')
  document.body.style.overflow = closed.overflow
  closed.lower()
  if (closed.onClose) guard('Closing a dialog', () => closed.onClose?.(reason), undefined)
  return true
}

/** The app's own dialogs count too. */
export function isModalOpen177(): boolean {
  return topDialog() !== null
}

export function currentModal177(): HTMLElement | null {
  return topDialog()
}

function portal(): HTMLElement {
  const present = document.getElementById('vxaModalPortal177')
  if (present) return present
  const made = document.createElement('div')
  made.id = 'vxaModalPortal177'
  document.body.append(made)
  return made
}
