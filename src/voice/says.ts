/*
 * Binds the English texts to 'voice' and derives their type.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const voiceSays = catalogue('voice', english)
export type VoiceSays = ReturnType<typeof voiceSays>
