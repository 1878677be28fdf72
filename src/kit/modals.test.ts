/*
 * Opens dialogs on a small page and checks where they stand, where the focus goes and which reason
 * `onClose` hears. The open dialog is kept in the module, not in the page, so whatever a test left
 * open is closed before the markup is replaced. Keys are sent to what has the focus, and the
 * layer's listener on the window hears them first.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { closeModal177, currentModal177, isModalOpen177, openModal177 } from '#kit/modals'

beforeEach(() => {
  closeModal177()
  document.body.innerHTML = `
    <button id="opener"></button>
    <main><div id="first"><button id="a"></button><input class="hidden"><button id="b" disabled></button><a id="c" href="#"></a></div><hr></main>
    <div id="second"><p></p></div>`
  byId('opener').focus()
})

const byId = (id: string) => document.getElementById(id)!
const focused = () => document.activeElement?.id

/**
 * Cancelable, or `defaultPrevented` would stay false whatever the listener does.
 */
function press(key: string, shiftKey = false): KeyboardEvent {
  const event = new KeyboardEvent('keydown', { key, shiftKey, bubbles: true, cancelable: true })
  document.activeElement!.dispatchEvent(event)
  return event
}

describe('an open dialog', () => {
  test('lies above the page, and goes back to its place with the focus and the scrolling', () => {
    document.body.style.overflow = 'scroll'
    const onClose = vi.fn()
    expect(openModal177(byId('first'), { onClose })).toBe(true)
    expect(byId('first').parentElement).toBe(document.body.lastElementChild)
    expect([document.body.style.overflow, focused(), currentModal177()?.id]).toEqual(['hidden', 'a', 'first'])

    expect(closeModal177(byId('second'))).toBe(false)
    expect(closeModal177(byId('first'))).toBe(true)
    expect(byId('first').nextElementSibling?.tagName).toBe('HR')
    expect([document.body.style.overflow, focused(), isModalOpen177()]).toEqual(['scroll', 'opener', false])
    expect(onClose.mock.calls).toEqual([['close']])
  })

  test('keeps Tab inside, past what is hidden or disabled', () => {
    openModal177(byId('first'))
    // Backwards from `a` to `c`: the input is hidden and `b` disabled, so these two are the whole
    // ring.
    press('Tab', true)
    expect(focused()).toBe('c')
    press('Tab')
    expect(focused()).toBe('a')
    byId('opener').focus()
    press('Tab')
    expect(focused()).toBe('a')
  })

  test('holds the focus itself when it has no control', () => {
    openModal177(byId('second'))
    // Without controls the dialog itself is next; `openModal177` gave it a tabindex, so that it
    // can take the focus.
    expect(press('Tab').defaultPrevented).toBe(true)
    expect(focused()).toBe('second')
  })

  test('takes Escape for itself', () => {
    const below = vi.fn()
    document.addEventListener('keydown', below)
    const onClose = vi.fn(() => void closeModal177())
    openModal177(byId('first'), { onClose })
    press('Escape')
    // Once, although `onClose` closes again: `open` is null by then, so that call does nothing.
    expect(onClose.mock.calls).toEqual([['escape']])

    openModal177(byId('first'), { onClose, closeOnEscape: false })
    // Nothing closes, yet the listener on the window stops the key before it comes to `below`.
    press('Escape')
    expect(isModalOpen177()).toBe(true)
    expect(below).not.toHaveBeenCalled()
    document.removeEventListener('keydown', below)
  })

  test('makes way for the next one, but not for itself', () => {
    const onClose = vi.fn()
    openModal177(byId('first'), { onClose })
    byId('c').focus()
    // Already open, so it returns at once: the focus and the first `onClose` stay.
    expect(openModal177(byId('first'))).toBe(true)
    expect(focused()).toBe('c')
    expect(openModal177(byId('second'), { initialFocus: 'p' })).toBe(true)
    expect(onClose.mock.calls).toEqual([['replaced']])
    // The exit of the first ends later, and must not close the second.
    closeModal177(byId('first'))
    expect(currentModal177()?.id).toBe('second')
  })

  test('stays where it is when its place has gone', () => {
    openModal177(byId('first'))
    document.querySelector('main')!.remove()
    // `main` is out of the page, so `putBack` leaves the dialog in the portal.
    closeModal177()
    expect(byId('first').isConnected).toBe(true)
  })
})

test('without a dialog nothing opens', () => {
  expect(openModal177(null)).toBe(false)
})
