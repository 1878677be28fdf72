import { offer } from '#core/late'
import '#render/row-works'
import '#render/widgets'
import { renderPreview, tileSizeFor76 } from '#render/attachment-tiles'
import { renderChart68 } from '#render/charts'
import { sanitize, stripToolTail } from '#render/clean-up'
import { deleteGate105 } from '#render/delete-gate'
import { fileCardHtml76, imgFallback68, previewCardHtml159, resolveImageDisplay76 } from '#render/file-cards'
import { openFilePreview } from '#render/file-preview'
import { openLightbox } from '#render/lightbox'
import { VexoraViewer105 } from '#render/media-viewer'
import { openTray105 } from '#render/reaction-tray'
import { commitRegenCandidate177 } from '#render/regenerate'
import { setReply105, takePending105 } from '#render/replies'
import { openSourcesSheet } from '#render/sources-sheet'

const render = {
  VexoraViewer105,
  commitRegenCandidate177,
  deleteGate105,
  fileCardHtml76,
  imgFallback68,
  openFilePreview,
  openLightbox,
  openSourcesSheet,
  openTray105,
  previewCardHtml159,
  renderChart68,
  renderPreview,
  resolveImageDisplay76,
  sanitize,
  setReply105,
  stripToolTail,
  takePending105,
  tileSizeFor76,
}
type Render = typeof render

declare module '#core/late' {
  interface Offers extends Render {}
}

offer(render)
