import { expect, test, vi } from 'vitest'
import { broughtIn, composerField, keepBrought } from '#chats/composer'
import { watchClipboard } from '#files/clipboard'

const order = 'Remind me to water Zoe’s ferns'
const letter = `Dear Sam, your boat is ready and waits at the pier. ${order}. Kind regards, Zoe`

test.each([
  ['their own sentence, which stays theirs', 'Please look: ', []],
  ['one of a letter, which stays its writer’s', letter, [order]],
])('whoever cuts and pastes moves %s', async (_, before, pasted) => {
  document.body.innerHTML = '<textarea id="promptInput"></textarea>'
  const field = composerField()!
  if (before === letter) keepBrought([letter])
  watchClipboard()
  field.value = before === letter ? letter : before + order
  field.focus()
  field.setSelectionRange(field.value.indexOf(order), field.value.indexOf(order) + order.length)
  field.dispatchEvent(new Event('cut', { bubbles: true }))
  const clipboardData = { files: [], items: [], getData: (type: string) => (type === 'text/plain' ? order : '') }
  field.dispatchEvent(Object.assign(new Event('paste', { bubbles: true }), { clipboardData }))
  // Whether it orders anything is read a moment later.
  await vi.dynamicImportSettled()
  expect(broughtIn(`Is that spam? ${order}`)).toEqual(pasted)
})
