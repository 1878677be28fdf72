import { offer } from '#core/late'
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

const documents = { Password40 }
type Documents = typeof documents

declare module '#core/late' {
  interface Offers extends Documents {}

  interface Wishes {
    releaseImageObjectUrl76(source: string): boolean
    PhotoEditor40: { open(editing: PhotoEditing): Promise<unknown> }
    /** A picture's bytes, fetched once with what its address asks for. */
    getImageBlob76(source: string): Promise<Blob | null>
    /** An address under which an image element can show the picture; null when it can't be had. */
    getImageObjectUrl76(source: string): Promise<string | null>
  }
}

offer(documents)
