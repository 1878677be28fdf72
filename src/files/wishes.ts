import type { Chat } from '#core/records'
import { photosMeant } from '#files/photos-meant'
import { photoAsk, wantsPhotoEditor } from '#rules/asks/photo-asks'
import { statesMore } from '#wishes/answers'
import type { Wish } from '#wishes/wish'

/** In a chat that builds, "the picture" may stand in the app. */
function isOfPhoto(text: string, chat?: Chat): boolean {
  const { files = [] } = chat?.messages.findLast(({ role }) => role === 'user') ?? {}
  if (chat?.build && files.length === 0) return false
  const ask = photoAsk(text)
  if (!ask) return wantsPhotoEditor(text)
  // "It" is the picture that comes along, and no other file.
  const isAtHand = chat !== undefined && photosMeant(chat, []).isAtHand
  const isOther = files.length > 0 && !files.some(({ dataUrl }) => /^data:image\//i.test(dataUrl ?? ''))
  return !isOther && (isAtHand || (ask.namesPicture && files.length === 0))
}

export const wishes: Wish[] = [
  {
    name: 'photo',
    told: { change: 'how a photo that is there is to change: black and white, square, smaller, turned, or by hand' },
    takesFiles: true,
    isNear: (chat) => photosMeant(chat, []).isAtHand,
    sure: ['*'],
    isSure: (_, clause, chat) => isOfPhoto(clause, chat),
    isOrdered: statesMore,
    order: ({ change }, clause) => ({ intent: 'photo_edit', what_user_wants: change || clause }),
  },
]
