/*
 * Checks how typing in the hidden field becomes commands for the page, on a desk and on a phone.
 * The field is wired once for the whole run; each test changes the flags that the wiring reads,
 * plays events into the field and compares what was sent, in order.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { COMMAND } from '#browser/workspace/send'
import { wireKeys } from '#browser/workspace/typing'

let sent: string[]
let isDesk: boolean
// Keys are noted in angle brackets and text as it is, so that a pressed Enter can't be taken for a
// typed word.
document.addEventListener(COMMAND, (event) => {
  const { action, key, text } = (event as CustomEvent).detail
  sent.push(key ? `<${key}>` : (text ?? action))
})
// The answer is made at each call, so a test can turn the desk into a phone midway.
vi.stubGlobal('matchMedia', () => ({ matches: isDesk }))
document.body.innerHTML = '<div id="bwViewport"><textarea id="bwKeys"></textarea></div>'
const field = document.querySelector('textarea')!
let isUsers: boolean
wireKeys(() => isUsers)

beforeEach(() => {
  sent = []
  isUsers = true
  isDesk = true
  field.focus()
  // Sent by hand too, since focus() tells nothing when the field has the focus already, and the
  // ground would not be laid anew.
  field.dispatchEvent(new Event('focus'))
})

/** The field holds more than what is typed: what was there before stays before it. */
const ground = () => field.value
const write = (value: string, more: InputEventInit = {}) => {
  field.value = value
  field.dispatchEvent(new InputEvent('input', { inputType: 'insertText', ...more }))
}
const press = (key: string, more: KeyboardEventInit = {}) => {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more })
  field.dispatchEvent(event)
  return event
}

test('letters, emoji and keys reach the page', () => {
  for (const text of ['ü', '😀']) write(ground() + text)
  press('Enter')
  press('ArrowLeft', { shiftKey: true })
  press('a', { ctrlKey: true })
  const paste = new Event('paste', { cancelable: true })
  field.dispatchEvent(Object.assign(paste, { clipboardData: { getData: () => 'Two\nlines' } }))
  expect(sent).toEqual(['ü', '😀', '<Enter>', '<Shift+ArrowLeft>', '<Control+A>', 'Two\nlines'])
})

test('a word that is still being chosen waits on a desk', () => {
  const start = ground()
  field.dispatchEvent(new Event('compositionstart'))
  for (const text of ['n', 'ni', '你']) write(start + text, { isComposing: true })
  expect(sent).toEqual([])
  field.dispatchEvent(new Event('compositionend'))
  expect(sent).toEqual(['你'])
  expect(ground()).toBe(start)
})

test('a phone shows each letter at once, and its corrections and Backspace too', () => {
  isDesk = false
  const start = ground()
  for (const text of ['t', 'te', 'teh']) write(start + text, { isComposing: true })
  // The page has "teh" and the word becomes "the " with a space: the "t" stays, two Backspaces go
  // out, then "he ".
  field.value = `${start}the `
  field.dispatchEvent(new Event('compositionend'))
  // One sign shorter than the ground stands for one Backspace.
  write(start.slice(1), { inputType: 'deleteContentBackward' })
  write(`${start}\n`, { inputType: 'insertLineBreak' })
  expect(sent).toEqual(['t', 'e', 'h', '<Backspace>', '<Backspace>', 'he ', '<Backspace>', '<Enter>'])
})

test('Tab goes to the next field of the page, and after Escape out of it', () => {
  expect(press('Tab').defaultPrevented).toBe(true)
  press('Escape')
  expect(press('Tab').defaultPrevented).toBe(false)
  expect(press('Escape', { shiftKey: true }).defaultPrevented).toBe(false)
  isUsers = false
  expect(press('Tab').defaultPrevented).toBe(false)
  // While the page isn't the user's, typed text is dropped and the ground is restored.
  write(`${ground()}x`)
  expect(sent).toEqual(['<Tab>', '<Escape>'])
})
