/**
 * Somebody looks at the page again and again, as in the server's browser, and for so long after each deed. Chrome hardly lets the clocks go of a tab
 * that nobody sees, a busy computer neither, and a notice may be gone after a second: so a change is looked at by itself, as long as that takes no
 * more than was saved before.
 */
export interface Looking {
  goOn(): void
  /** The tab is the user's alone again, and what they read there nobody's business. */
  end(): void
  /** Also a part that keeps its words to itself. */
  follow(part: Node): void
}

/** In milliseconds. A look may take a twentieth of the time. */
const patience = { every: 700, share: 20, longest: 600_000, saved: 5000 }

export function openLooking(look: () => void): Looking {
  let until = 0
  let next: ReturnType<typeof setTimeout> | undefined
  let latest = { at: 0, took: 0, isPaidAt: 0 }
  let isChanged = false

  function lookOn(): void {
    clearTimeout(next)
    isChanged = false
    const at = performance.now()
    look()
    // Somebody else may have kept the computer busy.
    const took = Math.min(performance.now() - at, latest.took * 1.5 + 30)
    const isPaidAt = Math.max(latest.isPaidAt, at) + took * patience.share
    latest = { at, took, isPaidAt }
    if (at < until) next = setTimeout(lookOn, Math.max(patience.every, isPaidAt - at))
    else end()
  }
  const changes = new MutationObserver(() => {
    const wait = Math.max(latest.at + patience.every / 2, latest.isPaidAt - patience.saved) - performance.now()
    if (wait <= 0) return lookOn()
    if (isChanged) return
    isChanged = true
    clearTimeout(next)
    next = setTimeout(lookOn, wait)
  })
  const follow = (part: Node) => {
    if (next !== undefined)
      changes.observe(part, { subtree: true, childList: true, characterData: true, attributes: true })
  }
  function end(): void {
    clearTimeout(next)
    next = undefined
    changes.disconnect()
  }

  return {
    goOn() {
      until = performance.now() + patience.longest
      if (next !== undefined) return
      next = setTimeout(lookOn, patience.every)
      follow(document)
    },
    end,
    follow,
  }
}
