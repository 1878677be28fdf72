import { answerElsewhere, hearAnswers } from '#chats/ask-elsewhere'
import { answeredNow, messageKey } from '#chats/message'
import { turnAlreadyReplied81 } from '#chats/messages/is-answered'
import type { ConfirmCard } from '#chats/messages/message-fields'
import { type PictureBeside, pictureBeside, showBeside, takeAway } from '#chats/picture-beside'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { late } from '#core/late'
import type { Approval, Chat, Message } from '#core/records'
import { isAnswering, newestGeneration } from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { stampPendingTurn177 } from '#render/failure-answers'
import { withoutStrokes } from '#rules/language/literal'
import { asSeen, oneLine } from '#rules/text'

interface Ask {
  /** Names what is asked for, as in "connector-write". */
  kind?: string
  text?: string
  /** The first one says yes. */
  buttons?: { id: string; label: string }[]
  /** It quotes what a model or a stranger has written: no picture in it is loaded, and each link shows its address. */
  outsideText?: true
  /** It speaks of what stands above it in the chat, and nobody says yes to that elsewhere. */
  ofAbove?: true
  /** The message whose work asks: with that its question ends. */
  of?: string
  /** What it is about, as somebody sees it. Null where nothing can be seen. It may come after the words. */
  picture?: Promise<PictureBeside | null>
  /** What a yes does also later, when nobody waits for it any more: whoever goes on first finds the card as it was. */
  toKeep?: Message['toKeep']
}

export interface EditableAsk extends Ask {
  /** What the user may correct before saying yes. What is `fixed` is only there to be read. */
  editable: NonNullable<ConfirmCard['editable']>
}

export interface Edited {
  choice: string
  fields: Record<string, string>
}

type Answer = string | Edited | null

interface Waiting {
  chat: Chat
  /** Where the Status screen has it as well. */
  approvalId: string | undefined
  since: number
  of?: string
  /** The message whose turn begins anew if the page goes before the answer. */
  marked: string | undefined
  answer(answer: Answer): void
}

/** As long as the page lives. The cards of earlier pages expire when they are pressed. */
const waiting = new Map<string, Waiting>()
hearAnswers(({ id, choice, fields }) => waiting.has(id) && resolveAsk74(id, choice, fields))
/** After that a yes allows nothing. */
export const ASK_EXPIRY_MS125 = 600_000

/**
 * Puts a question with buttons into a chat and waits for the answer: the id of the button. Anything but the caller's own
 * yes is a no: "deny", "expired" after ten minutes, and null when the user has gone on to something else.
 */
export function askOnce74(chat: Chat | null, ask: EditableAsk): Promise<Answer>
export function askOnce74(chat: Chat | null, ask?: Ask): Promise<string | null>
export async function askOnce74(chat: Chat | null, ask: Ask & Partial<EditableAsk> = {}): Promise<Answer> {
  const { kind = '', text = '', buttons = [], editable = [], outsideText, ofAbove, of, picture, toKeep } = ask
  const card: ConfirmCard = {
    id: newId('ask74_'),
    kind,
    buttons: buttons.length > 0 ? buttons : [{ id: 'allow', label: 'Allow' }],
    resolved: '',
    editable: editable
      .filter(({ id }) => id)
      .map(({ label = '', value = '', multiline = false, ...field }) => ({
        ...field,
        label,
        value: asSeen(value),
        multiline,
      })),
  }
  void picture?.then((one) => {
    if (!one || card.resolved) return
    showBeside(card.id, one)
    if (chat && waiting.has(card.id)) save(chat)
  })
  const beside = { confirm74: card, ...(outsideText && { outsideText }), ...(toKeep && { toKeep }) }
  const post = async () => chat && postAssistant20(chat, text, beside)
  // Where nothing is asked, nothing is allowed.
  if (!(await guard('Asking in a chat', post, null)) || !chat) return 'deny'
  const approval = guard('Noting a question', () => note(chat, card, text, ofAbove), undefined)
  if (approval) {
    Object.assign(cardOf(chat, card.id) ?? card, { approvalId: approval.id })
    save(chat)
    const askThere = async () => {
      const hasMore = Boolean(await picture) || approval.isCut === true
      return waiting.has(card.id) && late.pushRegisterApproval153?.(approval, approval.detail, chat.id, hasMore)
    }
    void guard('Asking by notification', askThere, false)
  }
  const marked = markWhileAsked(chat)
  return new Promise((answer) => {
    waiting.set(card.id, { chat, approvalId: approval?.id, since: Date.now(), of, marked, answer })
    endWhenExpired(card.id)
    // Nobody is at work while the user is asked.
    if (state.currentChatId === chat.id) late.hideTyping?.()
  })
}

