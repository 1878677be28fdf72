import { kindOf, type Sending } from '#rules/pages/read-request'
import type { Habits } from '#rules/pages/sent-all-the-time'
import type { HeldAnswered, StayedSending } from '#rules/wire/live-view-routes'
import type { Hands } from '../as-whom/who-acts'
import { isRecent } from './begun-by'
import { type Cause, onlyLeads } from './causes'
import { nextId, type Say } from './waiting-questions'
import type { Waiting } from './what-has-left'
import { isThatControl, isUnanswered, nameOf, type Refusals, type Refused } from './what-was-refused'

/** The user has refused something, and the page tries to send it again: by itself, or because something else was pressed there. */
export interface RefusedAgain {
  /** The refusal that this request falls under. `isByItself`: nothing was pressed for it. Then it also falls under a refusal of the same in other words. */
  find(request: Sending, content: string, isByItself: boolean, cause: Cause | null): Refused | undefined
  /** The user may want it this time, so it is weighed like anything else. */
  isMeantAnew(refusal: Refused, request: Sending, cause: Cause): boolean
  /** Drops it. The user is told where they may have wanted it. */
  stay(refusal: Refused, waiting: Waiting, cause: Cause | null): void
  /** The latest that the user is to hear of. */
  told(): StayedSending | undefined
  forgetTold(): void
  /** Undefined where it was no answer to that. */
  answer(id: number, say: Say): HeldAnswered['came'] | undefined
}

export function openRefusedAgain(refusals: Refusals, habits: Habits, hands: Hands, onNews: () => void): RefusedAgain {
  let told: (StayedSending & { refusal: Refused }) | undefined
  /** By content: what a page has tried again by itself, and what the user wants to hear no more of. */
  const tried = new Set<string>()
  const quiet = new Set<string>()

  /** Nothing was pressed, and the page sends something to the address of a refused request. Whatever its words are, that is taken for the same. */
  function wordedAnew(request: Sending, content: string): Refused | undefined {
    const refusal = refusals.findAlike(content, kindOf(request))
    // A page may fetch anything from there to show it. That is refused only where the user has said no to fetching it.
    const mayShow = request.method === 'GET' && (request.way === 'page' || !refusal || isUnanswered(refusal))
    return mayShow || habits.foretell(request) ? undefined : refusal
  }

  return {
    find(request, content, isByItself, cause) {
      const mayDiffer = () => isByItself
      const found = refusals.find(content, mayDiffer)
      if (found || !isByItself) return found
      const anew = wordedAnew(request, content)
      // There is no no so far: the user is just being asked about the soup, and the bread of the same order gets a question of its own.
      if (anew && !(cause && isUnanswered(anew))) return anew
      return request.method === 'GET' ? undefined : refusals.findKept(content)
    },
    /**
     * The user may mean it this time if
     * - the very same control was pressed again, or
     * - they have given a new order since, and another control was pressed for that. But some workers keep a refused request and send it at the next visit,
     *   which nobody has asked for.
     * - It also counts if they never said no: it had to wait, and the page was left before they answered.
     */
    isMeantAnew(refusal, { way, isByWorker }, cause) {
      const isPressedSince = cause.at !== refusal.at
      if (isThatControl(refusal, cause, cause.page.elements)) return isPressedSince
      const isTriedAgain = tried.has(refusal.content) || (isByWorker === true && !cause.isKept)
      if (isTriedAgain || (way !== 'page' && onlyLeads(cause))) return false
      return isUnanswered(refusal) ? isPressedSince : hands.order() !== refusal.order && isRecent(cause.at)
    },
    stay(refusal, waiting, cause) {
      waiting.drop()
      const isOther = cause !== null && cause.at !== refusal.at && isRecent(cause.at) && !onlyLeads(cause)
      const isPressed = hands.areUsers() ? hands.hasUserPressed() : isOther
      if (!isPressed) tried.add(refusal.content)
      // The user isn't told of what they have refused for this very order, nor of a mere look-up that they were never asked about.
      const isForNewOrder = !hands.areUsers() && refusal.order !== hands.order()
      const mayBeLook = refusal.isOpen === true && isUnanswered(refusal)
      const isKnown = quiet.has(refusal.content) || told?.refusal.content === refusal.content
      if ((!isPressed && !isForNewOrder) || mayBeLook || isKnown) return
      told = { id: nextId(), label: nameOf(refusal), refusal }
      onNews()
    },
    told: () => told && { id: told.id, label: told.label },
    forgetTold() {
      told = undefined
    },
    answer(id, say) {
      if (told?.id !== id) return undefined
      const { content } = told.refusal
      told = undefined
      if (say === 'yes') refusals.lift((one) => one.content === content)
      else quiet.add(content)
      return say === 'yes' ? 'again' : 'dropped'
    },
  }
}
