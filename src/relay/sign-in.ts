import { readDevice, readDeviceText, removeDevice, writeDevice } from '#core/device-store'
import { count, flag, isRecord, type Reader, shape, text } from '#core/readers'
import { whenBack } from '#core/user-is-back'
import { withTimeout } from '#relay/deadline'
import { APP_ORIGIN, RELAY65 } from '#relay/deployment'
import { connInstallHeaders64 } from '#relay/device-secret'
import { relayHeaders65 } from '#relay/headers'
import { consentText125 } from '#rules/records/consent'
import { safely } from '#rules/text'

/** The account as the relay has confirmed it. */
export interface Account {
  provider: string
  email: string
  name: string
  /** The connector's service that was asked for; empty for the account alone. */
  service: string
  scopeLevel: string
  /** False when the provider has skipped the question for the service. */
  serviceGranted?: boolean
  reason: string
  /** Its provider has led back to this page, so the user is looking at it. Other tabs hear of it as well. */
  isHere?: boolean
}

export interface SignInOptions {
  service?: string
  scopeLevel?: string
  /** What the user knows the service by. */
  name?: string
}

export type Started = { ok: true } | { ok: false; error: string }
export type Finished = { ok: true; account: Record<string, unknown> } | { ok: false; error: string }

interface Pending {
  provider: string
  state: string
  service: string
  scopeLevel: 'read' | 'write'
  createdAt: number
}

declare global {
  interface Window {
    __mauthTimer132?: ReturnType<typeof setTimeout>
  }
}

const names: Readonly<Record<string, string>> = {
  box: 'Box',
  dropbox: 'Dropbox',
  canva: 'Canva',
  gumroad: 'Gumroad',
  gusto: 'Gusto',
  hootsuite: 'Hootsuite',
  github: 'GitHub',
}
const providers = ['google', 'microsoft', ...Object.keys(names)]
const services: Readonly<Record<string, string>> = { gmail: 'Gmail', gcal: 'Google Calendar', gdrive: 'Google Drive' }

const pendingKey = 'vexora_auth_pending_v1'
const doneKey = 'vexora_auth_done_v1'
const callbackPath = '/mobile-auth/callback'
const lastsMs = 5 * 60_000
const answerMs = 15_000

/**
 * Begins a sign-in at a provider, in a browser window of its own: the app never sees a password or a token. What comes
 * of it arrives through the callback address, maybe in another tab.
 */
async function connectAccount(provider: string, options: SignInOptions = {}): Promise<Started> {
  if (!providers.includes(provider)) return { ok: false, error: 'unsupported_provider' }
  removeDevice(doneKey)
  const pending: Pending = {
    provider,
    state: newState125(),
    service: text(options.service) ?? '',
    scopeLevel: options.scopeLevel === 'write' ? 'write' : 'read',
    createdAt: Date.now(),
  }
  writeDevice(pendingKey, pending)
  const { state, service, scopeLevel } = pending
  const installId = readDeviceText('vexora_install_id')
  const order = { provider, state, ...(service && { service, scopeLevel }), ...(installId && { installId }) }
  const answer = await ask(provider, 'start', order)
  if (!answer) return fail('network', 'Could not reach the sign-in service. Try again.')
  const { ok, launch_url: address, error, scopeText } = answer
  if (ok !== true || typeof address !== 'string' || !address) {
    const code = text(error) || 'start_failed'
    return fail(code, whyNotStarted(provider, code))
  }
  if (Array.isArray(scopeText) && scopeText.length > 0) note(consent(pending, scopeText.map(String), options.name))
  launch(address)
  begun = state
  expireLater(state)
  return { ok: true }
}

/** Finishes a sign-in with the address that its provider has led back to. */
async function handleCallback(address: string): Promise<Finished> {
  if (!URL.canParse(address, location.href)) return { ok: false, error: 'bad_url' }
  const { origin, pathname, searchParams } = new URL(address, location.href)
  if (origin !== APP_ORIGIN || pathname !== callbackPath) return { ok: false, error: 'bad_callback' }
  clearTimeout(window.__mauthTimer132)
  const pending = readDevice(pendingKey, readPending)
  const state = searchParams.get('state')
  const handoff = searchParams.get('handoff')
  const refusal = searchParams.get('error')
  if (!pending || pending.state !== state) {
    return fail('state_mismatch', 'That sign-in did not match this device. Try again.')
  }
  if (Date.now() - pending.createdAt > lastsMs) return fail('expired', 'That sign-in expired. Try again.')
  if (refusal || !handoff) return fail(refusal || 'missing_handoff', 'Sign-in was not completed.')

  const answer = await ask(pending.provider, 'complete', { handoff, state })
  if (!answer) return fail('network', 'Could not finish sign-in. Try again.')
  const { ok, account, error } = answer
  if (ok !== true || !isRecord(account)) {
    if (error !== 'state_mismatch') {
      return fail(text(error) || 'complete_failed', 'Sign-in could not be finished. Try again.')
    }
    return fail(error, 'That sign-in did not match this device — it could be a forged sign-in. Try again.')
  }
  removeDevice(pendingKey)
  const confirmed = readAccount(account)
  announce({ ...confirmed, isHere: true })
  writeDevice(doneKey, { ...confirmed, at: Date.now() })
  return { ok: true, account }
}

/** The sign-in that this tab has begun and heard nothing of yet. */
let begun = ''
/** By then another tab that has finished it well has said so. */
const untilToldMs = 1000

