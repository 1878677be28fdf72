import type { Page } from 'playwright-core'

/**
 * What stands there for a second or two only, such as a mark on what was found. A look now and then from here can miss it, so
 * this watches in the page, from before it is brought about.
 */
export const passes = (page: Page, selector: string, text: string): Promise<void> =>
  page.evaluate(
    ([selector, text]) =>
      new Promise<void>((seen) => {
        const look = () => {
          const isThere = Array.from(document.querySelectorAll(selector)).some(
            (one) => one.textContent.includes(text) && one.checkVisibility(),
          )
          if (!isThere) return
          watch.disconnect()
          seen()
        }
        const watch = new MutationObserver(look)
        watch.observe(document, { attributes: true, characterData: true, childList: true, subtree: true })
        look()
      }),
    [selector, text] as const,
  )
