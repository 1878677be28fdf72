/*
 * Makes the 'turn' catalogue from the English JSON; `TurnSays` follows whatever calling it
 * returns.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const turnSays = catalogue('turn', english)
export type TurnSays = ReturnType<typeof turnSays>