/** The user may have refused in the other tab, which alone has been told: here it would seem to go on. */
function hearOfRefusal({ oldValue, newValue }: StorageEvent): void {
  if (newValue !== null || !begun || !oldValue?.includes(begun)) return
  const state = begun
  setTimeout(() => {
    if (begun !== state) return
    begun = ''
    clearTimeout(window.__mauthTimer132)
    note('Sign-in was not completed.')
  }, untilToldMs)
}

/** Takes up a sign-in that has ended in another tab. */
function checkAuthReturn76(): boolean {
  return takeUp(readDevice(doneKey, (value) => value))
}

function takeUp(done: unknown): boolean {
  if (!isRecord(done) || !providers.includes(String(done.provider))) return false
  removeDevice(doneKey)
  if (Date.now() - (count(done.at) ?? 0) > lastsMs) return false
  clearTimeout(window.__mauthTimer132)
  begun = ''
  announce(readAccount(done))
  return true
}

/** What proves that an answer belongs to this device's own question. */
function newState125(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(32))
  return btoa(String.fromCharCode(...bytes)).replace(/[+/=]/g, (sign) => ({ '+': '-', '/': '_' })[sign] ?? '')
}

const auth = { connectAccount, handleCallback, checkAuthReturn76, newState125 }

/** Under this name also the Android app finds it. */
export const VexoraAuth: typeof auth = auth

/** Follows sign-ins of other tabs, and ends the one whose callback address has opened this page. */
export function watchSignIns(): void {
  checkAuthReturn76()
  window.addEventListener('focus', checkAuthReturn76)
  window.addEventListener('storage', (event) => {
    // Every tab hears it, and a quicker one may have removed it from the store.
    if (event.key === doneKey && event.newValue) takeUp(safely<unknown>(() => JSON.parse(event.newValue!), null))
    if (event.key === pendingKey) hearOfRefusal(event)
  })
  whenBack(checkAuthReturn76)
  if (location.origin !== APP_ORIGIN || location.pathname !== callbackPath) return
  void handleCallback(location.href)
  // The address works once, so a reload must not try it again.
  history.replaceState(null, '', '/')
}

/** The relay's JSON, empty when it has sent none. Null when it can't be reached. */
async function ask(
  provider: string,
  step: 'start' | 'complete',
  body: object,
): Promise<Record<string, unknown> | null> {
  const controller = new AbortController()
  const route = provider === 'google' ? 'mobile' : 'oauth'
  const exchange = async () => {
    const response = await fetch(`${RELAY65}/api/auth/${route}/${step}`, {
      method: 'POST',
      headers: relayHeaders65({ 'Content-Type': 'application/json', ...connInstallHeaders64() }),
      body: JSON.stringify(body),
      signal: controller.signal,
      ...(step === 'complete' && { credentials: 'include' }),
    })
    const answer: unknown = await response.json().catch(() => null)
    return isRecord(answer) ? { ...answer, ok: response.ok && answer.ok } : {}
  }
  return withTimeout(exchange(), answerMs, controller).catch(() => null)
}

/** Also where a browser keeps the new window back, since seconds have passed since the press. */
function launch(address: string): void {
  if (window.VexoraAndroid?.openExternalAuth) {
    window.VexoraAndroid.openExternalAuth(address)
    return
  }
  const opened = window.open(address, '_blank')
  if (opened) opened.opener = null
  else location.assign(address)
}

function expireLater(state: string): void {
  clearTimeout(window.__mauthTimer132)
  window.__mauthTimer132 = setTimeout(() => {
    // The answer may have been taken in another tab, which has then said what came of it.
    if (readDevice(pendingKey, readPending)?.state !== state) return
    fail('expired', 'Sign-in expired — nothing arrived in 5 minutes. Try again.')
  }, lastsMs)
}

function fail(error: string, message: string): { ok: false; error: string } {
  removeDevice(pendingKey)
  note(message)
  return { ok: false, error }
}

function whyNotStarted(provider: string, code: string): string {
  if (!code.endsWith('_not_configured')) return 'Sign-in could not start. Try again.'
  const known = { google_not_configured: 'Google', ms_not_configured: 'Microsoft' }[code]
  return `${known ?? names[provider] ?? 'This'} sign-in is not set up yet.`
}

function consent({ provider, service }: Pending, permissions: string[], name = services[service]): string {
  const asks = names[provider] ?? (provider === 'microsoft' ? 'Microsoft' : 'Google')
  return consentText125(name ?? (service || provider), permissions, asks)
}

function announce(detail: Account): void {
  document.dispatchEvent(new CustomEvent('vexora:account-connected', { detail }))
}

function note(message: string): void {
  document.dispatchEvent(new CustomEvent('vexora:auth-note', { detail: { message } }))
}

function readAccount(account: Record<string, unknown>): Account {
  const { provider, email, name, service, scopeLevel, serviceGranted, reason } = account
  return {
    provider: text(provider) ?? '',
    email: text(email) ?? '',
    name: text(name) ?? '',
    service: text(service) ?? '',
    scopeLevel: text(scopeLevel) || 'read',
    ...(flag(serviceGranted) !== undefined && { serviceGranted: flag(serviceGranted) }),
    reason: text(reason) ?? '',
  }
}

const readPending: Reader<Pending> = (value) => {
  const pending = readFields(value)
  return pending && providers.includes(pending.provider) && pending.state ? pending : undefined
}

const readFields = shape((): Pending => ({ provider: '', state: '', service: '', scopeLevel: 'read', createdAt: 0 }))
