import { beforeEach, expect, test, vi } from 'vitest'
import { closeTopLayer, raise } from '#kit/layers'

beforeEach(() => {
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
  from(box().querySelector('input')!)
  box().click()
  expect(leave).not.toHaveBeenCalled()
  from(box())
  box().click()
  expect(leave).toHaveBeenCalledOnce()
  lower()
})
