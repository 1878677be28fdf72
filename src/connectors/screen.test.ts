/*
 * Checks that the rows of the connector screen, their order and its notes follow from the stored
 * records, the server's reported health, the search and the tab. A test changes one of these, and
 * the helpers then paint the whole screen into the page and read the buttons back. Presses and
 * inputs are called as functions, without events of the page. The screen keeps its search and view
 * in module variables, so these are set back before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { changeConnector, connectorRecord, keepCustomConnectors } from '#connectors/records'
import { draw, inputs, opened, presses } from '#connectors/screen'
import { connectorView } from '#connectors/screen-state'
import { writeDevice } from '#core/device-store'
import { late } from '#core/late'
import { paint } from '#kit/markup'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { freshState } from '../../tests/support/fresh-state'

// Vitest lifts this above the imports, so the screen gets the stub, and opened() starts no real
// check of the sign-ins.
vi.mock('#connectors/check-and-sign-out', () => ({ connRevalidateAll66: vi.fn() }))

beforeEach(() => {
  freshState()
  localStorage.clear()
  document.body.innerHTML = '<main></main>'
  Object.assign(connectorView, { tab: 'available', note: '' })
  // The search text lies in a variable inside the screen's module, which can be emptied only
  // through its input.
  inputs.search('')
  late.openConnDetail64 = vi.fn()
})

const show = () => paint(document.querySelector('main')!, draw())
/**
 * It paints before it looks, so a test can change a record and read the row at once. A row that
 * isn't listed comes back as null, whatever the type says.
 */
const row = (id: string) => {
  show()
  return document.querySelector<HTMLButtonElement>(`[data-press=open][data-id="${id}"]`)!
}
/**
 * The template's line breaks and indents end up in the text, so runs of white space are made one
 * space.
 */
const words = (id: string) => row(id).textContent.replace(/\s+/g, ' ').trim()
const names = () => {
  show()
  return Array.from(document.querySelectorAll<HTMLElement>('[data-press=open]'), ({ dataset }) => dataset.id)
}
/**
 * This one doesn't paint. In the pairs below names() stands first in the list, and so has drawn
 * the screen by the time this reads it.
 */
const empty = () => document.getElementById('connectorEmpty')?.textContent

// A connected row drops its description, while one that needs attention keeps it. The two with a
// key have no state of their own, so their status comes from the proof of the key and the press
// still says “Connect”.
test.each([
  [{}, 'Gmail Find, read and send your mail Connect'],
  [{ state: 'pending' }, 'Gmail Find, read and send your mail Continue'],
  [{ state: 'connected' }, 'Gmail Connected View'],
  [{ state: 'attention' }, 'Gmail Needs attention Find, read and send your mail Reconnect'],
  [
    { keyFingerprint: 'x1', keyProof: 'unproven' },
    'Gmail Saved — not yet verified Find, read and send your mail Connect',
  ],
  [{ keyFingerprint: 'x1', keyProof: 'not-accepted' }, 'Gmail Key not accepted Find, read and send your mail Connect'],
] as const)('a row with %j says how it stands and what a press does', (fields, text) => {
  changeConnector('gmail', fields)
  expect(words('gmail')).toBe(text)
})

test('what can’t be connected can’t be pressed, except one of the user’s own', () => {
  keepCustomConnectors([
    { id: 'custom-1', name: 'House', url: 'https://mcp.example', authMode: 'none', desc: '', perms: [] },
  ])
  // The limit of this service is the same sentence as the row's own closing words, so it is
  // expected once and not twice.
  expect([row('stripe').disabled, words('stripe')]).toEqual([
    true,
    'Stripe Payments and invoices Not available in Vexora yet',
  ])
  // For a server of the user's own the two sentences differ, and both are shown. Its button stays
  // enabled because a press opens the details.
  expect(words('custom-1')).toBe('House Vexora does not talk to this server yet. Not available in Vexora yet')
  expect(row('custom-1').disabled).toBe(false)
  presses.open('custom-1')
  expect(late.openConnDetail64).toHaveBeenCalledWith('custom-1')
})

test('the search and the tab both choose, and say when nothing is left', () => {
  changeConnector('gcal', { state: 'attention' })
  // Trimmed and in lower case this is “google c”, which both names contain.
  inputs.search(' GOOGLE c')
  expect(names()).toEqual(['gcal', 'gcontacts'])
  // A service that needs attention counts as connected, so it stays under this tab.
  presses.tab('connected')
  expect(names()).toEqual(['gcal'])
  inputs.search('mail')
  expect([names(), empty()]).toEqual([[], 'Nothing connected yet.Connect one from the Available list.'])
  // An unknown tab falls back to “available”, which is why the other pair of sentences is expected
  // next.
  presses.tab('elsewhere')
  inputs.search('no such thing')
  expect([names(), empty()]).toEqual([[], 'No services match your search.Try a different name.'])
})

test('what only its user has to set up stands first, and the rest says what is missing', () => {
  fleet.health[RELAY65] = { ok: true, signIns: ['google'] }
  expect(names().indexOf('gmail')).toBe(0)
  expect(words('dropbox')).toMatch(/Needs setting up$/)
  // Without the sign-in of its provider the service is no longer ready and falls behind one that
  // is.
  fleet.health[RELAY65] = { ok: true, signIns: [] }
  expect(words('gmail')).toMatch(/Needs setting up$/)
  expect(names().indexOf('notion')).toBeLessThan(names().indexOf('gmail'))
  delete fleet.health[RELAY65]
})

test('what works with the key of the server is connected as soon as the server has one', () => {
  fleet.health[RELAY65] = { ok: true, outside: { firecrawl: false } }
  expect(words('firecrawl')).toMatch(/Needs setting up$/)
  fleet.health[RELAY65] = { ok: true, outside: { firecrawl: true } }
  expect(words('firecrawl')).toMatch(/Connected.*View$/s)
  // No record was changed here: the server's key alone puts the service under this tab.
  presses.tab('connected')
  expect(names()).toEqual(['firecrawl'])
  delete fleet.health[RELAY65]
})

test('a row that waits can be cancelled', () => {
  changeConnector('gmail', { state: 'pending' })
  expect(row('gmail').nextElementSibling!.textContent).toBe('Cancel')
  presses.cancel('gmail')
  expect(connectorRecord('gmail')).toBe(undefined)
})

test('what a reset could not sign out is said once', () => {
  writeDevice('vexora_reset_stuck64', ['Gmail', 'Google Drive'])
  // The first call takes the names out of the device's store. The second finds none and must leave
  // the note standing.
  opened()
  opened()
  show()
  expect(document.getElementById('connNote76')!.textContent).toBe(
    'Reset could not sign out of Gmail, Google Drive — they stay signed in at Google. Connect again to link a fresh sign-in.',
  )
  expect(localStorage.getItem('vexora_reset_stuck64')).toBe(null)
})
