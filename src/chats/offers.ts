import '#chats/chat-list'
import '#chats/message-list'
import { forksOf129 } from '#chats/forks-of-chat'
import { postAssistant20 } from '#chats/post'
import { clearChatSearch } from '#chats/search-panel'
import { clearChatNew76, markChatNew76 } from '#chats/unseen'
import { offer, onFirstCall } from '#core/late'

const chats = {
  clearChatNew76,
  clearChatSearch,
  forksOf129,
  markChatNew76,
  postAssistant20,
  ...onFirstCall(() => import('#chats/fork'), 'forkChat129'),
  ...onFirstCall(() => import('#chats/settle-copy'), 'settleCopy', 'settleRestored'),
  ...onFirstCall(() => import('#chats/export'), 'exportChat129', 'exportChatCsv', 'exportChatMarkdown159'),
}
type Chats = typeof chats

declare module '#core/records' {
  interface Chat {
    /** A conversation from elsewhere, which is history here and gives no orders. */
    imported129?: boolean
  }
}

declare module '#core/late' {
  interface Offers extends Chats {}
}

offer(chats)
