/*
 * Builds the memory texts from the English JSON and derives their type.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const memorySays = catalogue('memory', english)
export type MemorySays = ReturnType<typeof memorySays>
