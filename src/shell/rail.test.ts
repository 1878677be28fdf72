/*
 * Checks that hiding, showing and moving a section reaches both bars after a paint, and that a
 * right click on a section asks for the arrangement screen. The bars are wired after the page is
 * opened, since the wiring looks up their elements at once.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#memory/screens'
import '#library/screens'
import '#settings/screens'
import { late } from '#core/late'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { byId } from '#kit/page'
import { wireRail } from '#shell/rail'
import { changes, presses } from '#shell/sections-screen'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
  wireRail()
})

const shown = (bar: string) =>
  Array.from(
    byId(bar).querySelectorAll<HTMLElement>('button:not([hidden])'),
    ({ dataset }) => Object.values(dataset)[0],
  )

test('both bars lead to what the user has put there, in that order', () => {
  expect(shown('phoneNav175')).toEqual(['chat', 'feed', 'ideas', 'goals', 'library'])
  // An empty value switches a section off, any other text switches it on.
  changes.feed!('')
  changes.status!('on')
  presses.up('library')
  paintNow()
  const sections = ['ideas', 'library', 'goals', 'status']
  expect(shown('phoneNav175')).toEqual(['chat', ...sections])
  // Search stays right behind the chat here, so the four sections begin at the third place.
  expect(shown('rail173').slice(0, 7)).toEqual(['chat', 'search', ...sections, 'more'])
  expect(state.nav105.hidden).toEqual(['feed'])
})

test('a section leads to where all are arranged, with the other button of the mouse', () => {
  late.openSettingsScreen76 = vi.fn()
  const press = (key: string) =>
    byId('rail173')
      .querySelector(`[data-rail173="${key}"]`)!
      .dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  // dispatchEvent answers false once preventDefault was called, which happens for sections alone.
  expect([press('search'), press('feed')]).toEqual([true, false])
  expect(vi.mocked(late.openSettingsScreen76).mock.calls).toEqual([['settings-sections']])
})
