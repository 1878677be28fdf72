import { keepLatest } from '#rules/keep-latest'
import type { Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { safely } from '#rules/text'

/**
 * With all that a page fetches its site hears at which address it is. A script may write anything there, such as “?agreed=calls”, and nobody would have
 * read that. So what goes along is an address that was asked for, as it is for a page that says nothing by its own.
 */
export interface AddressesHeard {
  /** Its site is asked for this. */
  note(url: string): void
  /** What a frame has come with. */
  load(frame: string, url: string): void
  /** Undefined where they tell nothing new. */
  withKnownPage(headers: Readonly<Record<string, string>>, frame: string): Record<string, string> | undefined
  /** Its page has set this cookie, `isSince` since something was pressed there. */
  set(page: string, cookie: string, isSince: boolean): void
  /** All of these that go along to that site. */
  cookiesFor(url: string): string[]
  /** What its headers say to that host for the first time, and such cookies. */
  newIn(it: Sending): string[]
  /** By now it has been. */
  tell(it: Sending): void
}

const most = 2000

export function openAddressesHeard(): AddressesHeard {
  const known = new Set<string>()
  const loaded = new Map<string, string>()
  const told = new Set<string>()
  /** By their site and name. */
  const cookies = new Map<string, { site: string; line: string; isSince: boolean }>()
  const linesOf = ({ url, besides = '' }: Sending) => {
    const { hostname } = new URL(url)
    const own = [...cookies.values()].flatMap((one) => (one.isSince && one.site === siteOf(url) ? one.line : []))
    return [...besides.split('\n'), ...own].flatMap((line) => (line ? [[line, `${hostname} ${line}`] as const] : []))
  }
  const note = (url: string) => {
    const plain = withoutMark(url)
    known.delete(plain)
    known.add(plain)
    keepLatest(known, most)
  }
  return {
    note,
    load(frame, url) {
      note(url)
      loaded.set(frame, withoutMark(url))
      keepLatest(loaded, most)
    },
    set(page, cookie, isSince) {
      const [, name = '', value = ''] = /^\s*([^=;]*)=?([^;]*)/.exec(cookie) ?? []
      const site = siteOf(page)
      const key = `${site} ${name}`
      cookies.delete(key)
      // A name alone may say it all, and so may a press that takes it away.
      const isGone = !value && /;\s*(?:max-age=\s*(?:0|-)|expires=[^;]*\b(?:19|200)\d)/i.test(cookie)
      const line = value
        ? `${name}: ${safely(() => decodeURIComponent(value), value)}`
        : `cookie: ${isGone ? 'no more ' : ''}${name}`
      if (name && (!isGone || isSince)) cookies.set(key, { site, line, isSince })
      keepLatest(cookies, most)
    },
    cookiesFor: (url) => [...cookies.values()].flatMap(({ site, line }) => (site === siteOf(url) ? line : [])),
    newIn: (it) => linesOf(it).flatMap(([line, key]) => (told.has(key) ? [] : line)),
    tell(it) {
      for (const [, key] of linesOf(it)) told.add(key)
      keepLatest(told, most)
    },
    withKnownPage(headers, frame) {
      const site = originOf(headers.Referer)
      const isNews = (text: string) =>
        site !== '' && originOf(text) === site && ![site, `${site}/`].includes(text) && !known.has(withoutMark(text))
      const { Cookie, ...own } = headers
      if (!Object.values(own).some(isNews)) return undefined
      const page = loaded.get(frame) ?? ''
      const place = originOf(page) === site ? page : `${site}/`
      // Some kits tell the same once more by a name of their own.
      return Object.fromEntries(Object.entries(own).map(([name, text]) => [name, isNews(text) ? place : text]))
    },
  }
}

const originOf = (url = '') => safely(() => new URL(url).origin.replace(/^null$/, ''), '')
const withoutMark = (url: string) => url.replace(/#.*/s, '')
