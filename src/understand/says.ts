/*
 * Makes the English lines available as a catalogue, with its type.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const understandSays = catalogue('understand', english)
export type UnderstandSays = ReturnType<typeof understandSays>
