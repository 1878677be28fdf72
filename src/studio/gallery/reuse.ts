import { late } from '#core/late'
import { genRetryRun136 } from '#studio/order'
import type { GalleryItem } from '#studio/types'

/** Puts all that a run was made with back into the studio. */
export function genGalleryReuse137({ runId }: Pick<GalleryItem, 'runId'>): void {
  genRetryRun136(runId)
  late.openSettingsScreen76?.('genStudio133')
}
