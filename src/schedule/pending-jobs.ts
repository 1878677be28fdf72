import { type DeviceList, deviceList } from '#core/device-list'
import { countDevice } from '#core/device-store'
import { shape } from '#core/readers'

/** Work that was given away, until what came of it stands in its chat. */
export interface PendingJob {
  /** Sent with every try, so that the relay does it once. */
  id: string
  /** What the relay or the node calls it. None while it waits here for a connection. */
  jobId?: string | null
  /** "research", "file" or "build"; "turn" for the answer to a message, which a node makes. */
  type?: string
  chatId: string
  prompt?: string
  /** "queued" while it waits here, then the word with which it was taken. */
  status: string
  createdAt?: number
  /** Only while it waits here. */
  payload?: Record<string, unknown>
  /** The page does the work itself, and only lets the relay know of it. */
  anchor?: true
  userMsgId20?: string
  nodeBase?: string
}

const name = 'vexora-job:'

/** The rows of the chats tell of them. */
export const pendingJobs: DeviceList<PendingJob> = deviceList(
  name,
  readJob,
  (one, other) => (one.createdAt ?? 0) - (other.createdAt ?? 0),
)

/** Without reading any. */
export function hasPendingJobs(): boolean {
  return countDevice(name) > 0
}

const worksFor = 6 * 3_600_000

/** Somebody works on it now, or will as soon as there is a connection. */
export function isUnderWay({ anchor, createdAt = 0 }: PendingJob): boolean {
  return !anchor && createdAt > Date.now() - worksFor
}

export function isAtNode86(chatId: string, messageId: string): boolean {
  return hasPendingJobs() && turnsOf(chatId, messageId).length > 0
}

export function turnsOf(chatId: string, messageId: string): PendingJob[] {
  return pendingJobs
    .all()
    .filter((job) => job.type === 'turn' && job.chatId === chatId && job.userMsgId20 === messageId)
}

function readJob(value: unknown): PendingJob | null {
  const job = readFields(value)
  return job?.id && job.chatId ? job : null
}

const readFields = shape((): PendingJob => ({ id: '', chatId: '', status: '' }))
