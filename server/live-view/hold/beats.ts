/** What pages of a tab fetch by themselves again and again, as a chat does that asks for news. */
export interface Beats {
  /** Another document has come. */
  arrive(): void
  /** Something was pressed there. What is fetched from then on may have come of that. */
  press(): void
  ask(method: string, url: string): void
  answer(method: string, url: string, at?: number): void
  /** With whatever numbers. */
  has(method: string, url: string): boolean
  /** By names alone, for the next page. */
  all(): readonly string[]
}

/** In milliseconds. All that a page is made of it fetches without a pause, be it bit by bit. */
const pause = 800
const most = 1000

export function openBeats(before: readonly string[] = []): Beats {
  const known = new Set(before)
  const answered = new Map<string, number>()
  let isPressed = false
  return {
    arrive() {
      answered.clear()
      isPressed = false
    },
    press() {
      isPressed = true
    },
    ask(method, url) {
      const at = answered.get(kindOf(method, url))
      if (at !== undefined && !isPressed && Date.now() - at >= pause && known.size < most)
        known.add(kindOf(method, url))
    },
    answer(method, url, at = Date.now()) {
      if (answered.size < most) answered.set(kindOf(method, url), at)
    },
    has: (method, url) => known.has(kindOf(method, url)),
    all: () => [...known],
  }
}

const kindOf = (method: string, url: string) => `${method} ${url.replace(/\d+/g, '0')}`
