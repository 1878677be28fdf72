import { buttonOf } from '../../server/live-view/act/sent-by-enter'
import { type Field, find, type Given, Refusal, rootOf } from './find-here'
import { pressWithin } from './line'

/** What somebody does with a mouse and keys, done by scripts. */
export function fieldIn(element: Element | null): Field | HTMLElement {
  const own = element?.matches(writable)
  const field = own
    ? element
    : ((element as HTMLLabelElement | null)?.control ?? element?.querySelector('input, textarea, select'))
  if (!field) throw new Refusal('not_fillable', 'Nothing can be written there.')
  // Passwords are the user's alone.
  if ((field as HTMLInputElement).type === 'password')
    throw new Refusal('password_refused', 'Passwords are typed by the user.')
  return field as Field
}

const writable = 'input, textarea, select, [contenteditable=""], [contenteditable=true]'

/** Anywhere else each letter may be a short cut. Many a page brings another field a moment after its own was reached. */
export async function underKeys(wanted?: HTMLElement): Promise<Field | HTMLElement> {
  const before = focused()
  if (wanted && before !== wanted) before?.blur()
  wanted?.focus()
  for (const end = Date.now() + longestToKeys; ; await new Promise((goOn) => setTimeout(goOn, 50))) {
    const field = focused()
    if (field?.matches(writable)) return fieldIn(field)
    if (Date.now() > end) throw new Refusal('not_fillable', 'Nothing can be written there.')
  }
}
const longestToKeys = 2000

/** As if it had been typed: pages that keep the value themselves hear of it. */
export function write(field: Field | HTMLElement, value: string): string {
  field.focus()
  if (!('value' in field)) {
    field.textContent = value
    field.dispatchEvent(new InputEvent('input', { bubbles: true, data: value, inputType: 'insertText' }))
    return field.textContent ?? ''
  }
  if (field instanceof HTMLSelectElement) {
    const wanted = value.trim().toLowerCase()
    const options = [...field.options]
    const option =
      options.find((one) => one.value === value || one.text.trim().toLowerCase() === wanted) ??
      options.find((one) => one.text.toLowerCase().includes(wanted))
    if (!option)
      throw new Refusal(
        'not_found',
        `There is only: ${options
          .map(({ text }) => text)
          .join(', ')
          .slice(0, 500)}`,
      )
    option.selected = true
  } else {
    const own = field instanceof HTMLTextAreaElement ? HTMLTextAreaElement : HTMLInputElement
    Object.getOwnPropertyDescriptor(own.prototype, 'value')!.set!.call(field, value)
  }
  field.dispatchEvent(new InputEvent('input', { bubbles: true, data: value, inputType: 'insertText' }))
  field.dispatchEvent(new Event('change', { bubbles: true }))
  return field.value
}

/** What stands there keeps its form. */
export function add(field: Field | HTMLElement, text: string): string {
  if ('value' in field) return write(field, field.value + text)
  field.focus()
  getSelection()?.selectAllChildren(field)
  getSelection()?.collapseToEnd()
  document.execCommand('insertText', false, text)
  return field.textContent ?? ''
}

export function mouse(element: Element, kinds: string[], more: MouseEventInit = {}): void {
  const box = element.getBoundingClientRect()
  const at = { clientX: box.x + box.width / 2, clientY: box.y + box.height / 2 }
  for (const kind of kinds) {
    const Kind = kind.startsWith('pointer') ? PointerEvent : MouseEvent
    element.dispatchEvent(new Kind(kind, { bubbles: true, cancelable: true, composed: true, ...at, ...more }))
  }
}

export const hovering = ['pointerover', 'pointerenter', 'mouseover', 'mouseenter', 'mousemove']

