import type { PreparedTurn } from '#turn/context'

/**
 * Several tabs may be open, and each sees the chats of all. A turn holds a lock while it runs, so that no other tab
 * takes it for one that was left behind. A tab that closes lets go of it.
 */
const nameOf = (messageId: string) => `vexora-turn-${messageId}`

declare module '#core/generation' {
  interface Generation {
    /** The user's message that it answers. */
    messageId20?: string
    /** Lets other tabs know that it is over. */
    release?: () => void
  }
}

export function holdTurn({ generation }: Pick<PreparedTurn, 'generation'>): void {
  const { messageId20 } = generation
  if (!messageId20 || !navigator.locks) return
  const over = new Promise<void>((release) => {
    generation.release = release
  })
  // Trying again while the first try still ends is no conflict.
  void navigator.locks.request(nameOf(messageId20), { mode: 'shared' }, () => over).catch(() => undefined)
}

const awaited = new Set<string>()

/** Whether another tab works for this message. When it does, `then` runs once it has stopped. */
export async function runsElsewhere(messageId: string, then: () => void): Promise<boolean> {
  if (!navigator.locks) return false
  const name = nameOf(messageId)
  const isFree = await navigator.locks.request(name, { ifAvailable: true }, (lock) => lock !== null)
  if (isFree || awaited.has(name)) return !isFree
  awaited.add(name)
  void navigator.locks
    .request(name, () => awaited.delete(name))
    .then(then)
    .catch(() => awaited.delete(name))
  return true
}
