import { state } from '#core/state'
import type { SpokenPiece } from '#voice/dictation/kept'

/** The dictation of this page. Whoever dictates fills it, so that the start of the page holds no more than this. */
export const dictation: {
  /** When the recording began that is under way. */
  since: number
  /** Ends that. */
  stop: (() => Promise<void>) | null
  /** The words that are being said, as far as somebody already knows them. */
  hearing: string
  /** What was said and isn't written yet. */
  waiting: SpokenPiece[]
  /** Why it can't be written now, for the user. */
  trouble: string
  /** Settles once all of it is written: true, or false when that has to wait. */
  written: (() => Promise<boolean>) | null
} = { since: 0, stop: null, hearing: '', waiting: [], trouble: '', written: null }

export function isDictating(): boolean {
  return dictation.stop !== null || (dictation.waiting.length > 0 && !dictation.trouble)
}

/** Words for that chat are still on their way. */
export function isDictatedTo(chatId: string): boolean {
  const isHeard = dictation.stop !== null && state.currentChatId === chatId
  return isHeard || dictation.waiting.some((piece) => piece.chatId === chatId)
}

let waitsToSend: ((isWritten: boolean) => void) | null = null

/**
 * What was said before Send belongs to the message: settles once it stands in the composer, with false when it doesn't
 * come now. Null when there is nothing to wait for, as for a second press.
 */
export function restOfDictation(): Promise<boolean> | null {
  const isSecond = isAwaited()
  waitsToSend?.(false)
  waitsToSend = null
  if (isSecond || !isDictating() || !dictation.written) return null
  const settled = new Promise<boolean>((resolve) => {
    waitsToSend = resolve
  }).finally(() => {
    waitsToSend = null
  })
  void Promise.resolve(dictation.stop?.()).then(dictation.written).then(waitsToSend)
  return settled
}

/** Somebody has pressed Send, and sees what becomes of it. */
export function isAwaited(): boolean {
  return waitsToSend !== null
}
