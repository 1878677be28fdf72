import { soonBook } from '#core/soon'
import { openChat } from '#core/state'
import { latestTongue } from '#rules/language/languages'

/** What is being done now, in the language of the open chat. */
export const doingWords = (english: string): string => doing(latestTongue(openChat()?.messages ?? []) ?? '', english)

const doing = soonBook(() => import('#talk/doing-words.soon'))