/**
 * What a feature does never repeats by itself. But as long as the first thing that it does is to ask, nothing has been done:
 * a page that is loaded anew then asks again, instead of showing a question that nobody waits for.
 */
function markWhileAsked(chat: Chat): string | undefined {
  const message = isAnswering(chat.id) && !isTemporary(chat) ? answeredNow(chat) : undefined
  if (!message || chat.pendingGen57 || message.queueId20 || turnAlreadyReplied81(chat, message.id20)) return undefined
  const { allowed } = newestGeneration(chat.id) ?? {}
  chat.pendingGen57 = { t: Date.now(), text: message.content, ...(allowed && { allowed }) }
  stampPendingTurn177(chat, message)
  save(chat)
  return messageKey(message)
}

/** The mark of a message that was sent since stays. */
function unmark({ chat, marked }: Waiting): void {
  if (marked && chat.pendingGen57?.msgId20 === marked) delete chat.pendingGen57
}

/** The user is asked something there, and whatever runs waits for it. */
export function isAsking(chatId: string | null): boolean {
  return asksIn(chatId).length > 0
}

/** By the ids of their cards. */
export function asksIn(chatId: string | null): [id: string, ask: Waiting][] {
  return Array.from(waiting).filter(([, ask]) => ask.chat.id === chatId && !hasExpired(ask))
}

/** Its card shows what it is about, so it has to be answered there. */
export function hasPicture(approvalId: string): boolean {
  return Array.from(waiting).some(([id, ask]) => ask.approvalId === approvalId && pictureBeside(id) !== null)
}

/** The Status screen lists what waits in all chats, and answers with the first button or a no. */
function note(
  chat: Chat,
  { id, kind, buttons, editable = [] }: ConfirmCard,
  detail: string,
  isCut: boolean = false,
): Approval | undefined {
  // Whoever answers there sees what they allow, as here.
  const fields = editable.map(({ label, id, value, note }) =>
    [`${label || id}: ${value}`, note].filter(Boolean).join(', '),
  )
  const raw = {
    kind: kind || 'ask',
    title: kind || 'Approval',
    chatId: chat.id,
    // Of several things, it is the first that is allowed there.
    detail: [withoutStrokes(detail), ...buttons.slice(0, 1).flatMap(thingOn), ...fields].join('\n'),
    isCut,
  }
  return late.recordApproval105?.(state.approvals105, raw, (decision) => {
    const ask = waiting.get(id)
    const isOpen = ask !== undefined && !hasExpired(ask)
    resolveAsk74(id, decision === 'allow' ? buttons[0]!.id : 'deny')
    return isOpen
  })
}

/** "Ben Lee · ben@lake.example", below "Which address of Ben do you mean?": things to choose from have their place as id. */
const thingOn = ({ id, label }: { id: string; label: string }) => (/^\d+$/.test(id) ? label : [])

const hasExpired = ({ since }: Waiting) => Date.now() - since > ASK_EXPIRY_MS125

/**
 * Whoever has gone to bed answers no more, and until then its turn would keep back all that waits for a quiet moment: what comes every morning, and what
 * is learnt of the user in other chats. What they are typing there stays.
 */
