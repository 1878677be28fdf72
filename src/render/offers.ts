import { offer, onFirstCall } from '#core/late'
import '#render/row-works'
import '#render/widgets'
import { tileSizeFor76 } from '#render/attachment-tiles'
import { renderChart68 } from '#render/charts'
import { sanitize, stripToolTail } from '#render/clean-up'
import { deleteGate105 } from '#render/delete-gate'
import { fileCardHtml76, imgFallback68, previewCardHtml159, resolveImageDisplay76 } from '#render/file-cards'
import { openTray105 } from '#render/reaction-tray'
import { commitRegenCandidate177 } from '#render/regenerate'
import { setReply105, takePending105 } from '#render/replies'

const render = {
  commitRegenCandidate177,
  deleteGate105,
  fileCardHtml76,
  imgFallback68,
  // At hand from the start: whoever opens it by keyboard goes on at once.
  openTray105,
  previewCardHtml159,
  renderChart68,
  resolveImageDisplay76,
  sanitize,
  setReply105,
  stripToolTail,
  takePending105,
  tileSizeFor76,
  VexoraViewer105: onFirstCall(
    () => import('#render/media-viewer'),
    'bindViewer105',
    'saveLabel105',
    'saveFile105',
    'replyToFile105',
    'deleteFile105',
    'isImage105',
  ),
  ...onFirstCall(() => import('#render/file-preview'), 'openFilePreview'),
  ...onFirstCall(() => import('#render/lightbox'), 'openLightbox'),
  ...onFirstCall(() => import('#render/sources-sheet'), 'openSourcesSheet'),
}
type Render = typeof render

declare module '#core/late' {
  interface Offers extends Render {}
}

offer(render)
