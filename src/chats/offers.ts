import type { Chat, Message } from '#core/records'

declare module '#core/late' {
  interface Offers {
    wireProjectDialog(): void
    initChatSurface164(): void
    createChat(title?: string): string
    switchChat(id: string): void
    renderChatList(): void
    renderProjects(): void
    renderMessages(): void
    rehydratePdfCards185(chat: Chat): void
    updateMemInfo(): void
    closeSidebar(): void
    checkDueReminders78(): void
    /** Puts an answer into a chat, saves, and repaints when the chat is open. */
    postAssistant20(chat: Chat, content: string, fields?: Partial<Message>): Promise<Message>
  }
}
