import type { Message } from '#core/records'
import type { Picture } from '#models/types'

/** Of earlier messages: people ask on about a picture that they have sent a little earlier. */
const mostEarlier = 4

const shown = new WeakMap<Message, readonly Picture[]>()

/**
 * A model at home has looked at them for a while. It comes to the message again with the same pictures, so that it needn't
 * look anew.
 */
export function noteShown(message: Message, pictures: readonly Picture[]): void {
  shown.set(message, pictures)
}

export function shownWith(message: Message): readonly Picture[] | undefined {
  return shown.get(message)
}

/** The small copies that stay on the message of the user, and pictures from its videos. */
export function savedPictures({ role, files = [] }: Message): readonly Picture[] {
  if (role !== 'user') return []
  return files.flatMap(({ name = '', dataUrl, videoFrames }) =>
    (videoFrames ?? [dataUrl ?? ''])
      .filter((url) => /^data:image\//i.test(url))
      .map((url, place) => ({ name: videoFrames ? `${name}, moment ${place + 1}` : name, url })),
  )
}

/** By message, the newest first come. */
export function earlierPictures(messages: readonly Message[]): Map<Message, readonly Picture[]> {
  const found = new Map<Message, readonly Picture[]>()
  let left = mostEarlier
  for (const message of messages.toReversed()) {
    const pictures = (shown.get(message) ?? savedPictures(message)).slice(0, left)
    if (pictures.length > 0) found.set(message, pictures)
    left -= pictures.length
    if (left === 0) break
  }
  return found
}
