/*
 * Binds the English wording under `talk` to a lookup per chat.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const talkSays = catalogue('talk', english)
export type TalkSays = ReturnType<typeof talkSays>
