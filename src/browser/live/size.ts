import { matches } from '#kit/media'
import { findId } from '#kit/page'

/** What the worker takes, in pixels of the page. */
const limits = { least: 320, most: 1920 }

/**
 * A page is made as large as it is seen, so that it arranges itself for this screen, and its letters are neither blurred
 * nor tiny.
 */
export function pageSize(): { w: number; h: number; density: 1 | 2 } {
  const { width = 0, height = 0 } = findId('bwViewport')?.getBoundingClientRect() ?? {}
  const usual = matches('(max-width: 768px)') ? { w: innerWidth, h: innerHeight - 150 } : { w: 1280, h: 800 }
  const size = width > 0 && height > 0 ? { w: width, h: height } : usual
  const within = (pixels: number) => Math.round(Math.min(Math.max(pixels, limits.least), limits.most))
  return { w: within(size.w), h: within(size.h), density: devicePixelRatio > 1.2 ? 2 : 1 }
}
