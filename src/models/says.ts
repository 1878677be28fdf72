/*
 * Makes the models' texts from the English JSON and derives their type.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const modelsSays = catalogue('models', english)
export type ModelsSays = ReturnType<typeof modelsSays>
