import { isRecord, recordOf } from '#rules/record'
import { begunLarge, cut, textOf } from '#rules/text'

/** A question that waited, or waits, for the user's yes. */
export interface Approval {
  id: string
  /** What is asked for, as in "connector-write". */
  kind: string
  chatId: string
  title: string
  detail: string
  at: number
  status: 'pending' | 'allowed' | 'denied'
  /** 0 while it waits. */
  decidedAt: number
  /** Allowed when nobody waited for the answer any more, so nothing was done. */
  late?: true
  /** It says more than stands here. */
  isCut?: true
}

const outcomes = ['delivered', 'deferred', 'failed', 'ran', 'skipped', 'paused', 'missed'] as const

/** What a scheduled task did each time it came due. */
export interface TaskRun {
  id: string
  taskId: string
  at: number
  outcome: (typeof outcomes)[number]
  found: string
  detail: string
}

export interface Watch {
  id: string
  taskId: string
  label: string
  action: string
  createdAt: number
  /** 0 until it has alerted. */
  alertedAt: number
}

const longestDetail = 2000

export function normApproval105(raw: unknown, now: number): Approval {
  const { id, kind, chatId, title, detail, at, status, decidedAt, late, isCut } = recordOf(raw)
  const isLong = textOf(detail).length > longestDetail
  return {
    id: textOf(id),
    kind: textOf(kind) || 'ask',
    chatId: textOf(chatId),
    title: approvalTitle185(kind, title),
    detail: cut(textOf(detail), longestDetail),
    at: timeOf(at) || now,
    status: status === 'allowed' || status === 'denied' ? status : 'pending',
    decidedAt: timeOf(decidedAt),
    ...(late === true && { late }),
    ...((isLong || isCut === true) && { isCut: true }),
  }
}

export function normRun105(raw: unknown, now: number): TaskRun {
  const { id, taskId, at, outcome, found, detail } = recordOf(raw)
  return {
    id: textOf(id),
    taskId: textOf(taskId),
    at: timeOf(at) || now,
    outcome: outcomes.find((word) => word === outcome) ?? 'ran',
    found: cut(textOf(found), 500),
    detail: cut(textOf(detail), 2000),
  }
}

export function normWatch105(raw: unknown, now: number): Watch {
  const { id, taskId, label, action, createdAt, alertedAt } = recordOf(raw)
  return {
    id: textOf(id),
    taskId: textOf(taskId),
    label: cut(textOf(label), 200) || 'Watch',
    action: cut(textOf(action), 500),
    createdAt: timeOf(createdAt) || now,
    alertedAt: timeOf(alertedAt),
  }
}

/** A stored list. Fields that other rooms have hung on its records are kept. */
export function readRecords<T>(
  value: unknown,
  norm: (raw: unknown, now: number) => T,
  now: number,
): { list: T[] } | undefined {
  if (!isRecord(value) || !Array.isArray(value.list)) return undefined
  return { list: value.list.filter(isRecord).map((raw) => ({ ...raw, ...norm(raw, now) })) }
}

const titles: Record<string, string> = {
  'delete-notice105': 'Delete a message',
  'delete-confirm105': 'Confirm deletion',
  'library-delete105': 'Delete from the Library',
  'task-remove105': 'Remove a scheduled task',
  'build-write': 'Write a file in this build',
  'schedule-run': 'Run a scheduled task',
  ask: 'Approval needed',
  browser: 'Use the browser',
  write: 'Write a file',
  run: 'Run a command',
  reminder: 'Set a reminder',
  job: 'Run a job',
  offer: 'An offer to review',
}

/** A question that has no title of its own is named after its kind. */
export function approvalTitle185(rawKind: unknown, rawTitle: unknown): string {
  const kind = textOf(rawKind)
  const title = textOf(rawTitle)
  if (title && title !== kind) return cut(title, 200)
  if (Object.hasOwn(titles, kind)) return titles[kind]!
  const words = kind.replace(/\d+$/, '').replace(/[-_]+/g, ' ').trim()
  return begunLarge(words) || 'Approval needed'
}

const timeOf = (value: unknown) => (Number.isFinite(value) ? (value as number) : 0)
