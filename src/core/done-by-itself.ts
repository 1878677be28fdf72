/*
 * Keeps a short log on the device of what ran without being asked for. Recording reads the stored
 * rows, looks for a recent repeat, puts the new row in front and writes the whole list back;
 * reading checks each row again, so a damaged one is dropped without losing the rest.
 */
import { readDevice, removeDevice, writeDevice } from '#core/device-store'
import { isRecord } from '#core/readers'
import { isOfTemporary } from '#core/temporary'
import { shorten } from '#rules/text'

const kinds = ['routine', 'reminder', 'offline-turn', 'background-job', 'permission'] as const

export type ActivityKind = (typeof kinds)[number]

export interface ActivityRow {
  id: string
  at: number
  kind: ActivityKind
  text: string
  chatId: string | null
}

const KEY = 'vexora_activity102_v1'
const mostRows = 100
const longestText = 120
const repeatMs = 300_000

/** What the assistant did on its own. It stays on this device, and tells what ran, never what came of it. */
export const VexoraActivity102 = { KEY, record, read, clear }

/** Null when nothing was recorded: a repeat within five minutes, or something of a temporary chat. */
function record(kind: ActivityKind, text: string, chatId?: string | null): ActivityRow | null {
  const said = text.trim()
  // An empty id counts as no chat, so both are the same when repeats are compared.
  const chat = chatId || null
  if (!kinds.includes(kind) || !said || (chat && isOfTemporary(chat))) return null
  const at = Date.now()
  const id = `a102_${at}_${Math.floor(Math.random() * 100_000)}`
  // Shortened before the comparison, because stored rows hold shortened texts: long texts that
  // differ only beyond the cut count as repeats.
  const short = shorten(said, longestText)
  const row = { id, at, kind, text: short, chatId: chat }
  const rows = read()
  // The limit itself is outside: a row from 1000 blocks its like at 300,999, but not at 301,000.
  if (rows.some((old) => isSame(old, row) && at - old.at < repeatMs)) return null
  // The new row is in front, so the cut at 100 drops from the old end.
  writeDevice(KEY, { v: 1, rows: [row, ...rows].slice(0, mostRows) })
  return row
}

function isSame(one: ActivityRow, other: ActivityRow): boolean {
  return one.kind === other.kind && one.text === other.text && one.chatId === other.chatId
}

/** Newest first. */
function read(): ActivityRow[] {
  return readDevice(KEY, (stored) => {
    if (!isRecord(stored) || stored.v !== 1 || !Array.isArray(stored.rows)) return []
    return stored.rows
      .map(readRow)
      .filter((row) => row !== null)
      .sort((one, other) => other.at - one.at)
  })
}

function readRow(row: unknown): ActivityRow | null {
  if (!isRecord(row)) return null
  const { id, at, text, chatId } = row
  const kind = kinds.find((one) => one === row.kind)
  if (!kind || typeof at !== 'number' || typeof text !== 'string' || !text) return null
  // A missing id or chat doesn't cost the row; a wrong kind, time or text does.
  return { id: typeof id === 'string' ? id : '', at, kind, text, chatId: typeof chatId === 'string' ? chatId : null }
}

function clear(): void {
  removeDevice(KEY)
}
