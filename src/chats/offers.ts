import { resolveAsk74 } from '#chats/ask-once'
import { switchChat } from '#chats/chat'
import '#chats/chat-list'
import { renderSysCard78 } from '#chats/main-chat'
import '#chats/message-list'
import { postAssistant20 } from '#chats/post'
import { clearChatSearch } from '#chats/search-panel'
import { maybeAutoTitleR6 } from '#chats/titles'
import { clearChatNew76, markChatNew76 } from '#chats/unseen'
import { offer, onFirstCall } from '#core/late'

const chats = {
  clearChatNew76,
  clearChatSearch,
  markChatNew76,
  maybeAutoTitleR6,
  postAssistant20,
  renderSysCard78,
  resolveAsk74,
  switchChat,
  ...onFirstCall(() => import('#chats/link-preview'), 'maybeFetchPreview159'),
  ...onFirstCall(() => import('#chats/share'), 'showShareChooser159'),
}
type Chats = typeof chats

declare module '#core/late' {
  interface Offers extends Chats {}
}

offer(chats)
