import { cut } from '#rules/text'
import { describeTask, isOnce, type StoredRule } from '#rules/time/schedule'
import type { DueTask, FullTask, TaskRow, TaskRuns } from '#rules/wire/task-routes'
import { record, stored } from '../../stored'

/** Whose tasks: those of a device, and of the devices that are paired with it. */
export interface Owner {
  install: string
  user: string
}

/** A task whose time has come. */
export interface FiredTask extends FullTask, Owner {
  firedAt: number
  /** What came of it the last time, when nobody has been told yet. */
  untold: string
}

export interface Row extends Owner, TaskRuns {
  id: string
  localId: string
  kind: string
  rule: string
  tz: string
  text: string
  name: string
  extra: string
  quiet: number
  enabled: number
  nextFire: number | null
  /** The time that was meant. */
  firedAt: number | null
  /** What has become of that firing. A task that is gone stays for a while, for devices that still hold a copy. */
  phase: 'told' | 'running' | 'due' | 'gone'
  deliveredAt: number | null
  /** When a page has first asked while it was due. */
  seenAt: number | null
  holder: string
  heldAt: number
  /** The user knows of this firing. */
  isKnown: number
  result: string
  /** Higher than that of every earlier change. */
  change: number
}

export const table = `create table if not exists tasks (
  id text primary key,
  install text not null,
  user text not null,
  localId text not null,
  kind text not null,
  rule text not null,
  tz text not null,
  text text not null,
  name text not null,
  extra text not null,
  quiet integer not null,
  enabled integer not null default 1,
  nextFire integer,
  firedAt integer,
  phase text not null default 'told',
  deliveredAt integer,
  seenAt integer,
  holder text not null default '',
  heldAt integer not null default 0,
  result text not null default '',
  status text not null default '',
  lastResult text not null default '',
  lastRun integer not null default 0,
  runs integer not null default 0,
  failCount integer not null default 0,
  missedAt integer not null default 0,
  change integer not null
)`

/** Each open page asks once a minute. */
export const indexes = `create index if not exists tasksByInstall on tasks (install);
create index if not exists tasksByUser on tasks (user);
create index if not exists tasksByTime on tasks (nextFire);
create index if not exists tasksByChange on tasks (change)`

export const ruleOf = (row: Row): StoredRule | null => stored(row.rule, record)
const extraOf = (row: Row) => stored(row.extra, record) ?? {}
const chatOf = (row: Row) => String(extraOf(row).chatId ?? '')
const setOf = (row: Row) => String(extraOf(row).set ?? '')
/** A promise stays open until the user says that it is kept. A series is over after its last day. */
export function closesWhenTold(row: Row): boolean {
  const rule = ruleOf(row)
  const isLast = Boolean(rule?.until && row.enabled && !row.nextFire)
  return row.kind !== 'commitment' && (isOnce(rule) || isLast)
}

export function fullTask(row: Row): FullTask {
  const { id, localId, kind, tz, text, name, nextFire } = row
  const flags = { enabled: Boolean(row.enabled), quiet: Boolean(row.quiet) }
  return { id, localId, kind, tz, text, name, nextFire, ...flags, rule: ruleOf(row), extra: extraOf(row) }
}

export function firedTask(row: Row): FiredTask {
  return { ...fullTask(row), install: row.install, user: row.user, firedAt: row.firedAt!, untold: row.result }
}

export function listedTask(row: Row, asker: Owner): TaskRow {
  const { id, localId, name, kind, tz, firedAt, nextFire, status, lastResult, lastRun, runs, failCount, missedAt } = row
  const said = { on: Boolean(row.enabled), textPreview: cut(row.text, 70), chatId: chatOf(row), set: setOf(row) }
  const state = { firedAt, nextFire, status, lastResult, lastRun, runs, failCount, missedAt }
  const description = describeTask(ruleOf(row))
  return { id, localId, isOwn: row.install === asker.install, name, kind, description, tz, ...said, ...state }
}

export function dueTask(row: Row): DueTask {
  const { id, localId, kind, text, name, result } = row
  return { id, localId, kind, text, name, chatId: chatOf(row), firedAt: row.firedAt!, ...(result && { result }) }
}
