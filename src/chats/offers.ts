/*
 * Gathers the chat functions that other code reaches through `late` and registers them in one
 * `offer` call as this module loads. The list and panel modules come in at once, while forking,
 * settling and exporting are imported when first called.
 */
import '#chats/lists/chat-list'
import '#chats/messages/message-list'
import { clearChatSearch } from '#chats/lists/search-panel'
import { clearChatNew76, markChatNew76 } from '#chats/lists/unseen'
import { postAssistant20 } from '#chats/post'
import { forksOf129 } from '#chats/sharing/forks-of-chat'
import { offer, onFirstCall } from '#core/late'

const chats = {
  clearChatNew76,
  clearChatSearch,
  forksOf129,
  markChatNew76,
  postAssistant20,
  ...onFirstCall(() => import('#chats/sharing/fork'), 'forkChat129'),
  ...onFirstCall(() => import('#chats/sharing/settle-copy'), 'settleCopy', 'settleRestored'),
  ...onFirstCall(() => import('#chats/sharing/export'), 'exportChat129', 'exportChatCsv', 'exportChatMarkdown159'),
}
type Chats = typeof chats

declare module '#core/records' {
  interface Chat {
    /** A conversation from elsewhere, which is history here and gives no orders. */
    imported129?: boolean
  }
}

declare module '#core/late' {
  // Taken from the object itself, so an entry added there is typed here too.
  interface Offers extends Chats {}
}

offer(chats)
