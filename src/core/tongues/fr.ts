/*
 * Gathers each says/fr.json under src into one map, keyed by path.
 */
import type { Sentences } from '#core/says'

export default import.meta.glob<Sentences>('../../**/says/fr.json', { eager: true, import: 'default' })
