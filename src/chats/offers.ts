import { closeSidebar, createChat, switchChat } from '#chats/chat'
import { rehydratePdfCards185 } from '#chats/pdf-links'
import { maybeAutoTitleR6 } from '#chats/titles'
import { clearChatNew76, markChatNew76 } from '#chats/unseen'
import { offer } from '#core/late'
import type { Chat, Message } from '#core/records'

const chats = {
  clearChatNew76,
  closeSidebar,
  createChat,
  markChatNew76,
  maybeAutoTitleR6,
  rehydratePdfCards185,
  switchChat,
}
type Chats = typeof chats

declare module '#core/late' {
  interface Offers extends Chats {
    /** The one row's badge: a turn has begun or ended there. */
    paintChatBadge(chatId: string): void
    cancelPendingAsks74(chatId: string): void
    wireProjectDialog(): void
    initChatSurface164(): void
    renderChatList(): void
    renderProjects(): void
    renderMessages(): void
    updateMemInfo(): void
    checkDueReminders78(): void
    /** Ends a search in the sidebar. */
    clearChatSearch(): void
    /** Keeps a made file's bytes by its address. */
    trackBlob(url: string, blob: Blob): string
    /** Puts an answer into a chat, saves, and repaints when the chat is open. */
    postAssistant20(chat: Chat, content: string, fields?: Partial<Message>): Promise<Message>
  }
}

offer(chats)
