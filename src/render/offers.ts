/*
 * Hands one object of render functions to `offer` and merges its type into `Offers`.
 * `takePending105` is imported directly, while the rest sit behind dynamic imports given to
 * `onFirstCall`, so their names must match those modules.
 */
import { offer, onFirstCall } from '#core/late'
import '#render/row-works'
import { takePending105 } from '#chats/messages/reply-to-message'

const render = {
  takePending105,
  VexoraViewer105: onFirstCall(
    () => import('#render/save-reply-delete'),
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
