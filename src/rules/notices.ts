/*
 * Turns loose values into short progress lines and complete notice records.
 */
import { randomDigits } from '#rules/ids'
import { cut, textOf } from '#rules/text'

const PROGRESS_WORDS = 12

export function progressLine(text: string): string {
  const words: string[] = []
  for (const [word] of textOf(text).matchAll(/\S+/g)) {
    // `push` returns the new length, so the twelfth word ends the loop, and the lazy `matchAll`
    // leaves the rest of a long text unread.
    if (words.push(word) === PROGRESS_WORDS) break
  }
  return words.join(' ')
}

export const NOTIFY_TYPES = ['done', 'fail', 'action'] as const
export type NotifyType = (typeof NOTIFY_TYPES)[number]

export interface NoticeRecord {
  id: string
  type: NotifyType
  text: string
  at: number
  dismissible: true
}

/**
 * A type outside `NOTIFY_TYPES` becomes `done`, so `warning` is no error.
 */
export function notifyRecord(type: unknown, text: unknown, now: number, random: () => number): NoticeRecord {
  return {
    id: `n${now.toString(36)}${randomDigits(4, random)}`,
    type: NOTIFY_TYPES.find((known) => known === type) ?? 'done',
    text: cut(textOf(text), 280),
    at: now,
    dismissible: true,
  }
}
