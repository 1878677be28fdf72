import type { Generation } from '#core/generation'
import type { Chat, Message } from '#core/records'

declare module '#core/late' {
  interface Offers {
    chatWithFallbacksFor(
      text: string,
      chat: Chat,
      generation: Generation,
      onText: (text: string) => void,
    ): Promise<string>
    parseInlineSources114(answer: Message): void
    lastTurnNetworkFailed20(generation: Generation): boolean
    /** A small question to a model. The answer is empty when no service gave one. */
    auxCall79(
      prompt: string,
      system: string,
      timeoutMs?: number,
      leastLength?: number,
      purpose?: string,
    ): Promise<string>
    startBuildChat(): void
  }
}
