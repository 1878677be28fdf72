import { lacksModel } from '#assistant/routes/config'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import type { Attachment } from '#files/attachment'
import { isAble } from '#models/abilities'
import type { RunRecord } from '#studio/types'
import { saysOnly, saysThanks, wantsWords } from '#wishes/answers'
import { type Mark, said, says } from '#wishes/said'
import type { Order } from '#wishes/wish'

/** "/image a fox" leaves nothing to be understood. */
export function orderedByCommand(text: string): Order | null {
  const [, kind, words = ''] = /^\/(image|video)(?![\w-])\s*(.*)$/is.exec(text.trim()) ?? []
  if (!kind) return null
  return { intent: 'image_gen', isVideo: kind.toLowerCase() === 'video', what_user_wants: words.trim() }
}

/** What the picture shows that was made last, if the chat has ended with one. */
export function lastPrompt(chat?: Chat): string {
  const answer = chat?.messages.findLast(({ role }) => role === 'assistant')
  const isOf = ({ id, rows }: RunRecord) =>
    id === answer?.making || rows.some(({ url }) => url && url === answer?.imageUrl)
  return state.genRuns136.list.find(isOf)?.prompt ?? ''
}

/**
 * In a chat for pictures, whatever asks nothing describes one. So does what speaks of pictures, or goes on from one, while
 * there is no model to answer anything.
 */
export function describedPicture(text: string, chat: Chat, files: readonly Pick<Attachment, 'dataUrl'>[]): string {
  const last = lastPrompt(chat)
  const isMeant = chat.mode === 'imagine' || (lacksModel() && isAble('pictures') && (last || says(text, 'draw')))
  const [first] = said(text).pieces
  if (!isMeant || first?.marks.has('asks') || wantsWords(text) || saysThanks(text)) return ''
  if (!files.every(({ dataUrl }) => dataUrl?.startsWith('data:image/'))) return ''
  const goesOn = last && files.length === 0 && !says(text, 'draw') && goingOn.some((mark) => first?.marks.has(mark))
  if (!goesOn) return text.trim()
  return saysOnly(text, 'again') ? last : `${last}, ${text.trim()}`
}

/** "Now at night", "without the moon", "make it darker" */
const goingOn: readonly Mark[] = ['when', 'and', 'not', 'move', 'again', 'same']
