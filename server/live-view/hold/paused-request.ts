import type { Page } from 'playwright-core'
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
  /** The page that is left by it. */
  leaves?: Page
  responseStatusCode?: number
  responseErrorReason?: string
  responseHeaders?: Answer['responseHeaders']
  /** The headers to send instead, where those of the page would tell the site something new (`addresses-heard.ts`). */
  told?: Record<string, string> | undefined
}

const ways: Record<string, Sending['way']> = { Document: 'page', Ping: 'beacon' }

/** A page is asked for. Through a service worker, that only shows by a header. */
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
 * Another site is told something in plain text, which works without its leave. Whoever records visits does so, and it counts as a beacon. A shop whose orders
 * are taken at another site sends JSON or a form.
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
/** The headers that it leaves with, where these aren't those of its page. */
export const headersOf = ({ told }: Paused): Pick<Form, 'headers'> | undefined => told && { headers: listed(told) }
const listed = (headers: Record<string, string>) => Object.entries(headers).map(([name, value]) => ({ name, value }))

/** The answer leads the request on to another address of the same host. Only the answer from there counts. */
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
 * The browser fetches an icon for each page, to show it in a window that nobody sees here. While the assistant works there it isn't fetched. Else a model would
 * have to read one more request at each page.
 */
export const isIcon = ({ resourceType, request: { headers } }: Paused): boolean =>
  resourceType === 'Other' && /^image\//.test(headers.Accept ?? '')
