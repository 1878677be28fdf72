const scrollers = '.tbl-scroll, .katex-display, .mermaid68, .json-tree68, pre'

/** Only what really is wider than its place stops the Tab key. The browser knows that once it has laid it out. */
const widths =
  typeof ResizeObserver === 'undefined'
    ? null
    : new ResizeObserver((entries) => {
        for (const { target } of entries) {
          const isCut = target.scrollWidth > target.clientWidth || target.scrollHeight > target.clientHeight
          if (isCut) target.setAttribute('tabindex', '0')
          else target.removeAttribute('tabindex')
        }
      })

/** Lets whoever has no mouse scroll wide tables, code, formulas and diagrams. */
export function reachScrollers(root: HTMLElement): void {
  for (const element of root.querySelectorAll(scrollers)) widths?.observe(element)
}
