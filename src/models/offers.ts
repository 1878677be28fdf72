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
    /** Public services without a key; empty where the deployment names none. */
    providerOstrel(prompt: string, signal?: AbortSignal): Promise<string>
    providerBroken(prompt: string, signal?: AbortSignal): Promise<string>
    /** The message is a document that was pasted in, such as a letter. */
    docPaste85(text: string): boolean
    /** Asks again for an answer that did not come through. */
    rescue87(button: HTMLButtonElement, notice: Message): void
    langName76(code: string): string
    detectSourceLang76(text: string): string
    translateLong74(
      text: string,
      language: string,
      provider: 'bing' | 'google',
      options: { from?: string },
    ): Promise<{ text: string }>
    DECISION_QUESTIONS158: readonly { key: string; question: string; options: string[]; binary: boolean }[]
    DECISION_LABELS158: Record<string, string>
    decisionVerdict158(
      question: { options: string[]; binary: boolean },
      shares: Record<string, number>,
    ): { verdict: string; unsure: boolean }
  }
}
