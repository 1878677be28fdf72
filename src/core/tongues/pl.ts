/*
 * Gathers each says/pl.json under src into one map, keyed by path.
 */
import type { Sentences } from '#core/says'

export default import.meta.glob<Sentences>('../../**/says/pl.json', { eager: true, import: 'default' })
