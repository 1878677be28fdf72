import type { Chat } from '#core/records'
import type { Adapter } from '#models/types'

declare module '#core/late' {
  interface Offers {
    /** How thorough answers should be on this device. */
    effort68(): 'deep' | 'fast'
    /** What Pollinations is asked for, which follows the effort. */
    chatModel68(): string
    /** The model that the chat has settled on, or nothing. */
    pickedModel76(chat: Chat): string
    /** The part after "vault87:", or nothing for any other model. */
    vaultRefOfModel87(model: string): string
    vaultModelVerified87(ref: string): boolean
    /** Asks a model that the user has vaulted with a key of their own. */
    askVault: Adapter<{ vaultRef: string }>
    vaultErrorText87(code: string): string
  }
}
