/*
 * Carries out what the user asks of photos in a chat: changing them by rule, opening them in the
 * editor, or having them drawn anew. The three ways that start from an order first let photosFor
 * settle which pictures are meant, and stop when it gives null, since it has then said or asked
 * what was needed. From there each photo travels with its present state, so that the new picture
 * can carry a history built on that state. Long work looks at the stop flag of the generation
 * after waiting, and results reach the chat as new posts.
 */
import { askOnce74 } from '#chats/ask-once'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { save } from '#core/storage'
import type { Attachment } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import { type Changed, changedPhoto, showAgain } from '#photos/change-and-undo'
import type { ChangedPhoto } from '#photos/change-photo'
import type { EditedPhoto } from '#photos/offers'
import type { Photo, PhotoHistory } from '#photos/photos-meant'
import { earlierPhoto, historyAfter, photosAsked } from '#photos/versions'
import { changesNothing, type PhotoChange, type PhotoState, photoStart } from '#rules/asks/photo-asks'
import type { Asked } from '#talk/given-to-branches'
import { postLocalImage724 } from '#talk/local-image'
import { say } from '#talk/say'
import { type UnderstandSays, understandSays } from '#understand/says'

/** Gives each picture that is meant back as a new file. */
export async function changePhotos(asked: Asked, change: PhotoChange): Promise<void> {
  const { chat, said, generation } = asked
  const says = understandSays(said)
  const photos = await photosFor(asked, change.from)
  if (!photos) return
  const { signal } = generation.controller
  generation.doing = says('photo.works', { count: photos.length })
  // The photos are handled one after another, so each reply stands in the chat before work on the
  // next begins.
  for (const { photo, now, request } of photos) {
    const photoHistory = historyAfter(now, asked.text, change.gray)
    // An order that changes nothing can still mean "back to how it was". With a request there is
    // an earlier state to show again; without one, the answer is that the photo stays. A failed
    // showing is reported as broken unless the user has stopped it.
    if (changesNothing(change)) {
      if (!request) await say(chat, says('photo.stays'))
      else if (!(await showAgain(chat, photo, request, photoHistory, signal)) && !generation.stopped)
        await say(chat, says('photo.broken', { name: photo.name }))
      continue
    }
    // A stop leaves the loop by break and not by return, so that the line of current work is still
    // cleared below.
    const changed = await changedPhoto(photo, change, signal)
    if (generation.stopped) break
    // When size was the whole wish, a picture too small for it gives nothing new to post, so its
    // real measures are told instead. With gray, square or a turn there is still a result, and the
    // caption adds that the size stayed.
    if (changed?.isTooSmall && !change.gray && !change.square && change.turn === 0) {
      const { width, height } = changed
      await say(chat, says('photo.tooSmall', { name: photo.name, width, height }))
    } else if (changed) {
      const picture = { blob: changed.blob, name: nameOf(photo.name, changed) }
      await postLocalImage724(chat, picture, caption(photo, change, changed, says), { photoHistory })
    } else {
      await say(chat, says('photo.broken', { name: photo.name }))
    }
  }
  generation.doing = undefined
}

interface Meant {
  /**
   * The picture to work from: an earlier state where the order names one, otherwise the same as
   * now.
   */
  photo: Photo
  /** The same as it is by now, where the order begins with an earlier one, and what had changed that. */
  now: Photo
  /**
   * Missing where no earlier state was found; changePhotos tells by it whether there is something
   * to show again.
   */
  request?: string
}

/** The photos of an order. Null where there are none, or the user was asked which and doesn't say. */
async function photosFor(
  { chat, said, text, understanding, files, background }: Asked,
  from?: PhotoState,
  toOpen = false,
) {
  const says = understandSays(said)
  const { photos, isUnclear } = photosAsked(chat, files, [text, understanding.what_user_wants])
  if (photos.length === 0) {
    await say(chat, says('photo.first', { toOpen }))
    return null
  }
  let meant = photos
  // In the background nobody is there to answer, so all candidates are kept instead of asking.
  if (isUnclear && !background) {
    const buttons = photos.map(({ name }, at) => ({ id: String(at), label: name }))
    // A button's id is its place in the list, "1" for the second photo. Number(null) would be 0
    // and choose the first, so no answer becomes NaN, which finds nothing.
    const chosen =
      photos[Number((await askOnce74(chat, { kind: 'photo', text: says('photo.which'), buttons })) ?? Number.NaN)]
    if (!chosen) return null
    meant = [chosen]
  }
  return meant.map((now): Meant => {
    const earlier = from && earlierPhoto(chat, now, from)
    return earlier ? { ...earlier, now } : { photo: now, now }
  })
}

