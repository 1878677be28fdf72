import { html, paint } from '#kit/markup'
import { addToast } from '#kit/toasts'

const shownFor = 10_000

/** Says what was done, with the way back beside it. `over` is called once it can't be taken back any more. */
export function offerUndo(words: string, goBack: () => unknown, over?: () => void): void {
  offerDeed(words, 'Undo', goBack, over)
}

/** A notice with a button, for a while. */
export function offerDeed(words: string, label: string, act: () => unknown, over?: () => void): void {
  const notice = document.createElement('div')
  notice.className = 'notice'
  notice.setAttribute('role', 'status')
  paint(notice, html`<span dir="auto">${words}</span><button type="button" class="button quiet">${label}</button>`)
  const timer = setTimeout(() => {
    notice.remove()
    over?.()
  }, shownFor)
  notice.querySelector('button')!.addEventListener('click', () => {
    clearTimeout(timer)
    notice.remove()
    act()
  })
  addToast(notice)
}
