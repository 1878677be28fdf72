import { changeComposerEnd, composerField } from '#chats/writing/composer'
import { draftOf, keepDraft, writeDrafts } from '#chats/writing/composer-draft'
import { openChat, state } from '#core/state'
import { addToText, joinTranscripts117 } from '#voice/transcribe/chunks'

/** Where something was said: its chat, and what came before it there. */
export interface Place {
  chatId: string | null
  /** The piece before, whose last words are said again. */
  before: string
}

/** Behind whatever stands in the composer of that chat, which may not be the open one any more. */
export function placeWords(text: string, { chatId, before }: Place): void {
  const chat = (chatId && state.chats[chatId]) || null
  if (!chat || chat === openChat()) changeComposerEnd(withWords(composerField()?.value ?? '', text, before))
  else keepDraft(chat, withWords(draftOf(chat), text, before))
  // Its sound is thrown away now.
  writeDrafts()
}

function withWords(there: string, text: string, before: string): string {
  if (!before || !there.endsWith(before)) return addToText(there, text)
  return there.slice(0, -before.length) + joinTranscripts117([before, text]).text
}