export function press(element: HTMLElement): void {
  mouse(element, ['pointerover', 'mouseover', 'pointerdown', 'mousedown'])
  if (element.matches('input, textarea, select, a, button, [tabindex], [contenteditable]')) element.focus()
  mouse(element, ['pointerup', 'mouseup'])
  // A new window would be stopped as one that nobody has asked for.
  const link = element.closest<HTMLAnchorElement>('a[target][href^="http"]')
  if (link) link.target = '_self'
  if (typeof element.click !== 'function') mouse(element, ['click'])
  else if (!isPressedWithin(element)) element.click()
}

/** “javascript:book(7)” Chrome runs for scripts of the page alone, so one of ours that is there presses such a link (`hold.ts`). */
const isPressedWithin = (element: HTMLElement): boolean =>
  element.closest('a[href^="javascript:" i], area[href^="javascript:" i]') !== null &&
  !element.dispatchEvent(new Event(pressWithin, { bubbles: true, cancelable: true, composed: true }))

export function submit(form: HTMLFormElement | null | undefined): void {
  if (!form) throw new Refusal('bad_target', 'There is no form to send.')
  form.requestSubmit()
}

/** Some lines come only as one reads on to them. */
export async function scrollInSteps(down: number, right: number): Promise<void> {
  const steps = Math.max(1, Math.ceil(Math.abs(down) / (innerHeight * 0.6)))
  for (let left = steps; left > 0; left -= 1) {
    scrollBy({ top: down / steps, left: right / steps, behavior: 'instant' })
    if (left > 1) await new Promise((goOn) => setTimeout(goOn, 100))
  }
}

export const moved = (verified = true) => ({ url: location.href, verified })
export const text = (value: unknown) => (typeof value === 'string' ? value : '')

export function key(given: Given): object {
  const name = text(given.key)
  const isTarget = given.x !== undefined || given.selector !== undefined || given.text !== undefined
  const element = isTarget ? find(given) : (focused() ?? document.body)
  if (isTarget) element.focus()
  if (/^(?:\S|Backspace|Delete)$/.test(name) && !given.modifiers && !element.matches(writable))
    throw new Refusal('not_fillable', 'Nothing can be written there.')
  const { ctrl, control, shift, alt, meta } = (given.modifiers ?? {}) as Record<string, boolean>
  const event = {
    key: name,
    bubbles: true,
    cancelable: true,
    composed: true,
    ctrlKey: ctrl ?? control,
    shiftKey: shift,
    altKey: alt,
    metaKey: meta,
  }
  const goesOn = element.dispatchEvent(new KeyboardEvent('keydown', event))
  const field = element as HTMLInputElement
  // What Chrome does by itself for keys of the user alone.
  if (goesOn && name === 'Enter') {
    const button = buttonOf(element, true) ?? (element.matches('a[href], button, summary') ? element : null)
    if (button && !isPressedWithin(button)) button.click()
    else if (element.matches('input') && field.form) submit(field.form)
    else if (element.matches('textarea')) write(field, `${field.value}\n`)
  } else if (goesOn && name === 'Backspace' && element.matches('input, textarea')) {
    write(fieldIn(element), field.value.slice(0, -1))
  } else if (goesOn && name.length === 1 && !event.ctrlKey && !event.metaKey && element.matches('input, textarea')) {
    write(fieldIn(element), field.value + name)
  } else if (goesOn && /^(?:Page|Arrow)(?:Down|Up)$/.test(name)) {
    scrollBy(0, (name.endsWith('Down') ? 1 : -1) * (name.startsWith('Page') ? innerHeight * 0.9 : 60))
  }
  element.dispatchEvent(new KeyboardEvent('keyup', event))
  return moved()
}

export function fileOf({ name, type, base64 }: Given): DataTransfer {
  const bytes = Uint8Array.from(atob(text(base64)), (sign) => sign.charCodeAt(0))
  const carried = new DataTransfer()
  carried.items.add(new File([bytes], text(name), { type: text(type) }))
  return carried
}

/** Also in a part that the page keeps to itself. */
export function focused(): HTMLElement | null {
  let element = document.activeElement
  for (let inner = element; inner; inner = rootOf(inner)?.activeElement ?? null) element = inner
  return element === document.body ? null : (element as HTMLElement | null)
}
