import { offer, onFirstCall } from '#core/late'
import { Password40 } from '#documents/password-store'

/** A picture that was made on this device. */
export interface MadePicture {
  blob: Blob
  name?: string
}

export interface PhotoEditing {
  image: { blob?: Blob; dataUrl?: string; name?: string }
  onSave?(edited: MadePicture): unknown
  onError?(error: unknown): unknown
}

const cache = () => import('#documents/image-cache')
const checks = () => import('#documents/image-checks')

const documents = {
  Password40,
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

  interface Wishes {
    PhotoEditor40: { open(editing: PhotoEditing): Promise<unknown> }
  }
}

offer(documents)
