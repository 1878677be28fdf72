import { onFirstCall } from '#core/late'
import { findId } from '#kit/page'

const { addVoiceNote } = onFirstCall(() => import('#voice/notes/make'), 'addVoiceNote')

/** Beside the microphone: turns what is written into a recording of a voice. */
export function wireVoiceNotes(): void {
  const button = findId<HTMLButtonElement>('voiceNoteBtn76')
  button?.addEventListener('click', () => void addVoiceNote(button))
}
