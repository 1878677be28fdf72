/*
 * Exports the R7 operations with their version as one library.
 */
import { buildR7 } from '#operations/build/r7'

export const BuildCoreR7 = { version: '7.0.168-r7-draft', ...buildR7 }

export { BuildCoreR7 as operations }
