import { takeBack } from '#kit/notices'
import type { NoticeRecord, NotifyType } from '#rules/notices'

type Field = HTMLInputElement | HTMLTextAreaElement

export interface RequiredOptions {
  /** What is asked for, in the sentence "Enter a … first." */
  label?: string
  message?: string
  notify?: (type: NotifyType, message: string) => NoticeRecord | null
}

export type Required = { ok: true; value: string } | { ok: false; code: 'required'; message: string }

/** What was said of fields that are still empty. */
const said = new WeakMap<Field, NoticeRecord>()

/** An empty field explains itself: a line under it, the focus in it, and a notice. A filled one drops all that. */
export function validateRequired177(field: Field | null, options: RequiredOptions = {}): Required {
  const { label = 'name', message = `Enter a ${label} first.`, notify } = options
  const value = field?.value.trim() ?? ''
  if (value) {
    field!.removeAttribute('aria-invalid')
    const line = document.getElementById(field!.dataset.validationErrorId ?? '')
    if (line) line.textContent = ''
    // Beside "… is made" it would look as if something were still missing.
    const notice = said.get(field!)
    if (notice) takeBack(notice)
    return { ok: true, value }
  }
  if (field) {
    field.setAttribute('aria-invalid', 'true')
    errorLine(field).textContent = message
    field.focus()
  }
  const notice = notify?.('fail', message)
  if (field && notice) said.set(field, notice)
  return { ok: false, code: 'required', message }
}

function errorLine(field: Field): HTMLElement {
  const id = field.dataset.validationErrorId || `vxa-required-${field.id || 'field'}`
  field.dataset.validationErrorId = id
  const present = document.getElementById(id)
  if (present) return present
  const line = document.createElement('p')
  line.id = id
  line.className = 'vxa-field-error-b2'
  line.setAttribute('role', 'alert')
  const { parentElement } = field
  const place = parentElement && isOneRow(parentElement) ? parentElement : field
  place.after(line)
  return line
}

/** In there the line would squeeze in beside the field and its button. */
function isOneRow(parent: HTMLElement): boolean {
  const { display, flexDirection, flexWrap } = getComputedStyle(parent)
  return display.endsWith('flex') && !flexDirection.startsWith('column') && !flexWrap.startsWith('wrap')
}
