import type { SentFile } from '#chats/message-fields'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import { originalOf } from '#files/originals'

/** A picture of the conversation. */
export interface Photo {
  name: string
  /** The best comes first: not every browser opens what a camera has made. */
  forms: (() => Blob | null | undefined | Promise<Blob | null | undefined>)[]
  /** The last form is a small copy, for a device that doesn't have the photo itself. */
  endsSmall?: boolean
}

const isPicture = ({ dataUrl, videoFrames }: Pick<Attachment, 'dataUrl' | 'videoFrames'>) =>
  !videoFrames?.length && /^data:image\//i.test(dataUrl ?? '')
const read = (address: string) => async () => (await fetch(address)).blob()

/** What "this photo" means: what came with the message, else what was sent or shown last. */
export function photosMeant(chat: Chat, files: readonly Attachment[]): { photos: Photo[]; isAtHand: boolean } {
  const attached = files.filter(isPicture)
  if (attached.length === 0) return latestPhotos(chat)
  const photos = attached.map(({ name, file, dataUrl }) => ({ name, forms: [() => file, read(dataUrl!)] }))
  return { photos, isAtHand: true }
}

/** "It" is the picture only as long as nothing else was talked about. */
function latestPhotos({ messages }: Chat): { photos: Photo[]; isAtHand: boolean } {
  let photos: Photo[] = []
  let asked = 0
  for (const message of messages.toReversed()) {
    if (message.role !== 'user') {
      photos.unshift(...shownIn(message))
      continue
    }
    if (photos.length > 0) break
    asked += 1
    photos = sentWith(message)
    if (photos.length > 0) break
  }
  return { photos, isAtHand: photos.length > 0 && asked <= 2 }
}

const sentWith = ({ files = [] }: Message): Photo[] => files.filter(isPicture).map(kept)

function kept(file: SentFile): Photo {
  const { name, dataUrl, isReduced } = file
  return { name, forms: [() => originalOf(file), ...(dataUrl ? [read(dataUrl)] : [])], endsSmall: isReduced }
}

function shownIn({ madePicture, imageUrl, imageSourceUrl, imageName }: Message): Photo[] {
  if (madePicture) return [kept(madePicture)]
  const address = imageUrl || imageSourceUrl
  return address ? [{ name: imageName || 'image.png', forms: [() => late.getImageBlob76?.(address)] }] : []
}
