import { findId } from '#kit/page'

/** From this height on a text is long enough to be given the whole page. */
const longText = 280

/**
 * The box grows with its text by style alone where the browser can do that, which costs a keystroke nothing.
 * Elsewhere it is measured, once a frame at most.
 */
const sizesItself = typeof CSS !== 'undefined' && CSS.supports?.('field-sizing', 'content')
let frame = 0

export function wireComposerSize(): void {
  const box = findId<HTMLTextAreaElement>('promptInput')
  if (!box || typeof ResizeObserver === 'undefined') return
  new ResizeObserver(() => markLongText(box)).observe(box)
  findId('expandBtn143')?.addEventListener('click', () => {
    box.closest('.input-box')?.classList.toggle('expanded143')
    autosizeComposer76()
    box.focus()
  })
}

/** After every change of the text, typed or set. */
export function autosizeComposer76(): void {
  if (frame) return
  frame = requestAnimationFrame(() => {
    frame = 0
    const box = findId<HTMLTextAreaElement>('promptInput')
    if (!box) return
    if (!sizesItself) autosizeMeasure20(box)
    if (!box.value) box.closest('.input-box')?.classList.remove('expanded143', 'pasting143')
  })
}

/** The height goes back to its own first, or the box could only ever grow. */
function autosizeMeasure20(box: HTMLTextAreaElement): void {
  const before = box.style.height
  box.style.height = 'auto'
  box.style.height = box.scrollHeight ? `${box.scrollHeight}px` : before
}

function markLongText(box: HTMLTextAreaElement): void {
  const long = box.clientHeight >= longText || box.scrollHeight > longText
  box.closest('.input-box')?.classList.toggle('pasting143', long)
}

/** Where the page does not shrink for the on-screen keyboard, the composer is lifted onto it. */
export function wireComposerKeyboard20(): void {
  const area = document.querySelector<HTMLElement>('.input-area')
  const view = window.visualViewport
  if (!area || !view) return
  let waiting = 0
  const dock = () => {
    if (waiting) return
    waiting = requestAnimationFrame(() => {
      waiting = 0
      const height = Math.max(0, Math.round(window.innerHeight - view.height - (view.offsetTop || 0)))
      area.style.transform = height ? `translateY(-${height}px)` : ''
      area.style.paddingBottom = height ? '0px' : ''
    })
  }
  view.addEventListener('resize', dock)
  view.addEventListener('scroll', dock)
}
