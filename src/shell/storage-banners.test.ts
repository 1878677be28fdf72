import { beforeEach, expect, test, vi } from 'vitest'
import { STORAGE } from '#core/config'
import { dropCopy, keepCopy } from '#core/copies'
import { page } from '#core/storage'
import { byId } from '#kit/page'
import { hideStorageFull54, showSavingHeld, showStorageFull54 } from '#shell/storage-banners'
import { openPage } from '../../tests/support/page'

beforeEach(openPage)

const labels = () => Array.from(byId('savingHeld').querySelectorAll('button'), (button) => button.textContent)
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
