/*
 * Exercises the permissions screen together with the service pane and the single-permission view,
 * all of which read one permission store. Each test starts from stored rules and use counts, draws
 * a view into the page, calls its press or change handlers directly, then checks the redrawn text
 * or the stored state. Drawing comes before reading the DOM, since a handler by itself is not
 * expected to repaint.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import type { ScreenView } from '#kit/settings-table'
import { normPerms105, setPerm105 } from '#rules/records/item-rules'
import { schedulerMirrorWrite20 } from '#schedule/reminders-here'
import * as screen from '#settings/permissions-screen'
import * as detail from '#tools/permission-detail'
import { PERMS_KEY6, permsLoad6 } from '#tools/permission-store'
import { permAsk6 } from '#tools/permissions'
import * as services from '#tools/permissions-pane'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  document.body.innerHTML = '<main></main>'
  // Months count from zero, so 11 is December; the date is built in local time.
  const last = new Date(2026, 11, 3, 9, 5).getTime()
  const stored = {
    rules: { session84: 'always', e2b: 'never', 'vault:shop.example': 'never' },
    used: { session84: { count: 1, last }, e2b: { count: 4, last } },
  }
  localStorage.setItem(PERMS_KEY6, JSON.stringify(stored))
})

function shown(view: ScreenView, selector = '.row, .row-beside > .button'): string[] {
  const main = document.querySelector('main')!
  paint(main, view.draw())
  // Title and value are separate elements with no space between them in the text, hence
  // expectations such as "Chat shellAlways allow".
  return Array.from(main.querySelectorAll(selector), (one) => one.textContent!.replace(/\s+/g, ' ').trim())
}

test('every decision is in one list, and one that is taken back is asked about again', async () => {
  expect(await permAsk6('session84')).toBe(true)
  // The stored "never" for e2b is absent here: the row for all services follows directly after the
  // two decisions.
  expect(shown(screen).slice(0, 5)).toEqual([
    ...['Chat shellAlways allow', 'Ask me', 'shop.exampleNever allow', 'Ask me'],
    'Everything that has ever been allowed',
  ])
  screen.presses.askAgain('session84')
  expect(shown(screen)[0]).toBe('shop.exampleNever allow')
  // Not awaited, because with the rule gone the promise waits for an answer in the popup.
  void permAsk6('session84')
  await expect.poll(() => document.querySelector('#permPop6:not(.hidden)')).toBeTruthy()
})

test('a service tells how often it was used, and its rule can be changed unless it is fixed', () => {
  expect(shown(services)).toEqual(['Code runner Always allowed · used 4x', 'Chat shell Always allowed · used 1x'])
  detail.showTarget('session84')
  expect(shown(detail, '.setting-note')[0]).toMatch(/^Allowed and used 1 time, last on .*2026/)
  detail.presses.choose('never')
  expect(shown(detail)).toEqual(['Always allow›', 'Ask me›', '✓ Never allowin use'])
  detail.presses.choose('')
  expect(permsLoad6().rules.session84).toBeUndefined()
  detail.showTarget('e2b')
  // The stored rule for e2b is "never", yet the fixed permission wins and shows as allowed.
  expect(shown(detail, 'button, p').at(-1)).toBe(
    'Permission: Always allowed - this stays on, this cannot be changed for now',
  )
  detail.showTarget('vault')
  expect(shown(detail, 'p').at(-1)).toBe('Permission: decided per site — 1 site rule set below')
  detail.presses.askAgain('vault:shop.example')
  expect(shown(detail, 'p').at(-1)).toBe(
    'Permission: decided per site — no site rules yet; each site asks once, then remembers',
  )
})

test('defaults and rules of tasks are kept, and what is denied stops on the server too', async () => {
  const patch = vi.fn(async () => ({ ok: true as const }))
  late.schedulerPatch20 = patch
  // Both ids get a rule, but only "water plants" is then mirrored as a task, so "gone" must not be
  // drawn.
  for (const id of ['water plants', 'gone']) setPerm105(state.perms105, id, 'read', 'ask')
  schedulerMirrorWrite20([{ localId: 'water plants', text: 'Water the plants' }])
  shown(screen)
  expect(document.querySelector('[data-key="gone"]')).toBeNull()
  delete state.perms105.items.gone
  const field = document.querySelector<HTMLSelectElement>('[data-key="water plants"] [name="read"]')!
  expect(field.value).toBe('ask')
  await screen.changes.read('deny', field)
  expect(state.perms105.items).toEqual({ 'water plants': { read: 'deny', write: 'allow' } })
  await screen.changes.read('allow', field)
  await screen.changes.read('ask', field)
  // Three changes make two calls: deny disables the task, allow enables it again, and going from
  // allow to ask leaves the server alone.
  expect(patch.mock.calls).toEqual([
    ['water plants', { enabled: false }],
    ['water plants', { enabled: true }],
  ])
  screen.changes.training('on')
  // Normalising a copy shows that the choice survives that step.
  expect(normPerms105(structuredClone(state.perms105)).trainingOptOut).toBe(true)
  screen.presses.connectors('always')
  // Only connectors was pressed; web keeps "some", which the stored fixture never set.
  expect(permsLoad6().defaults).toEqual({ connectors: 'always', web: 'some' })
})
