/*
 * Checks how drafts are changed in memory and carried through localStorage, and how a chat gets
 * and loses its archive mark. The draft cases change one record in place and save it after each
 * change, so a later load shows what was stored.
 */
import { expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import {
  archiveChat103,
  DRAFT_KEY103,
  type Drafts,
  getDraft103,
  loadDrafts103,
  putDraft,
  restoreChat103,
  saveDrafts103,
} from '#chats/writing/stored-drafts'

function write(drafts: Drafts, chatId: string, text: string): Drafts {
  putDraft(drafts, chatId, text)
  saveDrafts103(localStorage, drafts)
  return drafts
}

test('drafts come back cut to their limit, and blank ones go', () => {
  const drafts = write({}, 'a', 'x'.repeat(25_000))
  write(drafts, 'b', ' hello ')
  expect(loadDrafts103(localStorage)).toEqual({ a: 'x'.repeat(20_000), b: ' hello ' })
  // Text that is blank once trimmed deletes the draft, while ' hello ' keeps its spaces, because
  // trimming only decides and is not stored.
  write(drafts, 'a', '  ')
  expect(loadDrafts103(localStorage)).toEqual({ b: ' hello ' })
})

test('the fifty-first draft pushes out the one stored first, even if that was changed just now', () => {
  const drafts: Drafts = Object.fromEntries(Array.from({ length: 50 }, (_, n) => [`c${n}`, 'text']))
  // Setting an existing key keeps its place among the object's keys, so c0 is still first when
  // 'new' makes 51, and slice(0, 1) drops it.
  write(drafts, 'c0', 'changed')
  write(drafts, 'new', 'text')
  expect([Object.keys(drafts).length, getDraft103(drafts, 'c0'), getDraft103(drafts, 'c1')]).toEqual([50, '', 'text'])
})

test.each(['[1]', '7', '{broken', 'null'])('%s under the key reads as no drafts', (text) => {
  localStorage.setItem(DRAFT_KEY103, text)
  expect(loadDrafts103(localStorage)).toEqual({})
})

test('a full store is no failure', () => {
  const full = {
    getItem: () => null,
    setItem: () => {
      throw new Error('full')
    },
  }
  expect([saveDrafts103(full, { a: 'text' }), saveDrafts103(null, {})]).toEqual([false, false])
})

test('archiving marks a chat and its time; restoring leaves no trace of the mark', () => {
  vi.spyOn(Date, 'now').mockReturnValue(50)
  const old = newChat('Old', { updated: 10 })
  archiveChat103(old)
  expect(old).toMatchObject({ archived: true, updated: 50 })
  restoreChat103(old)
  // Restoring deletes the key; a mark set to false would still be a property.
  expect(old).not.toHaveProperty('archived')
  expect(archiveChat103(null)).toBe(false)
})
