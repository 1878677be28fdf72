import { messageKey } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { isProviderNotice66 } from '#models/provider-notices'

declare module '#core/records' {
  interface Chat {
    /** Stands from the start of a turn's generation until its reply lands, so that a reload can take the turn up again. */
    pendingGen57?: PendingTurn
  }
}

export interface PendingTurn {
  t: number
  text?: string
  tries?: number
  /** Both name the turn's user message. */
  msgId20?: string
  turnId177?: string
}

export type AnswerKind =
  'empty' | 'anonymous-limit' | 'failure-notice' | 'repeat-warning' | 'provider-notice' | 'answer'

/** The first that matches decides. They know how services word a refusal, never what the user asked. */
const kinds: [AnswerKind, RegExp][] = [
  ['empty', /^\s*$/],
  ['anonymous-limit', /anonymous users have reached the limit|sign in to continue with long text/i],
  [
    'failure-notice',
    /^\s*(?:that answer could not come through|temporary issue\. send again|i['’]?m temporarily unable to reach my ai services\.)/i,
  ],
  ['repeat-warning', /that came back as a repeat of my last reply/i],
]

/** Tells an answer from the texts that services and the turn itself write in the place of one. */
export function classifyLimitText177(text?: string | null): { kind: AnswerKind; code?: 'ANONYMOUS_LIMIT' } {
  const found = kinds.find(([, pattern]) => pattern.test(text ?? ''))?.[0]
  if (found === 'anonymous-limit') return { kind: found, code: 'ANONYMOUS_LIMIT' }
  if (found) return { kind: found }
  return { kind: isProviderNotice66(text ?? '') ? 'provider-notice' : 'answer' }
}

/** How failures began before their messages said so themselves. */
const oldFailures = [
  'That answer could not come through',
  'Temporary issue. Send again',
  "I'm temporarily unable to reach my AI services.",
  "I've got your document, but I can't read it just now",
  "That turn didn't finish — the background job failed",
  'That reply came back garbled from a provider.',
  'That reply came back as a greeting instead of an answer',
  'That came back as a repeat of my last reply',
].map(plain)

/** The message stands in the place of an answer that never came. */
export function isFailed({ failure, content }: Pick<Message, 'failure'> & { content?: string }): boolean {
  if (failure) return true
  const start = plain((content ?? '').trimStart().slice(0, 80))
  return oldFailures.some((line) => start.startsWith(line))
}

function plain(text: string): string {
  return text.toLowerCase().replaceAll('’', "'")
}

export function isFailureAnswer177(text?: string | null): boolean {
  return classifyLimitText177(text).kind !== 'answer'
}

/** Ties the chat's mark to its turn. It must run before the page can be loaded again. */
export function stampPendingTurn177(chat?: Chat | null, message?: Message | null): boolean {
  const id = message && messageKey(message)
  if (!chat?.pendingGen57 || !id) return false
  Object.assign(chat.pendingGen57, { msgId20: id, turnId177: id })
  return true
}

/** The user's message whose turn was cut off. When that message is gone there is nothing to take up again. */
export function pendingTurn177(chat?: Chat | null): Message | null {
  const mark = chat?.pendingGen57
  if (!chat || !mark) return null
  const id = mark.msgId20 || mark.turnId177
  const message = id
    ? chat.messages.find((one) => one.id20 === id || one.id === id)
    : chat.messages.findLast((one) => one.role === 'user')
  return message?.role === 'user' ? message : null
}
