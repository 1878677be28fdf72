import type { Generation } from '#core/generation'
import { offer } from '#core/late'
import type { Chat, Message } from '#core/records'
import { connContextLine64, lastDeliveredCode143, studyNotesContext91, studyShelfListLine91 } from '#models/background'
import { providerBroken, providerOstrel } from '#models/keyless'
import { docPaste85 } from '#models/reply-guards'
import { auxCall79 } from '#models/small-calls'
import { parseInlineSources114 } from '#models/written-sources'

const models = {
  auxCall79,
  connContextLine64,
  docPaste85,
  lastDeliveredCode143,
  parseInlineSources114,
  providerBroken,
  providerOstrel,
  studyNotesContext91,
  studyShelfListLine91,
}
type Models = typeof models

declare module '#core/late' {
  interface Offers extends Models {
    afterChatTurn156(chat: Chat, generation: Generation, reply: string): void
    chatWithFallbacksFor(
      text: string,
      chat: Chat,
      generation: Generation,
      onText: (text: string) => void,
    ): Promise<string>
    lastTurnNetworkFailed20(generation: Generation): boolean
    /** Asks again for an answer that did not come through. */
    rescue87(button: HTMLButtonElement, notice: Message): void
  }
}

offer(models)
