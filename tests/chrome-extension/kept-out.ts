import { keepLatest } from '#rules/keep-latest'
import { contentOf, unpack } from '#rules/pages/read-request'
import { isUnanswered, type openRefusals, type Refused } from '../../server/live-view/gate/what-was-refused'
import type { Sent } from './line'

/** What the user has refused, as Chrome has stopped it. */
export interface Refusal {
  method: string
  url: string
  text: string
  times: number
}

const mostStopped = 200

/** What Chrome itself stops (`wall.ts`): all that goes out past the page while the assistant works there, and what the user has refused for as long as it is open. */
export function openKeptOut(
  refusals: Pick<ReturnType<typeof openRefusals>, 'all' | 'find'>,
  askExtension: (told: object) => Promise<unknown>,
) {
  /** How often Chrome has begun to stop what goes out here, and how many of these are over. A part of the page may have come since then. */
  const walls = { raised: window === top ? 0 : 1, open: 0 }
  /** By all that they say. */
  const stopped = new Map<string, Refusal>()
  const nameOf = ({ method, url, text }: Omit<Refusal, 'times'>) => `${method} ${url} ${text}`

  function refusalOf([way, method, url, text, headers]: Sent): Refused | undefined {
    if (refusals.all().length === 0) return undefined
    const refusal = refusals.find(contentOf(unpack(way, method, url, text, headers)), () => true)
    return refusal && !isUnanswered(refusal) ? refusal : undefined
  }
  const refused = () =>
    [...stopped.values()].filter(({ method, url, text }) => refusalOf(['request', method, url, text]))
  const refusedAt = (method: string, url: string) => refused().filter((one) => one.method === method && one.url === url)

  /** Nothing is stopped any more but what was refused. Only the page itself knows what that is, and not its parts. */
  async function open(): Promise<void> {
    const { raised } = walls
    await askExtension({ type: 'vexora-open', ...(window === top && { refused: refused() }) })
    walls.open = raised
  }

  return {
    refusalOf,
    refused,
    refusedAt,
    open,
    raise(): void {
      walls.raised += 1
    },
    isOpen: () => walls.open === walls.raised,
    /** It was open from the beginning. */
    isNew: () => walls.raised === 0,
    note(one: Omit<Refusal, 'times'>): void {
      stopped.set(nameOf(one), { ...one, times: (stopped.get(nameOf(one))?.times ?? 0) + 1 })
      keepLatest(stopped, mostStopped)
    },
    /**
     * What the user presses may go where their refusal went. Whoever hasn't tried that again by now has no outbox, and is let in there the next time.
     */
    letIn(method: string, url: string): void {
      const there = refusedAt(method, url)
      if (there.length === 0 || there.some(({ times }) => times > 1)) return
      for (const one of there) stopped.delete(nameOf(one))
      void open()
    },
  }
}
