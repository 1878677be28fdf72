import { messageKey } from '#chats/message'
import { addPieces, addPresses } from '#chats/messages/row-parts'
import { isRecord } from '#core/readers'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { findId } from '#kit/page'
import { wantsLessMotion } from '#kit/screen-size'

declare module '#core/records' {
  interface Message {
    reactions105?: Reactions
  }
}

export interface Reactions {
  /** By reaction, in the order in which they first came. */
  counts: Record<string, number>
  /** Those of the user. */
  mine: string[]
}

/** What is stored for the usual ones. Any other emoji is stored as it is. */
const kinds = { heart: '❤️', plus: '👍', laugh: '😂', wow: '😮', sad: '😢', pray: '🙏', fire: '🔥' } as const

/** Those that are always at hand. */
export const BAR_EMOJI173: readonly string[] = ['👍', '❤️', '😂', '😮', '😢', '🙏']

const mostCounted = 999
const longestKey = 8

/** The name under which an emoji is stored. The heart comes with and without the sign that gives it its colour. */
export function keyOf(emoji: string): string {
  const plain = emoji.replace('\uFE0F', '')
  return Object.entries(kinds).find(([, shown]) => shown.replace('\uFE0F', '') === plain)?.[0] ?? emoji
}

export function isReactionKey(key: unknown): key is string {
  if (typeof key !== 'string') return false
  return Object.hasOwn(kinds, key) || (key.length <= longestKey && /[^\0-\x7F]/.test(key))
}

/** A shared or imported chat can hold anything here. */
export function normReactions105(message?: Message | null): Reactions {
  const { counts, mine } = isRecord(message?.reactions105) ? message.reactions105 : {}
  const valid = Object.entries(isRecord(counts) ? counts : {}).filter(
    ([key, count]) => isReactionKey(key) && typeof count === 'number' && count > 0,
  )
  return {
    counts: Object.fromEntries(valid.map(([key, count]) => [key, Math.min(mostCounted, Number(count))])),
    mine: Array.isArray(mine) ? mine.filter(isReactionKey) : [],
  }
}

export function toggleReaction105(message: Message | null | undefined, key: string): Reactions | null {
  if (!message || !isReactionKey(key)) return null
  const { counts, mine } = normReactions105(message)
  const isMine = mine.includes(key)
  const count = isMine ? (counts[key] ?? 1) - 1 : (counts[key] ?? 0) + 1
  if (count > 0) counts[key] = count
  else delete counts[key]
  message.reactions105 = { counts, mine: isMine ? mine.filter((one) => one !== key) : [...mine, key] }
  return message.reactions105
}

/** Adds or takes away a reaction of the user, and shows it. */
export function react(chat: Chat, message: Message, emoji: string): void {
  const key = keyOf(emoji)
  const reactions = toggleReaction105(message, key)
  if (!reactions) return
  save(chat)
  if (reactions.mine.includes(key)) popUp(message, key)
}

function popUp(message: Message, key: string): void {
  if (wantsLessMotion()) return
  const rows = Array.from(findId('messages')?.querySelectorAll<HTMLElement>('.message') ?? [])
  const row = rows.find(({ dataset }) => dataset.msgId74 === messageKey(message))
  const chips = Array.from(row?.querySelectorAll<HTMLElement>('.react-chip105') ?? [])
  const chip = chips.find(({ dataset }) => dataset.react105 === key)
  chip?.animate?.([{ scale: 0.4, opacity: 0 }, { scale: 1.15 }, { scale: 1 }], { duration: 240, easing: 'ease-out' })
}

export function reactionChips105(message: Message): Markup[] {
  const { counts, mine } = normReactions105(message)
  return Object.entries(counts).map(([key, count]) => {
    const isMine = mine.includes(key)
    const shown = Object.hasOwn(kinds, key) ? kinds[key as keyof typeof kinds] : key
    return html`<button type="button" class="react-chip105${isMine && ' is-mine'}" data-react105="${key}" title="Reaction" aria-pressed="${String(isMine)}">${shown} ${count}</button>`
  })
}

addPresses({ 'data-react105': ({ value, message, chat }) => react(chat, message, value) })
addPieces({
  reactions: (message) => {
    const chips = reactionChips105(message)
    return chips.length > 0 && html`<div class="react-row105">${chips}</div>`
  },
})
