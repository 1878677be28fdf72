import { lvLine5 } from '#browser/task/narration'
import type { TaskOrigin } from '#browser/task/task-record'
import type { TaskWall } from '#chats/browser-cards'
import { randomDigits } from '#core/ids'
import type { Message } from '#core/records'
import { textOf } from '#rules/text'

/** Stays the same under every name that a task is given. */
export function newJobId107(time = Date.now(), random = ''): string {
  const own = random.replace(/[^a-z\d]/gi, '').slice(0, 6)
  return `job107-${time.toString(36)}-${own || randomDigits(6)}`
}

const origins: readonly string[] = ['user', 'scheduled', 'proactive', 'artifact'] satisfies TaskOrigin[]

/** Who began it. Whatever isn't known counts as the user. */
export function normaliseOrigin107(origin: unknown): TaskOrigin {
  const name = textOf(origin).trim().toLowerCase()
  return origins.includes(name) ? (name as TaskOrigin) : 'user'
}

const needs: Partial<Record<TaskWall, string>> = {
  payment: 'a payment step',
  'sign-in': 'a sign-in',
  'human verification': 'a human check',
  passkey: 'a passkey',
}

const whose: Record<TaskOrigin, string> = {
  user: '',
  scheduled: 'A scheduled task',
  proactive: 'A task I started on my own',
  artifact: 'A task from a build',
}

/** What the card says where only the user can go on. Nobody is asked to take over what runs by itself. */
export function lvWallLine107(message: Message, wall: TaskWall, line: string): void {
  const { origin107, mcMode19 } = message.lvTask ?? {}
  const place = mcMode19 ? 'your Chrome' : 'Vexora’s browser'
  const owner = whose[normaliseOrigin107(origin107)]
  const report = `${owner} paused in ${place} — it needs ${needs[wall] ?? 'a step only you can do'}. Open the task to continue it yourself; it will not offer to hand over.`
  lvLine5(message, owner ? report : line)
}
