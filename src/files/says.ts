/*
 * Binds the English texts to the name files and derives their type.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const filesSays = catalogue('files', english)
export type FilesSays = ReturnType<typeof filesSays>
