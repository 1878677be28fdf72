import { surelyOwn } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { liveNotes } from '#memory/notes/notes'
import { onlyOneCome, spokenOf } from '#schedule/correct-last-reminder'
import { onlyOfDay } from '#schedule/which-reminder'
import { holdsDatum, vitalDataIn } from '#tools/guard/vital-data'
import { eachClause } from '#turn/orders/as-read'
import { isJoined } from '#turn/others/anew/fill-gaps'
import { asPointed, hasGap, openTo } from '#turn/others/anew/gaps'
import { addsRecord } from '#turn/others/anew/own-words/what-is-open'
import { isFileUnread, isShown, seenHere } from '#turn/others/anew/read-here'
import { closest } from '#turn/others/anew/values/parts-read'
import { isEventTold } from '#turn/others/anew/values/service-values'
import { denies } from '#turn/others/data-in-texts'
import { areAllIn, endsAsSaid, isAnyIn, isMostSaid, type Reading, tellingIn } from '#turn/others/of-own-words'
import type { Written } from '#wishes/blocks'
import { says } from '#wishes/said'
import type { Found } from '#wishes/wish'

/**
 * "Save the address", after an order was sent: a quick model sorts messages without their files, and has nothing to write there but “The address”. Whoever
 * answers has read them.
 */
export function mayBeOfFile(order: Written, first: Found, own: string, turn: Reading): boolean {
  if (!isFileUnread(turn)) return false
  // "The oil change, too", of dates of which only the parents' evening was told
  if (order.wish.name === 'service' && addsRecord(order)) return !isEventTold(order.found, first, own, turn)
  const open = openTo(order).filter((name) => hasGap(order.found[name]))
  const tellsMore = (text: string) => !isMostSaid(text, own) && isShown(text, turn.chat)
  return open.length > 0 && !open.some((name) => tellsMore(first[name] ?? ''))
}

/**
 * "Correct her account in my note": what stands there goes for what a mail may have made up. What only joins it can be seen there. Nor need anybody ask
 * where the note says no more than before and what the user has just read: "Change that in my note", of a choir that now begins at 19:30.
 */
export function isChangedByTold(order: Written, { wish, found }: Written, own: string, chat: Chat): boolean {
  const isOfTheirs = wish.pointsTo !== undefined || wish.name === 'change'
  const isTaken = wish.name === 'list' && order.found.way === 'remove'
  const changed = isTaken ? ['what'] : isOfTheirs && !isJoined({ wish, found }) ? (wish.quotes?.(found) ?? []) : []
  // What the user has said of something else would make another note of it.
  const lately = { ...chat, messages: chat.messages.slice(-mostLately) }
  // Which reminder "it" is, only whoever has read all has said: neither the user nor the answer before them speaks of it.
  const { what = '' } = wish.name === 'planned' && hasGap(order.found.what) ? found : {}
  const telling = tellingIn(what).filter((word) => !says(word, 'time', 'when', 'clock'))
  const last = spokenOf(chat)
  // Whoever has shared a chat, or written what was pasted, may have named it there.
  const heard = last ? own : lately.messages.map(toldHere).join(' ')
  const isMeant = [onlyOfDay(own), last?.text, onlyOneCome()].includes(what) || endsAsSaid(what, heard)
  if (what && !isMeant && !isAnyIn(telling, heard)) return true
  if (wish.name === 'routine' && hasGap(order.found.what)) return true
  // "The eggs are out, take them off"
  const isSaid = (text: string) => isTaken && areAllIn(tellingIn(text), own)
  const { there } = found
  const isNoNewDatum = (text: string) => vitalDataIn(text).every((one) => holdsDatum(there ?? '', one))
  const isRead = (text: string) => (there ? isShown(text, lately, there) : isPieceTold(text, lately))
  const isKnown = (text: string) => isSaid(text) || (wish.name === 'correct' && isNoNewDatum(text) && isRead(text))
  return changed.some(
    (name) => asPointed(order.found[name] ?? '') !== (found[name] ?? '') && !isKnown(found[name] ?? ''),
  )
}
/** The message, the answer before it, and what was asked for that */
const mostLately = 3
const toldHere = (message: Message) =>
  message.role === 'user' ? surelyOwn(message) : message.brought ? '' : message.content

/**
 * "Zolan 5 mg, Marcumar at night, no aspirin", and now 10 mg of Zolan: of the line that is spoken of, one piece alone says what was read. A stranger could have
 * the words of the others change their places.
 */
function isPieceTold(text: string, chat: Chat): boolean {
  const heard = seenHere(chat)
  const lines = liveNotes(state.notes74).flatMap(({ title, text }) => text.split('\n').map((one) => `${title}\n${one}`))
  const [, line = ''] = closest(heard, lines).split('\n')
  const [there, now] = [line, text].map((one) => one.split(eachClause).map((piece) => piece.replace(/[\s.]+$/, '')))
  const at = there!.findIndex((piece, at) => piece !== now![at])
  const [before = '', after = ''] = [there![at], now![at]]
  const isAlone = there!.length === now!.length && there!.every((piece, place) => place === at || piece === now![place])
  const isWhole = after.split(/\s+/).length >= before.split(/\s+/).length && denies(after) === denies(before)
  return isAlone && isWhole && closest(heard, there!) === before && isShown(after, chat, before)
}
