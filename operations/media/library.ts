/*
 * Merges the version and four groups of operations into one object; if names collide, the later
 * group wins.
 */
import { descriptors } from '#operations/media/descriptors'
import { editing } from '#operations/media/editing'
import { version } from '#operations/media/frame'
import { generation } from '#operations/media/generation'
import { vision } from '#operations/media/vision'

export const MediaCoreR12 = { version, ...descriptors, ...generation, ...editing, ...vision }

export { MediaCoreR12 as operations }
