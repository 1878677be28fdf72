import { syncModelChip76 } from '#assistant/chat-model'
import { late } from '#core/late'
import { shows } from '#core/shows'
import { byId } from '#kit/page'

const quietAfter = 2500

/** Beside the composer, since it belongs to the next message. The list comes in a quiet moment, so that it opens at once. */
export function wireModelChip(): void {
  byId('modelBtn76').addEventListener('click', () => void late.openModelPicker76?.())
  shows(syncModelChip76)
  syncModelChip76()
  const getReady = async () => (await import('#assistant/model-picker')).getReady()
  setTimeout(() => void getReady().catch(() => undefined), quietAfter)
}
