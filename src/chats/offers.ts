import { resolveAsk74 } from '#chats/ask-once'
import { closeSidebar, createChat, switchChat } from '#chats/chat'
import { paintChatBadge, renderChatList, renderProjects } from '#chats/chat-list'
import { maybeFetchPreview159 } from '#chats/link-preview'
import { postMainChatSystem78, renderSysCard78 } from '#chats/main-chat'
import { renderMessages } from '#chats/message-list'
import { openMessageById103 } from '#chats/open-message'
import { rehydratePdfCards185 } from '#chats/pdf-links'
import { postAssistant20 } from '#chats/post'
import { clearChatSearch } from '#chats/search-panel'
import { showShareChooser159 } from '#chats/share'
import { maybeAutoTitleR6 } from '#chats/titles'
import { clearChatNew76, markChatNew76 } from '#chats/unseen'
import { offer } from '#core/late'

const chats = {
  clearChatNew76,
  clearChatSearch,
  closeSidebar,
  createChat,
  markChatNew76,
  maybeAutoTitleR6,
  maybeFetchPreview159,
  openMessageById103,
  paintChatBadge,
  postAssistant20,
  postMainChatSystem78,
  rehydratePdfCards185,
  renderChatList,
  renderMessages,
  renderProjects,
  renderSysCard78,
  resolveAsk74,
  showShareChooser159,
  switchChat,
}
type Chats = typeof chats

declare module '#core/late' {
  interface Offers extends Chats {
    updateMemInfo(): void
  }
}

offer(chats)