function endWhenExpired(id: string): void {
  setTimeout(() => {
    if (!waiting.has(id)) return
    if (document.activeElement?.closest('.confirm74')?.querySelector(`[data-confirm74="${id}"]`)) endWhenExpired(id)
    else resolveAsk74(id, '')
  }, ASK_EXPIRY_MS125 + 1000)
}

/** Answers a question that waits. False when nobody waits for it any more. */
export function resolveAsk74(id: string, choice: string, given: Record<string, string> = {}): boolean {
  const ask = waiting.get(id)
  if (!ask) return false
  const { chat, approvalId, answer } = ask
  waiting.delete(id)
  takeAway(id)
  unmark(ask)
  const message = messageOf(chat, id)
  const card = message?.confirm74
  const { editable = [], buttons = [] } = card ?? {}
  if (hasExpired(ask)) {
    expire(message)
    save(chat)
    answer('expired')
    return !message?.toKeep
  }
  delete message?.toKeep
  const fields = fieldsGiven(editable, given)
  if (card) Object.assign(card, { resolved: choice || 'expired', ...(editable.length > 0 && { fields }) })
  if (approvalId) {
    const approval = state.approvals105.list.find((one) => one.id === approvalId)
    const status = choice === buttons[0]?.id ? 'allowed' : 'denied'
    if (approval?.status === 'pending') Object.assign(approval, { status, decidedAt: Date.now() })
    late.dropResolver105?.(approvalId)
  }
  save(chat)
  if (state.currentChatId === chat.id && isAnswering(chat.id)) late.showTyping?.()
  answer(editable.length > 0 ? { choice, fields } : choice || null)
  return true
}

/** What a card holds after the user has changed some of it. */
export const fieldsGiven = (
  editable: NonNullable<Message['confirm74']>['editable'] = [],
  given: Record<string, string>,
): Record<string, string> =>
  Object.fromEntries(
    editable
      .filter(({ fixed }) => !fixed)
      .map(({ id, value = '', multiline }) => {
        const now = given[id] ?? value
        // A long one stands in several lines, and is one.
        return [id, multiline || !now.includes('\n') ? now : oneLine(now)]
      }),
  )

/** Nobody waits for it here any more. Another tab may, and what was only to be kept is kept at any time. */
export async function answerLater(answer: Edited & { id: string }, chat: Chat): Promise<boolean> {
  if (await answerElsewhere(answer)) return true
  const message = messageOf(chat, answer.id)
  return message?.toKeep !== undefined && (await late.keepShown?.(chat, message, answer)) === true
}

/**
 * The user has gone on: a new message or a Stop takes back every question of the chat, or those of one message's work. What can be kept later stays, unless
 * they have stopped it.
 */
export function cancelPendingAsks74(chatId: string, of?: string, isStopped: boolean = false): void {
  const asks = Array.from(waiting).filter(([, ask]) => ask.chat.id === chatId && (!of || ask.of === of))
  for (const [id, ask] of asks) {
    const { chat, approvalId, answer } = ask
    waiting.delete(id)
    takeAway(id)
    unmark(ask)
    const message = messageOf(chat, id)
    if (isStopped) delete message?.toKeep
    expire(message)
    if (approvalId) {
      state.approvals105.list = state.approvals105.list.filter((one) => one.id !== approvalId)
      late.dropResolver105?.(approvalId)
    }
    answer(null)
  }
  if (asks[0]) save(asks[0][1].chat)
}

function expire(message: Message | undefined): void {
  if (message?.confirm74 && !message.toKeep) message.confirm74.resolved = 'expired'
}

/** Looked up each time: a change in another tab puts copies in the place of a chat's messages. */
const messageOf = (chat: Chat, id: string): Message | undefined =>
  chat.messages.findLast(({ confirm74 }) => confirm74?.id === id)

export function cardOf(chat: Chat, id: string): ConfirmCard | undefined {
  return messageOf(chat, id)?.confirm74
}
