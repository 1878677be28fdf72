import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { Context, Hono, MiddlewareHandler } from 'hono'
import { rowsLike } from '#core/readers'
import { isPageOf, isSameSite, siteTyped } from '#rules/pages/saved-logins'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import type { LoginsListed, VaultOpened } from '#rules/wire/vault-routes'
import { openDisputes } from '../../disputes'
import { askerOf } from '../../relay/devices/asker'
import type { Ground } from '../../relay/ground'
import { readJson } from '../../relay/read-json'
import { stored } from '../../stored'
import { openVaultOwners } from '../../vault-owners'
import { Refusal } from '../refusal'

/** The user's login at one site. The password goes from here into the site's own sign-in form, and nowhere else. */
export interface Login {
  /** As it was typed, with its port where it has one of its own. */
  host: string
  username: string
  password: string
  /** It was filled into an encrypted page once, so it never goes into another one. */
  isSecure?: true
  /** Earlier versions didn't note it. */
  savedAt?: number
}

export interface Vault {
  /** Those that are about a vault, whoever adds them later, let nobody pass who doesn't prove that it is theirs. */
  routes(liveView: Hono): void
  /** Where something of this kind lies for the one who asks. `join` adds what another device has had, which is given to them once. */
  nameFor(kind: string, context: Context, body: Record<string, unknown>, join: Join): string
  /** For the page at this address, which the request has to name as well. Throws where there is none that may go there. */
  loginFor(context: Context, body: Record<string, unknown>, address: string): Login
}

type Join = (here: string | null, given: string) => string

const readLogins = rowsLike<Login>(() => ({ host: '', username: '', password: '' }))
const tokenHolds = 10 * 60_000
const mostLogins = 1000
const longest = { username: 500, password: 1000 }
/** In so many milliseconds a lost phone is noticed. Whoever has found it may have saved a login there, to know one. */
const soonNoticed = 7 * 24 * 3_600_000

/**
 * What a user has entrusted to this server. A vault is found only by its id together with the secret of the device that
 * has made it: whoever has learned the one alone sees an empty one. To the page it tells sites and names.
 */
