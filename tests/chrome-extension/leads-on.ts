import type { Waiting } from '../../server/live-view/gate/what-has-left'
import type { Sent } from './line'
import { copyOf, formText, keepWithin } from './sent-forms'

interface Around {
  /** What the page sends is weighed. */
  isShut(): boolean
  weigh(sent: Sent, waiting: Waiting): void
  /** The page is about to be left. */
  part(): void
}

/** Whatever sends a form of the page or leads it on, also from a script, goes only once it may. */
export function openWaysOn({ isShut, weigh, part }: Around) {
  let form: HTMLFormElement | null = null
  let isLetOut = false
  /** Where the page was when something was done there last. It may write anything into its own address since, and then load that. */
  let place = location.href
  const isSamePlace = () => withoutMark(place) === withoutMark(location.href)
  let isLeaving = false
  /** Somebody has read what stood there when it was about to lead on. A page that only loads anew hasn't been. */
  let isRead = false
  const noteForm = ({ target, submitter }: SubmitEvent) => {
    form = target as HTMLFormElement
    if (!isShut()) return
    for (const one of [form, submitter]) keepWithin(one)
  }
  addEventListener('submit', noteForm, true)
  /** True when it may go at once. Else it goes by itself, later. */
  function mayGo(from: HTMLFormElement | null, url: string, data: FormData | null): boolean {
    let [isNow, isFree] = [true, false]
    const go = () => {
      isLetOut = true
      part()
      isLeaving = /^(?:_self|_parent|_top)?$/.test(from?.target ?? '')
      // Whoever has let it out is answered first.
      setTimeout(
        () => (data ? HTMLFormElement.prototype.submit.call(copyOf(from, url, data)) : location.assign(url)),
        50,
      )
    }
    weigh(['page', data ? 'POST' : 'GET', url, data ? formText(data) : ''], {
      async letOut(out) {
        if (isNow) isFree = true
        else {
          out?.hear(0)
          go()
        }
        return true
      },
      drop: () => undefined,
    })
    isNow = false
    return isFree
  }
  globalThis.navigation?.addEventListener('navigate', (event) => {
    const isAgain = event.navigationType === 'reload' && isSamePlace()
    const isStaying = event.hashChange || event.destination.sameDocument || isAgain
    isRead = isLetOut
    if (isLetOut || isStaying || !event.cancelable) return
    const from = event.formData ? form : null
    isRead = mayGo(from, event.destination.url, event.formData)
    if (!isRead) event.preventDefault()
  })

  return {
    /** Something is done there now. */
    begin(): void {
      place = location.href
    },
    isLeaving: () => isLeaving,
    isRead: () => isRead,
  }
}

const withoutMark = (url: string) => url.replace(/#.*/s, '')
