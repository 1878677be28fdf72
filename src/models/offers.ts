import type { Generation } from '#core/generation'
import { offer } from '#core/late'
import type { Chat } from '#core/records'
import { connContextLine64, lastDeliveredCode143, studyNotesContext91, studyShelfListLine91 } from '#models/background'
import { rescue87 } from '#models/failure-texts'
import { lastTurnNetworkFailed20 } from '#models/failures'
import { providerBroken, providerOstrel } from '#models/keyless'
import { docPaste85 } from '#models/reply-guards'
import { auxCall79 } from '#models/small-calls'
import { parseInlineSources114 } from '#models/written-sources'

const models = {
  auxCall79,
  connContextLine64,
  docPaste85,
  lastDeliveredCode143,
  lastTurnNetworkFailed20,
  parseInlineSources114,
  providerBroken,
  providerOstrel,
  rescue87,
  studyNotesContext91,
  studyShelfListLine91,
}
type Models = typeof models

declare module '#core/late' {
  interface Offers extends Models {
    afterChatTurn156(chat: Chat, generation: Generation, reply: string): void
  }
}

offer(models)
