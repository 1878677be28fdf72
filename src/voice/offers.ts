import type { Message } from '#core/records'

declare module '#core/late' {
  interface Offers {
    bindDictation105(): void
    wireMic20(): void
    /** How to speak in the call that is under way. */
    voiceCallStyle(): string
    ttsToggle20(message: Message, button: HTMLElement): void
  }
}
