import { scryptAsync } from '@noble/hashes/scrypt.js'
import { bytesToHex, hexToBytes, randomBytes } from '@noble/hashes/utils.js'
import { readDevice, removeDevice, writeDevice } from '#core/device-store'
import { guard } from '#core/guard'
import { byId, findId } from '#kit/page'
import { isRecord } from '#rules/record'
import { isDarkTheme, storedTheme76 } from '#settings/theme'

/**
 * Keeps the app closed on this device behind a PIN. It hides the page and encrypts nothing: whoever has forgotten the
 * PIN clears the app's data in the browser. No page takes this file in and the start removes the record, so that nobody
 * is locked out by a setting of old. A page that wants the lock calls `wireLock` in place of its start.
 */
export const VexoraAppLock101 = { KEY: 'vexora_app_lock_v1', isLocked, checkPin, setPin, removePin, unlock } as const

const key = VexoraAppLock101.KEY
/** About a fifth of a second for one try, and a day for all the PINs of six digits. */
const cost = { N: 2 ** 15, r: 8, p: 1, dkLen: 32 }

type Outcome = { ok: true } | { ok: false; error: string }
const refuse = (error: string): Outcome => ({ ok: false, error })

let isUnlocked = false

function storedHash(): string | null {
  return readDevice(key, (value) => {
    const hash = isRecord(value) && value.v === 1 ? value.hash : null
    return typeof hash === 'string' && hash ? hash : null
  })
}

function isLocked(): boolean {
  return storedHash() !== null
}

/** The salt goes before the print: the same PIN looks different on each device. */
async function hashOf(pin: string, salt: Uint8Array): Promise<string> {
  return `${bytesToHex(salt)}$${bytesToHex(await scryptAsync(pin, salt, cost))}`
}

async function setPin(pin: string): Promise<Outcome> {
  if (!/^[0-9]{4,8}$/.test(pin)) return refuse('Use 4 to 8 digits.')
  const hash = await guard('Setting the PIN', () => hashOf(pin, randomBytes(16)), null)
  if (!hash) return refuse('The lock could not be set just now. Try again.')
  return writeDevice(key, { v: 1, hash }) ? { ok: true } : refuse('The lock could not be saved on this device.')
}

/** Null when that can't be found out: the app then stays closed. */
async function checkPin(pin: string): Promise<boolean | null> {
  const hash = storedHash()
  if (hash === null) return true
  const [salt = ''] = hash.split('$')
  return guard('Checking the PIN', async () => (await hashOf(pin, hexToBytes(salt))) === hash, null)
}

async function tried(pin: string): Promise<Outcome> {
  const isRight = await checkPin(pin)
  if (isRight === null) return refuse('The lock could not be checked just now. Try again.')
  return isRight ? { ok: true } : refuse('That PIN is wrong.')
}

async function removePin(pin: string): Promise<Outcome> {
  const outcome = await tried(pin)
  if (outcome.ok) removeDevice(key)
  return outcome
}

/** Once for each load of the page: a second right PIN starts nothing again. */
async function unlock(pin: string, start: () => void): Promise<Outcome> {
  if (isUnlocked) return { ok: true }
  const outcome = await tried(pin)
  if (!outcome.ok || isUnlocked) return outcome
  isUnlocked = true
  byId('appLockOverlay101').hidden = true
  start()
  return outcome
}

/** Starts the app, or asks for the PIN first. A page without the place to ask opens as ever. */
export function wireLock(start: () => void): void {
  const overlay = findId('appLockOverlay101')
  if (!overlay || !isLocked()) return void start()
  const [field, message] = [byId<HTMLInputElement>('appLockPin101'), byId('appLockOverlayMsg101')]
  // The page puts on its own look only later.
  overlay.dataset.theme = isDarkTheme(storedTheme76()) ? 'dark' : 'light'
  overlay.hidden = false
  field.focus()
  byId('appLockForm101').addEventListener('submit', async (event) => {
    event.preventDefault()
    const outcome = await unlock(field.value, start)
    message.textContent = outcome.ok ? '' : outcome.error
    field.value = ''
    if (!outcome.ok) field.focus()
  })
}
