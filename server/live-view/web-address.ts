/**
 * What somebody has typed as an address: one of the web, a search for plain words, or nothing that can be opened. With
 * the search page "off" plain words are nothing.
 */
export function webAddress(typed: string, webSearch: string): string | null {
  const text = typed.trim()
  if (!text) return null
  if (/^https?:\/\//i.test(text)) return URL.canParse(text) ? new URL(text).href : null
  const isWords = /\s/.test(text)
  // "file:", "chrome:" and all others; "shop.example:8080" is a host.
  if (!isWords && /^[a-z][a-z\d+.-]*:(?!\d)/i.test(text)) return null
  const isHost =
    !isWords &&
    /^(?:localhost|\[[\da-f:.]+\]|[\p{L}\p{N}_-]+(?:\.[\p{L}\p{N}_-]+)+\.?)(?::\d+)?(?:[/?#]|$)/iu.test(text)
  const isNumber = /^\d+(?:\.\d+){0,2}$/.test(text)
  if (isHost && !isNumber && URL.canParse(`https://${text}`)) return new URL(`https://${text}`).href
  if (webSearch === 'off') return null
  const search = new URL(webSearch)
  search.searchParams.set('q', text)
  return search.href
}
