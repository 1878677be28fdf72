/** Whether the device answers the question. One that can't be asked says no. */
export function matches(query: string): boolean {
  try {
    return window.matchMedia(query).matches
  } catch {
    return false
  }
}

/** From these widths on, in pixels, there is room for more. Styles change at the same ones, which a test looks after. */
export const widths = {
  /** A row has its usual buttons and words, which the narrowest phones have smaller. */
  rows: 341,
  /** Dialogs stand apart from the edges. */
  dialogs: 601,
  /** Settings have their list at the side. */
  settings: 768,
  /** The rail stands beside the conversation, */
  rail: 769,
  /** and so do the lists of chats, which else are in a drawer. */
  lists: 900,
  /** With the browser open there is room for all three. */
  browser: 1280,
} as const

/** The page has room for settings in a window, with their list at the side. */
export function isWide(): boolean {
  return matches(`(min-width: ${widths.settings}px)`)
}

/** The device's main pointer is a mouse or trackpad, whatever the width of the window. */
export function isDesktop19(): boolean {
  return matches('(hover: hover) and (pointer: fine)')
}

/** How long something on its way out stays in the page: the time of its exit, in milliseconds. */
export const exitTime = 180

export function wantsLessMotion(): boolean {
  return matches('(prefers-reduced-motion: reduce)')
}
