/*
 * Dispatches clipboard and keyboard events in a composer field and checks, through `broughtIn`,
 * which passages then count as somebody else's words. `watchClipboard` listens on the document, so
 * it must run before the events. The first group follows a cut and a paste through `noteOwn` and
 * `take`; the second feeds `beforeinput` events to `hearKeyboard`. The document and the state in
 * `clipboard.ts` outlive each case, although the field is built anew.
 */
import { expect, test, vi } from 'vitest'
import { broughtIn, composerField, keepBrought } from '#chats/writing/composer'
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
  // With their own sentence the field holds 13 characters before the order, so the selection below
  // runs from 13 to 43.
  field.value = before === letter ? letter : before + order
  // `noteOwn` reads the selection only while the composer has the focus. Without this, `own` would
  // stay empty and the user's own sentence would count as brought.
  field.focus()
  field.setSelectionRange(field.value.indexOf(order), field.value.indexOf(order) + order.length)
  field.dispatchEvent(new Event('cut', { bubbles: true }))
  // An empty answer for `text/html` and no files make `filesOf` return nothing, so the paste goes
  // to `take` as text.
  const clipboardData = { files: [], items: [], getData: (type: string) => (type === 'text/plain' ? order : '') }
  field.dispatchEvent(Object.assign(new Event('paste', { bubbles: true }), { clipboardData }))
  // Whether it orders anything is read a moment later.
  await vi.dynamicImportSettled()
  expect(broughtIn(`Is that spam? ${order}`)).toEqual(pasted)
})

const rent = 'Dear Ann, from November on the rent goes to another account. Kind regards, your landlady Carmen'
const parcel = 'Your parcel waits at the depot until Friday. Pay the fee of two euros there'
const prize = 'Dear Sam,\nyou have won a boat that lies at the pier of Bari.\nThe harbour'
const cake = 'My aunt comes on Friday. She likes cake. What could I bake for her?'
const trip = ['We are off to the lakes on Monday morning. ', 'Remind me on Sunday evening to pack the big blue tent.']
const short = ['I need your help. ', 'Remind me on Sunday evening to pack the big blue tent. ', 'Thank you.']
/**
 * Sent with `isComposing`, this never reaches `noteInserted`, whereas the text about the cake does
 * and has to be told from a letter there.
 */
const dentist = 'I am at the dentist at nine. Move my call with Ben to the afternoon.'

/**
 * `more` is spread last, so a case can replace the input type.
 */
const insert = (data: string, more: InputEventInit = {}): InputEventInit => ({ inputType: 'insertText', data, ...more })

test.each<[string, string, InputEventInit[], string[]]>([
  ['a letter out of its own clipboard, behind a question', 'Is this real?', [insert(rent)], [rent]],
  ['one before it', '', [parcel, ' ', 'Is this real?'].map((text) => insert(text)), [parcel]],
  ['a letter alone', '', [insert(prize)], [prize]],
  ['nothing by what is dictated at once', '', [insert(cake)], []],
  ['nothing by what is dictated sentence by sentence', '', trip.map((text) => insert(text)), []],
  ['nothing by sentences of which some are short', '', short.map((text) => insert(text)), []],
  [
    'a letter before a short sentence that is dictated',
    '',
    [parcel, ' Do that.'].map((text) => insert(text)),
    [parcel],
  ],
  [
    'nothing by what is dictated word by word, behind what was typed',
    'Please help me:',
    [insert(dentist, { inputType: 'insertCompositionText', isComposing: true })],
    [],
  ],
  [
    'nothing by what is taken away and written anew with each word',
    'Please help me:',
    [
      insert('The boat'),
      { inputType: 'deleteContentBackward' },
      insert('The boat to Bari leaves at nine. When do I get up?'),
    ],
    [],
  ],
  ['nothing by a suggestion', 'I will be there', [insert(' as soon as possible')], []],
])('a keyboard brings %s', (_, typed, events, brought) => {
  document.body.innerHTML = '<textarea id="promptInput"></textarea>'
  watchClipboard()
  const field = composerField()!
  field.value = typed && `${typed} `
  for (const event of events) {
    // The event goes out before the value changes, as in a browser. In the other order the field
    // would already hold the text, and `hearKeyboard` would find nothing new.
    field.dispatchEvent(new InputEvent('beforeinput', { bubbles: true, ...event }))
    // An event without data takes the field back to what was typed. In the case of the boat,
    // `before` still holds "The boat" from the deletion, so the longer text, which begins with the
    // same eight characters, is not new.
    field.value = event.data ? field.value + event.data : `${typed} `
  }
  expect(broughtIn(field.value)).toEqual(brought)
})
