import { safely } from '#rules/text'

/** What the page has put into its cookies. It is seen here whatever functions it has done that by. */
export interface CookiesHere {
  /** As they were when the page has come, or the first of those before it that a press has led here from. */
  before: readonly string[]
  /** “hall: 7” */
  since(): string[]
  drop(name: string): void
}

export function openCookies(): CookiesHere {
  const now = () => safely(() => document.cookie.split('; ').filter(Boolean), [])
  const own: CookiesHere = {
    before: now(),
    since: () =>
      now().flatMap((one) =>
        own.before.includes(one) ? [] : safely(() => decodeURIComponent(one), one).replace('=', ': '),
      ),
    drop(name) {
      const parts = location.hostname.split('.')
      const places = ['', ...parts.map((_, at) => `; domain=${parts.slice(at).join('.')}`)]
      const paths = new Set(['/', location.pathname, location.pathname.replace(/[^/]*$/, '')])
      const all = places.flatMap((place) => [...paths].map((path) => `; path=${path}${place}`))
      // biome-ignore lint/suspicious/noDocumentCookie: the other way is only there where a site is safe.
      for (const where of all) document.cookie = `${name}=; max-age=0${where}`
    },
  }
  return own
}
