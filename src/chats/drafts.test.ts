/*
 * Pins down how drafts are cut, cleared and pushed out on their way to a storage object, and how
 * chats are marked as archived. `setDraft103` changes the record that it is given as well as
 * storing it, so the tests go on with the same `drafts` and needn't take its answer.
 */
import { expect, test, vi } from 'vitest'
import {
  archiveChat103,
  DRAFT_KEY103,
  type Drafts,
  getDraft103,
  loadDrafts103,
  restoreChat103,
  setDraft103,
  splitArchived103,
} from '#chats/drafts'
import { newChat } from '#chats/new-chat'

test('drafts come back cut to their limit, and blank ones go', () => {
  const drafts = setDraft103(localStorage, {}, 'a', 'x'.repeat(25_000))
  setDraft103(localStorage, drafts, 'b', ' hello ')
  expect(loadDrafts103(localStorage)).toEqual({ a: 'x'.repeat(20_000), b: ' hello ' })
  setDraft103(localStorage, drafts, 'a', '  ')
  expect(loadDrafts103(localStorage)).toEqual({ b: ' hello ' })
})

test('the fifty-first draft pushes out the one stored first, even if that was changed just now', () => {
  // Changing a key that exists keeps its place in an object, so c0 stays first and goes when 'new'
  // makes 51. The letter in front of the number matters: keys that are whole numbers would be
  // listed by value, not by when they were added.
  const drafts: Drafts = Object.fromEntries(Array.from({ length: 50 }, (_, n) => [`c${n}`, 'text']))
  setDraft103(localStorage, drafts, 'c0', 'changed')
  setDraft103(localStorage, drafts, 'new', 'text')
  expect([Object.keys(drafts).length, getDraft103(drafts, 'c0'), getDraft103(drafts, 'c1')]).toEqual([50, '', 'text'])
})

test.each(['[1]', '7', '{broken', 'null'])('%s under the key reads as no drafts', (text) => {
  localStorage.setItem(DRAFT_KEY103, text)
  expect(loadDrafts103(localStorage)).toEqual({})
})

test('a full store leaves the draft in memory', () => {
  // Reads as empty and throws on writing, as a browser's store does when its quota is used up.
  const full = {
    getItem: () => null,
    setItem: () => {
      throw new Error('full')
    },
  }
  expect(setDraft103(full, {}, 'a', 'text')).toEqual({ a: 'text' })
  expect(setDraft103(null, {}, 'a', 'text')).toEqual({ a: 'text' })
})

test('archiving marks a chat and its time; restoring leaves no trace of the mark', () => {
  vi.spyOn(Date, 'now').mockReturnValue(50)
  const [old, kept, recent] = [10, 20, 30].map((updated) => newChat(String(updated), { id: String(updated), updated }))
  archiveChat103(old)
  expect(splitArchived103({ old: old!, kept: kept!, recent: recent! })).toEqual({
    live: [recent, kept],
    archived: [old],
  })
  expect(old).toMatchObject({ archived: true, updated: 50 })
  restoreChat103(old)
  expect(old).not.toHaveProperty('archived')
  expect(archiveChat103(null)).toBe(false)
})
