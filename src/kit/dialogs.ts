import { guard } from '#core/guard'
import { raise } from '#kit/layers'
import { type Markup, paint } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { byId, findId } from '#kit/page'
import { exitTime } from '#kit/screen-size'
import { inLine } from '#rules/in-line'

export { toast132 } from '#kit/toasts'

/**
 * Asks before something is lost. Both the title and the detail name what it is about, the label what will happen. `restMs`
 * is for how long nobody can say yes: where a stranger's page brings the question up, a second press was meant for that.
 */
export function confirmDlg132(
  title: string,
  detail?: string,
  label?: string,
  look: Look = 'danger',
  restMs = 0,
): Promise<boolean> {
  return oneConfirm(() => askToConfirm(title || 'Are you sure?', detail ?? '', label || 'Delete', look, restMs))
}

/** Red is for what takes something away. */
type Look = 'danger' | 'primary'

export interface PromptOptions {
  /** A line under the title. */
  label?: string
  initial?: string | null
  placeholder?: string
  maxlength?: number
  ariaLabel?: string
  confirmLabel?: string
  isSecret?: boolean
  /** A blank answer isn't taken: `emptyMessage` tells why. */
  requireNonEmpty?: boolean
  emptyMessage?: string
  /** A third way out, beside the answer and Cancel. */
  fileButtonLabel?: string
  onFileButton?: () => void
}

/** Asks for one line of text. Null when the user backs out. */
export function promptSheet176(title: string, options: PromptOptions = {}): Promise<string | null> {
  return onePrompt(() => askForText(title || 'Type a value', options))
}

/**
 * One sheet at a time: the next one takes its place. The answer holds the body, whose controls the caller wires.
 * `whenLeft` ends what runs for the sheet alone.
 */
export function openSheet132(
  title: string,
  body: Markup,
  wide = false,
  whenLeft?: () => void,
): HTMLElement | undefined {
  const sheet = findId('sheet132')
  if (!sheet) return undefined
  leaveSheet?.()
  leaveSheet = whenLeft
  clearTimeout(sheetExit)
  delete sheet.dataset.closing
  byId('sheetTitle132').textContent = title
  paint(byId('sheetBody132'), body)
  const card = byId('sheetCard132')
  card.classList.toggle('sheet-wide132', wide)
  sheet.classList.remove('hidden')
  byId('sheetClose132').onclick = closeSheet132
  sheet.onclick = (event) => {
    if (event.target === sheet) closeSheet132()
  }
  lowerSheet ??= raise(card, { close: closeSheet132, focus: card })
  if (!card.contains(document.activeElement)) card.focus()
  return byId('sheetBody132')
}

export function closeSheet132(): void {
  const sheet = findId('sheet132')
  if (!sheet || !lowerSheet || sheet.dataset.closing) return
  sheet.dataset.closing = 'true'
  leaveSheet?.()
  leaveSheet = undefined
  lowerSheet()
  lowerSheet = undefined
  sheetExit = setTimeout(() => {
    sheet.classList.add('hidden')
    delete sheet.dataset.closing
  }, exitTime)
}

let lowerSheet: (() => void) | undefined
let leaveSheet: (() => void) | undefined
let sheetExit: ReturnType<typeof setTimeout> | undefined

/** There is one set of elements for each kind of question, and one tap must never answer two. */
const [oneConfirm, onePrompt] = [inLine(), inLine()]

function askToConfirm(title: string, detail: string, label: string, look: Look, restMs: number): Promise<boolean> {
  const modal = findId('confirmModal132')
  if (!modal) return Promise.resolve(false)
  const yes = byId<HTMLButtonElement>('confirmOk132')
  const no = byId('confirmCancel132')
  byId('confirmTitle132').textContent = title
  byId('confirmBody132').textContent = detail
  yes.textContent = label
  yes.className = `button ${look}`
  modal.classList.remove('hidden')
  let rest: ReturnType<typeof setTimeout> | undefined
  // Whoever goes on pressing is still at play in the page below, and has read nothing.
  const beginRest = () => {
    if (!yes.disabled) return
    clearTimeout(rest)
    rest = setTimeout(() => (yes.disabled = false), restMs)
  }
  yes.disabled = restMs > 0
  beginRest()
  window.addEventListener('pointerdown', beginRest, true)

  return new Promise((resolve) => {
    let exit: ReturnType<typeof setTimeout> | undefined
    const settle = (answer: boolean) => {
      clearTimeout(exit)
      clearTimeout(rest)
      window.removeEventListener('pointerdown', beginRest, true)
      yes.onclick = null
      no.onclick = null
      modal.classList.add('hidden')
      delete modal.dataset.closing
      lower()
      resolve(answer)
    }
    const choose = (answer: boolean) => {
      // A second tap comes from somebody who has thought better of it.
      if (exit) return settle(answer)
      modal.dataset.closing = 'true'
      exit = setTimeout(() => settle(answer), exitTime)
    }
    yes.onclick = () => choose(true)
    no.onclick = () => choose(false)
    const lower = raise(modal, { close: () => choose(false), focus: no })
  })
}

function askForText(title: string, options: PromptOptions): Promise<string | null> {
  const modal = findId('promptModal176')
  if (!modal) return Promise.resolve(null)
  const input = byId<HTMLInputElement>('promptInput176')
  const fileButton = byId('promptFileBtn187')
  fillPrompt(title, options)
  modal.classList.remove('hidden')

  return new Promise((resolve) => {
    const answer = (text: string | null) => {
      clearTimeout(focusing)
      for (const control of controls) control.onclick = null
      input.onkeydown = null
      fileButton.classList.add('hidden')
      modal.classList.add('hidden')
      lower()
      resolve(text)
    }
    const confirm = () => {
      if (!options.requireNonEmpty || input.value.trim()) return answer(input.value)
      notify20('fail', options.emptyMessage || 'Paste a link first')
      input.focus()
    }
    const ok = byId('promptOk176')
    const cancel = byId('promptCancel176')
    const close = byId('promptClose176')
    const controls = [ok, cancel, close, fileButton, modal]
    ok.onclick = confirm
    cancel.onclick = () => answer(null)
    close.onclick = () => answer(null)
    fileButton.onclick = () => {
      answer(null)
      guard('Choosing a file', () => options.onFileButton?.(), undefined)
    }
    modal.onclick = (event) => {
      if (event.target === modal) answer(null)
    }
    input.onkeydown = (event) => {
      if (event.key !== 'Enter' || event.isComposing) return
      event.preventDefault()
      confirm()
    }
    const lower = raise(modal, { close: () => answer(null), focus: input.parentElement })
    // Once the dialog is in its place, or the keyboard of a phone pushes it about.
    const focusing = setTimeout(() => {
      input.focus()
      input.select()
    }, 50)
  })
}

function fillPrompt(title: string, options: PromptOptions): void {
  const input = byId<HTMLInputElement>('promptInput176')
  const label = byId('promptDesc176')
  const fileButton = byId('promptFileBtn187')
  byId('promptTitle176').textContent = title
  label.textContent = options.label ?? ''
  label.classList.toggle('hidden', !options.label)
  input.type = options.isSecret ? 'password' : 'text'
  input.value = options.initial ?? ''
  input.placeholder = options.placeholder ?? ''
  input.maxLength = Number(options.maxlength) || 120
  input.setAttribute('aria-label', options.ariaLabel || title)
  byId('promptOk176').textContent = options.confirmLabel || 'Save'
  fileButton.textContent = options.fileButtonLabel ?? ''
  fileButton.classList.toggle('hidden', !options.fileButtonLabel)
}
