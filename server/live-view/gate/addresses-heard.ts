import { keepLatest } from '#rules/keep-latest'
import type { Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { safely } from '#rules/text'

/**
 * What headers and cookies tell a site. With each request the browser sends the address of the page (`Referer`). A script may write anything into that address,
 * such as “?agreed=calls”, and no model would have read it. So in its place goes an address that the site was really asked for.
 */
export interface AddressesHeard {
  /** A site was asked for this address, so it knows it. */
  note(url: string): void
  /** A frame has loaded this address. */
  load(frame: string, url: string): void
  /** The headers with a known address in place of a new one. Undefined where they tell nothing new. */
  withKnownPage(headers: Readonly<Record<string, string>>, frame: string): Record<string, string> | undefined
  /** The page has set this cookie. `isSince`: after something was pressed there. */
  set(page: string, cookie: string, isSince: boolean): void
  /** The cookies of pages that go along to that site. */
  cookiesFor(url: string): string[]
  /** What this request tells its host for the first time, by headers and by cookies that were set after a press. */
  newIn(it: Sending): string[]
  /** The request has left, so its host knows all that. */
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
      // The mere name of a cookie may say something, and so may its end if a press has deleted it.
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
      // Some libraries put the address into a header of their own as well.
      return Object.fromEntries(Object.entries(own).map(([name, text]) => [name, isNews(text) ? place : text]))
    },
  }
}

const originOf = (url = '') => safely(() => new URL(url).origin.replace(/^null$/, ''), '')
const withoutMark = (url: string) => url.replace(/#.*/s, '')
