import { jobOf } from '#builder/finished/same-app'
import type { BuildJob } from '#builder/job/job-record'
import { newJobId20 } from '#builder/job/job-status'
import type { Chat, Message } from '#core/records'

/**
 * The project of a chat that was copied up to one of its messages, as it was handed over there. What is changed in the copy
 * leaves the first one alone, also online.
 */
export function copiedProject({ buildJob: first }: Chat, messages: readonly Message[]): BuildJob | null {
  const { delivered, buildJobId20: formerId } = messages.findLast((message) => message.delivered) ?? {}
  if (!delivered) return null
  const jobId20 = newJobId20()
  for (const message of messages) if (message.buildJobId20 === formerId) message.buildJobId20 = jobId20
  const { projectName = '', specText20 = '', requirements20 = [] } = (first?.jobId20 === formerId && first) || {}
  return { ...jobOf(jobId20, projectName, delivered), specText20, requirements20 }
}
