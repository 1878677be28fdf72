import type { BuildJob } from '#builder/job-record'
import { builderSays } from '#builder/says'
import { readDevice, writeDevice } from '#core/device-store'
import type { Chat } from '#core/records'
import { genChanged } from '#rules/builds/jobs'
import { sha256hex20 } from '#rules/hash'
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

/** Why nothing is built in this chat now; null when it may be. */
export function buildHold75(chat: Chat): string | null {
  return chat.conv20?.holdBuilds ? builderSays(chat)('hold') : null
}

/** Changes with what was described: a button that was offered for an earlier description no longer fits. */
export function specHash32(
  spec: { specText?: string; requirements?: readonly unknown[] } | null | undefined,
  revision = 0,
): string {
  return sha256hex20(`${spec?.specText || JSON.stringify(spec?.requirements ?? [])}|${revision}`)
}

/** True when a run has to give up without writing, since another has taken its place. */
export function jobGenBailed20(job: BuildJob | null | undefined, captured: number): boolean {
  return genChanged(job, captured)
}
