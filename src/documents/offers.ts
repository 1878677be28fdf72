import type { Message } from '#core/records'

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

declare module '#core/late' {
  interface Wishes {
    releaseImageObjectUrl76(source: string): boolean
    /** The password made for a message. It's held in memory alone; empty after a reload. */
    Password40: { retrieve(message: Message): string }
    PhotoEditor40: { open(editing: PhotoEditing): Promise<unknown> }
    /** A picture's bytes, fetched once with what its address asks for. */
    getImageBlob76(source: string): Promise<Blob | null>
    /** An address under which an image element can show the picture; null when it can't be had. */
    getImageObjectUrl76(source: string): Promise<string | null>
  }
}
