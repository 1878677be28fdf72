/** An element that the page always has. Its absence is a fault of the build, so it throws. */
export function byId<T extends HTMLElement = HTMLElement>(id: string): T {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The page has no element "${id}"`)
  return element as T
}

/** An element that may be missing: its feature is not on this page. */
export function findId<T extends HTMLElement = HTMLElement>(id: string): T | null {
  return document.getElementById(id) as T | null
}

/** Writes a text into an element that may be missing. The same text would be laid out anew as well. */
export function setText(id: string, text: string): void {
  const place = findId(id)
  if (place && place.textContent !== text) place.textContent = text
}

/** Settles when the browser has shown what the page looks like now. */
export function whenShown(): Promise<void> {
  return new Promise((go) => {
    requestAnimationFrame(() => setTimeout(go))
    // No frame comes while the page is hidden.
    setTimeout(go, 300)
  })
}

type Press = (value: string, element: HTMLElement, event: MouseEvent) => void

/**
 * One listener for everything in `root` that carries one of the attributes; the innermost wins.
 * Buttons bring Enter and Space with them, so mark buttons.
 */
export function onPress(root: HTMLElement, actions: Record<string, Press>): void {
  const selector = Object.keys(actions)
    .map((attribute) => `[${attribute}]`)
    .join()
  root.addEventListener('click', (event) => {
    const element = (event.target as Element).closest<HTMLElement>(selector)
    if (!element || !root.contains(element)) return
    for (const [attribute, act] of Object.entries(actions)) {
      const value = element.getAttribute(attribute)
      if (value !== null) return act(value, element, event)
    }
  })
}

/** The key belongs to whoever writes with an input method. Safari tells of the one that ends it only by its number. */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.keyCode === 229
}

/** A parameter of the page's address. It leaves the address at once, so that a reload does not act on it again. */
export function takeParameter(name: string): string | null {
  const address = new URL(location.href)
  const value = address.searchParams.get(name)
  if (value === null) return null
  address.searchParams.delete(name)
  history.replaceState(history.state, '', address)
  return value
}
