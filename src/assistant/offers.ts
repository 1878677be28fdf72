import { personaInstruction20, toneInstruction20 } from '#assistant/persona'
import { activeProviderLine } from '#assistant/routes/config'
import { offer } from '#core/late'
import type { Message } from '#core/records'

const assistant = { personaInstruction20, toneInstruction20, providerContextLine20: activeProviderLine }
type Assistant = typeof assistant

declare module '#core/late' {
  interface Offers extends Assistant {}

  interface Wishes {
    syncModelChip76(): void
    renderModelDesktop76(): void
    openModelPicker76(): void
    /** Lets the user choose another model, which then answers the message anew. */
    openRegenPicker156(message: Message): void
  }
}

offer(assistant)
