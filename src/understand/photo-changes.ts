/*
 * Carries out what is asked of photos: set changes such as turning or resizing, an editor for work
 * by hand, and a new picture drawn from the photo. The three orders start from photosMeant, whose
 * photos carry `forms`: functions that fetch the picture, tried in turn until one is of use.
 * Results and most failures are told in the chat, in phrases from understandSays.
 */
import { postAssistant20 } from '#chats/post'
import { failureLog, guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import type { EditedPhoto } from '#documents/offers'
import type { Attachment } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import type { ChangedPhoto } from '#files/photo-desk'
import { type Photo, photosMeant } from '#files/photos-meant'
import type { PhotoChange } from '#rules/asks/photo-asks'
import { messageOf } from '#rules/text'
import type { Asked } from '#talk/asked'
import { postLocalImage724 } from '#talk/local-image'
import { say } from '#talk/say'
import { type UnderstandSays, understandSays } from '#understand/says'

/** Gives each picture that is meant back as a new file. */
export async function changePhotos({ chat, said, files, generation }: Asked, change: PhotoChange): Promise<void> {
  const says = understandSays(said)
  const { photos } = photosMeant(chat, files)
  if (photos.length === 0) return void (await say(chat, says('photo.first', { toOpen: false })))
  const { signal } = generation.controller
  generation.doing = says('photo.works', { count: photos.length })
  for (const photo of photos) {
    const changed = await changeOne(photo, change, signal)
    // Looked at before anything is posted: an aborted change comes back as null too, and would
    // otherwise be reported as a broken photo.
    if (generation.stopped) break
    // Where size was all that was asked, the result would show no change, so the chat tells the
    // photo's measures instead. With gray, square or a turn asked as well, the picture is still
    // posted and the caption mentions the size.
    if (changed?.isTooSmall && !change.gray && !change.square && change.turn === 0) {
      const { width, height } = changed
      await say(chat, says('photo.tooSmall', { name: photo.name, width, height }))
    } else if (changed) {
      const picture = { blob: changed.blob, name: nameOf(photo.name, changed) }
      await postLocalImage724(chat, picture, caption(photo, change, changed, says))
    } else {
      await say(chat, says('photo.broken', { name: photo.name }))
    }
  }
  generation.doing = undefined
}

/** The turn ends when the photo can be seen. What is saved there comes into the chat later. */
export async function openEditor({ chat, said, files, generation }: Asked): Promise<void> {
  const says = understandSays(said)
  const { photos } = photosMeant(chat, files)
  // The editor takes one photo: the first if files came with the message, otherwise the last of
  // those meant.
  const photo = files.length > 0 ? photos[0] : photos.at(-1)
  if (!photo) return void (await say(chat, says('photo.first', { toOpen: true })))
  const onClose = (reason: string) => {
    if (reason === 'cancelled') void postAssistant20(chat, says('photo.stays'))
  }
  let failure: unknown
  for (const form of photo.forms) {
    const blob = await guard('Reading a picture', form, null)
    // The turn may have been stopped while the picture was being read, and then no editor should
    // open.
    if (generation.stopped) return
    if (!blob) continue
    try {
      await editByHand(chat, { blob, name: photo.name }, onClose)
      return
    } catch (error) {
      // Kept while the other forms are tried. It is thrown only if none of them opens, and the
      // latest failure is the one that counts.
      failure = error
    }
  }
  if (failure) throw failure
  await say(chat, says('photo.lost'))
}

/** By whoever makes pictures, from the photo. Where nobody does, the chat says how to connect somebody. */
export async function drawAnew({ chat, said, text, understanding, files }: Asked): Promise<void> {
  const { photos } = photosMeant(chat, files)
  const says = understandSays(said)
  if (photos.length === 0) return void (await say(chat, says('photo.first', { toOpen: false })))
  const found = await Promise.all(photos.map(toSend))
  // Promise.all keeps the order, so `found[1]` belongs to `photos[1]`. With the second of three
  // unreadable, that one is named and nothing is ordered, not even with the other two.
  const sent = found.flatMap((photo) => photo ?? [])
  // Without the photo, another one would be made up.
  const lost = photos.find((_, at) => !found[at])
  if (lost) return void (await say(chat, says('photo.broken', { name: lost.name })))
  await (await import('#studio/chat-order')).orderInChat(chat, 'image', understanding.what_user_wants, sent, text)
}

/** Upright, in a form that every service opens. */
async function toSend({ name, forms }: Photo): Promise<Attachment | null> {
  for (const form of forms) {
    const blob = await guard('Reading a picture', form, null)
    const file = blob && new File([blob], name, { type: blob.type })
    // A form that can be read but not made ready counts as failed too, and the next one is tried.
    const read = file && (await guard('Making a picture ready', () => atDesk('preparePicture', [file]), null))
    if (read?.picture) return { name, dataUrl: read.picture.dataUrl }
  }
  return null
}

/** What is saved there comes into the chat as a new photo. */
export async function editByHand(
  chat: Chat,
  image: { blob: Blob; name: string },
  onClose?: (reason: string) => unknown,
): Promise<void> {
  await readyToSay(chat)
  const says = understandSays(chat)
  // `isMade` tells two failures apart: the picture was finished but couldn't be posted, or the
  // editor itself reported an error.
  const notSaved = (isMade: boolean) => void postAssistant20(chat, says('photo.notSaved', { isMade }))
  await late.PhotoEditor40.open({
    image,
    onSave: ({ blob, filename: name }: EditedPhoto) =>
      postLocalImage724(chat, { blob, name }, says('photo.edited')).catch(() => notSaved(true)),
    onError: () => notSaved(false),
    ...(onClose && { onClose }),
  })
}

interface Changed extends ChangedPhoto {
  /** The photo itself isn't on this device. */
  isOfCopy: boolean | undefined
}

/**
 * Gives the first form that can be fetched and changed, or null when none can or the turn was
 * aborted.
 */
async function changeOne(
  { forms, endsSmall }: Photo,
  change: PhotoChange,
  signal: AbortSignal,
): Promise<Changed | null> {
  let isGone = true
  for (const form of forms) {
    try {
      const picture = await form()
      // Worked out before `isGone` is updated, or it could never be true. With an original and a
      // small copy, a missing original leaves `isGone` true, and the copy is marked as such. If
      // the original was there but couldn't be changed, the copy isn't marked, since the photo is
      // on the device after all.
      const isOfCopy = isGone && endsSmall && form === forms.at(-1)
      if (picture) isGone = false
      const changed = picture && (await atDesk('changePhoto', [picture, change], { signal }))
      if (changed) return { ...changed, isOfCopy }
    } catch (error) {
      // An abort is no fault of the form: nothing is logged and no other form is tried.
      if (signal.aborted) return null
      failureLog.report('Changing a picture', messageOf(error))
    }
  }
  return null
}

/**
 * The ending follows the type of the new file, not the old name: "beach.heic" becomes
 * "beach-edited.jpg" for a JPEG. A name that was edited before doesn't grow: "beach-edited.png"
 * gives "beach-edited.jpg". If only an ending was there, the stem is "photo".
 */
function nameOf(name: string, { blob }: ChangedPhoto): string {
  const stem = name.replace(/\.[a-z\d]{1,5}$/i, '').slice(0, 80) || 'photo'
  return `${stem.replace(/-edited$/, '')}-edited.${blob.type === 'image/jpeg' ? 'jpg' : 'png'}`
}

function caption(
  { name }: Photo,
  { gray, square, turn, smaller, ...wanted }: PhotoChange,
  { width, height, isReduced, isTooSmall, isOfCopy }: Changed,
  says: UnderstandSays,
): string {
  // `wanted` holds the measures asked for, while `width` and `height` are those of the result.
  // "Smaller" goes before "resized", and a photo too small for the wish isn't called resized.
  const size = smaller ? 'smaller' : !isTooSmall && (wanted.width || wanted.height) ? 'resized' : ''
  return [
    says('photo.changed', { name, gray, square, turn, size, width, height }),
    isReduced && says('photo.reduced'),
    isOfCopy && says('photo.fromCopy'),
    isTooSmall && says('photo.sameSize'),
  ]
    .filter(Boolean)
    .join(' ')
}
