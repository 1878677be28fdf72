/*
 * Drives the settings screen for personas and tones through the page itself: fields are filled and
 * buttons clicked, then the drawn rows and `state` are read back. Before each test the state, page
 * and device are set up anew and the screen is opened, so that `add` and `rows` find their
 * elements. What the clicks leave in `state` is what `personaInstruction20` and
 * `toneInstruction20` turn into text.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#assistant/screens'
import { personaInstruction20, toneInstruction20 } from '#assistant/persona'
import { state } from '#core/state'
import { byId } from '#kit/page'
import { openSettingsScreen76, wireSettings } from '#settings/open-and-close'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

const typed = (id: string) => byId<HTMLInputElement>(id)
/**
 * Queried at each call, because a change may draw the rows again.
 */
const rows = () => Array.from(byId('personaList20').querySelectorAll<HTMLElement>('.row'))

function add(name: string, instruction = ''): void {
  typed('personaName20').value = name
  typed('personaInstr20').value = instruction
  byId('personaAdd20').click()
}

beforeEach(async () => {
  freshState()
  openPage()
  deviceWith()
  wireSettings()
  openSettingsScreen76('custom')
  // The screen is loaded at its first opening, which takes a while on a busy machine.
  await vi.waitFor(() => byId('personaList20'))
})

test('a persona is added, chosen and removed', async () => {
  // A name of blanks is refused: the instruction stays in its field, and the one persona from the
  // start remains alone.
  add(' ', 'Explain step by step')
  expect([typed('personaInstr20').value, state.personas20.length]).toEqual(['Explain step by step', 1])
  // Of 50 and 600 characters, 40 and 500 are kept.
  add(`${'n'.repeat(50)}`, 'x'.repeat(600))
  await vi.waitFor(() => expect(rows()).toHaveLength(2))
  expect(typed('personaName20').value).toBe('')
  expect(state.personas20[1]).toMatchObject({ name: 'n'.repeat(40), instruction: 'x'.repeat(500) })
  // Adding does not choose, so the default persona with its empty instruction is still in use.
  expect(personaInstruction20()).toBe('')
  rows()[1]!.click()
  await vi.waitFor(() => expect(rows()[1]!.textContent).toMatch(/✓ n+ x{79}…in use\s*$/))
  expect(personaInstruction20()).toBe('x'.repeat(500))
  byId('personaList20').querySelector<HTMLElement>('[aria-label^="Remove"]')!.click()
  // Confirming twice still leaves one row, and with the chosen persona gone the default one is in
  // use again.
  byId('confirmOk132').click()
  byId('confirmOk132').click()
  await vi.waitFor(() => expect(rows()).toHaveLength(1))
  expect([state.activePersona20, personaInstruction20()]).toEqual(['default', ''])
})

test('twelve are kept, and what was typed for one more stays', async () => {
  // One is there from the start, so P1 to P11 make twelve.
  for (let count = 1; count < 12; count += 1) add(`P${count}`)
  add('One more', 'Be brief')
  expect([state.personas20.length, typed('personaName20').value]).toEqual([12, 'One more'])
  expect(byId('notify20').textContent).toContain('You can keep 12 personas — remove one first.')
})

test('a tone says how to answer, and an unknown one nothing', async () => {
  // `as never` gets a tone past the type that is not in the table, which tests the fallback to an
  // empty text.
  state.tone20 = 'bossy' as never
  expect(toneInstruction20()).toBe('')
  byId('toneRow20').querySelector<HTMLElement>('[data-id="concise"]')!.click()
  expect(toneInstruction20()).toBe('Answer concisely — short replies, no extra words.')
})
