import { readDevice, writeDevice } from '#core/device-store'
import { isRecord, text } from '#core/readers'
import type { Chat } from '#core/records'
import { displayTitle107 } from '#rules/browser-titles'

/** The browser's tasks on this device, the latest first, as the history shows them. */
export interface TaskEntry {
  /** That of the task's message. */
  id: string
  url?: string
  title?: string
  displayTitle107?: string
  /** Stays the same under every name. */
  jobId107?: string
  status?: 'working' | 'done' | 'partly' | 'failed' | 'interrupted'
  /** What it wants to know of the user. */
  pendingQuestion?: string
  startedAt?: number
  finishedAt?: number
}

const KEY = 'vexora_browser_tasks78'
const most = 50

/** Tasks of temporary chats are gone with this page. */
let unkept: TaskEntry[] = []

export function lvTasksLoad78(): TaskEntry[] {
  const isEntry = (entry: unknown): entry is TaskEntry => isRecord(entry) && Boolean(text(entry.id))
  const kept = readDevice(KEY, (stored) => (Array.isArray(stored) ? stored.filter(isEntry) : []))
  return [...unkept, ...kept].slice(0, most)
}

/** A new task, or news of one: what the news doesn't say stays as it was. */
export function lvTaskRecord78(news: TaskEntry, chat?: Pick<Chat, 'ephemeral'> | null): void {
  const before = lvTasksLoad78().find(({ id }) => id === news.id)
  const entry = { startedAt: Date.now(), ...before, ...news }
  entry.displayTitle107 ??= displayTitle107(entry.title || entry.url)
  entry.title ??= entry.displayTitle107
  const isTemporary = chat?.ephemeral ?? unkept.some(({ id }) => id === news.id)
  const put = (entries: readonly TaskEntry[]) =>
    before ? entries.map((other) => (other.id === entry.id ? entry : other)) : [entry, ...entries]
  if (isTemporary) unkept = put(unkept)
  else writeDevice(KEY, put(lvTasksLoad78().filter((other) => !unkept.includes(other))).slice(0, most))
}

/** The new title. Empty when there is no such task. */
export function lvRenameBrowserTask107(jobId: string, title: string): string {
  const entry = jobId ? lvTasksLoad78().find(({ jobId107 }) => jobId107 === jobId) : undefined
  if (!entry) return ''
  const named = displayTitle107(title)
  lvTaskRecord78({ ...entry, displayTitle107: named, title: named })
  return named
}
