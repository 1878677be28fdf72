/*
 * Checks adding, correcting, removing and undoing glossary terms by calling `presses` directly
 * with the forms that `draw` has made. The outcome is read from `state.translationGlossary76`, and
 * a refused form must leave that list as it was.
 */
import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import { closed, draw, presses } from '#memory/facts/glossary-screen'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
})

test('a term needs both sides, stands there once, and comes back with Undo', () => {
  const main = document.createElement('main')
  paint(main, draw())
  const form = main.querySelector('form')!
  const [source, translated] = Array.from(form.querySelectorAll('input')) as [HTMLInputElement, HTMLInputElement]
  const add = (one: string, other: string) => {
    source.value = one
    translated.value = other
    presses.addTerm('', form)
  }
  add('Vexora', '')
  // The spaces around it are taken off, and both sides may be the same. The next one differs from
  // it in capitals alone, so it is refused.
  add(' Vexora ', 'Vexora')
  add('vexora', 'other')
  expect(state.translationGlossary76).toEqual([{ source: 'Vexora', translated: 'Vexora' }])
  presses.removeTerm('Vexora')
  expect(state.translationGlossary76).toEqual([])
  document.querySelector<HTMLElement>('#toastWrap132 > :last-child button')!.click()
  expect(state.translationGlossary76).toHaveLength(1)
})

test('a term can be corrected, but not into another one', () => {
  const main = document.createElement('main')
  state.translationGlossary76 = [
    { source: 'kettle', translated: 'Kesel' },
    { source: 'lake', translated: 'See' },
  ]
  // Has to come before the painting, since only the open term is drawn with a form.
  presses.openTerm('kettle')
  paint(main, draw())
  const form = main.querySelector<HTMLFormElement>('[data-submit="changeTerm"]')!
  const [source, translated] = Array.from(form.querySelectorAll('input')) as [HTMLInputElement, HTMLInputElement]
  translated.value = 'Kessel'
  source.value = 'Lake'
  presses.changeTerm('kettle', form)
  expect(state.translationGlossary76[0]).toEqual({ source: 'kettle', translated: 'Kesel' })
  source.value = 'kettle'
  // Its own name is no clash, because a term is compared with the others only. `Lake` failed above
  // against `lake`, and the new translation was then refused with it.
  presses.changeTerm('kettle', form)
  expect(state.translationGlossary76).toEqual([
    { source: 'kettle', translated: 'Kessel' },
    { source: 'lake', translated: 'See' },
  ])
  closed()
})
