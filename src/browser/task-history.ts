import { readDevice, writeDevice } from '#core/device-store'
import { isRecord, text } from '#core/readers'
import type { Chat } from '#core/records'
import { syncKey150 } from '#core/sync-key'
import { isTemporary } from '#core/temporary'
import { lvPost5 } from '#relay/live-view'
import { displayTitle107 } from '#rules/pages/browser-titles'
import type { TaskToKeep } from '#rules/wire/live-view-routes'

/** The browser's tasks, the latest first, as the history shows them: the device has its own, and the server all of the user's. */
export interface TaskEntry {
  /** That of the task's message. */
  id: string
  kind?: 'browser'
  url?: string
  title?: string
  displayTitle107?: string
  /** Stays the same under every name. */
  jobId107?: string
  status?: 'working' | 'done' | 'partly' | 'failed' | 'interrupted'
  /** What it wants to know of the user. Null once that was answered. */
  pendingQuestion?: { id: string; question: string; at: number } | null
  /** The first lines of what it has found. */
  findings?: string[]
  startedAt?: number
  finishedAt?: number
}

const KEY = 'vexora_browser_tasks78'
const most = 50
const patienceMs = 15_000

/** Those that other devices have begun, as the server has told them last. */
let ofOthers: TaskEntry[] = []
const isEntry = (entry: unknown): entry is TaskEntry => isRecord(entry) && Boolean(text(entry.id))

/** Tasks of temporary chats are gone with this page. */
let unkept: TaskEntry[] = []

export function lvTasksLoad78(): TaskEntry[] {
  return [...unkept, ...keptTasks()].slice(0, most)
}

/** Without those of temporary chats, for whatever is kept itself. */
export const keptTasks = (): TaskEntry[] =>
  readDevice(KEY, (stored) => (Array.isArray(stored) ? stored.filter(isEntry) : []))

/** A new task, or news of one: what the news doesn't say stays as it was. */
export function lvTaskRecord78(news: TaskEntry, chat?: Pick<Chat, 'ephemeral'> | null): void {
  const before = lvTasksLoad78().find(({ id }) => id === news.id)
  const entry: TaskEntry = { kind: 'browser', startedAt: Date.now(), ...before, ...news }
  entry.displayTitle107 ??= displayTitle107(entry.title || entry.url)
  entry.title ??= entry.displayTitle107
  const isUnkept = chat ? isTemporary(chat) : unkept.some(({ id }) => id === news.id)
  const put = (entries: readonly TaskEntry[]) =>
    before ? entries.map((other) => (other.id === entry.id ? entry : other)) : [entry, ...entries]
  if (isUnkept) {
    unkept = put(unkept)
    return
  }
  writeDevice(KEY, put(keptTasks()).slice(0, most))
  const sent: TaskToKeep = { key: syncKey150(), task: entry }
  lvPost5('/tasks', sent, patienceMs).catch(() => undefined)
}

/** Those of all devices of the user. This one knows best how its own stand, also when the server can't be asked. */
export async function lvTasksFetch78(): Promise<TaskEntry[]> {
  const asked = new URLSearchParams({ key: syncKey150() })
  const found = await lvPost5(`/tasks?${asked}`, null, patienceMs).catch(() => null)
  const own = lvTasksLoad78()
  if (found) ofOthers = found.tasks.filter(isEntry).filter(({ id }) => !own.some((task) => task.id === id))
  return [...own, ...ofOthers].sort((one, other) => (other.startedAt ?? 0) - (one.startedAt ?? 0)).slice(0, most)
}

/** The new title. Empty when there is no such task. */
export function lvRenameBrowserTask107(jobId: string, title: string): string {
  const entry = jobId ? [...lvTasksLoad78(), ...ofOthers].find(({ jobId107 }) => jobId107 === jobId) : undefined
  if (!entry) return ''
  const named = displayTitle107(title)
  lvTaskRecord78({ ...entry, displayTitle107: named, title: named })
  return named
}
