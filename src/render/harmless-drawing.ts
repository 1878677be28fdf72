import DOMPurify from 'dompurify'

const purifier = DOMPurify(window)
purifier.setConfig({
  USE_PROFILES: { svg: true, svgFilters: true },
  FORBID_TAGS: ['a', 'style', 'image', 'feimage', 'use', 'animate', 'animatemotion', 'animatetransform', 'set'],
  ADD_ATTR: ['style'],
})

/** Styles may point to parts of the same drawing, never to an address that would be loaded. */
const loads = /url\((?!\s*["']?#)|image-set\(|src\(|\\/i

/** Empty where a style would load something. */
export function harmlessDrawing(svg: string): string {
  const safe = purifier.sanitize(svg)
  return loads.test(safe) ? '' : safe
}

const loading = ['style', 'link', 'img', 'picture', 'source', 'audio', 'video', 'input', 'svg', 'math']
const pages = { WHOLE_DOCUMENT: true, FORBID_TAGS: loading, FORBID_ATTR: ['style', 'src', 'background'] }

/** A page for an office program, which keeps to no policy and works out what begins with "=". */
export const harmlessPage = (page: string): string =>
  DOMPurify(window)
    .sanitize(page, pages)
    // Without that, these programs take “Müller” for “MÃ¼ller”.
    .replace('<head>', '<head><meta charset="utf-8">')
    .replace(/(>\s*)(?==)/g, "$1'")
