import { isMerePicture, type Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { type NextPage, originOf } from '../desks'
import type { Answer } from '../gate/what-has-left'
import type { Body } from './unpacked-body'

/** A request that the browser has stopped, or the answer to one, as it tells of it. */
export interface Paused {
  requestId: string
  frameId: string
  networkId?: string
  redirectedRequestId?: string
  resourceType: string
  request: Body & {
    method: string
    url: string
    urlFragment?: string
    headers: Record<string, string>
  }
  responseStatusCode?: number
  responseErrorReason?: string
  responseHeaders?: Answer['responseHeaders']
  /** What goes along instead, where its page would tell more by these than its site knows. */
  told?: Record<string, string> | undefined
}

const ways: Record<string, Sending['way']> = { Document: 'page', Ping: 'beacon' }

/** A service worker asks for pages as for anything else. */
export const isForPage = ({ resourceType, request: { headers } }: Paused): boolean =>
  resourceType === 'Document' || 'Upgrade-Insecure-Requests' in headers

export function wayFor(paused: Paused, page: string): Sending['way'] {
  const { resourceType, request } = paused
  const isSaying =
    (resourceType === 'Image' && !isMerePicture(request.url, page)) ||
    (/^(?:XHR|Fetch)$/.test(resourceType) && isToldToOthers(request, page, request.headers['Content-Type']))
  return isForPage(paused) ? 'page' : isSaying ? 'beacon' : (ways[resourceType] ?? 'request')
}

/**
 * Another site is told something as by a beacon, in a way for which the browser needs no leave of it. So visits are recorded, while a shop whose orders are
 * taken elsewhere sends data.
 */
export function isToldToOthers(
  { method, url }: Pick<Sending, 'method' | 'url'>,
  page: string,
  type = 'text/plain',
): boolean {
  return URL.canParse(page) && siteOf(url) !== siteOf(page) && method === 'POST' && type.startsWith('text/plain')
}

interface Form {
  method: string
  headers: { name: string; value: string }[]
  /** Base64 */
  postData: string
}

/** A form that is sent from another page than the one that has it. */
export function asSent({ method, body, headers }: NextPage, own: Record<string, string>): Form {
  const [, type = ''] = Object.entries(headers).find(([name]) => /^content-type$/i.test(name)) ?? []
  return { method, headers: listed({ ...own, 'Content-Type': type }), postData: Buffer.from(body).toString('base64') }
}
/** Those that it goes out with, where they are others than its page has given. */
export const headersOf = ({ told }: Paused): Pick<Form, 'headers'> | undefined => told && { headers: listed(told) }
const listed = (headers: Record<string, string>) => Object.entries(headers).map(([name, value]) => ({ name, value }))

/** A request goes on as it is, at another address of its host, whose answer counts. */
export function isLedOnAtHome({ resourceType, request, responseStatusCode, responseHeaders = [] }: Paused): boolean {
  const { method, url } = request
  const { value = '' } = responseHeaders.find(({ name }) => /^location$/i.test(name)) ?? {}
  const isSame = method !== 'GET' && (responseStatusCode === 307 || responseStatusCode === 308)
  return (
    isSame &&
    resourceType !== 'Document' &&
    URL.canParse(value, url) &&
    originOf(new URL(value, url).href) === originOf(url)
  )
}

/**
 * The browser wants it for a window of its own, once a page is there, whether that names it or not. Nobody here sees it, so it isn't fetched while
 * the assistant works there: else somebody would have to read first what comes of it, at each page.
 */
export const isIcon = ({ resourceType, request: { headers } }: Paused): boolean =>
  resourceType === 'Other' && /^image\//.test(headers.Accept ?? '')
