import { kindOf, type Sending } from '#rules/pages/read-request'
import type { Habits } from '#rules/pages/sent-all-the-time'
import type { HeldAnswered, StayedSending } from '#rules/wire/live-view-routes'
import type { Hands } from '../as-whom/who-acts'
import { isRecent } from './begun-by'
import { type Cause, onlyLeads } from './causes'
import { nextId, type Say } from './waiting-questions'
import type { Waiting } from './what-has-left'
import { isThatControl, isUnanswered, nameOf, type Refusals, type Refused } from './what-was-refused'

/** What the user has refused, and a page tries again: by itself, or because something else was pressed there. */
export interface RefusedAgain {
  /** The refusal that this would pass by. `isByItself`: nobody has pressed anything for it, though it may come of a `cause`, and then it is read. */
  find(request: Sending, content: string, isByItself: boolean, cause: Cause | null): Refused | undefined
  /** Somebody may want it after all, so they are asked. */
  isMeantAnew(refusal: Refused, request: Sending, cause: Cause): boolean
  /** It isn't sent. The user hears so where they may have wanted it. */
  stay(refusal: Refused, waiting: Waiting, cause: Cause | null): void
  /** The latest that the user is to hear of. */
  told(): StayedSending | undefined
  forgetTold(): void
  /** Undefined where it was no answer to that. */
  answer(id: number, say: Say): HeldAnswered['came'] | undefined
}

export function openRefusedAgain(refusals: Refusals, habits: Habits, hands: Hands, onNews: () => void): RefusedAgain {
  let told: (StayedSending & { refusal: Refused }) | undefined
  /** By their content, those that a page has tried again by itself, and those that the user wants to hear no more of. */
  const tried = new Set<string>()
  const quiet = new Set<string>()

  /** A page that words anew what was refused has nothing else to send there, as long as nobody has pressed anything. */
  function wordedAnew(request: Sending, content: string): Refused | undefined {
    const refusal = refusals.findAlike(content, kindOf(request))
    // What it only fetches may show anything, unless the user has said no to what went that way.
    const mayShow = request.method === 'GET' && (request.way === 'page' || !refusal || isUnanswered(refusal))
    return mayShow || habits.foretell(request) ? undefined : refusal
  }

  return {
    find(request, content, isByItself, cause) {
      const mayDiffer = () => isByItself
      const found = refusals.find(content, mayDiffer)
      if (found || !isByItself) return found
      const anew = wordedAnew(request, content)
      // While the user is asked about the soup, the bread of the same order waits for its own answer.
      if (anew && !(cause && isUnanswered(anew))) return anew
      return request.method === 'GET' ? undefined : refusals.findKept(content)
    },
    /**
     * Pressed again, it may be meant. So may another control or address, once the user has ordered something new, unless it only
     * is tried again just then: some workers keep it until the next visit, and nobody has asked them for it any more. What had to wait
     * when the page was left nobody has said no to, and some pages send it long after the press, as long as it could be taken back.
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
      // Whoever has only just said no to it knows, and what may be a look-up has had no answer yet.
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
