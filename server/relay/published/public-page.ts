import { guardedFetch, textIn, type Wanted } from '../../outside/guarded'

export interface PublicPage {
  /** Where the redirects have led. */
  url: string
  type: string
  text: string
}

const usual: Wanted = {
  milliseconds: 8_000,
  bytes: 512 * 1024,
  redirects: 5,
  headers: {
    Accept: 'text/html,application/xhtml+xml;q=0.9,*/*;q=0.5',
    'User-Agent': 'Mozilla/5.0 (compatible; Vexora link preview)',
  },
}

/** The beginning of a page that a user has linked to. Null when there is no such page or it may not be read. */
export async function readPublicPage(address: string, wanted: Wanted = {}): Promise<PublicPage | null> {
  const page = await guardedFetch(address, { ...usual, ...wanted })
  if (page.trouble || page.status < 200 || page.status > 299) return null
  return { url: page.url, type: page.headers['content-type'] ?? '', text: textIn(page) }
}
