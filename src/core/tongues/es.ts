/*
 * Gathers each says/es.json under src into one map, keyed by path.
 */
import type { Sentences } from '#core/says'

export default import.meta.glob<Sentences>('../../**/says/es.json', { eager: true, import: 'default' })
