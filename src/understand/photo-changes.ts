import { postAssistant20 } from '#chats/post'
import { failureLog, guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import type { EditedPhoto } from '#documents/offers'
import type { Attachment } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import type { ChangedPhoto } from '#files/photo-desk'
import { type Photo, photosMeant } from '#files/photos-meant'
import type { PhotoChange } from '#rules/asks/photo-asks'
import { tellingOf } from '#rules/language/languages'
import { messageOf } from '#rules/text'
import type { Asked } from '#talk/asked'
import { postLocalImage724 } from '#talk/local-image'
import { say } from '#talk/say'
import { type EverydayReplies, everydayRepliesTo } from '#understand/everyday-replies'
import { phrase } from '#understand/phrases'

const noPhoto = 'Attach the photo you want to edit, then ask again — I need the photo itself'

/** Gives each picture that is meant back as a new file. */
export async function changePhotos({ chat, said, files, generation }: Asked, change: PhotoChange): Promise<void> {
  const own = everydayRepliesTo(said)
  const { photos } = photosMeant(chat, files)
  if (photos.length === 0) return void (await say(chat, own?.photoFirst ?? `${noPhoto} to change it.`))
  const { signal } = generation.controller
  generation.doing = own?.photoWorks ?? (photos.length > 1 ? 'Changing the pictures…' : 'Changing the picture…')
  for (const photo of photos) {
    const changed = await changeOne(photo, change, signal)
    if (generation.stopped) break
    if (changed?.isTooSmall && !change.gray && !change.square && change.turn === 0) {
      await say(chat, tooSmall(said, photo, changed))
    } else if (changed) {
      await postLocalImage724(
        chat,
        { blob: changed.blob, name: nameOf(photo.name, changed) },
        [
          own ? ownCaption(own, photo, changed) : caption(photo, change, changed),
          changed.isTooSmall && phrase(said, 'It was not made larger, since that would only blur it.'),
        ]
          .filter(Boolean)
          .join(' '),
      )
    } else {
      await say(chat, brokenLine(own, photo.name))
    }
  }
  generation.doing = undefined
}

const tooSmall = (said: string, { name }: Photo, { width, height }: Changed) =>
  phrase(
    said,
    `${name} has only ${width} × ${height} pixels. Making it larger would only blur it, so it stays as it is.`,
  )

const brokenLine = (own: EverydayReplies | null | undefined, name: string) =>
  own?.photoBroken(name) ?? `I couldn’t open ${name} to change it. Please attach it again, as a JPEG or PNG.`

/** The turn ends when the photo can be seen. What is saved there comes into the chat later. */
export async function openEditor({ chat, said, files, generation }: Asked): Promise<void> {
  const own = everydayRepliesTo(said)
  const { photos } = photosMeant(chat, files)
  const photo = files.length > 0 ? photos[0] : photos.at(-1)
  if (!photo) return void (await say(chat, own?.photoFirst ?? `${noPhoto} to open the editor.`))
  const onClose = (reason: string) => {
    if (reason === 'cancelled') void postAssistant20(chat, own?.photoStays ?? 'The photo stays as it was.')
  }
  let failure: unknown
  for (const form of photo.forms) {
    const blob = await guard('Reading a picture', form, null)
    if (generation.stopped) return
    if (!blob) continue
    try {
      await editByHand(chat, { blob, name: photo.name }, onClose)
      return
    } catch (error) {
      failure = error
    }
  }
  if (failure) throw failure
  const why = 'it can’t be opened any more — please attach the photo and I will open the editor.'
  await say(chat, own?.photoLost ?? `I found an image to edit, but ${why}`)
}

/** By whoever makes pictures, from the photo. Where nobody does, the chat says how to connect somebody. */
export async function drawAnew({ chat, said, text, understanding, files }: Asked): Promise<void> {
  const { photos } = photosMeant(chat, files)
  if (photos.length === 0)
    return void (await say(chat, everydayRepliesTo(said)?.photoFirst ?? `${noPhoto} to change it.`))
  const found = await Promise.all(photos.map(toSend))
  const sent = found.flatMap((photo) => photo ?? [])
  // Without the photo, another one would be made up.
  const lost = photos.find((_, at) => !found[at])
  if (lost) return void (await say(chat, brokenLine(everydayRepliesTo(said), lost.name)))
  await (await import('#studio/chat-order')).orderInChat(chat, 'image', understanding.what_user_wants, sent, text)
}

/** Upright, in a form that every service opens. */
async function toSend({ name, forms }: Photo): Promise<Attachment | null> {
  for (const form of forms) {
    const blob = await guard('Reading a picture', form, null)
    const file = blob && new File([blob], name, { type: blob.type })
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
  const own = everydayRepliesTo(tellingOf('', chat.messages))
  const tell = (line: string) => void postAssistant20(chat, line)
  await late.PhotoEditor40.open({
    image,
    onSave: ({ blob, filename: name }: EditedPhoto) =>
      postLocalImage724(chat, { blob, name }, own?.photoEdited ?? 'Here is your edited photo.').catch(() =>
        tell(own?.photoNotSaved ?? 'The edited photo could not be attached just now — the original is untouched.'),
      ),
    onError: () =>
      tell(own?.photoNotSaved ?? 'The photo editor could not save that edit just now — the original is untouched.'),
    ...(onClose && { onClose }),
  })
}

interface Changed extends ChangedPhoto {
  /** The photo itself isn't on this device. */
  isOfCopy: boolean | undefined
}

async function changeOne(
  { forms, endsSmall }: Photo,
  change: PhotoChange,
  signal: AbortSignal,
): Promise<Changed | null> {
  let isGone = true
  for (const form of forms) {
    try {
      const picture = await form()
      const isOfCopy = isGone && endsSmall && form === forms.at(-1)
      if (picture) isGone = false
      const changed = picture && (await atDesk('changePhoto', [picture, change], { signal }))
      if (changed) return { ...changed, isOfCopy }
    } catch (error) {
      if (signal.aborted) return null
      failureLog.report('Changing a picture', messageOf(error))
    }
  }
  return null
}

function nameOf(name: string, { blob }: ChangedPhoto): string {
  const stem = name.replace(/\.[a-z\d]{1,5}$/i, '').slice(0, 80) || 'photo'
  return `${stem.replace(/-edited$/, '')}-edited.${blob.type === 'image/jpeg' ? 'jpg' : 'png'}`
}

const ownCaption = (own: EverydayReplies, { name }: Photo, { isOfCopy }: Changed) =>
  [own.photoChanged(name), isOfCopy && own.photoFromCopy].filter(Boolean).join(' ')

const turned = { 0: '', 90: 'turned to the right', 180: 'turned upside down', 270: 'turned to the left' }

function caption(
  { name }: Photo,
  change: PhotoChange,
  { width, height, isReduced, isTooSmall, isOfCopy }: Changed,
): string {
  const { gray, square, turn, smaller } = change
  const isSized = !smaller && !isTooSmall && (change.width || change.height)
  const done = [
    ...[gray && 'in black and white', square && 'cropped to a square', turned[turn]],
    ...[smaller && 'smaller', isSized && 'resized'],
  ]
  const size = `${width} × ${height} pixels`
  const notes = [
    isReduced && 'It had more pixels than I can give back.',
    isOfCopy && 'The photo itself is not on this device, so I used the smaller copy in this chat.',
  ]
  return [`Here is ${name}, ${done.filter(Boolean).join(', ')} (${size}). The original is unchanged.`, ...notes]
    .filter(Boolean)
    .join(' ')
}
