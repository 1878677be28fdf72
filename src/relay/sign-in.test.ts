/*
 * Drives a sign-in from its start to the return from the provider, with the relay, the new window
 * and the timers replaced. Each request takes the next entry of `answers`, so a test queues them
 * in the order in which the code will ask. What the user would notice is collected from two
 * document events, in `notes` and `connected`. Between tabs the sign-in lives in localStorage, as
 * a pending record and a done record; the tests write or remove these by hand to play another tab.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useDeployment } from '#relay/deployment'
import { VexoraAuth, watchSignIns } from '#relay/sign-in'

const relay = 'https://relay.example'
const callback = `${location.origin}/mobile-auth/callback`
const account = { provider: 'google', email: 'a@b.example', name: 'Ada', service: 'gmail', serviceGranted: true }

let notes: string[]
let connected: Record<string, unknown>[]
let asked: { address: string; body: Record<string, string> }[]
/** What the relay says to the next requests; null is no answer. */
let answers: (object | null)[]

const hearNote = (event: Event) => notes.push((event as CustomEvent).detail.message)
const hearAccount = (event: Event) => connected.push((event as CustomEvent).detail)

beforeEach(() => {
  vi.useFakeTimers()
  notes = []
  connected = []
  asked = []
  answers = []
  document.addEventListener('vexora:auth-note', hearNote)
  document.addEventListener('vexora:account-connected', hearAccount)
  useDeployment({ relay, token: 't', origin: '', liveView: '' })
  // An object in place of a window keeps `launch` from taking a blocked popup for granted and
  // leading this page away with `location.assign`.
  vi.stubGlobal(
    'open',
    vi.fn(() => ({ opener: window })),
  )
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    asked.push({ address: address.replace(relay, ''), body: JSON.parse(body as string) })
    const answer = answers.shift()
    // Reached by a null entry and by an empty queue alike. The code under test turns the throw
    // into the error 'network'.
    if (!answer) throw new TypeError('no answer')
    return Response.json(answer)
  })
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  document.removeEventListener('vexora:auth-note', hearNote)
  document.removeEventListener('vexora:account-connected', hearAccount)
})

/**
 * Returns the state as it was sent, since it is random and the callback must repeat it. Each call
 * leaves one entry in `asked` and one consent note, which is why some tests empty `notes`
 * afterwards.
 */
async function start(provider = 'google', options = { service: 'gmail', scopeLevel: 'read' }): Promise<string> {
  answers.push({ ok: true, launch_url: 'https://relay.example/go', scopeText: ['see your name', 'read your mail'] })
  expect(await VexoraAuth.connectAccount(provider, options)).toEqual({ ok: true })
  return asked.at(-1)!.body.state!
}

test('a sign-in opens its provider, and only the relay’s word connects the account', async () => {
  localStorage.setItem('vexora_install_id', 'ins_1')
  const state = await start()
  // 32 random bytes make 44 base64 characters, of which the last is padding and is dropped: 43
  // remain.
  expect(state).toMatch(/^[\w-]{43}$/)
  expect(asked[0]).toEqual({
    address: '/api/auth/mobile/start',
    body: { provider: 'google', state, service: 'gmail', scopeLevel: 'read', installId: 'ins_1' },
  })
  expect(open).toHaveBeenCalledWith('https://relay.example/go', '_blank')
  expect(notes).toEqual([
    'Signing in to Gmail — Google will ask you to allow: see your name; read your mail. Vexora can only read what you allow here.',
  ])
  expect(connected).toEqual([])

  answers.push({ ok: true, account })
  expect(await VexoraAuth.handleCallback(`${callback}?state=${state}&handoff=h1`)).toEqual({ ok: true, account })
  expect(asked[1]).toEqual({ address: '/api/auth/mobile/complete', body: { handoff: 'h1', state } })
  // The relay's account names no scope level and no reason, so reading it fills in 'read' and an
  // empty text. `isHere` is added only on the way through the callback.
  expect(connected).toEqual([{ ...account, scopeLevel: 'read', reason: '', isHere: true }])

  // As the tab that began it does, which hears of it through the store.
  expect(VexoraAuth.checkAuthReturn76()).toBe(true)
  // Taking up the done record removes it, so the same sign-in isn't announced again at the next
  // look.
  expect(VexoraAuth.checkAuthReturn76()).toBe(false)
  expect(connected).toHaveLength(2)
  // Six minutes lie beyond the limit of five. The callback has cleared the timer, so the consent
  // note stays the only one.
  await vi.advanceTimersByTimeAsync(6 * 60_000)
  expect(notes).toHaveLength(1)
})

// The two codes for Google and Microsoft are looked up first, then the provider's own name. An
// unknown code at google finds neither, hence "This". An `ok` without a launch address counts as a
// failed start.
test.each([
  ['google', { error: 'google_not_configured' }, 'Google sign-in is not set up yet.'],
  ['google', { error: 'odd_not_configured' }, 'This sign-in is not set up yet.'],
  ['microsoft', { error: 'ms_not_configured' }, 'Microsoft sign-in is not set up yet.'],
  ['box', { error: 'box_not_configured' }, 'Box sign-in is not set up yet.'],
  ['box', { ok: true }, 'Sign-in could not start. Try again.'],
  ['box', null, 'Could not reach the sign-in service. Try again.'],
])('a start at %s that is answered with %o says why', async (provider, answer, note) => {
  answers.push(answer)
  const error = answer === null ? 'network' : 'error' in answer ? answer.error : 'start_failed'
  expect(await VexoraAuth.connectAccount(provider)).toEqual({ ok: false, error })
  expect(notes).toEqual([note])
  // The pending record is written before the relay is asked, so a failed start has to take it away
  // again.
  expect(localStorage.getItem('vexora_auth_pending_v1')).toBe(null)
})

