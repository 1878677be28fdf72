import { createHash } from 'node:crypto'
import { recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { guardedFetch } from '../outside/guarded'
import { openApi, type Renew } from './api'
import { type Client, type Identity, inShort, type Provider } from './providers'
import { type Credential, Refused } from './service'

export interface Tokens {
  key: string
  /** Some providers give none, since their tokens never end. */
  refresh?: string
  /** In milliseconds since 1970, 0 for never. */
  expiresAt: number
  /** Null where the provider doesn't say. */
  scopes: string[] | null
}

const patience = 12_000

/** For the proof that whoever brings the code has also asked for it. */
export function challengeOf(verifier: string): string {
  return createHash('sha256').update(verifier).digest('base64url')
}

export function tokensFor(
  provider: Provider,
  client: Client,
  found: { code: string; redirect: string; verifier: string },
): Promise<Tokens> {
  const { code, redirect, verifier } = found
  return ask(provider, client, {
    grant_type: 'authorization_code',
    code,
    redirect_uri: redirect,
    code_verifier: verifier,
  })
}

/** Refused with "token_invalid" when the user has to sign in again, and with anything else when it's worth another try. */
export async function renewed(provider: Provider, client: Client, refresh: string): Promise<Tokens> {
  const tokens = await ask(provider, client, { grant_type: 'refresh_token', refresh_token: refresh })
  // Some give a new one each time, and take the old one no more.
  return { refresh, ...tokens }
}

const isOver = /^(invalid_grant|bad_refresh_token|interaction_required|consent_required|login_required)$/

async function ask(provider: Provider, client: Client, wanted: Record<string, string>): Promise<Tokens> {
  const { status, answer } = await send(provider.tokens, provider, client, wanted)
  const { access_token: key, refresh_token: refresh, expires_in: seconds, scope, error } = answer
  if (typeof error === 'string' && isOver.test(error)) throw new Refused('token_invalid')
  if (status === 0) throw new Refused('no_answer')
  if (typeof key !== 'string' || !key) throw new Refused('provider_failed', { detail: String(error ?? status) })
  const granted = Array.isArray(scope) ? scope.join(' ') : scope
  return {
    key,
    ...(typeof refresh === 'string' && refresh && { refresh }),
    expiresAt: Number(seconds) > 0 ? Date.now() + Number(seconds) * 1000 : 0,
    scopes: typeof granted === 'string' && granted ? inShort(provider, granted) : null,
  }
}

/** Gives the grant back. True when the provider no longer knows it, which it may have done by itself. */
export async function revoked(provider: Provider, client: Client, { key, refresh }: Pick<Tokens, 'key' | 'refresh'>) {
  if (!provider.revoke) return true
  const { url, by } = provider.revoke
  const { status, answer } =
    by === 'bearer'
      ? await post(url, { Authorization: `Bearer ${key}` }, '')
      : await send(url, provider, by === 'client' ? client : null, { token: refresh ?? key })
  return (status >= 200 && status < 300) || status === 401 || /^invalid_(token|grant)$/.test(String(answer.error))
}

function send(url: string, provider: Provider, client: Client | null, fields: Record<string, string>) {
  const own = client && { client_id: client.id, ...(client.secret && { client_secret: client.secret }) }
  const body = new URLSearchParams({ ...fields, ...(!provider.basic && own) }).toString()
  const isShown = provider.basic && client
  const shown = isShown && Buffer.from(`${client.id}:${client.secret}`).toString('base64')
  const headers = {
    'Content-Type': 'application/x-www-form-urlencoded',
    ...(shown && { Authorization: `Basic ${shown}` }),
  }
  return post(url, headers, body)
}

async function post(url: string, headers: Record<string, string>, body: string) {
  // A redirect is never followed: it would take secrets along.
  const wanted = { headers: { Accept: 'application/json', ...headers }, redirects: 0, milliseconds: patience }
  const answer = await guardedFetch(url, { method: 'POST', body, ...wanted })
  const isThere = answer.trouble === null
  return {
    status: isThere ? answer.status : 0,
    answer: recordOf(safely(() => JSON.parse(answer.body.toString()) as unknown, null)),
  }
}

/** Whose account it is. Also the harmless read that proves a sign-in. */
export function identityOf(provider: Provider, key: string, renew?: Renew): Promise<Identity> {
  const headers = ({ key }: Credential) => ({ Authorization: `Bearer ${key}` })
  const budget = { until: Date.now() + patience, signal: new AbortController().signal }
  return provider.who(openApi({ base: provider.api, headers, ops: {} }, { key, extras: {} }, budget, renew))
}
