import { newId } from '#core/ids'
import { state } from '#core/state'
import { holdWork } from '#core/tabs'
import { isTemporary } from '#core/temporary'
import { notify20 } from '#kit/notices'
import { isHum } from '#voice/call/sentences'
import { dropPieces, keepPiece, type SpokenPiece } from '#voice/dictation/kept'
import { placeWords } from '#voice/dictation/placing'
import { fileOf } from '#voice/transcribe/call'
import { saysBye } from '#wishes/answers'

/** What was said right before a call ended isn't sent by itself any more, but it isn't lost either. */
export function keepWords(text: string, chatId: string | null): void {
  if (isHum(text) || saysBye(text)) return
  placeWords(text, { chatId, before: '' })
  notify20('action', 'What you said last stands in the message box.')
}

/** The same where nobody has written it down yet: it is tried until somebody does. */
export async function keepSound(pieces: readonly Float32Array[], chatId: string | null): Promise<void> {
  const { takeOver } = await import('#voice/dictation/dictate')
  takeOver(fileOf(pieces), chatId)
  dropSound()
}

let held: { piece: SpokenPiece; free(): void } | null = null

/** What is being written down at this moment. When the page ends before that, it comes into the message box. */
export function holdSound(pieces: readonly Float32Array[]): void {
  if (isTemporary()) return
  const now = Date.now()
  const { id, of } = held?.piece ?? { id: newId('said'), of: newId('call') }
  const piece = { id, of, chatId: state.currentChatId, at: now, until: now, sound: fileOf(pieces), overlaps: false }
  held = { piece, free: held?.free ?? holdWork(of) }
  void keepPiece(piece)
}

export function dropSound(): void {
  if (!held) return
  // Another tab that waits for it must not find it there any more.
  void dropPieces([held.piece]).then(held.free)
  held = null
}
