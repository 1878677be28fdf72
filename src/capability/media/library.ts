import { descriptors } from '#capability/media/descriptors'
import { editing } from '#capability/media/editing'
import { version } from '#capability/media/frame'
import { generation } from '#capability/media/generation'
import { vision } from '#capability/media/vision'

export const MediaCoreR12 = { version, ...descriptors, ...generation, ...editing, ...vision }

export { MediaCoreR12 as operations }
