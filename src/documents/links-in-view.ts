import { madeUpIn } from '#chats/made-up-address'
import type { Chat } from '#core/records'

const link = /(?<!!)\[([^\]\n]{1,300})\]\(<?(https?:\/\/[^\s()<>]+)>?[^()\n]{0,200}\)/gi

/**
 * A file is opened far from this chat, where nobody asks before a link in it opens. So an address that a model has put together,
 * after it had read the words of others, stands there in full.
 */
export function linksInView(markdown: string, chat: Chat): string {
  const isMadeUp = madeUpIn(chat)
  return markdown.replace(link, (whole, words: string, address: string) =>
    words === address || !URL.canParse(address) || !isMadeUp(address) ? whole : `${words} (${address})`,
  )
}
