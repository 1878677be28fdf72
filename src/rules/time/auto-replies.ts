import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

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
