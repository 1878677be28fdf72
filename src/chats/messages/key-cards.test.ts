/*
 * Drives the cards for keys and tokens through the rows they are painted in, with mocked vault
 * functions on `late` and a faked clock. Each test begins with a fresh state and a new message.
 * Running the timers also lets the promises of the vault settle, so the row has to be read after
 * that.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { STORAGE } from '#core/config'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { press, rowOf, says, showChat, wordsOf } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

let message: Message

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
  message = says('assistant', 'Hi', { vaultKeyCard87: { ref: 'r1', displayName: 'Kestrel', held: true } })
})

/**
 * Looked up anew at each use, because a repaint may have put another input in the place of the
 * former one.
 */
const field = () => rowOf(message).querySelector<HTMLInputElement>('[data-vaultkey87-input]')!
const buttons = () => wordsOf(rowOf(message), '.key-card button')

test('a key goes to the vault alone, and leaves the page whatever comes of it', async () => {
  // The vault refuses the first key and takes the second.
  const answers = [false, true]
  late.saveVaultModelKey87 = vi.fn(async () => answers.shift()!)
  showChat([message])
  press(rowOf(message), '[data-vaultkey87-save]')
  // The field was still empty, and an empty field is never sent.
  expect(late.saveVaultModelKey87).not.toHaveBeenCalled()
  field().value = ' sk-1 '
  press(rowOf(message), '[data-vaultkey87-save]')
  expect(buttons()[0]).toBe('Saving…')
  await vi.runAllTimersAsync()
  // The spaces around the key are kept: trimming serves only to tell whether there is anything in
  // the field.
  expect(late.saveVaultModelKey87).toHaveBeenCalledWith('r1', ' sk-1 ', message)
  expect([field().value, ...wordsOf(rowOf(message), '.field-error')]).toEqual([
    '',
    'The key could not be saved — check the key and try again.',
  ])
  // The refusal has just been saved with the chat, so a key left on the message would show up
  // here.
  expect(localStorage.getItem(STORAGE)).not.toContain('sk-1')

  field().value = 'sk-2'
  // Setting `value` from code fires no event, so the typing has to be announced by hand.
  field().dispatchEvent(new Event('input', { bubbles: true }))
  expect([wordsOf(rowOf(message), '.field-error'), message.vaultKeyCard87!.error]).toEqual([[], ''])
  press(rowOf(message), '[data-vaultkey87-save]')
  await vi.runAllTimersAsync()
  expect(field().value).toBe('')
})

test('removing a key takes two presses within three seconds, and ends the chat’s choice of that model', async () => {
  late.deleteVaultModel87 = vi.fn(async () => ({ ok: true as const, deleted: true }))
  late.vaultModelRemoveLocal87 = vi.fn()
  const chat = showChat([message], { model76: 'vault87:r1' })
  press(rowOf(message), '[data-vaultkey87-remove]')
  expect(buttons()).toEqual(['Replace key', 'Confirm remove', 'Cancel'])
  // At exactly three seconds the button is disarmed, so the next press only arms it again and the
  // one after that removes the key.
  vi.advanceTimersByTime(3000)
  expect(buttons()).toEqual(['Replace key', 'Remove', 'Cancel'])
  press(rowOf(message), '[data-vaultkey87-remove]')
  expect(late.deleteVaultModel87).not.toHaveBeenCalled()
  press(rowOf(message), '[data-vaultkey87-remove]')
  await vi.runAllTimersAsync()
  expect(late.vaultModelRemoveLocal87).toHaveBeenCalledWith('r1')
  // The chat had chosen `vault87:r1`, the very key that was removed, so its choice is emptied.
  expect([chat.model76, ...wordsOf(rowOf(message), '.cards')]).toEqual([null, 'The key for Kestrel is removed.'])
})

test('a token that can’t be removed stays, and its card says so; Cancel closes the card', async () => {
  late.deleteVaultApiService88 = () => Promise.reject(new Error('offline'))
  // A rejected call is logged as a warning, which would only clutter the test's output.
  vi.spyOn(console, 'warn').mockReturnValue()
  message = says('assistant', 'Hi', { vaultApiKeyCard88: { ref: 'r2', serviceName: 'Harbour', held: true } })
  showChat([message])
  expect(wordsOf(rowOf(message), 'label span')).toEqual([
    'Paste your Harbour token for this service here. It goes straight to the vault — it is never shown in the chat.',
  ])
  press(rowOf(message), '[data-vaultkey88-remove]')
  // No time passes between the two presses, so the second one confirms.
  press(rowOf(message), '[data-vaultkey88-remove]')
  await vi.runAllTimersAsync()
  expect(wordsOf(rowOf(message), '.field-error')).toEqual(['The token could not be removed — try again.'])
  press(rowOf(message), '[data-vaultkey88-cancel]')
  expect(wordsOf(rowOf(message), '.cards')).toEqual([])
})
