import { isRecord } from '#rules/record'
import { cut } from '#rules/text'

export const CHAT_EXPORT_FORMAT = 'vexora-chat-export/1'

export interface ParsedMessage {
  role: 'user' | 'assistant'
  content: string
  ts: number
}

export type ParsedChat =
  | {
      ok: true
      title: string
      messages: ParsedMessage[]
      /** More was said than is taken over. */
      isCut?: true
      /** Of at least one message only the beginning was taken over. */
      isShortened?: true
    }
  | { ok: false; error: string }

const longestTitle = 60
const mostMessages = 200
const longestMessage = 20_000

/** Reads a chat that comes from elsewhere: a file, or a shared link, which names no format. */
export function parseChatExport129(data: unknown, now: number): ParsedChat {
  if (!isRecord(data)) return fail('That is not a Vexora chat file.')
  const { format, title, messages } = data
  if (format && format !== CHAT_EXPORT_FORMAT) return fail('That file is not a Vexora chat export.')
  const read: ParsedMessage[] = []
  let isCut = false
  let isShortened = false
  for (const entry of Array.isArray(messages) ? messages : []) {
    if (!isRecord(entry) || typeof entry.content !== 'string' || !entry.content.trim()) continue
    isCut = read.length === mostMessages
    if (isCut) break
    isShortened ||= entry.content.length > longestMessage
    const role = entry.role === 'assistant' ? 'assistant' : 'user'
    read.push({ role, content: cut(entry.content, longestMessage), ts: now })
  }
  if (read.length === 0) return fail('That file has no messages to import.')
  const name = typeof title === 'string' ? cut(title.trim(), longestTitle) : ''
  return {
    ok: true,
    title: name || 'Imported chat',
    messages: read,
    ...(isCut && { isCut }),
    ...(isShortened && { isShortened }),
  }
}

function fail(error: string): ParsedChat {
  return { ok: false, error }
}
