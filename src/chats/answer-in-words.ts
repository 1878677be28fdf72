import { answerLater, asksIn, cardOf, isAsking, resolveAsk74 } from '#chats/ask-once'
import { lastSaid } from '#chats/messages/latest-answer'
import type { ConfirmCard } from '#chats/messages/message-fields'
import { writtenSince } from '#chats/writing/composer'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { placeNamed, saysNo, saysSend, saysStop, saysThanksAlone, saysYes } from '#wishes/answers'

/** Nobody reads a card and answers it within that time. */
const shortestRead = 1000

/**
 * "Yes" is as good as a press on the button, as long as nothing was said since. False for all that is more than an answer, and
 * where several wait. Thanks press nothing, and the question stays. So it does for a yes that was begun before it stood there.
 */
export async function answerInWords(chatId: string, text: string): Promise<boolean | 'thanks' | 'unread'> {
  const all = asksIn(chatId)
  const [found, ...others] = all
  const last = lastSaid(state.chats[chatId])?.confirm74
  // Another tab may wait for it.
  const card = found ? cardOf(found[1].chat, found[0]) : last?.resolved === '' ? last : undefined
  if (!card) return false
  if (saysThanksAlone(text)) return 'thanks'
  // Of a letter, "remind me, and put it on my list" has a card for each.
  const areToKeep = others.length > 0 && all.every(([id, { chat }]) => cardOf(chat, id)?.kind === 'keep-read')
  const toAll = !areToKeep ? '' : saysYes(text) ? 'yes' : saysNo(text) ? 'no' : ''
  if (toAll) return all.map(([id]) => resolveAsk74(id, toAll)).every(Boolean)
  if (others.length > 0 || last !== card) return false
  // It is said to the task that asks, and not to its question alone.
  if (card.kind === 'browser-step' && late.taskAtWork?.(chatId) && saysStop(text)) return false
  const { buttons = [], editable = [] } = card
  const isDraft = editable.length > 0
  // Where there are more, the second may still be the one plain no.
  const isChoice = buttons.length > 2 && buttons[1]!.id !== 'deny'
  const answer = (choice: string) =>
    found ? resolveAsk74(card.id, choice) : answerLater({ id: card.id, choice, fields: {} }, state.chats[chatId]!)
  const things = buttons.filter(isThing)
  const place = placeNamed(
    things.map(({ label }) => label),
    text,
  )
  if (place !== null) return answer(things[place]!.id)
  if (isChoice && !isDraft) return false
  const named = buttonNamed(buttons, text)
  const agrees = buttons[0]?.id === 'send' ? saysSend(text) : saysYes(text)
  const choice = named ?? (agrees ? buttons[0] : saysNo(text) ? (buttons[1] ?? { id: 'deny' }) : undefined)
  if (!choice) return false
  const { since } = found?.[1] ?? { since: 0 }
  const isUnread = writtenSince() < since && Date.now() - since < shortestRead
  if (isUnread && choice.id !== buttons[1]?.id && choice.id !== 'deny') return 'unread'
  return isDraft && found ? isPressed(chatId, card.id, choice.id) : answer(choice.id)
}

/** Things to choose from have their place as id, and are called by their names. */
const isThing = ({ id }: { id: string }): boolean => /^\d+$/.test(id)

function buttonNamed(buttons: ConfirmCard['buttons'], text: string): ConfirmCard['buttons'][number] | undefined {
  const said = text
    .trim()
    .replace(/[.!。！]+$/, '')
    .replaceAll('’', "'")
  return buttons.find(({ label }) => label.toLowerCase() === said.toLowerCase())
}

/** Whether these words allow what is asked there. Whoever names one of several things has chosen it, and a no does nothing. */
export function agreesTo({ confirm74: card, commandAsk }: Message, text: string): boolean {
  const isOpen = card ? card.resolved === '' : commandAsk && !commandAsk.answer
  const buttons = card?.buttons ?? []
  const named = buttonNamed(buttons, text)
  return Boolean(isOpen) && (named ? named !== buttons[1] && !isThing(named) : saysSend(text))
}

/** What the user has corrected stands in the card's fields alone, so the answer has to come from there. */
function isPressed(chatId: string, id: string, choice: string): boolean {
  document.querySelector<HTMLElement>(`[data-confirm74="${id}"][data-choice74="${choice}"]`)?.click()
  return !isAsking(chatId)
}
