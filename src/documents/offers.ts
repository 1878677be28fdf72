import { offer, onFirstCall } from '#core/late'
import { Password40 } from '#documents/password-store'

/** A picture that was made on this device. */
export interface MadePicture {
  blob: Blob
  name?: string
}

export interface EditedPhoto {
  type: 'image'
  mime: 'image/png'
  blob: Blob
  filename: string
  source: 'photoedit40'
}

export interface PhotoEditing {
  image: { blob?: Blob; dataUrl?: string; name?: string }
  onSave?(edited: EditedPhoto): unknown
  onError?(error: unknown): unknown
  /** Why: "cancelled", "saved", "error", "replaced" or "closed". */
  onClose?(reason: string): unknown
}

const cache = () => import('#documents/image-cache')
const checks = () => import('#documents/image-checks')

const documents = {
  Password40,
  PhotoEditor40: onFirstCall(() => import('#documents/photo-editor'), 'open', 'close'),
  ...onFirstCall(
    cache,
    'fetchImageBlob76',
    'getImageBlob76',
    'getImageObjectUrl76',
    'releaseImageObjectUrl76',
    'mintImageAttachmentId',
    'imageDimensions',
  ),
  /** For pictures that a service has made: it may answer with a picture of its error. */
  ...onFirstCall(checks, 'acceptGeneratedImage20', 'verifyImageResult20'),
}
type Documents = typeof documents

declare module '#core/late' {
  interface Offers extends Documents {}
}

offer(documents)
