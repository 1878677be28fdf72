/*
 * Makes the Library's catalogue of texts from its English JSON.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const librarySays = catalogue('library', english)
export type LibrarySays = ReturnType<typeof librarySays>
