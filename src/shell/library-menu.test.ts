/*
 * Checks how library entries are told apart and merged, and how the menu of a card behaves: which
 * actions it lists, what it reports on a click and where the focus goes afterwards.
 */
import { expect, test, vi } from 'vitest'
import { canonicalKey, createLibraryMenu, dedupeEntries } from '#shell/library-menu'

// A build: or JOB: prefix is dropped in either case while file: stays, and jobId goes before id.
// Without a usable id the key is empty.
test.each([
  [{ id: 'build:j1' }, 'id:j1'],
  [{ id: 'JOB:j1' }, 'id:j1'],
  [{ jobId: 'j1', id: 'file:x' }, 'id:j1'],
  [{ id: 'file:f1' }, 'id:file:f1'],
  [{ id: 'build:' }, ''],
  [{}, ''],
  [null, ''],
])('%j has the key "%s"', (entry, key) => {
  expect(canonicalKey(entry)).toBe(key)
})

test('each build shows once, in its first place, as it was known last', () => {
  const entries = [
    { id: 'build:j7', at: 100, title: 'Boat', pinned: true },
    { title: 'nameless' },
    { id: 'j7', updatedAt: 200, title: 'Boat 2' },
    { id: 'j7', at: 150, title: 'old' },
    { id: 'j8', title: 'Boat' },
    { title: 'nameless' },
  ]
  // The j7 of 200 gives the title, the older one of 150 changes nothing, and pinned survives from
  // the first. Entries without a key are not merged, nor are equal titles.
  expect(dedupeEntries(entries)).toEqual([
    { id: 'j7', at: 100, updatedAt: 200, title: 'Boat 2', pinned: true },
    { title: 'nameless' },
    { id: 'j8', title: 'Boat' },
    { title: 'nameless' },
  ])
})

test('the menu of a card offers its actions, one menu at a time', () => {
  document.body.innerHTML = '<button id="a"></button><button id="b"></button>'
  const [first, second] = document.querySelectorAll('button')
  const onAction = vi.fn()
  const menu = createLibraryMenu({ labels: { pin: 'Unpin' }, onAction })
  const other = createLibraryMenu({ onAction })
  menu.open(first!, { id: 'file:f1' })
  const rows = () => Array.from(document.querySelectorAll('#libMenu105 button'), (row) => row.textContent)
  expect(rows()).toEqual(['Unpin', 'Share', 'Download', 'Delete'])
  // Focused before opening, so that the last check can see the focus back on it.
  second!.focus()
  other.open(second!, { id: 'file:f2' }, ['share'])
  expect([rows(), menu.isOpen(), other.isOpen()]).toEqual([['Share'], false, true])
  document.querySelector<HTMLElement>('#libMenu105 button')!.click()
  expect(onAction.mock.calls).toEqual([['share', { id: 'file:f2' }, 'file:f2']])
  expect([other.isOpen(), document.activeElement]).toEqual([false, second])
})
