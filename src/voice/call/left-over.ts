import { notify20 } from '#kit/notices'
import { isHum } from '#voice/call/sentences'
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
}
