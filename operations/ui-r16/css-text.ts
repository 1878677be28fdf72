/** What a piece of CSS from outside holds, told without running it. */

export const isTokenName = (name: string): boolean => /^--vexora-[\w-]+$/i.test(name)

/** What would run a script or load something from outside, also where it's part of a longer word. */
export const isActive = (css: string): boolean =>
  /expression\s*\(|(?:java|vb)script\s*:|(?:image-set|image|src)\s*\(/i.test(css)

/**
 * The same text with "_" for whatever stands in quotes, so that what is looked for is found outside of them only. One
 * that isn't closed in its line stays, as browsers see it.
 */
export function withoutQuoted(css: string): string {
  const quoted = /"(?:[^"\\\n\r\f]|\\[\s\S])*("?)|'(?:[^'\\\n\r\f]|\\[\s\S])*('?)/g
  return css.replace(quoted, (found, double, single) => (double || single ? '_'.repeat(found.length) : found))
}

/** What each `url(…)` holds; null when one of them isn't closed. */
export function imagesIn(css: string): string[] | null {
  const pieces = css.split(/url\s*\(/i).slice(1)
  if (!pieces.every((piece) => piece.includes(')'))) return null
  return pieces.map((piece) =>
    piece
      .slice(0, piece.indexOf(')'))
      .trim()
      .replace(/^["']|["']$/g, ''),
  )
}

/** A picture that is its own file: it loads nothing, and tells nobody who looks at it. */
export const isEmbeddedImage = (address: string): boolean =>
  /^data:image\/(?:png|jpeg|webp|gif);base64,[A-Za-z\d+/=]+$/i.test(address)

/** One plain value that ends where it should; what stands in its images doesn't count. */
export function isPlainValue(value: string): boolean {
  return value !== '' && !/[{}<>;]/.test(value.replace(/url\s*\([^)]*\)/gi, 'image')) && isClosed(value)
}

/** A bracket that is left open would take in whatever follows. */
function isClosed(value: string): boolean {
  const open: string[] = []
  for (const [sign] of withoutQuoted(value).matchAll(/[()[\]]/g)) {
    if (sign === '(' || sign === '[') open.push(sign === '(' ? ')' : ']')
    else if (open.pop() !== sign) return false
  }
  return open.length === 0
}
