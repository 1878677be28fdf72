import { closeSidebar, createChat, switchChat } from '#chats/chat'
import { renderMessages } from '#chats/message-list'
import { rehydratePdfCards185 } from '#chats/pdf-links'
import { postAssistant20 } from '#chats/post'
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
  postAssistant20,
  rehydratePdfCards185,
  renderMessages,
  switchChat,
}
type Chats = typeof chats

declare module '#core/late' {
  interface Offers extends Chats {
    /** Filters the lists of chats and projects, and shows what was found in messages. */
    searchChats(text: string): void
    /** The one row's badge: a turn has begun or ended there. */
    paintChatBadge(chatId: string): void
    cancelPendingAsks74(chatId: string): void
    wireProjectDialog(): void
    initChatSurface164(): void
    renderChatList(): void
    renderProjects(): void
    updateMemInfo(): void
    checkDueReminders78(): void
    /** Ends a search in the sidebar. */
    clearChatSearch(): void
    /** Fills the row of an entry of the system's own chat. */
    renderSysCard78(row: HTMLElement, message: Message): void
    /** Opens the chat and brings the message into view. */
    openMessageById103(chatId: string, messageId: string): boolean
    showShareChooser159(button: HTMLElement, chat: Chat, message: Message, row: HTMLElement): void
    /** Looks once for what the first link of a message leads to. */
    maybeFetchPreview159(message: Message): void
    /** Answers a question that waits in a chat. False when nobody waits for it any more. */
    resolveAsk74(id: string, choice: string, fields: Record<string, string>): boolean
  }
}

offer(chats)
