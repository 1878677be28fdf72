import { html, paint } from '#kit/markup'
import { addNotice } from '#kit/notices'
import { findId } from '#kit/page'

const shownFor = 10_000
const mostAtOnce = 3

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
  const stack = findId('toastWrap132')
  addNotice(notice, stack)
  // On a phone, a pile of them would hide what one is doing.
  while (stack && stack.childElementCount > mostAtOnce) stack.firstElementChild!.remove()
}
