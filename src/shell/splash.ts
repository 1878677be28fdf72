import { byId, findId } from '#kit/page'

/** The splash covers the page only while it is being put together: the frame beneath can be used from now on. */
export function revealPage(): void {
  findId('splash')?.classList.add('ready')
  setTimeout(() => {
    findId('splash')?.classList.add('hide')
    byId('app').classList.remove('hidden')
    setTimeout(() => findId('splash')?.remove(), 600)
  }, 900)
}
