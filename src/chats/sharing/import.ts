/*
 * Brings in a chat from a file or a shared link and opens it with a banner that tells where it
 * came from. Both ways end in importChat, which has the data checked by parseChatExport129 before
 * a chat is made of it. The data of a whole device goes to `late.importChats76` instead, where
 * that is registered. Failures that are foreseen come back as `ok: false` with words for the user.
 */
import { importParsedChat129 } from '#chats/sharing/chat-from-elsewhere'
import { beginAtBanner, type SharedBy } from '#chats/sharing/shared-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { toast132 } from '#kit/dialogs'
import { isRecord } from '#rules/record'
import { parseChatExport129 } from '#rules/records/chat-export'
import { safely } from '#rules/text'

/** The chat is missing when a whole device was taken over. */
export type Imported = { ok: true; chat?: Chat } | { ok: false; error: string }

/**
 * In milliseconds. The signal covers the reading of the body too; if that breaks off, the text
 * counts as empty and the chat as unreadable.
 */
const patience = 20_000

export async function importChatFile129(file: Blob): Promise<Imported> {
  const data = parse(await file.text())
  // JSON has no undefined, so this can only mean that parsing failed; a file with `null` in it
  // goes on and is judged by the parser.
  if (data === undefined) return fail('That file is not valid JSON.')
  const { importChats76 } = late
  if (!importChats76 || !isDeviceTransfer(data)) return importChat(data, 'file')
  return (await importChats76(data).catch(() => false))
    ? { ok: true }
    : fail('That transfer file could not be imported.')
}

/** The link leads to a page for people; the same address also gives the chat as data. */
export async function importChatUrl129(text: string): Promise<Imported> {
  const link = text.trim()
  if (!link) return fail('Paste a shared chat link first.')
  if (!/\/share\/[a-z\d]{12}(?=[/?#]|$)/i.test(link)) return fail('That does not look like a shared chat link.')
  // What follows `#` never reaches a server, so `format=json` put after it would be lost:
  // `…?lang=en#top` becomes `…?lang=en&format=json`.
  const [address = ''] = link.split('#')
  const answer = await fetch(`${address}${address.includes('?') ? '&' : '?'}format=json`, {
    headers: { Accept: 'application/json' },
    signal: AbortSignal.timeout(patience),
  }).catch(() => null)
  if (!answer) return fail('That shared chat could not be reached.')
  if (!answer.ok) return fail('That shared chat is no longer available. It may have expired or been removed.')
  const data = parse(await answer.text().catch(() => ''))
  if (!isRecord(data) || data.ok === false || !Array.isArray(data.messages)) {
    return fail('That shared chat could not be read.')
  }
  return importChat(data, 'kv')
}

function importChat(data: unknown, sharedBanner159: SharedBy): Imported {
  const parsed = parseChatExport129(data, Date.now())
  if (!parsed.ok) return parsed
  const chat = importParsedChat129(parsed.title, parsed.messages, { sharedBanner159 })
  beginAtBanner(chat, sharedBanner159)
  // These messages are cut already, so their number is how many were kept: 200 of 201, say.
  const cuts = [
    parsed.isCut && `This chat is long — only its first ${parsed.messages.length} messages were imported.`,
    parsed.isShortened && 'Very long messages were shortened.',
  ]
  toast132({ message: cuts.filter(Boolean).join(' ') })
  return { ok: true, chat }
}

function isDeviceTransfer(data: unknown): boolean {
  if (!isRecord(data)) return false
  // A format that is given decides alone; `chats` counts only where there is none.
  return data.format === 'vexora-device-transfer' || (!data.format && isRecord(data.chats))
}

function fail(error: string): Imported {
  return { ok: false, error }
}

const parse = (text: string): unknown => safely(() => JSON.parse(text), undefined)
