/*
 * Paints some markup into a box, renews it with other markup, and looks at what has survived: the
 * elements themselves, the focus, what was typed, and nodes that other code has added. Most of it
 * turns on how `renew` matches old elements with new ones and on where it puts the focus
 * afterwards.
 */
import { expect, test } from 'vitest'
import { html, type Markup, paint } from '#kit/markup'
import { renew, settleField } from '#kit/renew'

function shown(first: Markup): HTMLElement {
  document.body.innerHTML = '<div></div>'
  const box = document.body.firstElementChild as HTMLElement
  paint(box, first)
  return box
}

const list = (...names: string[]) => html`${names.map((name) => html`<button data-key="${name}">${name}</button>`)}`

test('what stays the same is the same element, with the focus in it', () => {
  const box = shown(list('a', 'b', 'c'))
  const [, second, third] = box.children as unknown as HTMLElement[]
  third!.focus()
  // "a" goes first, then "x" is put in before "c". So "c" is never moved, and a move would cost it
  // the focus.
  renew(box, list('b', 'x', 'c'))
  expect(box.textContent).toBe('bxc')
  expect([box.children[0], box.children[2]]).toEqual([second, third])
  expect(document.activeElement).toBe(third)
})

test('half-written text stays until another value has been stored', () => {
  const form = (stored: string, on: boolean, chosen: string) => html`
    <input class="text" value="${stored}" />
    <input type="checkbox" ${on && html`checked`} />
    <select>${['a', 'b'].map((one) => html`<option value="${one}" ${one === chosen && html`selected`}>${one}</option>`)}</select>`
  const box = shown(form('Ann', true, 'a'))
  const [text, tick] = box.querySelectorAll('input')
  const choice = box.querySelector('select')!
  text!.value = 'Ann-Ma'
  tick!.checked = false
  choice.value = 'b'
  renew(box, form('Ann', true, 'a'))
  // The stored "Ann" and "a" are the same as before, so the text and the choice stay as the user
  // left them. A checkbox has no such protection: each renewal sets it to what is stored.
  expect([text!.value, tick!.checked, choice.value]).toEqual(['Ann-Ma', true, 'b'])
  // Compares with no earlier value, so the choice falls back from "b" to the stored "a" without a
  // renewal.
  settleField(choice)
  renew(box, form('Bob', false, 'b'))
  expect([text!.value, tick!.checked, choice.value]).toEqual(['Bob', false, 'b'])
  renew(box, form('Bob', false, 'a'))
  expect(choice.value).toBe('a')
})

test('what others have put into the page is left to them', () => {
  const box = shown(html`<div data-own></div><p>one</p>`)
  box.firstElementChild!.append(document.createElement('canvas'))
  // The attributes of an element with `data-own` are still renewed; only its children are passed
  // over.
  renew(box, html`<div data-own class="big"></div><p>two</p>`)
  expect(box.innerHTML).toBe('<div data-own="" class="big"><canvas></canvas></div><p>two</p>')
})

// The button was at place 1. In the second case "c" stands there now; in the third that place is
// empty, so the last element is taken and searched for a button. The input is never chosen, since
// focus on a field would open a phone's keyboard.
test.each([
  ['is moved', html`<input type="text" /><button id="b">b</button>`, 'b'],
  ['is gone', html`<input type="password" /><button id="c">c</button>`, 'c'],
  ['is gone with all around it', html`<p><button id="d">d</button></p>`, 'd'],
])('a button that %s after its press leaves the focus in its place', (_, then, next) => {
  const box = shown(html`<input type="password" /><button id="b">b</button>`)
  box.querySelector('button')!.focus()
  renew(box, then)
  expect(document.activeElement!.id).toBe(next)
})

test('a button that rests while it works has the focus again, unless the user has gone on', () => {
  const buttons = (rests: boolean) =>
    html`<button id="a" ${rests && html`disabled`}>a</button><button id="b">b</button>`
  const box = shown(buttons(false))
  const [first, second] = box.querySelectorAll('button')
  // In the first round nobody takes the focus, so it returns to the button that rested. In the
  // second it is already on the other button and stays there.
  for (const [next, last] of [
    [undefined, first],
    [second, second],
  ]) {
    first!.focus()
    renew(box, buttons(true))
    // As browsers do with what can't be used.
    first!.blur()
    next?.focus()
    renew(box, buttons(false))
    expect(document.activeElement).toBe(last)
  }
})

test('what has left the page meanwhile is renewed without the focus', () => {
  const box = shown(html`<button>a</button>`)
  const button = box.querySelector('button')!
  button.focus()
  renew(box, html`<button disabled>a</button>`)
  button.blur()
  // The box still has its resting button on record. Without the check for `isConnected`, the
  // search for a parent still in the page would find none, and the renewal would throw.
  box.remove()
  renew(box, html`<p>done</p>`)
  expect([box.textContent, document.activeElement]).toEqual(['done', document.body])
})
