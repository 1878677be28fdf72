import type { Said } from '#rules/pages/sent-all-the-time'
import { safely } from '#rules/text'
import type { Asked, SentSending } from '#rules/wire/live-view-routes'
import type { Cause, KeptAway } from '../../server/live-view/gate/causes'

/** What was pressed in the page before, and what has left that. A press there may have led to this one, which then goes on with it. */
export interface Left {
  at: number
  press?: Cause | undefined
  /** What the user has said yes to since, which holds for all that comes of that press. */
  agreed?: Asked | undefined
  sent: SentSending[]
  hasSaidMore: boolean
  kept: readonly KeptAway[]
  said: readonly Said[]
  beats: readonly string[]
  mayRest: boolean
  /** Those that were there before. */
  cookies: readonly string[]
}

type AskExtension = (told: object) => Promise<unknown>

/** In the site's own storage, which gets to know no more than when that was: the extension keeps the rest. */
export const placeOfLeft = 'vexoraLeft'
/** In milliseconds. No page counts down for longer before it does what a press has led to. */
const longestWait = 60_000

/** Null where no page was left right before. */
export function pageBefore(askExtension: AskExtension): Promise<Left | null> | null {
  const at = Number(safely(() => sessionStorage.getItem(placeOfLeft), null))
  return at > Date.now() - longestWait ? (askExtension({ type: 'vexora-before', at }) as Promise<Left | null>) : null
}

export function keepForNext(left: Left, askExtension: AskExtension): void {
  safely(() => sessionStorage.setItem(placeOfLeft, `${left.at}`), undefined)
  void askExtension({ type: 'vexora-left', left })
}

/** Sent only as the page was left. It may be what the user has agreed to (`label`), or only count how the page was read. */
export function withLast(left: Left, label: string, id: number, url: string): Left {
  const isGone = left.sent.some((one) => one.label === label && one.weight === 'deed')
  const told = { id, label, to: new URL(url, document.baseURI).host, question: '', says: '' }
  const last: SentSending = { ...told, weight: 'deed', isShown: true, status: 0, isTaken: true }
  return { ...left, sent: isGone ? left.sent : [...left.sent, last] }
}
