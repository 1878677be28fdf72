import { focusComposer } from '#chats/writing/composer'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { holdWork } from '#core/tabs'
import { transcribeRecording } from '#files/transcripts'
import { notify20 } from '#kit/notices'
import { isDesktop19 } from '#kit/screen-size'
import { neverTwice } from '#rules/never-twice'
import { inQuotes } from '#rules/text'
import { clockText } from '#rules/time/durations'
import { dropPieces, type SpokenPiece } from '#voice/dictation/kept'
import { uncertainNames105 } from '#voice/dictation/names'
import { dictation, isAwaited } from '#voice/dictation/now'
import { placeWords } from '#voice/dictation/placing'
import { noteWords } from '#voice/dictation/sessions'
import { voiceSays } from '#voice/says'

// Loaded now, so that it is there when the connection goes while somebody speaks.
import '#voice/transcribe/relay'
import '#voice/transcribe/transcribe'

/** In seconds, until a service is asked again that has not answered. */
const waits = [5, 15, 60]
let failures = 0
let again: ReturnType<typeof setTimeout> | undefined

/** What was heard since the recording began. */
const heard: { of: string; text: string }[] = []
/** Of each dictation the milliseconds that nobody could read, until that stands in its text. */
const unread = new Map<string, number>()
/** Other tabs leave the pieces of these dictations alone until they are called. */
const holds: (() => void)[] = []

const waitingForAll: ((isWritten: boolean) => void)[] = []
const settle = (isWritten: boolean) => {
  for (const tell of waitingForAll.splice(0)) tell(isWritten)
}

dictation.written = () =>
  dictation.waiting.length === 0 ? Promise.resolve(true) : new Promise((tell) => waitingForAll.push(tell))

export function hold(of: string): void {
  holds.push(holdWork(of))
}

export function handOver(piece: SpokenPiece): void {
  dictation.waiting.push(piece)
  void writeDown()
}

/** One piece after the other, so that the words stand in the order in which they were said. */
export const writeDown: () => Promise<void> = neverTwice(async () => {
  clearTimeout(again)
  for (let [piece] = dictation.waiting; piece; [piece] = dictation.waiting) {
    repaint()
    if (isGivenUp(piece)) {
      dictation.waiting.shift()
      continue
    }
    const { text, failed, error, incomplete117: isMissing } = await transcribeRecording(piece.sound)
    // It may have been thrown away meanwhile.
    if (dictation.waiting[0] !== piece || isGivenUp(piece)) continue
    // A sound that was cut off at its very beginning can't be read, and must not keep back all others.
    if (failed && (isMissing || failures < waits.length)) return putOff(error)
    failures = 0
    dictation.trouble = ''
    if (failed) unread.set(piece.of, (unread.get(piece.of) ?? 0) + piece.until - piece.at)
    markGap(piece, text)
    const last = heard.at(-1)
    if (text)
      placeWords(text, { chatId: piece.chatId, before: piece.overlaps && last?.of === piece.of ? last.text : '' })
    if (text) {
      heard.push({ of: piece.of, text })
      noteWords(piece, text)
    }
    dictation.waiting.shift()
    await dropPieces([piece])
  }
  repaint()
  const isSending = isAwaited()
  settle(true)
  if (dictation.since > 0 || holds.length === 0) return
  const texts = letGo()
  if (!isSending) tellResult(texts)
})

/** Where something is missing among the words, so that nobody takes them for all that was said. */
function markGap({ of, chatId }: SpokenPiece, text: string): void {
  const before = heard.findLast((one) => one.of === of)?.text
  const gap = unread.get(of)
  if (gap === undefined || !(text || before)) return
  unread.delete(of)
  placeWords(voiceSays(text || before)('dictation.gap', { time: clockText(gap / 1000) }), { chatId, before: '' })
}

const isGivenUp = ({ chatId, isTemporary }: SpokenPiece) => isTemporary === true && !state.chats[chatId ?? '']

/** It is over: other tabs may know, and the next one begins anew. */
function letGo(): string[] {
  for (const free of holds.splice(0)) free()
  unread.clear()
  return heard.splice(0).map(({ text }) => text)
}

function putOff(error = 'That could not be written down.'): void {
  dictation.trouble = navigator.onLine
    ? error
    : 'No connection. What you said is kept, and written down once you are back.'
  again = setTimeout(writeDown, waits[Math.min(failures, waits.length - 1)]! * 1000)
  failures += 1
  repaint()
  settle(false)
}

window.addEventListener('online', () => void writeDown())

export function throwAway(): void {
  void dropPieces(dictation.waiting.splice(0))
  dictation.trouble = ''
  clearTimeout(again)
  if (dictation.since === 0) letGo()
  repaint()
}

/** Also that nothing was heard. */
export function tellResult(texts: readonly string[]): void {
  if (texts.length === 0) return void notify20('action', 'I could not hear that clearly — try again.')
  // Whoever has stopped it there can go on writing.
  if (isDesktop19() && document.activeElement?.id === 'micBtn20') focusComposer()
  const [names] = uncertainNames105(texts.join(' '))
  if (names)
    notify20('action', `${inQuotes(names[0])} and ${inQuotes(names[1])} may be the same name — look before sending.`)
  else notify20('action', 'Dictation ready — edit it before sending.')
}
