import { messageKey } from '#chats/message'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import { madeIn } from '#files/changes/file-meant'
import {
  isPicture,
  type Photo,
  type PhotoHistory,
  type PhotoPlace,
  photoSets,
  photosIn,
  photosMeant,
} from '#photos/photos-meant'
import type { PhotoState } from '#rules/asks/photo-asks'
import { photosNamed } from '#rules/asks/photos-named'
import { shorten } from '#rules/text'
import { folded, says } from '#wishes/said'

/** What is kept beside a picture that was made of this one. */
export function historyAfter({ first, steps, place }: Photo, request: string, isGray: boolean): PhotoHistory {
  return { first, steps: [...steps, { before: place, request: shorten(request, 80), ...(isGray && { isGray }) }] }
}

/** The photo as it was earlier, and what was asked for then. Null where it never was another one. */
export function earlierPhoto(chat: Chat, photo: Photo, state: PhotoState): { photo: Photo; request: string } | null {
  const { steps, first } = photo
  const step = state === 'colour' ? steps.findLast(({ isGray }) => isGray) : steps.at(state === 'before' ? -1 : 0)
  const found = step && photoAt(chat, state === 'original' ? first : step.before)
  return found ? { photo: found, request: step.request } : null
}

export function photoAt({ messages }: Chat, { message: key, at }: PhotoPlace): Photo | undefined {
  const message = key ? messages.find((one) => messageKey(one) === key) : undefined
  return message && photosIn(message)[at]
}

/** What a painter has refused holds no picture. */
const isChanged = (message: Message) => message.photoHistory !== undefined && photosIn(message).length > 0

/** The photos that were changed last, unless a file or an app has come since. */
export function photosToUndo(chat: Chat): Photo[] {
  const last = chat.messages.findLast((message) => message.buildDone || isChanged(message) || madeIn(message))
  if (!last || !isChanged(last)) return []
  return photosMeant(chat, []).photos.filter((photo) => earlierPhoto(chat, photo, 'before'))
}

export const canUndoPhoto = (chat: Chat): boolean => photosToUndo(chat).length > 0

/** Which photos an order is about, as they are by now. Only the user knows it where it speaks of one, and not of which. */
export function photosAsked(
  chat: Chat,
  files: readonly Attachment[],
  told: readonly string[],
): { photos: Photo[]; isUnclear?: true } {
  const { photos: latest } = photosMeant(chat, files)
  const sets = files.some(isPicture)
    ? [latest]
    : Array.from(photoSets(chat), ({ photos }) => photos.map((one) => asOfNow(chat, one)))
  const all = onlyOnce(sets.toReversed().flat())
  // "The other" is one of those that came together, and so is "the second" where there are such.
  const together = sets.find((set) => set.length > 1 && latest.some((photo) => set.some((one) => isSame(one, photo))))
  const several = together ?? all
  for (const text of told) {
    const named = all.filter((photo) => isPhotoNamedIn(text, photo))
    if (named.length > 0) return { photos: named }
    const { places, isAll, isOther, isOne } = photosNamed(text)
    if (several.length < 2) continue
    if (places.length > 0) {
      const found = places.map((place) => (place > 0 ? several[place - 1] : latest.at(place)))
      return found.every((photo) => photo !== undefined) ? { photos: found } : { photos: several, isUnclear: true }
    }
    if (isAll && together) return { photos: together }
    const others = several.filter((photo) => !latest.some((one) => isSame(one, photo)))
    if (isOther) return others.length === 1 ? { photos: others } : { photos: several, isUnclear: true }
    if (isOne && latest.length > 1) return { photos: latest, isUnclear: true }
  }
  return { photos: latest }
}

const isSame = ({ first: one }: Photo, { first: other }: Photo) => one.message === other.message && one.at === other.at
const onlyOnce = (photos: readonly Photo[]) =>
  photos.filter((photo, at) => photos.findIndex((one) => isSame(one, photo)) === at)

function asOfNow({ messages }: Chat, photo: Photo): Photo {
  const isOfIt = ({ first }: PhotoHistory) => first.message === photo.first.message && first.at === photo.first.at
  const last = messages.findLast(({ photoHistory }) => photoHistory && isOfIt(photoHistory))
  return (last && photosIn(last)[0]) ?? photo
}

/** "Make oma.jpg smaller", "only oma". "Picture" is a name that means nothing. */
function isPhotoNamedIn(text: string, { name }: Photo): boolean {
  const [asked, whole] = [folded(text), folded(name).replace(/-edited(?=\.\w+$)/, '')]
  const stem = whole.replace(/\.\w+$/, '')
  const words: readonly string[] = asked.match(/[\p{L}\p{N}_-]+/gu) ?? []
  return asked.includes(whole) || (stem.length > 2 && !says(stem, 'stored') && words.includes(stem))
}
