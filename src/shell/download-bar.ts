/*
 * Tells of finished downloads in one bar, which `showDownloaded` finds by its id or builds on
 * first use. Hiding only sets `hidden`, so the element and its listeners serve the next download.
 */
import { html, paint } from '#kit/markup'
import { addNotice } from '#kit/notices'

let hide: ReturnType<typeof setTimeout> | undefined

/** One bar, however many downloads land: it tells of the last. */
export function showDownloaded(name?: string): void {
  const bar = document.getElementById('dlBar62') ?? makeBar()
  bar.querySelector('.dl-bar-text')!.textContent = `Download complete - ${name || 'file'}`
  bar.hidden = false
  // Each download starts the nine seconds anew: with a second one after 8 s, the bar goes at 17 s,
  // not at 9 s.
  clearTimeout(hide)
  hide = setTimeout(hideBar, 9000)
}

function makeBar(): HTMLElement {
  const bar = document.createElement('div')
  bar.id = 'dlBar62'
  bar.className = 'notice-bar'
  bar.setAttribute('role', 'status')
  paint(
    bar,
    html`<span class="dl-bar-text"></span>
      <button type="button" class="button dl-bar-open">Open</button>
      <button type="button" class="icon-button dl-bar-x" aria-label="Dismiss">✕</button>`,
  )
  bar.querySelector('.dl-bar-open')!.addEventListener('click', () => {
    window.VexoraBlobSaver?.openLast?.()
    hideBar()
  })
  bar.querySelector('.dl-bar-x')!.addEventListener('click', hideBar)
  addNotice(bar)
  return bar
}

function hideBar(): void {
  clearTimeout(hide)
  document.getElementById('dlBar62')!.hidden = true
}
