import { validateHeaderValue } from 'node:http'
import { isRecord, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { VERSION } from '#rules/version'
import { type Fetched, guardedFetch } from '../outside/guarded'
import {
  type Api,
  type Credential,
  type Path,
  type Query,
  type Raw,
  type Received,
  Refused,
  type Service,
} from './service'
import { answerIn } from './values'

/** What one operation may still take. */
export interface Budget {
  /** In milliseconds since 1970. */
  until: number
  signal: AbortSignal
  /** Whose clocks the times go by that are written without a zone. */
  zone?: string
}

/** Gives another key in place of one that the service has refused, or fails. */
export type Renew = (refused: string) => Promise<string>

/** More than the largest file that a service may hand us, and its JSON. */
const largestAnswer = 26 * 1024 * 1024
const mostRedirects = 4

/** The one way to a service. Its credential goes to its own hosts alone, and nowhere on after a redirect. */
export function openApi(service: Service, first: Credential, budget: Budget, renew?: Renew): Api {
  let credential = first
  const base = typeof service.base === 'string' ? service.base : service.base(credential)
  const isOwn = (url: URL) =>
    url.protocol === 'https:' &&
    ((typeof service.base === 'string' && url.host === new URL(base).host) ||
      (service.hosts ?? []).some((host) => (host.startsWith('.') ? url.host.endsWith(host) : url.host === host)))

  async function send(path: Path, wanted: Raw): Promise<Received> {
    const address = `${wanted.base ?? base}${path}`
    if (!URL.canParse(address)) throw new Refused('invalid_request')
    const url = withQuery(new URL(address), wanted.query)
    if (!isOwn(url)) throw new Refused('blocked_host')
    const { key } = credential
    let answer = await ask(url, wanted)
    // A token can end at any time, and what it was refused for hasn't been done. Others may have a new one meanwhile.
    if (answer.status === 401 && renew) {
      credential = { ...credential, key: await renew(key) }
      answer = await ask(url, wanted)
    }
    if (answer.trouble && answer.trouble !== 'redirects') {
      // Once it is on its way, nobody knows whether a change was made.
      throw new Refused(['timeout', 'connection'].includes(answer.trouble) ? 'no_answer' : 'provider_failed')
    }
    if (answer.truncated) throw new Refused('request_too_large')
    if (answer.status < 200 || answer.status > 299) {
      throw refusalOf(answer, credential, service, wanted.method)
    }
    const { status, headers, body } = answer
    return { status, headers, type: headers['content-type'] ?? '', bytes: body }
  }

  async function ask(first: URL, { method = 'GET', headers, body }: Raw): Promise<Fetched> {
    const own = {
      Accept: 'application/json',
      'User-Agent': `Vexora/${VERSION.app}`,
      ...service.headers(credential),
      ...headers,
    }
    for (const [name, value] of Object.entries(own)) {
      // A key with a line break or a letter that no header takes was never one of theirs.
      if (!isHeader(name, value)) throw new Refused('token_invalid')
    }
    let url = first
    for (let followed = 0; ; followed += 1) {
      const answer = await guardedFetch(url.href, {
        method,
        // Files lie on hosts of others, which need to know nothing of us.
        headers: url.host === first.host ? own : {},
        ...(body !== undefined && { body }),
        milliseconds: Math.max(1, budget.until - Date.now()),
        bytes: largestAnswer,
        redirects: 0,
        signal: budget.signal,
      })
      if (answer.trouble !== 'redirects') return answer
      const { location = '' } = answer.headers
      if (!URL.canParse(location, url)) return answer
      const next = new URL(location, url)
      // What changes something is repeated where it is asked for, and never turned into a read that would look like success.
      const mayGoOn = method === 'GET' || ([307, 308].includes(answer.status) && next.host === first.host)
      if (!mayGoOn || followed === mostRedirects || next.protocol !== 'https:') return answer
      url = next
    }
  }

  let isPart = false
  const inJson = async (method: Raw['method'], path: Path, body?: unknown, query?: Query) => {
    const sent =
      body === undefined ? {} : { body: JSON.stringify(body), headers: { 'Content-Type': 'application/json' } }
    const answer = await send(path, { method, ...(query && { query }), ...sent })
    const said = answerIn(answer)
    // A hotel's network has put its own page there.
    if (typeof said === 'string' && /^\s*<(?:!doctype html|html)/i.test(said)) throw new Refused('no_answer')
    // Else a calendar that can't be read would be a free day.
    if (isFailure(recordOf(said), path))
      throw new Refused('provider_refused', { detail: withoutSecrets(reasonIn({ body: answer.bytes }), credential) })
    isPart = goesOn(recordOf(said))
    return said
  }
  return {
    get isPart() {
      return isPart
    },
    ...(budget.zone && { zone: budget.zone }),
    get credential() {
      return credential
    },
    send,
    get: (path, query) => inJson('GET', path, undefined, query),
    post: (path, body, query) => inJson('POST', path, body, query),
    put: (path, body, query) => inJson('PUT', path, body, query),
    patch: (path, body, query) => inJson('PATCH', path, body, query),
    delete: (path, query) => inJson('DELETE', path, undefined, query),
  }
}

function isHeader(name: string, value: string): boolean {
  try {
    validateHeaderValue(name, value)
    return true
  } catch {
    return false
  }
}

function withQuery(url: URL, query: Query = {}): URL {
  for (const [name, value] of Object.entries(query)) {
    for (const one of Array.isArray(value) ? value : [value]) {
      if (one === undefined || one === null || one === '') continue
      url.searchParams.append(name, typeof one === 'object' ? JSON.stringify(one) : String(one))
    }
  }
  return url
}

const codes: Readonly<Record<number, string>> = {
  400: 'invalid_request',
  401: 'token_invalid',
  403: 'scope_missing',
  404: 'not_found',
  410: 'not_found',
  413: 'request_too_large',
  422: 'invalid_request',
  429: 'provider_rate_limited',
  503: 'provider_rate_limited',
}

/** What the user could still allow. Whatever else is forbidden, as moving somebody else's meeting, no permission mends. */
const speaksOfPermission =
  /scope|insufficientPermissions|insufficient (?:permission|privilege)|not accessible by|access is denied|enough permissions/i

/** Some services say 403 also when they are asked too often, or when whoever runs this server has to switch them on. */
function reasonToRefuse(answer: Fetched): string | undefined {
  const { headers, body } = answer
  const said = body.subarray(0, 5000).toString()
  if (/accessNotConfigured|SERVICE_DISABLED/.test(said)) return 'not_configured'
  const isBusy = headers['x-ratelimit-remaining'] === '0' || headers['retry-after'] !== undefined
  if (isBusy || /rate.?limit|quota|too many requests/i.test(said)) return 'provider_rate_limited'
  return speaksOfPermission.test(said) || !reasonIn(answer) ? undefined : 'provider_refused'
}

function refusalOf(answer: Fetched, credential: Credential, { codeOf }: Service, method = 'GET'): Refused {
  const { status } = answer
  const meant = codeOf?.(saidIn(answer)) ?? (status === 403 && reasonToRefuse(answer))
  // It may have broken down in the middle of a change, and then nobody should be told that nothing was done.
  if (!meant && status === 503 && method !== 'GET' && !answer.headers['retry-after']) return new Refused('no_answer')
  const code = meant || codes[status] || (status >= 500 ? 'no_answer' : 'provider_refused')
  const detail = withoutSecrets(reasonIn(answer), credential)
  return new Refused(code, detail ? { detail } : {})
}

/** Some answer "200 OK" and tell in it that nothing came of it. Beside what was found, GraphQL tells what was not. */
function isFailure({ error, errors, object }: Readonly<Record<string, unknown>>, path: Path): boolean {
  const isTold = (typeof error === 'string' && error !== '') || isRecord(error) || object === 'error'
  return isTold || (Array.isArray(errors) && errors.length > 0 && !path.endsWith('/graphql'))
}

/** Services tell in a few ways that a list has another page. */
function goesOn(said: Readonly<Record<string, unknown>>): boolean {
  const { nextPageToken, next_cursor, has_more, next_page, paging, links, '@odata.nextLink': link } = said
  const next = [nextPageToken, next_cursor, has_more, next_page, link, recordOf(paging).next, recordOf(links).next]
  return next.some(Boolean)
}

const saidIn = ({ body }: Pick<Fetched, 'body'>) => recordOf(safely(() => JSON.parse(body.toString()) as unknown, null))

/** What the service says of it, which helps to ask better. */
function reasonIn(answer: Pick<Fetched, 'body'>): string {
  const said = saidIn(answer)
  const inner = recordOf(said.error)
  const found = [inner.message, said.message, said.error_description, said.error_summary, said.detail, said.error]
  return String(found.find((text) => typeof text === 'string' && text) ?? '').slice(0, 300)
}

/** Some services quote the key that they refuse. */
function withoutSecrets(text: string, { key, extras }: Credential): string {
  return [key, ...Object.values(extras)]
    .filter((secret) => secret.length > 5)
    .reduce((left, secret) => left.replaceAll(secret, '…'), text)
}
