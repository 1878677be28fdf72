import { readDevice, writeDevice } from '#core/device-store'
import { isRecord, listOf } from '#rules/record'

/** Builds that wait until the one that runs on this device has ended, the oldest first. */
export const BUILD_QUEUE_KEY144 = 'vexora_build_queue144_v1'

export interface QueuedBuild {
  chatId: string
  enqueuedAt: number
}

export function readBuildQueue144(): QueuedBuild[] {
  return readDevice(BUILD_QUEUE_KEY144, (stored) =>
    listOf(stored).filter((entry) => isRecord(entry) && typeof entry.chatId === 'string'),
  ) as QueuedBuild[]
}

export function writeBuildQueue144(queue: readonly QueuedBuild[] = []): void {
  writeDevice(BUILD_QUEUE_KEY144, queue)
}

/** How many wait then. A chat that is there already keeps its place. */
export function queueBuild144(chatId: string): number {
  const queue = readBuildQueue144()
  if (!queue.some((entry) => entry.chatId === chatId)) queue.push({ chatId, enqueuedAt: Date.now() })
  writeBuildQueue144(queue)
  return queue.length
}
