import { composerField } from '#chats/writing/composer'
import { findId } from '#kit/page'

/** From this height on a text is long enough to be given the whole page. */
const longText = 280

/**
 * The box grows with its text by style alone where the browser can do that, which costs a keystroke nothing.
 * Elsewhere it is measured, once a frame at most.
 */
const sizesItself = typeof CSS !== 'undefined' && CSS.supports?.('field-sizing', 'content')
let frame = 0
let width = 0

export function wireComposerSize(): void {
  const box = composerField()
  if (!box || typeof ResizeObserver === 'undefined') return
  new ResizeObserver(() => {
    markLongText(box)
    if (sizesItself || box.clientWidth === width) return
    // The lines break elsewhere now.
    width = box.clientWidth
    autosizeComposer76()
  }).observe(box)
  findId('expandBtn143')?.addEventListener('click', () => {
    expand(box, !box.closest('.expanded143'))
    autosizeComposer76()
    box.focus()
  })
}

/** After every change of the text, typed or set. */
export function autosizeComposer76(): void {
  if (frame) return
  frame = requestAnimationFrame(() => {
    frame = 0
    const box = composerField()
    if (!box) return
    if (!sizesItself) autosizeMeasure20(box)
    if (box.value) return
    box.closest('.input-box')?.classList.remove('pasting143')
    expand(box, false)
  })
}

/** The height goes back to its own first, or the box could only ever grow. Empty, its own is one line. */
function autosizeMeasure20(box: HTMLTextAreaElement): void {
  const before = box.style.height
  box.style.height = ''
  if (box.value) box.style.height = box.scrollHeight ? `${box.scrollHeight}px` : before
}

function markLongText(box: HTMLTextAreaElement): void {
  const long = box.clientHeight >= longText || box.scrollHeight > longText
  box.closest('.input-box')?.classList.toggle('pasting143', long)
}

function expand(box: HTMLElement, isExpanded: boolean): void {
  box.closest('.input-box')?.classList.toggle('expanded143', isExpanded)
  findId('expandBtn143')?.setAttribute('aria-pressed', String(isExpanded))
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
      // Whoever looks closer sees less of the page, too. A keyboard takes none of its width.
      const isZoomed = view.scale > 1.01 || Math.abs(view.width - window.innerWidth) > 1
      const height = isZoomed ? 0 : Math.max(0, Math.round(window.innerHeight - view.height - (view.offsetTop || 0)))
      area.style.transform = height ? `translateY(-${height}px)` : ''
      area.style.paddingBottom = height ? '0px' : ''
    })
  }
  view.addEventListener('resize', dock)
  view.addEventListener('scroll', dock)
}
