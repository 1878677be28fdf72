import { readDeviceText } from '#core/device-store'
import { offer, onFirstCall } from '#core/late'
import { whenMainTab } from '#core/main-tab'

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

const { watchVisionQueue } = onFirstCall(() => import('#photos/ask-again-later'), 'watchVisionQueue')

/** Nothing is loaded for it while nobody waits. */
const visionQueueActive61 = () => (readDeviceText('vexora_vision_queue61') ?? '[]').length > 2

/** Pictures that nobody could look at are shown again, by the tab that does such work. */
function resumeLooking(): void {
  const watch = () => {
    if (!visionQueueActive61()) return
    window.removeEventListener('storage', watch)
    void watchVisionQueue()
  }
  whenMainTab(() => {
    window.addEventListener('storage', watch)
    watch()
  })
}

/** What pictures show, and the questions about them that wait until somebody can look. */
export const vision = {
  ...onFirstCall(() => import('#photos/ask-a-model'), 'answerWithVision', 'isBudgetShaped65'),
  ...onFirstCall(
    () => import('#photos/ask-again-later'),
    'enqueueVision61',
    'readVisionQueue61',
    'tickVisionQueue61',
    'visionQueueHasOnlineFail61',
  ),
  visionQueueActive61,
}

const cache = () => import('#photos/picture-cache')
const checks = () => import('#photos/check-made-picture')

const photos = {
  PhotoEditor40: onFirstCall(() => import('#photos/editor'), 'open', 'close'),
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
  ...onFirstCall(() => import('#photos/on-device/answer'), 'visionOnDevice'),
  ...vision,
  resumeLooking,
}
type Photos = typeof photos

declare module '#core/late' {
  interface Offers extends Photos {}
}

offer(photos)
