import type { Chat } from '#core/records'

declare module '#core/late' {
  interface Offers {
    r6AnswerQuestion20(chat: Chat, text: string): void
    r6DrainInbox20(chatId: string, scope: 'input' | 'steer'): Promise<unknown>
    writeSelfChat160(chat: Chat): Promise<void>
    compactionThinking131(chat: Chat): string
    /** Removes the chat's copy in the user's own folder. */
    deleteSelfChat160(chat: Chat): Promise<{ ok: boolean; error?: string }>
    titlePrompt(firstMessage: string): string
    /** Names the chat, unless somebody has done so since. */
    titleRaceGuard(chat: Chat, expectedTitle: string, answer: string): { ok: boolean }
  }
}
