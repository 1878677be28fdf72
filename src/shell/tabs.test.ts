/*
 * Checks the arrangement of the tabs, first as plain functions from a stored value to a new one,
 * then through the strip on a page. The last test goes the whole way: sections gain screens, the
 * strip appears, and a menu entry changes the state and the strip.
 */
import { expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'
import { openTab105 } from '#shell/sections'
import { hideTab105, moveTab105, normNav105, renderStrip105, showTab105, visibleTabs105, wireTabs } from '#shell/tabs'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

const all = ['chat', 'feed', 'goals', 'library', 'ideas', 'status']

// In the second row the unknown `x`, the repeated `feed` and the number go, and Chat can't be
// hidden. In the last row the sections that were not named follow in their usual order.
test.each([
  [null, all, []],
  [{ order: ['feed', 'chat', 'x', 'feed'], hidden: ['chat', 'ideas', 'ideas', 7] }, all, ['ideas']],
  [{ order: 'x', hidden: { a: 1 } }, all, []],
  [{ order: ['status'] }, ['chat', 'status', 'feed', 'goals', 'library', 'ideas'], []],
])('%j is put right', (store, order, hidden) => {
  expect(normNav105(store)).toEqual({ order, hidden })
})

test('a tab changes places with its neighbour, and Chat stays first', () => {
  expect(moveTab105(null, 'goals', -1).order.slice(0, 3)).toEqual(['chat', 'goals', 'feed'])
  // None of these may move: Feed would take Chat's place, Chat is fixed, Status is already last
  // and `x` is unknown.
  for (const [tab, direction] of [
    ['feed', -1],
    ['chat', 1],
    ['chat', -1],
    ['status', 1],
    ['x', 1],
  ] as const) {
    expect(moveTab105(null, tab, direction).order).toEqual(all)
  }
  const hidden = hideTab105(hideTab105(null, 'feed'), 'chat')
  expect(visibleTabs105(hidden)).toEqual(['chat', 'goals', 'library', 'ideas', 'status'])
  expect(visibleTabs105(showTab105(hidden, 'feed'))).toEqual(all)
})

test('a section shows as soon as Settings have its screen', () => {
  freshState()
  openPage()
  wireTabs()
  const strip = document.getElementById('navTabs105')!
  const shown = () => Array.from(strip.children, (tab) => tab.textContent).join(' ')
  renderStrip105()
  // With no screens added, Chat stands alone: the strip hides and Goals can't be opened.
  expect([strip.classList.contains('hidden'), openTab105('goals')]).toEqual([true, false])
  for (const id of ['settings-goals104', 'settings-ideas105'])
    addSettings({ id, title: id, icon: 'goals', load: vi.fn() })
  late.openSettingsScreen76 = vi.fn()
  renderStrip105()
  expect(shown()).toBe('Chat Goals Ideas +')
  strip.querySelector<HTMLElement>('[data-tab105="goals"]')!.click()
  expect(late.openSettingsScreen76).toHaveBeenCalledWith('settings-goals104')
  strip.querySelector('[data-tab105="ideas"]')!.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }))
  document.querySelector<HTMLElement>('#navManage105 [data-entry="Remove tab"]')!.click()
  // The strip is drawn by a function registered with `shows`; this runs it without waiting for the
  // next painting.
  paintNow()
  expect([shown(), state.nav105.hidden]).toEqual(['Chat Goals +', ['ideas']])
})
