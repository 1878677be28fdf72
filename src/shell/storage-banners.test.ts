/*
 * Checks the banners for a full store and for saving that is held back. The tests press the real
 * buttons and dialogs and then look at the stored text, the reload spy and the wish to restore.
 * The store of copies, the hold and the spy can outlive a test, so the tests tidy them up
 * themselves.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { STORAGE } from '#core/config'
import { dropCopy, keepCopy } from '#core/copies'
import { isWanted } from '#core/restore-answer'
import { page } from '#core/storage'
import { syncKey150 } from '#core/sync-key'
import { holdSaving } from '#core/why-not-saved'
import { byId } from '#kit/page'
import { loadNodes76 } from '#relay/nodes'
import { hideStorageFull54, offerServerCopy, showSavingHeld, showStorageFull54 } from '#shell/storage-banners'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

beforeEach(openPage)
afterEach(() => vi.unstubAllGlobals())

const labels = () => Array.from(byId('savingHeld').querySelectorAll('button'), (button) => button.textContent)
/**
 * The labels are read anew for each press, as the buttons change with the news. An unknown label
 * makes the click throw, so a missing button fails the test.
 */
const press = (label: string) => byId('savingHeld').querySelectorAll('button')[labels().indexOf(label)]!.click()

test('a full store is told until a save succeeds', () => {
  showStorageFull54()
  expect(byId('storageFull54').classList).not.toContain('hidden')
  hideStorageFull54()
  expect(byId('storageFull54').classList).toContain('hidden')
})

test('a state that cannot be read stays until the user has chosen', async () => {
  localStorage.setItem(STORAGE, '{broken')
  vi.spyOn(page, 'reload').mockReturnValue()
  await showSavingHeld('unreadable')
  expect(byId('savingHeld').textContent).toContain('Nothing has been deleted')
  expect(labels()).toEqual(['Save a copy', 'Start afresh'])

  press('Start afresh')
  byId('confirmCancel132').click()
  byId('confirmCancel132').click()
  // Lets the code that awaits the dialog go on before the store is looked at.
  await Promise.resolve()
  expect(localStorage.getItem(STORAGE)).toBe('{broken')

  await keepCopy('before-import', '{"formatVersion":4}')
  await showSavingHeld('newer')
  expect(byId('savingHeld').textContent).toContain('newer version')
  press('Put back the last copy')
  await vi.waitFor(() => expect(page.reload).toHaveBeenCalledOnce())
  expect(localStorage.getItem(STORAGE)).toBe('{"formatVersion":4}')
  await dropCopy('before-import')
})

test('the server may still have what can’t be read, and gives it back after a yes', async () => {
  const { ask } = reachLocalRelay({})
  await loadNodes76()
  const body = { chatId: 'a', chat: { v: 76, chat: savedChat('a', ['Hello']) } }
  await ask(`/relay/history/${syncKey150()}`, { method: 'PUT', body })
  const reload = vi.spyOn(page, 'reload').mockReturnValue()
  // The spy may still carry the reload of the test before.
  reload.mockClear()
  // `offerServerCopy` asks for the hold itself; a banner on the screen would not be enough.
  holdSaving('unreadable')
  await showSavingHeld('unreadable')
  await offerServerCopy()
  expect(byId('savingHeld').textContent).toContain('Your server still has 1 chat.')
  press('Bring them back')
  byId('confirmOk132').click()
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce())
  expect(isWanted()).toBe(true)
  // The hold lives in its module and would reach into later tests.
  holdSaving(null)
})
