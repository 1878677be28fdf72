import { lacksModel } from '#assistant/provider-settings'
import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import type { Attachment } from '#files/attachment'
import { isAble } from '#models/abilities'
import { textOf } from '#rules/text'
import type { RunRecord } from '#studio/types'
import { saysOnly, saysThanks, wantsWords } from '#wishes/answers'
import { type Mark, said, says } from '#wishes/said'
import type { Order } from '#wishes/wish'

/** "/image a fox" leaves nothing to be understood, and "/image the same at night" only what was drawn last. */
export function orderedByCommand(text: string, chat?: Chat): Order | null {
  const [, kind, words = ''] = /^\/(image|video)(?![\w-])\s*(.*)$/is.exec(text.trim()) ?? []
  if (!kind) return null
  const what = begins(words, ['same', 'again']) ? withLast(words, lastPrompt(chat)) : words.trim()
  return { intent: 'image_gen', isVideo: kind.toLowerCase() === 'video', what_user_wants: what }
}

const begins = (text: string, marks: readonly Mark[]) => marks.some((mark) => said(text).pieces[0]?.marks.has(mark))

function withLast(text: string, last: string): string {
  return saysOnly(text, 'again') && last ? last : [last, text.trim()].filter(Boolean).join(', ')
}

/** What the picture or video shows that was made last, if the chat has ended with one. */
export const lastPrompt = (chat?: Chat): string => lastRun(chat)?.prompt ?? ''

export const isAfterVideo = (chat?: Chat): boolean => lastRun(chat)?.kind === 'video'

/** "Now at night" keeps the shape of what it goes on from, and "Now a cat" doesn't. */
export function shapeToKeep(prompt: string, chat: Chat): string {
  const { prompt: before = '', settings } = lastRun(chat) ?? {}
  const words = before.toLowerCase().match(/\p{Script=Han}|\p{L}{3,}/gu) ?? []
  const there = prompt.toLowerCase()
  const isSame = words.length > 0 && words.filter((word) => there.includes(word)).length >= words.length / 2
  return isSame ? textOf(settings?.aspectRatio) : ''
}

function lastRun(chat?: Chat): RunRecord | undefined {
  const answer = lastSaid(chat)
  const isOf = ({ id, rows }: RunRecord) =>
    id === answer?.making || rows.some(({ url }) => url && [answer?.imageUrl, answer?.videoUrl].includes(url))
  return state.genRuns136.list.find(isOf)
}

/**
 * In a chat for pictures, whatever asks nothing describes one. So does what speaks of pictures, or goes on from one, while
 * there is no model to answer anything.
 */
export function describedPicture(text: string, chat: Chat, files: readonly Pick<Attachment, 'dataUrl'>[]): string {
  const last = lastPrompt(chat)
  const isMeant = chat.mode === 'imagine' || (lacksModel() && isAble('pictures') && (last || says(text, 'draw')))
  if (!isMeant || begins(text, ['asks']) || wantsWords(text) || saysThanks(text)) return ''
  if (!files.every(({ dataUrl }) => dataUrl?.startsWith('data:image/'))) return ''
  const goesOn = last && files.length === 0 && !says(text, 'draw') && begins(text, goingOn)
  return goesOn ? withLast(text, last) : text.trim()
}

/** "Now at night", "without the moon", "make it darker" */
const goingOn: readonly Mark[] = ['when', 'and', 'not', 'move', 'again', 'same']
