/*
 * Writes a chat out as a JSON record, as Markdown or as a CSV table, and hands it to the user as a
 * download. The three writers are synchronous, take a chat and return a value without changing the
 * chat. The export functions pass them to one shared helper, which loads the whole chat, reduces
 * its messages to what may be handed on, and only then calls the writer. Called directly, a writer
 * gets none of that reduction.
 */
import { toHandOn } from '#chats/messages/answer-text'
import type { Chat, Message } from '#core/records'
import { wholeChat } from '#core/whole-chats'
import { downloadText } from '#files/downloads'
import { loadingNothing } from '#render/loading-nothing'
import { forOthers, readyForOthers } from '#render/markdown'
import { csvText } from '#rules/csv'
import { fileTitle } from '#rules/media/file-titles'
import { CHAT_EXPORT_FORMAT } from '#rules/records/chat-export'
import { stripSecrets132 } from '#rules/safety/redact'

export { downloadText as downloadText129 }

export interface ChatExport {
  format: typeof CHAT_EXPORT_FORMAT
  title: string
  exportedAt: string
  messages: ExportedMessage[]
}

/**
 * Holds no time and no sources, so neither comes back with an import of the record.
 */
interface ExportedMessage {
  role: 'user' | 'assistant'
  content: string
  files?: ExportedFile[]
}

interface ExportedFile {
  name: string
  size: number
  type: string
  status: string
}

/** The chat as a record that can be brought back in. */
export function chatExport129({ title, messages }: Chat, hidesSecrets: boolean): ChatExport {
  // Applied to the title, each content and each file name, so that a secret in a file's name is
  // struck out too.
  const shown = (text: string) => (hidesSecrets ? stripSecrets132(text) : text)
  return {
    format: CHAT_EXPORT_FORMAT,
    title: shown(title || 'New Chat'),
    exportedAt: new Date().toISOString(),
    messages: saidIn(messages).map((message) => {
      const files = filesOf(message).map((file) => ({ ...file, name: shown(file.name) }))
      // The files key is left out altogether when there are none.
      return { role: roleOf(message), content: shown(message.content), ...(files.length > 0 && { files }) }
    }),
  }
}

/** The chat as a text to read and to keep. */
export function chatMarkdown159({ title, messages }: Chat): string {
  const lines = [`# ${loadingNothing(title || 'Untitled chat')}`]
  for (const { role, content, files = [], sources = [] } of saidIn(messages)) {
    lines.push('', `## ${role === 'assistant' ? 'Vexora' : 'You'}`, '', loadingNothing(content))
    if (files.length > 0) lines.push('', ...files.map(({ name }) => `- File: ${name || 'file'}`))
    if (sources.length > 0) lines.push('', '### Sources', '')
    // Sources are numbered from 1 within each message. One without a title shows its address
    // twice.
    lines.push(
      ...sources.map((source, place) => `${place + 1}. ${loadingNothing(source.title || source.url)} — ${source.url}`),
    )
  }
  return `${lines.join('\n')}\n`
}

/** The chat as a table, one message a row. */
export function chatToCsv160({ messages }: Chat): string {
  // Only hidden messages and those whose content is no text are dropped here; a blank one keeps
  // its row.
  const rows = messages
    .filter(isShown)
    .map((message) => [roleOf(message), toHandOn(message, message.content), timeOf(message)])
  return csvText([['role', 'text', 'at'], ...rows])
}

/** Hands the chat to the user as a file that can be imported. False when there is no such chat. */
export function exportChat129(chatId: string, hidesSecrets?: boolean): Promise<boolean> {
  return hand(chatId, 'json', 'application/json', (chat) => {
    // Secrets are hidden unless the caller passes false; leaving the argument out hides them. The
    // file is named after the record's title, which has been through the same step.
    const record = chatExport129(chat, hidesSecrets !== false)
    return { title: record.title, text: JSON.stringify(record, null, 2) }
  })
}

export function exportChatMarkdown159(chatId: string): Promise<boolean> {
  return hand(chatId, 'md', 'text/markdown', (chat) => ({ title: chat.title, text: chatMarkdown159(chat) }))
}

export function exportChatCsv(chatId: string): Promise<boolean> {
  return hand(chatId, 'csv', 'text/csv', (chat) => ({ title: chat.title, text: forSpreadsheets(chatToCsv160(chat)) }))
}

/** Without this mark Excel takes "ü" and "你" for other letters. */
export function forSpreadsheets(table: string): string {
  return `\uFEFF${table}`
}

/**
 * The path that all three exports share. The ending and type must fit what the given writer
 * returns.
 */
async function hand(
  chatId: string,
  ending: string,
  type: string,
  write: (chat: Chat) => { title: string; text: string },
): Promise<boolean> {
  const chat = await wholeChat(chatId)
  if (!chat) return false
  // Has to be awaited here, because forOthers is called synchronously in the map below.
  await readyForOthers()
  // It may be meant for somebody else, who gets no more of it than was in view.
  const seen = chat.messages.map((one) => (isShown(one) ? { ...one, content: forOthers(one.content) } : one))
  // The writer gets a shallow copy with new message objects, so the chat in the state keeps its
  // full contents.
  const { title, text } = write({ ...chat, messages: seen })
  downloadText(text, `vexora-chat-${fileTitle(title || 'New Chat')}.${ending}`, type)
  return true
}

function saidIn(messages: readonly Message[]): Message[] {
  // The check for a text comes first, as trim would throw on a content that is none.
  const said = messages.filter((message) => isShown(message) && message.content.trim())
  return said.map((message) => ({ ...message, content: toHandOn(message, message.content) }))
}

const isShown = ({ content, hidden71 }: Message) => typeof content === 'string' && !hidden71

/**
 * Every role but the assistant's, that of the system included, counts as the user's.
 */
function roleOf({ role }: Message): 'user' | 'assistant' {
  return role === 'assistant' ? role : 'user'
}

function timeOf({ ts }: Message): string {
  // A missing or zero ts becomes an invalid date and gives an empty text; toISOString would throw
  // on it.
  const time = new Date(ts || Number.NaN)
  return Number.isNaN(time.getTime()) ? '' : time.toISOString()
}

function filesOf({ files = [], fileManifest20 = [] }: Message): ExportedFile[] {
  const named: { name?: string; size?: number; type?: string; status?: string; attachmentId20?: string | null }[] = [
    ...files,
    ...fileManifest20,
  ]
  // Entries without a name are dropped. A status that is given wins; otherwise an attachment id
  // means "read", and none means "attached".
  return named.flatMap(({ name, size = 0, type = '', status, attachmentId20 }) =>
    name ? { name, size, type, status: status || (attachmentId20 ? 'read' : 'attached') } : [],
  )
}
