/** The marks of a page, as text: a page of others is never made a document here, where our own rules would hold for it. */

/**
 * Scripts and styles with all that they hold, comments, and every other tag. What is never closed goes on to the end, as
 * in a browser: looked for again and again, a page of nothing else would hold up the app.
 */
export const pageParts =
  /<!--[\s\S]*?(?:-->|$)|<(script|style)(?=[\s>/])((?:"[^"]*"|'[^']*'|[^'"<>])*)>([\s\S]*?)(?:<\/\1\s*>|$)|<([a-z][a-z\d-]*)((?:"[^"]*"|'[^']*'|[^'"<>])*)>/gi

const attribute = /([^\s"'<>/=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'=<>`]+)))?/g

/** By their names in small letters. */
export function attributesOf(text: string): Map<string, string> {
  const found = new Map<string, string>()
  for (const [, name = '', first, second, third] of text.matchAll(attribute)) {
    const key = name.toLowerCase()
    if (!found.has(key)) found.set(key, (first ?? second ?? third ?? '').replaceAll('&amp;', '&'))
  }
  return found
}

/** The same attributes with some of them changed; all others stay as they were written. */
export function withAttributes(text: string, changes: Readonly<Record<string, string | null>>): string {
  return text.replace(attribute, (whole, name: string) => {
    const value = changes[name.toLowerCase()]
    return value ? `${name}="${value.replaceAll('&', '&amp;').replaceAll('"', '&quot;')}"` : whole
  })
}

/** Nothing in the text of a script or style may look like its end. */
export function rawText(name: 'script' | 'style', text: string): string {
  const safe = text.replace(new RegExp(`</(?=${name})`, 'gi'), '<\\/')
  // Together they would hide the end of the script.
  return name === 'script' && /<script/i.test(safe) ? safe.replaceAll('<!--', '<\\!--') : safe
}
