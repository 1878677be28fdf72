import type { BuildJob, FileVersion } from '#builder/job/job-record'
import { textOf } from '#rules/text'

/** Keeps what a file holds before it is changed or removed. Nothing stands for a file that isn't there. */
export function archiveFileVersion20(
  job: BuildJob | null | undefined,
  path: string,
  content: unknown,
  reason: string = 'before change',
): void {
  if (!job || !path) return
  const text = content === undefined || content === null ? null : textOf(content)
  const versions = job.fileHistory20?.[path] ?? []
  if (versions.at(-1)?.content === text && versions.length > 0) return
  const now = Date.now()
  const id = `v${now.toString(36)}${Math.random().toString(36).slice(2, 5).padEnd(3, '0')}`
  const version: FileVersion = { id, content: text, at: now, reason: reason.slice(0, 100) }
  job.fileHistory20 = { ...job.fileHistory20, [path]: [...versions, version] }
}

/** What a file has held before, the latest first. Each text once, and not the one that it holds now. */
export function earlierVersions({ fileHistory20: history = {}, files = {} }: BuildJob, path: string): FileVersion[] {
  const texts = new Set<string | null>([files[path] ?? null, null])
  return (history[path] ?? []).toReversed().filter(({ content }) => texts.size < texts.add(content).size)
}
