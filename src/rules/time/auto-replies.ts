import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'

/** How often the same words tell somebody something. */
const daily = { often: 'once a day', restMs: DAY_MS } as const
const hourly = { often: 'once an hour', restMs: 60 * 60_000 } as const

/** Where people write to the user, and by which operations that is read and answered. */
export const inboxes = {
  gmail: { read: 'searchMessages', send: 'send', ...daily },
  facebook: { read: 'listMessages', send: 'sendMessenger', ...hourly },
  instagram: { read: 'listConversations', send: 'sendDm', ...hourly },
} as const
export type Inbox = keyof typeof inboxes
export const isInbox = (service: string): service is Inbox => Object.hasOwn(inboxes, service)

/** One person whose messages are answered by themselves, in words that the user has seen and agreed to. */
export interface AutoReply {
  /** As the user knows them. */
  who: string
  /** Their mail address, or by what the service writes to them. Nobody else is ever answered. */
  id: string
  /** The Page to which they write. */
  pageId?: string
  account?: string
  /** Only what holds these is answered; all of it where there are none. */
  words: string
  text: string
  /** In milliseconds since 1970. What came before stays as it is. */
  since: number
  until?: number
}

export function autoReplyIn(value: unknown): AutoReply | null {
  const { who, id, pageId, account, words, text, since, until } = recordOf(value)
  const isWhole = [who, id, text].every((one) => typeof one === 'string' && one.trim()) && Number.isFinite(since)
  if (!isWhole) return null
  return {
    ...{ who: textOf(who), id: textOf(id), words: textOf(words), text: textOf(text), since: Number(since) },
    ...(pageId ? { pageId: textOf(pageId) } : {}),
    ...(account ? { account: textOf(account) } : {}),
    ...(Number.isFinite(until) ? { until: Number(until) } : {}),
  }
}

/** Something that they have written. */
export interface Heard {
  id: string
  text: string
  at: number
  /** A machine has written it: two of them would go on for ever. */
  isAutomatic?: boolean
}

export function wantsAnswer({ since, words }: AutoReply, { text, at, isAutomatic }: Heard): boolean {
  return at >= since && !isAutomatic && text.toLowerCase().includes(words.toLowerCase())
}
