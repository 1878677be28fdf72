/*
 * Makes the kit's catalogue of texts from the English ones in `says/en.json`.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const kitSays = catalogue('kit', english)