export function openVault({ secrets, store }: Pick<Ground, 'secrets' | 'store'>): Vault {
  if (!secrets.has('vault-proof')) secrets.put('vault-proof', randomBytes(32).toString('hex'))
  const seal = secrets.use('vault-proof')!

  /** Says for so long that this very device and page have asked for this vault. */
  function sign(context: Context, { vaultId, vaultSession }: Record<string, unknown>, until: number): string {
    const { install } = askerOf(context)
    const what = JSON.stringify([until, vaultId, vaultSession, install])
    return `${until}.${createHmac('sha256', seal).update(what).digest('base64url')}`
  }

  function isProven(context: Context, body: Record<string, unknown>): boolean {
    const [given, until] = [textOf(body.vaultToken), Number.parseInt(textOf(body.vaultToken), 10)]
    if (!namesVault(context, body) || !(until > Date.now())) return false
    const [one, other] = [given, sign(context, body, until)].map((text) => createHash('sha256').update(text).digest())
    return timingSafeEqual(one!, other!)
  }

  const owners = openVaultOwners(store)
  const disputes = openDisputes(store)
  const nameFor: Vault['nameFor'] = (kind, context, { vaultId }, join) => {
    const { install } = askerOf(context)
    const name = `${kind}:${createHash('sha256').update(`${vaultId}\n${install}`).digest('hex')}`
    for (const former of owners.take(install, kind)) {
      const given = secrets.use(former)
      if (given) secrets.put(name, join(secrets.use(name), given))
      secrets.remove(former)
    }
    owners.note(install, name)
    return name
  }
  const joinLogins: Join = (here, given) => {
    const [own, others] = [here, given].map((text) => stored(text, readLogins) ?? []) as [Login[], Login[]]
    return JSON.stringify([...own, ...others.filter(({ host }) => !own.some((login) => isFor(login, host)))])
  }
  const nameOf = (context: Context, body: Record<string, unknown>) => nameFor('logins', context, body, joinLogins)

  const read = (name: string): Login[] => {
    const logins = stored(secrets.use(name), readLogins) ?? []
    return logins.filter(({ host, password }) => host && password)
  }

  /** Two pages may save at once, and each has read what was there before. */
  const change = store.transaction((name: string, work: (logins: Login[]) => Login[]) => {
    const logins = work(read(name))
    if (logins.length > 0) secrets.put(name, JSON.stringify(logins))
    else secrets.remove(name)
  })

  const proven: MiddlewareHandler = async (context, next) =>
    isProven(context, recordOf(await readJson(context))) ? next() : context.json(unproven, 401)

  return {
    nameFor,
    routes(liveView) {
      liveView.post('/vault/token', async (context) => {
        const body = recordOf(await readJson(context))
        if (!namesVault(context, body)) return context.json(unproven, 401)
        const expiresAt = Date.now() + tokenHolds
        return context.json({ ok: true, token: sign(context, body, expiresAt), expiresAt } satisfies VaultOpened)
      })
      for (const routes of ['/vault/*', '/custom/*']) liveView.use(routes, proven)

      liveView.post('/vault/list', async (context) => {
        const logins = read(nameOf(context, recordOf(await readJson(context))))
        const entries = logins.map(({ host, username }) => ({ host, username }))
        const isDisputed = disputes.of(askerOf(context).install).length > 0
        return context.json({ ok: true, entries, ...(isDisputed && { isDisputed }) } satisfies LoginsListed)
      })

      liveView.post('/vault/add', async (context) => {
        const body = recordOf(await readJson(context))
        const { username = '', password } = body
        const host = siteTyped(textOf(body.host))
        const wrong = whatIsWrong(host, username, password)
        if (wrong) return context.json({ ok: false, code: 'BAD_REQUEST', error: wrong }, 400)
        const name = nameOf(context, body)
        const isNew = !read(name).some((login) => isFor(login, host))
        if (isNew && read(name).length >= mostLogins)
          return context.json({ ok: false, code: 'TOO_MANY', error: 'There are too many logins already.' }, 429)
        const login: Login = { host, username: textOf(username), password: textOf(password), savedAt: Date.now() }
        const { install } = askerOf(context)
        for (const { aside, since } of disputes.of(install)) {
          const laidAside = owners.of(aside, 'logins').flatMap(read)
          const known = laidAside.find((one) => isFor(one, host) && (one.savedAt ?? 0) < since - soonNoticed)
          if (known) disputes.answer(install, aside, known.password === login.password)
        }
        change.immediate(name, (logins) =>
          [...logins.filter((old) => !isFor(old, host)), login].sort((a, b) => a.host.localeCompare(b.host)),
        )
        return context.json({ ok: true })
      })

      liveView.post('/vault/delete', async (context) => {
        const body = recordOf(await readJson(context))
        const host = textOf(body.host)
        change.immediate(nameOf(context, body), (logins) => logins.filter((login) => !isFor(login, host)))
        return context.json({ ok: true })
      })
    },

    loginFor(context, body, address) {
      if (!isProven(context, body)) throw new Refusal('VAULT_PROOF', unproven.error)
      const host = textOf(body.host)
      const name = nameOf(context, body)
      const wanted = read(name).filter((login) => isSameSite(login.host, host))
      if (wanted.length === 0) throw new Refusal('NO_LOGIN', 'no login is saved for this site')
      const login = wanted.find((one) => isPageOf(one.host, address))
      if (!login) throw new Refusal('OTHER_SITE', 'the page that is open belongs to another site')
      const isSecure = address.startsWith('https:')
      if (login.isSecure && !isSecure)
        throw new Refusal('OTHER_SITE', 'the connection to this page is not encrypted, as it was before')
      if (isSecure && !login.isSecure)
        change.immediate(name, (logins) =>
          logins.map((one) => (one.host === login.host ? { ...one, isSecure: true } : one)),
        )
      return login
    },
  }
}

/** One that came with the request: the user has told it for this very site. */
export function loginTold(body: Record<string, unknown>, address: string): Login | null {
  const [host, password] = [textOf(body.host), cut(textOf(body.password), longest.password)]
  if (!password) return null
  if (!isPageOf(host, address)) throw new Refusal('OTHER_SITE', 'the page that is open belongs to another site')
  return { host, username: cut(textOf(body.username), longest.username), password }
}

const unproven = {
  ok: false,
  code: 'VAULT_PROOF',
  error: "this device couldn't prove that the vault is its own",
} as const

/** The device says who it is in the headers of its requests. */
function namesVault(context: Context, { vaultId, vaultSession }: Record<string, unknown>): boolean {
  const isId = (id: unknown) => typeof id === 'string' && /^[\w-]{16,64}$/.test(id)
  return isId(vaultId) && isId(vaultSession) && askerOf(context).install !== ''
}

const isFor = (login: Login, host: string) => isPageOf(login.host, `https://${host}`)

function whatIsWrong(host: string, username: unknown, password: unknown): string {
  if (!host) return 'a site is written as in shop.example'
  if (typeof password !== 'string' || !password) return 'there is no password'
  const isTooLong = password.length > longest.password || textOf(username).length > longest.username
  return isTooLong ? 'the user name or the password is too long' : ''
}
