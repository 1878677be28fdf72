import { readDevice, removeDevice, writeDevice } from '#core/device-store'
import { isRecord } from '#rules/record'

/** A text that was being written in a screen when the page ended, and what had stood there before. */
interface Unsaved {
  before: string
  typed: string
}

const key = 'vexora_unsaved_fields'

/** Words, and no address, code or key: in those nobody wants the spelling looked after. */
const forWords = 'textarea:not([spellcheck="false"]), input:not([spellcheck="false"]):is(:not([type]), [type="text"])'

type Field = HTMLInputElement | HTMLTextAreaElement
const fieldsOf = (body: Element) => Array.from(body.querySelectorAll<Field>(forWords))

/** By the name of the field, until it is there again. */
let left: Record<string, Unsaved> | null = null

/** Called whenever a screen was drawn: what the last page has left there stands in its fields again, still to be saved. */
export function putUnsavedBack(body: Element): void {
  left ??= open()
  if (Object.keys(left).length === 0) return
  for (const field of fieldsOf(body)) {
    const name = nameOf(field)
    const { [name]: unsaved, ...others } = left
    if (!unsaved) continue
    left = others
    // What has been saved there since then is newer.
    if (field.defaultValue !== unsaved.before || field.value !== unsaved.before) continue
    field.value = unsaved.typed
    // Some fields are saved as they are left.
    for (const kind of ['input', 'change']) field.dispatchEvent(new Event(kind, { bubbles: true }))
  }
}

function open(): Record<string, Unsaved> {
  window.addEventListener('pagehide', keepUnsaved)
  // A phone ends a page in the background without a word.
  document.addEventListener('visibilitychange', keepUnsaved)
  return readDevice(key, (stored) => {
    const rows = Object.entries(isRecord(stored) ? stored : {})
    return Object.fromEntries(rows.filter((row): row is [string, Unsaved] => isUnsaved(row[1])))
  })
}

const isUnsaved = (one: unknown): one is Unsaved =>
  isRecord(one) && typeof one.before === 'string' && typeof one.typed === 'string'

function keepUnsaved(): void {
  const unsaved = { ...left }
  for (const field of Array.from(document.querySelectorAll('.screen-body')).flatMap(fieldsOf)) {
    const { defaultValue: before, value: typed } = field
    if (typed.trim() && typed !== before) unsaved[nameOf(field)] = { before, typed }
  }
  if (Object.keys(unsaved).length > 0) writeDevice(key, unsaved)
  else removeDevice(key)
}

/** Several forms of a screen may have a field of the same name, and a form may be there for one record after another. */
function nameOf(field: Field): string {
  const { id = '', dataset } = field.closest('form') ?? {}
  const place = [field.closest('.screen')?.id, id, dataset?.key, dataset?.submit, dataset?.id, field.id, field.name]
  return place.filter(Boolean).join(' ')
}
