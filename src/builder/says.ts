/*
 * Makes the builder's catalogue of sentences from its English wording.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const builderSays = catalogue('builder', english)
export type BuilderSays = ReturnType<typeof builderSays>
