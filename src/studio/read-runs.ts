import { count, isRecord, textUpTo } from '#core/readers'
import type { ListOf } from '#core/records'
import type { RowStatus, RunRecord, RunRow, SettingValues } from '#studio/types'

export function readRuns(value: unknown, now: number): ListOf<RunRecord> {
  const stored = isRecord(value) && Array.isArray(value.list) ? value.list : []
  return { list: stored.map((run) => readRun(run, now)).filter((run) => run !== null) }
}

/** A run whose picture was never fetched cannot count as done, so its state follows from its rows. */
function readRun(run: unknown, now: number): RunRecord | null {
  if (!isRecord(run) || !textUpTo(run.id, 121) || textUpTo(run.id, 121).length > 120) return null
  const rows = Array.isArray(run.rows) ? run.rows : []
  if (rows.length < 1 || rows.length > 4 || !rows.every((row) => isRecord(row) && textUpTo(row.id, 1))) return null
  const id = run.id as string
  const read = rows.map(readRow)
  const surface = run.surface === 'video' || run.surface === 'image' ? run.surface : ''
  const createdAt = positive(run.createdAt) ?? now
  const deadline = count(run.deadline) ?? 0
  return {
    id,
    model: textUpTo(run.model, 120),
    surface,
    prompt: textUpTo(run.prompt, 4000),
    settings: isRecord(run.settings) ? (run.settings as SettingValues) : {},
    media: (Array.isArray(run.media) ? run.media : [])
      .filter((entry) => isRecord(entry) && typeof entry.recordId === 'string')
      .slice(0, 52)
      .map((entry) => ({ role: textUpTo(entry.role, 40), recordId: textUpTo(entry.recordId, 200) })),
    createdAt,
    deadline: deadline > createdAt ? deadline : createdAt + 600_000,
    status: statusOf(read),
    cancelUrl: textUpTo(run.cancelUrl, 2000),
    rows: read,
    kind: run.kind === 'video' || run.kind === 'image' ? run.kind : surface || 'image',
    ratio: forStyle(run.ratio, 40),
    meta: textUpTo(run.meta, 500),
    art: forStyle(run.art, 2000),
    modelLabel: textUpTo(run.modelLabel, 120),
    requestId: textUpTo(run.requestId, 120) || id,
    count: inRange(run.count, 1, 4) ?? rows.length,
    order: textUpTo(run.order, 60),
    chatId: textUpTo(run.chatId, 200),
    messageKey: textUpTo(run.messageKey, 200),
  }
}

/** It becomes the value of a style. Out of a backup it could go on to another one, and lie over the whole app. */
function forStyle(value: unknown, most: number): string {
  const text = textUpTo(value, most)
  return /[;{}]/.test(text) ? '' : text
}

function readRow(row: Record<string, unknown>): RunRow {
  // Signed addresses are long, and a cut one is dead.
  const url = textUpTo(row.url, 8001).length > 8000 ? '' : textUpTo(row.url, 8000)
  return {
    id: textUpTo(row.id, 140),
    offset: inRange(row.offset, 0, 3.999) ?? 0,
    url,
    status: rowStatus(row.status, url),
    error: textUpTo(row.error, 500),
    favorite: row.favorite === true,
  }
}

function rowStatus(status: unknown, url: string): RowStatus {
  if (status === 'completed') return url ? 'completed' : 'failed'
  return status === 'failed' || status === 'nsfw' || status === 'canceled' ? status : 'running'
}

/** How a run stands follows from its results. */
export function statusOf(rows: readonly RunRow[]): RunRecord['status'] {
  const has = (status: RowStatus) => rows.some((row) => row.status === status)
  if (has('running')) return 'running'
  return has('completed') ? 'completed' : 'failed'
}

function positive(value: unknown): number | undefined {
  const number = count(value)
  return number !== undefined && number > 0 ? number : undefined
}

function inRange(value: unknown, least: number, most: number): number | undefined {
  const number = count(value)
  return number !== undefined && number >= least && number <= most ? Math.floor(number) : undefined
}
