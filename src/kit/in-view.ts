import { repaint } from '#core/shows'

const inView = new WeakMap<Element, boolean>()
let watch: IntersectionObserver | undefined

/**
 * Whether somebody may see it, so that nothing is painted in a drawer that is closed. When it comes into view, everything
 * is painted again.
 */
export function isInView(element?: Element | null): boolean {
  if (!element) return false
  const known = inView.get(element)
  if (known !== undefined || typeof IntersectionObserver === 'undefined') return known ?? true
  watch ??= new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) inView.set(target, isIntersecting)
    if (entries.some(({ isIntersecting }) => isIntersecting)) repaint()
  })
  inView.set(element, true)
  watch.observe(element)
  return true
}
