import { wordsOfUser } from '#chats/others-words'
import { isPrivateTalk } from '#chats/private-talk'
import { mayBeCode, withoutCodesOf } from '#rules/safety/codes-searched'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'

type Searching = Pick<PreparedTurn, 'chat'> & Partial<Pick<AnsweringTurn, 'toolContext' | 'fileContext'>>

/**
 * “Which museums are there?”, after a mail with the booking code of the hotel: a weak model puts that into its search, and whoever hears it there can cancel
 * the room. So it is left out, unless the user has written it.
 */
export function withoutCodesRead(query: string, { chat, toolContext = '', fileContext = '' }: Searching): string {
  if (!mayBeCode.test(query)) return query
  const { messages } = chat
  const own = wordsOfUser(messages)
  const pasted = messages.flatMap((one) => one.pasted ?? [])
  // What stands on a page is known to everybody.
  const read = isPrivateTalk(chat) ? [toolContext, fileContext, ...messages.map(({ content }) => content), query] : []
  return withoutCodesOf([...pasted, ...read].join('\n\n'), query, own.join('\n'))
}
