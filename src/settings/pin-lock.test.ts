import { beforeEach, expect, test, vi } from 'vitest'
import { readDeviceText, writeDevice } from '#core/device-store'
import { html, paint } from '#kit/markup'
import { deviceWith } from '../../tests/support/device'

/** What makes guessing slow would make the tests slow. */
vi.mock('@noble/hashes/scrypt.js', async (original) => {
  const { scryptAsync } = await original<typeof import('@noble/hashes/scrypt.js')>()
  return {
    scryptAsync: (...[pin, salt, cost]: Parameters<typeof scryptAsync>) => scryptAsync(pin, salt, { ...cost, N: 16 }),
  }
})

let lock: typeof import('#settings/pin-lock')

beforeEach(async () => {
  vi.resetModules()
  localStorage.clear()
  deviceWith()
  document.body.innerHTML = ''
  lock = await import('#settings/pin-lock')
})

const key = 'vexora_app_lock_v1'

test('only a right PIN opens or removes the lock, and the store never holds it', async () => {
  const { setPin, checkPin, removePin, isLocked } = lock.VexoraAppLock101
  for (const pin of ['123', '123456789', '12a4', '１２３４']) {
    expect(await setPin(pin)).toEqual({ ok: false, error: 'Use 4 to 8 digits.' })
  }
  expect(await setPin('0000')).toEqual({ ok: true })
  const first = readDeviceText(key)
  await setPin('0000')
  expect([first?.includes('0000$'), readDeviceText(key) === first]).toEqual([false, false])
  expect([await checkPin('0000'), await checkPin('0001')]).toEqual([true, false])
  expect(await removePin('0001')).toEqual({ ok: false, error: 'That PIN is wrong.' })
  expect([await removePin('0000'), isLocked()]).toEqual([{ ok: true }, false])
})

test.each([{ v: 2, hash: 'x' }, { v: 1, hash: '' }, 'x'])('%j is no lock', (record) => {
  writeDevice(key, record)
  const start = vi.fn()
  lock.wireLock(start)
  expect([lock.VexoraAppLock101.isLocked(), start.mock.calls.length]).toEqual([false, 1])
})

test('a record that nobody can check keeps the app closed', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  writeDevice(key, { v: 1, hash: 'no salt' })
  expect(await lock.VexoraAppLock101.checkPin('1234')).toBeNull()
})

test('the app starts once, behind the right PIN', async () => {
  paint(
    document.body,
    html`<div id="appLockOverlay101" hidden><form id="appLockForm101"><input id="appLockPin101" /><p id="appLockOverlayMsg101"></p></form></div>`,
  )
  await lock.VexoraAppLock101.setPin('2468')
  const start = vi.fn()
  lock.wireLock(start)
  const [overlay, field, message] = ['appLockOverlay101', 'appLockPin101', 'appLockOverlayMsg101'].map(
    (id) => document.getElementById(id) as HTMLInputElement,
  )
  const enter = async (pin: string) => {
    field!.value = pin
    document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))
    await vi.waitFor(() => expect(field!.value).toBe(''))
  }
  await enter('1111')
  expect([message!.textContent, overlay!.hidden, start.mock.calls.length]).toEqual(['That PIN is wrong.', false, 0])
  await enter('2468')
  await enter('2468')
  expect([message!.textContent, overlay!.hidden, start.mock.calls.length]).toEqual(['', true, 1])
})
