import { save } from '#core/storage'
import { html, paint } from '#kit/markup'
import { addNotice } from '#kit/notices'
import { findId } from '#kit/page'

const shownFor = 10_000
const most = 2

/** Says what is no longer remembered, with the way back beside it: a model has decided, and models err. */
export function offerBack(forgotten: readonly string[], ways: readonly (() => void)[]): void {
  const notice = document.createElement('div')
  notice.className = 'notice'
  notice.setAttribute('role', 'status')
  const more = forgotten.length > most ? ` and ${forgotten.length - most} more` : ''
  const what = `No longer remembered: ${forgotten.slice(0, most).join('; ')}${more}`
  paint(notice, html`<span>${what}</span><button type="button" class="button quiet">Undo</button>`)
  const timer = setTimeout(() => notice.remove(), shownFor)
  notice.querySelector('button')!.addEventListener('click', () => {
    clearTimeout(timer)
    notice.remove()
    for (const goBack of ways.toReversed()) goBack()
    save()
  })
  addNotice(notice, findId('toastWrap132'))
}
