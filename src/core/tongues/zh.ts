/*
 * Gathers each says/zh.json under src into one map, keyed by path.
 */
import type { Sentences } from '#core/says'

export default import.meta.glob<Sentences>('../../**/says/zh.json', { eager: true, import: 'default' })
