import { openChat } from '#core/state'
import { talkSays } from '#talk/says'

/** What is being done now, in the language of the open chat. */
export const doingWords = (english: string): string => talkSays(openChat()).retell('doing', english)
