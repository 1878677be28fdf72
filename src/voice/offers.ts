import type { Message } from '#core/records'

declare module '#core/late' {
  interface Wishes {
    bindDictation105(): void
    wireMic20(): void
    /** How to speak in the call that is under way. */
    voiceCallStyle(): string
    /** Ends what is being read aloud, with all that would follow. */
    ttsStop20(): void
    ttsToggle20(message: Message, button: HTMLElement): void
  }
}
