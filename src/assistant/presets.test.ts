/*
 * Follows a preset from the saving of a pick to the opening of a link that names it, on a chat 'A'
 * set up before each test. The naming sheet is answered through its own field and button, and
 * notices are read from the page. The link test is one long sequence: its later steps build on the
 * presets, the chat and the replaced globals that earlier steps leave behind.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { chooseModel, presetOf } from '#assistant/chat-model'
import { checkModelDeepLink159 } from '#assistant/model-link'
import {
  applyPreset159,
  copyPresetLink,
  deletePreset,
  loadPresets159,
  savePickAsPreset,
  savePresets159,
} from '#assistant/presets'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

let chat: Chat

beforeEach(() => {
  // Presets are read from `localStorage`, so those of one test would otherwise turn up in the
  // next.
  localStorage.clear()
  freshState()
  openPage()
  state.chats.A = savedChat('A', ['Hi'])
  state.currentChatId = 'A'
  chat = openChat()!
})

async function saveAs(name: string): Promise<void> {
  // Not awaited yet, because the save stays pending until the sheet is answered below. The sheet
  // has to be in the page as soon as this call returns.
  const saving = savePickAsPreset(chat)
  document.querySelector<HTMLInputElement>('#promptInput176')!.value = name
  document.getElementById('promptOk176')!.click()
  await saving
}
const said = () => document.getElementById('notify20')!.textContent

test('the choice gets a name, and the name chooses it again', async () => {
  chooseModel(chat, { model: 'gemini-2.5-flash' })
  // A blank and 70 letters are typed; trimmed and cut, they leave the 60 letters below. A value
  // set from code is not held back by `maxlength`.
  await saveAs(` ${'n'.repeat(70)}`)
  const name = 'n'.repeat(60)
  expect(loadPresets159()).toEqual([{ name, model: 'gemini-2.5-flash' }])
  // The chat is moved off the preset's model first, so that applying the preset has both the model
  // and `tree158` to put back.
  chooseModel(chat, { model: null, tree: true })
  expect(applyPreset159(chat, name)).toBe(true)
  expect([chat.model76, chat.tree158, presetOf(chat)]).toEqual(['gemini-2.5-flash', false, name])
  // Another chat has a model of its own.
  expect(presetOf(savedChat('B', ['Hi']))).toBe('')
  // Deleting also takes the name off the chat that was using it.
  deletePreset(name)
  expect([applyPreset159(chat, name), presetOf(chat)]).toEqual([false, ''])
})

test('with twenty, a new one is refused and a present one replaced', async () => {
  // Of 21 presets the first twenty are kept, p0 to p19.
  savePresets159(Array.from({ length: 21 }, (_, index) => ({ name: `p${index}`, model: '' })))
  expect(loadPresets159()).toHaveLength(20)
  chooseModel(chat, { model: 'openai' })
  // None of the twenty is called 'new', so all of them count and the save is refused.
  await saveAs('new')
  expect(said()).toContain('You can keep 20 presets — delete one first.')
  // Without p3 there are nineteen others, so this save passes, and the replaced preset moves to
  // the end.
  await saveAs('p3')
  expect(loadPresets159()).toHaveLength(20)
  expect(loadPresets159().at(-1)).toEqual({ name: 'p3', model: 'openai' })
})

// In turn: text that does not parse, an object where a list is due, and a list in which no entry
// has a usable name.
test.each(['not json', '{"name":"a"}', '[1,{"model":"x"},{"name":""}]'])('%s reads as no presets', (stored) => {
  localStorage.setItem('vexora_presets159', stored)
  expect(loadPresets159()).toEqual([])
})

test('a link opens Vexora with the model of a preset', async () => {
  savePresets159([{ name: 'Work & play', model: '@cf/meta/llama-3.1-8b-instruct-fp8-fast' }])
  const copy = vi.fn()
  vi.stubGlobal('navigator', { clipboard: { writeText: copy } })
  vi.stubGlobal('isSecureContext', true)
  expect(await copyPresetLink('Work & play')).toBe(true)
  const { search } = new URL(copy.mock.calls[0]![0])
  // The `&` in the name has to be encoded, or the `preset` parameter would end after 'Work '.
  expect(search).toBe('?model=%40cf%2Fmeta%2Fllama-3.1-8b-instruct-fp8-fast&preset=Work%20%26%20play')
  history.replaceState(null, '', search)
  checkModelDeepLink159()
  // The chat has taken both model and name from the address, and the query is gone from it.
  expect([chat.model76, presetOf(chat), location.search]).toEqual([loadPresets159()[0]!.model, 'Work & play', ''])
  savePresets159([{ name: 'Old', model: 'gone' }])
  for (const [link, isKnown] of [
    ['?model=gone&preset=Old', false],
    ['?model=auto', true],
  ] as const) {
    // Set again in each round, so that the null below is the link's doing.
    chat.model76 = 'openai'
    history.replaceState(null, '', link)
    checkModelDeepLink159()
    expect([chat.model76, presetOf(chat)]).toEqual([null, ''])
    // Both links end in Auto, but only the model that is not known leaves a note.
    expect(document.querySelector('[data-share-note]') === null).toBe(isKnown)
    // Taken away so that the next round does not find it.
    document.querySelector('[data-share-note]')?.remove()
  }
  // One that was added with the user's own key.
  Object.assign(late, { vaultRefOfModel87: (id: string) => id, vaultModelVerified87: () => true })
  history.replaceState(null, '', '?model=vault87:mine')
  checkModelDeepLink159()
  expect([chat.model76, document.querySelector('[data-share-note]')?.textContent]).toEqual([
    'vault87:mine',
    expect.stringContaining('The link has chosen who answers here'),
  ])
  // Nor does a link end what the user has chosen for all chats.
  Object.assign(state, { singleModel76: true, preferredModel76: 'openai' })
  history.replaceState(null, '', '?model=auto')
  checkModelDeepLink159()
  expect(state.singleModel76).toBe(true)
  Object.assign(state, { singleModel76: false, preferredModel76: '' })
  chat.model76 = 'vault87:mine'
  // What was said of the user's files stays with the model that they have chosen for it.
  chat.fileTainted = true
  history.replaceState(null, '', '?model=auto')
  checkModelDeepLink159()
  // The tainted chat keeps its model and is no longer the open one.
  expect([chat.model76, openChat() === chat]).toEqual(['vault87:mine', false])
  // Both ways of copying are made to fail, the clipboard here and `execCommand` below.
  vi.stubGlobal('navigator', { clipboard: { writeText: () => Promise.reject(new Error('denied')) } })
  document.execCommand = () => false
  // 'Old' has replaced this preset by now, so the link would carry `auto`; the false comes from
  // the copying alone.
  expect(await copyPresetLink('Work & play')).toBe(false)
  expect(said()).toContain('The link could not be copied.')
})
