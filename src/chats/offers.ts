import '#chats/chat-list'
import '#chats/message-list'
import { postAssistant20 } from '#chats/post'
import { clearChatSearch } from '#chats/search-panel'
import { settleCopy, settleRestored } from '#chats/settle-copy'
import { clearChatNew76, markChatNew76 } from '#chats/unseen'
import { offer } from '#core/late'

const chats = {
  clearChatNew76,
  clearChatSearch,
  markChatNew76,
  postAssistant20,
  settleCopy,
  settleRestored,
}
type Chats = typeof chats

declare module '#core/late' {
  interface Offers extends Chats {}
}

offer(chats)
