/**
 * One running turn. It is handed to everything that works for the turn: what belongs to the turn stands here and
 * nowhere else, since two chats, or two turns of one chat, may be answering at once. Rooms add their own fields:
 *
 *   declare module '#core/generation' {
 *     interface Generation { attempts72?: Attempt[] }
 *   }
 */
export interface Generation {
  chatId: string
  /** Aborting it stops the turn's work. */
  controller: AbortController
  t0: number
  /** When the user wrote the message. It may have waited for the connection, or for the answer before it. */
  writtenAt?: number
  stopped: boolean
  /** What is remembered and matters for this turn. */
  recall: string[]
  /** The model has been given it. */
  recallUsed: boolean
  /** What is done now, where no model thinks. */
  doing?: string | undefined
  /** What will be done after that, as far as it is planned. */
  ahead?: string[] | undefined
  /** Notes on the chat what the next page is to show of it, right before all is saved a last time. */
  atLeaving?: () => void
  runId83?: string
  turnStart83?: number
}
