import { photosMeant } from '#files/photos-meant'
import { photoAsk, wantsPhotoEditor } from '#rules/asks/photo-asks'
import type { Situation } from '#understand/prompt'

/** An order to change a picture that leaves no doubt. In a chat that builds, "the picture" may stand in the app. */
export function ordersPhotoChange(own: string, { chat, files }: Pick<Situation, 'chat' | 'files'>): boolean {
  if (chat.build && files.length === 0) return false
  const ask = photoAsk(own)
  if (!ask) return wantsPhotoEditor(own)
  const { isAtHand } = photosMeant(chat, files)
  return isAtHand || (ask.namesPicture && files.length === 0)
}
