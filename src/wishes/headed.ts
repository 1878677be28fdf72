import type { Chat } from '#core/records'
import { timeIn } from '#rules/asks/reminder-asks'
import { begunLarge } from '#rules/text'
import { fits } from '#wishes/forms'
import { sayingOf } from '#wishes/patterns'
import { isPrivate } from '#wishes/private'
import type { Ordered } from '#wishes/read'
import { said } from '#wishes/said'
import { wishes } from '#wishes/table'
import { isToldAsOrder } from '#wishes/told'
import type { Wish } from '#wishes/wish'

/** The first colon that belongs to no hour, address or smiley. */
const border = /^([^:：\n]{1,80}(?::\d[^:：\n]{0,60})?)[:：](?![/\d]|-?[()DP|](?:\s|$))\s*(\S[\s\S]*)$/u
/** "… titled Garage", "… namens Garage" */
const calling = new RegExp(`\\s+(?:${sayingOf('titledAs')})\\s+["“„«]?([^"“”„«»]+?)["”“»]?\\s*$`, 'iu')

/** "Note about Tom: …", "Notiz zum Auto: …" */
const speaking = new RegExp(
  `\\s+(?:${sayingOf('aboutThing')})\\s+(?:(?:${sayingOf('theOrMy')})\\s+)?([^"“”„«»]+?)\\s*$`,
  'iu',
)

/**
 * "Save a note: …", "Remember this: …": what stands before the colon tells what is wanted. All behind it is what is to be kept, word for word,
 * whatever it speaks of.
 */
export function headed(message: string, chat?: Chat): Ordered | null {
  const [, whole = '', what = ''] = border.exec(message.trim()) ?? []
  const { head, title } = withoutTitle(whole)
  if (!head || !isToldAsOrder(`${head}:`) || isPrivate(message)) return null
  const time = timeIn(head)
  const found = { head, what, ...(title && { title }), ...(time && { time: head.slice(time.start, time.end) }) }
  const wish = wishFor(head)
  return wish?.isSure?.(found, message.trim(), chat) ? { wish, found, clause: message.trim() } : null
}

function withoutTitle(whole: string): { head: string; title?: string } {
  const [, title] = calling.exec(whole) ?? []
  if (title) return { head: whole.replace(calling, '').trim(), title }
  const [, subject = ''] = speaking.exec(whole) ?? []
  const head = whole.replace(speaking, '').trim()
  const isCalled = subject !== '' && !timeIn(subject) && wishFor(head)?.isCalledBySubject
  return isCalled ? { head, title: begunLarge(subject) } : { head: whole.trim() }
}

function wishFor(head: string): Wish | undefined {
  const { pieces, text } = said(head)
  const isMeant = (form: string) => fits(form, pieces, text) !== null
  return wishes.find(({ heads, isThere }) => heads?.some(isMeant) && (isThere?.() ?? true))
}
