/*
 * Raises layers over a small page and checks where the focus, the keys and the presses go, and
 * which parts can still be read out. The stack of layers belongs to the module and outlasts a
 * test, so it is emptied before the page is built anew. The first cover of the page waits for
 * `whenShown`, which is why the last test awaits that before it looks.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { closeTopLayer, raise } from '#kit/layers'
import { whenShown } from '#kit/page'

beforeEach(() => {
  // A layer without `close` has to be lowered by its own test: `closeTopLayer` answers true as
  // long as one lies there, so this would never end.
  while (closeTopLayer());
  document.body.innerHTML = `<button id="opener"></button><p tabindex="-1" id="elsewhere"></p>
    <div class="backdrop"><input><button tabindex="-1"></button></div>`
  byId('opener').focus()
})

const byId = (id: string) => document.getElementById(id)!
const box = () => document.querySelector<HTMLElement>('.backdrop')!

test('the focus goes back, unless it has gone elsewhere', () => {
  let lower = raise(box(), { close: () => lower() })
  closeTopLayer()
  expect(document.activeElement?.id).toBe('opener')
  lower = raise(box(), { close: () => lower() })
  // Outside of the box now, so `isLeftBehind` is false and the opener doesn't get the focus again.
  byId('elsewhere').focus()
  closeTopLayer()
  expect(document.activeElement?.id).toBe('elsewhere')
})

test('Back of a browser on a phone closes it', () => {
  const watchers: { onclose?: () => void; destroy: () => void }[] = []
  const destroy = vi.fn()
  vi.stubGlobal('CloseWatcher', function (this: (typeof watchers)[0]) {
    this.destroy = destroy
    watchers.push(this)
  })
  const close = vi.fn()
  const lower = raise(box(), { close })
  // `close` is only a mock here and lowers nothing; it is `lower` that destroys the watcher.
  watchers[0]!.onclose!()
  lower()
  expect([close.mock.calls.length, destroy.mock.calls.length]).toEqual([1, 1])
  vi.unstubAllGlobals()
})

test('a selection that ends beside the dialog is no press there', () => {
  const leave = vi.fn()
  box().addEventListener('click', ({ target }) => target === box() && leave())
  const lower = raise(box(), { close: () => lower() })
  const from = (element: Element) => element.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  // Pressed in the input but let go on the backdrop: the two targets differ, so the click stops at
  // the window.
  from(box().querySelector('input')!)
  box().click()
  expect(leave).not.toHaveBeenCalled()
  from(box())
  box().click()
  expect(leave).toHaveBeenCalledOnce()
  lower()
})

test('Tab goes round through what is in view, and through what stays in use beside it', () => {
  box().innerHTML =
    '<button id="hidden"></button><button id="first"></button><button id="last"></button><button id="unseen"></button>'
  for (const id of ['hidden', 'unseen']) byId(id).checkVisibility = () => false
  const tab = (shiftKey = false) => {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true }))
    return document.activeElement!.id
  }
  let lower = raise(box())
  byId('last').focus()
  expect([tab(), tab(true)]).toEqual(['first', 'last'])
  lower()
  byId('elsewhere').innerHTML = '<button id="other"></button>'
  lower = raise(box(), { beside: [byId('elsewhere')] })
  byId('last').focus()
  // Two parts, the box and what is beside it: backwards from `first`, place 0 - 1 gives `at(-1)`,
  // the other part, and its last control.
  expect([tab(), tab(), tab(true), tab(true)]).toEqual(['other', 'first', 'other', 'last'])
  lower()
})

test('what is covered is neither read out nor used, but for what stays in use beside it', async () => {
  document.body.innerHTML = `<div id="app"><nav id="rail"></nav><aside id="list"></aside>
    <main id="main"><h1 id="name">Vexora</h1><p id="chat"></p><div id="bar"></div></main></div><div id="screen"></div><div id="menu" role="menu"></div>`
  const heard = () =>
    Array.from(document.querySelectorAll<HTMLElement>('[id]')).flatMap((one) => (one.inert ? [] : one.id))
  const all = heard()
  const lower = raise(byId('screen'), { beside: [byId('rail'), byId('bar')] })
  await whenShown()
  expect(heard()).toEqual(['app', 'rail', 'main', 'name', 'bar', 'screen', 'menu'])
  // A menu leaves the topmost dialog what it was, so the same parts stay covered.
  raise(byId('menu'))()
  expect(heard()).toEqual(['app', 'rail', 'main', 'name', 'bar', 'screen', 'menu'])
  lower()
  raise(byId('menu'))
  await whenShown()
  expect(heard()).toEqual(all)
  const lowerAll = raise(byId('screen'))
  await whenShown()
  expect(heard()).toEqual(['app', 'main', 'name', 'screen', 'menu'])
  lowerAll()
  // Lowered before the page was covered: the cover that comes later finds only the menu, and
  // covers nothing.
  raise(byId('screen'))()
  await whenShown()
  expect(heard()).toEqual(all)
})
