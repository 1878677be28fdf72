import { command } from '#browser/workspace/send'
import { byId, isComposing } from '#kit/page'
import { isDesktop19 } from '#kit/screen-size'

export interface Keys {
  /** Takes the keys, and stands where the page was tapped: there an input method shows its choice of words. */
  follow(at: { x: number; y: number }): void
}

/** Everything else comes as text, which is what the keyboards of phones send. */
const named = /^(?:Enter|Tab|Backspace|Delete|Escape|Home|End|Page(?:Up|Down)|Arrow\w+)$/
const shortcuts = /^[azybiu]$/i
/** Always there, or a phone would have nothing to take away and would not tell of its Backspace. */
const ground = '\u00a0\u00a0'

/** What is typed while the picture has the focus goes into the page. Escape, then Tab leads out again. */
export function wireKeys(isUsers: () => boolean): Keys {
  const field = byId<HTMLTextAreaElement>('bwKeys')
  /** What the page has already of the word that is being written. */
  let written = ''
  let isLeaving = false

  const clear = () => {
    written = ''
    field.value = ground
    field.setSelectionRange(ground.length, ground.length)
  }
  const press = (key: string, times = 1) => {
    for (let time = 0; time < times; time += 1) command('viewport-key', { key })
  }
  /** A phone may change a word after it was written: what stays the same stays. */
  const bring = (text: string) => {
    let same = 0
    while (same < written.length && written[same] === text[same]) same += 1
    press('Backspace', [...written.slice(same)].length)
    if (same < text.length) command('viewport-text', { text: text.slice(same) })
    written = text
  }

  field.addEventListener('keydown', (event) => {
    const { key, shiftKey, altKey, ctrlKey, metaKey } = event
    if (isComposing(event) || !isUsers()) return
    const withControl = ctrlKey || metaKey
    // There the user goes back to the chat.
    if (key === 'Escape' && shiftKey) return
    if (key === 'Tab' && isLeaving) return event.stopPropagation()
    if (key !== 'Shift') isLeaving = key === 'Escape'
    if (withControl && /^[cx]$/i.test(key)) {
      event.preventDefault()
      return command('copy-selection', { cut: /x/i.test(key) })
    }
    if (!named.test(key) && !(withControl && !altKey && shortcuts.test(key))) return
    event.preventDefault()
    event.stopPropagation()
    const held = [withControl && 'Control', altKey && 'Alt', shiftKey && 'Shift'].filter(Boolean)
    press([...held, key.length === 1 ? key.toUpperCase() : key].join('+'))
  })

  field.addEventListener('input', (given) => {
    const event = given as InputEvent
    if (!isUsers()) return clear()
    // On a desk the word stands beside the pointer until it is chosen; a phone shows it in the page at once.
    if (event.isComposing && (isDesktop19() || choosesWords())) return
    if (/^insert(?:LineBreak|Paragraph)$/.test(event.inputType)) press('Enter')
    else if (field.value.length < ground.length) press('Backspace', ground.length - field.value.length)
    else bring(field.value.slice(ground.length))
    if (!event.isComposing) clear()
  })
  field.addEventListener('compositionstart', () => field.classList.add('composing'))
  field.addEventListener('compositionend', () => {
    field.classList.remove('composing')
    bring(field.value.slice(ground.length))
    clear()
  })
  field.addEventListener('paste', (event) => {
    event.preventDefault()
    const text = event.clipboardData?.getData('text/plain')
    if (text && isUsers()) command('viewport-text', { text })
  })
  field.addEventListener('focus', clear)
  field.addEventListener('blur', () => field.classList.remove('tapped'))

  return {
    follow({ x, y }) {
      const place = byId('bwViewport').getBoundingClientRect()
      field.style.left = `${Math.min(Math.max(x - place.left, 8), place.width - 40)}px`
      field.style.top = `${Math.min(Math.max(y - place.top, 8), place.height - 32)}px`
      // The keyboard of a phone rises only for a field of the page.
      if (!isDesktop19() && document.activeElement !== field) field.inputMode = 'none'
      field.classList.add('tapped')
      field.focus({ preventScroll: true })
    },
  }
}

/** Where words are chosen from a list, what is written before says nothing yet. */
function choosesWords(): boolean {
  return /^(?:zh|ja|ko)/.test(navigator.language)
}

const keyboards: Record<string, string> = {
  email: 'email',
  url: 'url',
  tel: 'tel',
  number: 'decimal',
  search: 'search',
}

/** After a tap the page has said which of its fields has the keys now: the kind of it, or null when there is none. */
export function raiseKeyboard(type: string | null): void {
  if (isDesktop19()) return
  const field = byId('bwKeys')
  const mode = type === null ? 'none' : (keyboards[type] ?? 'text')
  const isUp = innerHeight < screen.height * 0.7
  const isSame = field.inputMode === mode && document.activeElement === field
  field.inputMode = mode
  if (isSame && isUp) return
  // Only a field that gets the focus anew brings the keyboard, or takes it away.
  field.blur()
  if (type === null) return
  field.focus({ preventScroll: true })
  window.VexoraAndroid?.showKeyboard?.()
}
