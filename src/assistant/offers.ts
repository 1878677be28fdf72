import type { Message } from '#core/records'

declare module '#core/late' {
  interface Offers {
    syncModelChip76(): void
    /** Tells the model which service answers. */
    providerContextLine20(model: string): string
    renderModelDesktop76(): void
    openModelPicker76(): void
    /** Lets the user choose another model, which then answers the message anew. */
    openRegenPicker156(message: Message): void
  }
}