// An undefined answer marks the cases that are settled before the relay is asked; null means that
// it was asked and didn't answer. The limit itself still passes, so 300,001 ms is the first age
// that is too old.
test.each([
  ['?state=wrong&handoff=h', 0, undefined, 'state_mismatch', 'That sign-in did not match this device. Try again.'],
  ['?state=STATE&handoff=h', 300_001, undefined, 'expired', 'That sign-in expired. Try again.'],
  ['?state=STATE&error=access_denied', 0, undefined, 'access_denied', 'Sign-in was not completed.'],
  ['?state=STATE', 0, undefined, 'missing_handoff', 'Sign-in was not completed.'],
  ['?state=STATE&handoff=h', 0, null, 'network', 'Could not finish sign-in. Try again.'],
  ['?state=STATE&handoff=h', 0, { ok: true }, 'complete_failed', 'Sign-in could not be finished. Try again.'],
  [
    '?state=STATE&handoff=h',
    0,
    { error: 'state_mismatch' },
    'state_mismatch',
    'That sign-in did not match this device — it could be a forged sign-in. Try again.',
  ],
])('a return with "%s" after %i ms, answered with %o, connects nothing', async (query, late, answer, error, note) => {
  const state = await start()
  notes = []
  // Moves the clock without running any timer, so it is the callback's own check of the age that
  // refuses, not the expiry timer.
  vi.setSystemTime(Date.now() + late)
  if (answer !== undefined) answers.push(answer)
  expect(await VexoraAuth.handleCallback(callback + query.replace('STATE', state))).toEqual({ ok: false, error })
  expect([notes, connected]).toEqual([[note], []])
  // One request is the start alone, two include the completion.
  expect(asked).toHaveLength(answer === undefined ? 1 : 2)
  expect(localStorage.getItem('vexora_auth_pending_v1')).toBe(null)
})

test('a strange address touches nothing', async () => {
  const state = await start()
  // The first has the right path on a foreign origin, the second the right origin and even the
  // right state on another path. Both are turned away before the pending record is read.
  for (const address of ['https://evil.example/mobile-auth/callback', `${location.origin}/?state=${state}`]) {
    expect(await VexoraAuth.handleCallback(address)).toEqual({ ok: false, error: 'bad_callback' })
  }
  // Providers are looked up in an array, so a name that every object inherits isn't taken for one.
  // The refusal comes before anything is stored, and the sign-in under way goes on.
  expect(await VexoraAuth.connectAccount('constructor')).toEqual({ ok: false, error: 'unsupported_provider' })
  expect(localStorage.getItem('vexora_auth_pending_v1')).toContain(state)
})

test('a sign-in that nobody finishes ends after five minutes, and the next one is not taken for an earlier one', async () => {
  // Left by an earlier sign-in and still fresh enough to be taken up. Starting a new one removes
  // it, so `watchSignIns` finds nothing to announce.
  localStorage.setItem('vexora_auth_done_v1', JSON.stringify({ ...account, at: Date.now() }))
  await start()
  watchSignIns()
  expect(connected).toEqual([])
  await vi.advanceTimersByTimeAsync(300_000)
  expect(notes.at(-1)).toBe('Sign-in expired — nothing arrived in 5 minutes. Try again.')
  // Stamped after the timers have advanced, so it is new again, and the focus listener takes it
  // up.
  localStorage.setItem('vexora_auth_done_v1', JSON.stringify({ ...account, at: Date.now() }))
  window.dispatchEvent(new Event('focus'))
  expect(connected).toHaveLength(1)
})

test('the tab that began a sign-in hears that it was refused in another one', async () => {
  watchSignIns()
  const key = 'vexora_auth_pending_v1'
  // A browser sends `storage` only to the other tabs, so the event is made by hand. It must carry
  // the old value, in which this tab looks for the state that it began.
  const endElsewhere = () => {
    const oldValue = localStorage.getItem(key)
    localStorage.removeItem(key)
    window.dispatchEvent(new StorageEvent('storage', { key, oldValue, newValue: null }))
  }
  await start()
  notes = []
  endElsewhere()
  await vi.advanceTimersByTimeAsync(1000)
  expect(notes).toEqual(['Sign-in was not completed.'])

  await start()
  notes = []
  endElsewhere()
  // A third tab has taken it out of the store already.
  const newValue = JSON.stringify({ ...account, at: Date.now() })
  // The account is read from the event, not from the store. It arrives within the second that the
  // refusal waits, and clears what this tab had begun, so no note follows.
  window.dispatchEvent(new StorageEvent('storage', { key: 'vexora_auth_done_v1', newValue }))
  await vi.advanceTimersByTimeAsync(1000)
  // Each call of `watchSignIns` adds a storage listener of its own, so after the test before this
  // one the event is heard twice. An exact count would depend on which tests have run.
  expect([notes, connected.length > 0]).toEqual([[], true])
})
