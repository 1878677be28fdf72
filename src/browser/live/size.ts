import { findId } from '#kit/page'
import { matches } from '#kit/screen-size'

/** What the worker takes, in pixels of the page. */
const limits = { width: 320, height: 200, most: 1920 }

/**
 * A page is made as large as it is seen, so that it arranges itself for this screen, and its letters are neither blurred
 * nor tiny.
 */
export function pageSize(place: string = 'bwViewport'): { w: number; h: number; density: 1 | 2 } {
  const { width = 0, height = 0 } = findId(place)?.getBoundingClientRect() ?? {}
  const usual = matches('(max-width: 768px)') ? { w: innerWidth, h: innerHeight - 150 } : { w: 1280, h: 800 }
  const size = width > 0 && height > 0 ? { w: width, h: height } : usual
  const within = (pixels: number, least: number) => Math.round(Math.min(Math.max(pixels, least), limits.most))
  return { w: within(size.w, limits.width), h: within(size.h, limits.height), density: devicePixelRatio > 1.2 ? 2 : 1 }
}
