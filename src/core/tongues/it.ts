/*
 * Gathers each says/it.json under src into one map, keyed by path.
 */
import type { Sentences } from '#core/says'

export default import.meta.glob<Sentences>('../../**/says/it.json', { eager: true, import: 'default' })
