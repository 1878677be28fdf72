import { failureLog } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { atDesk } from '#files/desk/call'
import { filesSays } from '#files/says'
import type { ChangedPhoto } from '#photos/change-photo'
import type { Photo, PhotoHistory } from '#photos/photos-meant'
import { photoAt, photosToUndo } from '#photos/versions'
import type { PhotoChange } from '#rules/asks/photo-asks'
import { literal } from '#rules/language/literal'
import { messageOf } from '#rules/text'
import { changeToUndo } from '#wishes/taken-back'

const asItIs: PhotoChange = { gray: false, square: false, turn: 0, smaller: false }

export interface Changed extends ChangedPhoto {
  /** What it was made of. */
  picture: Blob
  /** The photo itself isn't on this device. */
  isOfCopy: boolean | undefined
}

/** From the best form that can be opened here. Null when none can. */
export async function changedPhoto(
  { forms, endsSmall }: Photo,
  change: PhotoChange,
  signal?: AbortSignal,
): Promise<Changed | null> {
  let isGone = true
  for (const form of forms) {
    try {
      const picture = await form()
      const isOfCopy = isGone && endsSmall && form === forms.at(-1)
      if (picture) isGone = false
      const changed = picture && (await atDesk('changePhoto', [picture, change], { ...(signal && { signal }) }))
      if (changed) return { ...changed, picture, isOfCopy }
    } catch (error) {
      if (signal?.aborted) return null
      failureLog.report('Changing a picture', messageOf(error))
    }
  }
  return null
}

/** Shows them as they were before the change that is meant. From here on, those are the ones that are changed further. */
export async function undoPhotoChange(chat: Chat, message: string): Promise<boolean> {
  const photos = photosToUndo(chat)
  for (const photo of photos) {
    const { steps, first } = photo
    const at = changeToUndo(
      message,
      steps.map(({ request }) => request),
    )
    const before = photoAt(chat, steps[at]!.before)
    if (before) await showAgain(chat, before, steps[at]!.request, { first, steps: steps.slice(0, at) })
  }
  return photos.length > 0
}

/** Hands an earlier photo over as it was, not painted or packed anew. */
export async function showAgain(
  chat: Chat,
  photo: Photo,
  request: string,
  photoHistory: PhotoHistory,
  signal?: AbortSignal,
): Promise<boolean> {
  const found = await changedPhoto(photo, asItIs, signal)
  if (!found) return false
  const line = filesSays(chat)('edit.asBefore', { request: literal(request) })
  await late.postLocalImage724?.(chat, { blob: found.picture, name: photo.name }, line, { photoHistory })
  return true
}
