import { hostOf } from '#rules/pages/question-before-sending'
import type { Sending } from '#rules/pages/read-request'
import { isRecent } from '../gate/begun-by'

/** Whose hands a page is in: those of the assistant, for an order of the user, or those of the user. */
export interface Hands {
  assist(order: string, url: string): void
  /** The assistant has done something at that site for this order. */
  wasAt(host: string): boolean
  /** The user does something there. Only a press begins what the page sends: anything else at most leads to another page. */
  use(isPress: boolean): void
  /** Another document has come, just now or at that time. Nobody has done anything there before. */
  renew(at?: number): void
  /** The one that the assistant was there for last. */
  order(): string
  areUsers(): boolean
  hasUserPressed(): boolean
  /** The user has just done something that this may come of. */
  mayHaveBegun(request: Sending): boolean
}

export function openHands(): Hands {
  let order = ''
  let areUsers = false
  let hosts = new Set<string>()
  /** When the user did something in this document last. */
  let usedAt = 0
  let isPress = false
  return {
    assist(now, url) {
      if (now !== order) hosts = new Set()
      hosts.add(nameOf(hostOf(url)))
      order = now
      areUsers = false
    },
    use(isPressing) {
      areUsers = true
      usedAt = Date.now()
      isPress = isPressing
    },
    renew(at = Date.now()) {
      areUsers = false
      if (usedAt <= at) usedAt = 0
    },
    wasAt: (host) => hosts.has(nameOf(host)),
    order: () => order,
    areUsers: () => areUsers,
    hasUserPressed: () => isPress && isRecent(usedAt),
    mayHaveBegun: ({ way }) => isRecent(usedAt) && (isPress || way === 'page'),
  }
}

const nameOf = (host: string) => host.replace(/^www\./, '')
