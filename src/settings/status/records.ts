import { ASK_EXPIRY_MS125 } from '#chats/ask-once'
import { newId } from '#core/ids'
import { late } from '#core/late'
import type { ListOf } from '#core/records'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { type Approval, normApproval105, normRun105, type TaskRun } from '#rules/records/status-records'
import { idOf, reminderNamed } from '#schedule/reminders-here'

/** What has a rule of the user's own, for as long as it is there itself. */
export const ruledTasks = (): string[] =>
  Object.keys(state.perms105.items).filter((id) => id === 'system' || reminderNamed(id))

/** Carries out what was decided, and says whether anybody still waited for it. */
export type Resolver = (decision: 'allow' | 'deny') => boolean

/** Those of this page. After a reload nobody waits for an answer any more. */
const resolvers = new Map<string, Resolver>()

/** What can still be done after a reload, by the kind of the question. */
const lasting: Record<string, (approval: Approval) => Resolver> = {
  'schedule-run':
    ({ detail }) =>
    (decision) => {
      const id = /^task (\S+)/.exec(detail)?.[1] ?? ''
      const isWork = late.schedulerMirrorRead20?.().some((task) => idOf(task) === id && task.kind === 'task')
      // A reminder, or the news of a watch, has only waited to be told.
      if (decision === 'allow') void (isWork ? late.schedulerRunNow20?.(id) : late.schedulerPoll20?.(openChat()))
      return true
    },
}

const most = { approvals: 200, runs: 200, watches: 100 }

/** Lists a question on the Status screen, which may then answer it as well. */
export function recordApproval105(store: ListOf<Approval>, raw: unknown, resolve?: Resolver): Approval {
  const approval = add(store, normApproval105(raw, Date.now()), 'ap105-', most.approvals)
  if (resolve) resolvers.set(approval.id, resolve)
  repaint()
  return approval
}

/** Only a question that waits can be decided, and only once. */
export function decideApproval105(store: ListOf<Approval>, id: string, decision: string): Approval | undefined {
  const approval = store.list.findLast((one) => one.id === id)
  if (approval?.status !== 'pending') return approval
  const isAllowed = decision === 'allowed'
  Object.assign(approval, { status: isAllowed ? 'allowed' : 'denied', decidedAt: Date.now() })
  const resolve = resolvers.get(id) ?? lasting[approval.kind]?.(approval)
  resolvers.delete(id)
  const wasInTime = resolve?.(isAllowed ? 'allow' : 'deny') ?? false
  if (isAllowed && !wasInTime) approval.late = true
  return approval
}

export function dropResolver105(id: string): void {
  resolvers.delete(id)
  repaint()
}

/** Another tab may still ask. A question of a page that is gone would else wait for ever. */
export function pendingApprovals105({ list }: ListOf<Approval>): Approval[] {
  const isOpen = ({ id, kind, at }: Approval) =>
    Object.hasOwn(lasting, kind) || resolvers.has(id) || Date.now() - at < ASK_EXPIRY_MS125
  return list.filter((one) => one.status === 'pending' && isOpen(one))
}

export function recordRun105(store: ListOf<TaskRun>, raw: unknown): TaskRun {
  return add(store, normRun105(raw, Date.now()), 'run105-', most.runs)
}

export function runsForTask105({ list }: ListOf<TaskRun>, taskId: unknown): TaskRun[] {
  return list.filter((run) => run.taskId === String(taskId))
}

/** The newest stands first, and the oldest goes when there are too many. */
function add<T extends { id: string }>(store: ListOf<T>, record: T, prefix: string, most: number): T {
  record.id ||= newId(prefix)
  store.list.unshift(record)
  store.list.splice(most)
  return record
}
