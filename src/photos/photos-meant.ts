import { answeredNow, messageKey } from '#chats/message'
import type { SentFile } from '#chats/messages/message-fields'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import { originalOf } from '#photos/originals'

declare module '#core/records' {
  interface Message {
    /** Its picture is one that stood in the chat before, changed. */
    photoHistory?: PhotoHistory
  }
}

/** Where a picture stands: the message, and its place among the pictures there. */
export interface PhotoPlace {
  message: string
  at: number
}

export interface PhotoHistory {
  /** As it came into the chat. */
  first: PhotoPlace
  steps: { before: PhotoPlace; request: string; isGray?: true }[]
}

/** A picture of the conversation. */
export interface Photo extends PhotoHistory {
  name: string
  place: PhotoPlace
  /** The best comes first: not every browser opens what a camera has made. */
  forms: (() => Blob | null | undefined | Promise<Blob | null | undefined>)[]
  /** The last form is a small copy, for a device that doesn't have the photo itself. */
  endsSmall?: boolean
}

type Shown = Omit<Photo, keyof PhotoHistory | 'place'>

export const isPicture = ({ dataUrl, videoFrames }: Pick<Attachment, 'dataUrl' | 'videoFrames'>) =>
  !videoFrames?.length && /^data:image\//i.test(dataUrl ?? '')
const read = (address: string) => async () => (await fetch(address)).blob()

/** What "this photo" means: what came with the message, else what was sent or shown last. */
export function photosMeant(chat: Chat, files: readonly Attachment[]): { photos: Photo[]; isAtHand: boolean } {
  const attached = files.filter(isPicture)
  if (attached.length === 0) return latestPhotos(chat)
  const photos = attached.map(({ name, file, dataUrl }) => ({ name, forms: [() => file, read(dataUrl!)] }))
  return { photos: placed(photos, answeredNow(chat)), isAtHand: true }
}

/** The pictures that a message holds. */
export function photosIn(message: Message): Photo[] {
  const photos = message.role === 'user' ? (message.files ?? []).filter(isPicture).map(kept) : shownIn(message)
  return placed(photos, message)
}

function placed(photos: readonly Shown[], message?: Message): Photo[] {
  return photos.map((photo, at) => {
    const place = { message: message ? messageKey(message) : '', at }
    return { ...photo, place, ...(message?.photoHistory ?? { first: place, steps: [] }) }
  })
}

/** "It" is the picture only as long as nothing else was talked about. */
function latestPhotos(chat: Chat): { photos: Photo[]; isAtHand: boolean } {
  const { value: latest } = photoSets(chat).next()
  return latest ? { photos: latest.photos, isAtHand: latest.asked <= 2 } : { photos: [], isAtHand: false }
}

/** Pictures that came together, the latest first, and how many messages the user has written since. */
export function* photoSets({ messages }: Chat): Generator<{ photos: Photo[]; asked: number }, undefined> {
  let shown: Photo[] = []
  let asked = 0
  for (const message of messages.toReversed()) {
    const photos = photosIn(message)
    if (message.role !== 'user') {
      shown.unshift(...photos)
      continue
    }
    if (shown.length > 0) yield { photos: shown, asked }
    shown = []
    asked += 1
    if (photos.length > 0) yield { photos, asked }
  }
  if (shown.length > 0) yield { photos: shown, asked }
}

function kept(file: SentFile): Shown {
  const { name, dataUrl, isReduced } = file
  return { name, forms: [() => originalOf(file), ...(dataUrl ? [read(dataUrl)] : [])], endsSmall: isReduced }
}

function shownIn({ madePicture, imageUrl, imageSourceUrl, imageName }: Message): Shown[] {
  if (madePicture) return [kept(madePicture)]
  const address = imageUrl || imageSourceUrl
  return address ? [{ name: imageName || 'image.png', forms: [() => late.getImageBlob76?.(address)] }] : []
}