/** The turn ends when the photo can be seen. What is saved there comes into the chat later. */
export async function openEditor(asked: Asked): Promise<void> {
  const { chat, said, text, files, generation } = asked
  const says = understandSays(said)
  const photos = await photosFor(asked, photoStart(text), true)
  // Of files sent with the message the first is opened; otherwise the last photo found is taken.
  const meant = files.length > 0 ? photos?.[0] : photos?.at(-1)
  if (!meant) return
  const { photo, now } = meant
  const onClose = (reason: string) => {
    if (reason === 'cancelled') void postAssistant20(chat, says('photo.stays'))
  }
  // The forms of a photo are tried in order until the editor opens with one. The last error of the
  // editor is thrown after the loop; if no form could even be read, there is no error and the chat
  // says that the photo is lost.
  let failure: unknown
  for (const form of photo.forms) {
    const blob = await guard('Reading a picture', form, null)
    if (generation.stopped) return
    if (!blob) continue
    try {
      await editByHand(chat, { blob, name: photo.name }, onClose, historyAfter(now, text, false))
      return
    } catch (error) {
      failure = error
    }
  }
  if (failure) throw failure
  await say(chat, says('photo.lost'))
}

/** By whoever makes pictures, from the photo. Where nobody does, the chat says how to connect somebody. */
export async function drawAnew(asked: Asked): Promise<void> {
  const { chat, said, text, understanding } = asked
  const says = understandSays(said)
  const meant = await photosFor(asked, photoStart(text))
  if (!meant) return
  const photos = meant.map(({ photo }) => photo)
  // The results keep the order of the photos, with null for one that could not be made ready, so
  // the same index finds its name below.
  const found = await Promise.all(photos.map(toSend))
  const sent = found.flatMap((photo) => photo ?? [])
  // Without the photo, another one would be made up.
  const lost = photos.find((_, at) => !found[at])
  if (lost) return void (await say(chat, says('photo.broken', { name: lost.name })))
  const { orderInChat } = await import('#studio/chat-order')
  const message = await orderInChat(chat, 'image', understanding.what_user_wants, sent, text)
  // A history belongs to one picture, so it is attached when exactly one was meant. The message is
  // changed after it was made, hence the save.
  const [only, ...others] = meant
  if (!only || others.length > 0) return
  message.photoHistory = historyAfter(only.now, text, false)
  save(chat)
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
  photoHistory?: PhotoHistory,
): Promise<void> {
  await readyToSay(chat)
  const says = understandSays(chat)
  const notSaved = (isMade: boolean) => void postAssistant20(chat, says('photo.notSaved', { isMade }))
  await late.PhotoEditor40.open({
    image,
    // The catch turns a failed post into a message, with isMade true because the edited picture
    // exists by then. An error of the editor itself passes false.
    onSave: ({ blob, filename: name }: EditedPhoto) =>
      postLocalImage724(chat, { blob, name }, says('photo.edited'), { ...(photoHistory && { photoHistory }) }).catch(
        () => notSaved(true),
      ),
    onError: () => notSaved(false),
    ...(onClose && { onClose }),
  })
}

function nameOf(name: string, { blob }: ChangedPhoto): string {
  // "cat.jpeg" turned into a PNG becomes "cat-edited.png", and "cat-edited.png" keeps a single
  // ending when it is changed again. A name that is nothing but an ending, such as ".png", becomes
  // "photo-edited.png".
  const stem = name.replace(/\.[a-z\d]{1,5}$/i, '').slice(0, 80) || 'photo'
  return `${stem.replace(/-edited$/, '')}-edited.${blob.type === 'image/jpeg' ? 'jpg' : 'png'}`
}

function caption(
  { name }: Photo,
  { gray, square, turn, smaller, isBare, ...wanted }: PhotoChange,
  { width, height, isReduced, isTooSmall, isOfCopy }: Changed,
  says: UnderstandSays,
): string {
  // The wish for "smaller" comes before given measures, and measures that were too large for the
  // picture count as no resizing.
  const size = smaller ? 'smaller' : !isTooSmall && (wanted.width || wanted.height) ? 'resized' : ''
  return [
    says('photo.changed', { name, gray, square, turn, size, width, height }),
    isBare && says('photo.bare'),
    isReduced && says('photo.reduced'),
    isOfCopy && says('photo.fromCopy'),
    isTooSmall && says('photo.sameSize'),
  ]
    .filter(Boolean)
    .join(' ')
}
