import { connFind76 } from '#connectors/find-connector'
import { permissionValue } from '#connectors/may-do'
import { moduleWith, serviceTile112 } from '#connectors/operation-tables'
import { changeConnector, connBgSyncAllowed74, connectorRecord } from '#connectors/records'
import { notify20 } from '#kit/notices'
import { inLine } from '#rules/in-line'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { inboxes, isInbox } from '#rules/time/auto-replies'
import { schedulerList20, schedulerPatch20, schedulerTask } from '#schedule/ask-relay'
import { idOf, isPaused, type Reminder, reminderNamed, schedulerMirrorRead20 } from '#schedule/reminders-here'

/** Two changes of mind must not overtake one another. */
const oneAfterAnother = inLine()

/** Whether a connector may be used while nobody looks. What the server does with it by itself stops and goes on too. */
export function setBackgroundUse(id: string, choice: 'allow' | 'deny'): Promise<void> {
  changeConnector(id, { bgSync: choice })
  return oneAfterAnother(async () => {
    // The latest choice counts, and has its own turn.
    if (connectorRecord(id)?.bgSync !== choice) return
    if (choice === 'deny') await stopJobs(id)
    else await resumeJobs(id)
  })
}

async function stopJobs(id: string): Promise<void> {
  const { ok, tasks } = await schedulerList20()
  const running = tasks.filter(({ kind, on }) => on && (kind === 'watch' || kind === 'publish'))
  const outcomes = await Promise.all(
    running.map(async (row) => {
      const task = await schedulerTask(row.id)
      if (!task) return { id: row.id, isStopped: false }
      if (serviceIn(task.extra) !== id) return null
      return { id: row.id, isStopped: (await schedulerPatch20(row.id, { enabled: false })).ok }
    }),
  )
  const stopped = outcomes.flatMap((outcome) => (outcome?.isStopped ? [outcome.id] : []))
  const before = connectorRecord(id)?.bgPaused ?? []
  if (stopped.length > 0) changeConnector(id, { bgPaused: [...new Set([...before, ...stopped])] })
  if (ok && outcomes.every((outcome) => outcome?.isStopped !== false)) return
  tellUnstopped(id)
}

const tellUnstopped = (id: string) =>
  notify20('fail', `Some scheduled jobs of ${connFind76(id)?.name ?? id} could not be stopped — try again.`)

/** Whoever turns off that a service is read, or that something is sent there, also means what happens by itself. */
export function followPermissions(id: string): Promise<void> {
  return oneAfterAnother(async () => {
    // What a paired device has set goes through its own accounts.
    const own = schedulerMirrorRead20().filter(({ extra, isOthers }) => !isOthers && serviceIn(extra) === id)
    const refused = own.filter((entry) => !isPaused(entry) && isRefused(entry))
    const outcomes = await Promise.all(
      refused.map(async (entry) => ({ entry, ...(await schedulerPatch20(idOf(entry), { enabled: false })) })),
    )
    // What was written while nobody was to be answered stays unanswered.
    const stopped = outcomes.flatMap(({ entry, ok }) => (ok && !watchIn(entry).reply ? [idOf(entry)] : []))
    const before = connectorRecord(id)?.bgPaused ?? []
    if (stopped.length > 0) changeConnector(id, { bgPaused: [...new Set([...before, ...stopped])] })
    if (outcomes.some(({ ok }) => !ok)) tellUnstopped(id)
    if (connBgSyncAllowed74(id)) await resumeJobs(id)
  })
}

const watchIn = ({ extra }: Pick<Reminder, 'extra'>) => recordOf(extra?.watch)

function isRefused(entry: Pick<Reminder, 'extra'>): boolean {
  const { op, reply } = watchIn(entry)
  const service = textOf(watchIn(entry).service)
  const ops = [textOf(op ?? entry.extra?.op), ...(reply && isInbox(service) ? [inboxes[service].send] : [])]
  const record = connectorRecord(serviceIn(entry.extra))
  return ops.some((op) => {
    const spec = moduleWith(service, op)?.opSpec(service, op)
    return spec && permissionValue(record, spec.perm) === 'deny'
  })
}

async function resumeJobs(id: string): Promise<void> {
  const paused = connectorRecord(id)?.bgPaused ?? []
  if (paused.length === 0) return
  const { ok, tasks } = await schedulerList20()
  // Some may have been deleted meanwhile.
  const known = ok ? paused.filter((task) => tasks.some((row) => row.id === task)) : paused
  const resumed = await Promise.all(
    known.map(async (task) => {
      const entry = reminderNamed(task)
      return !(entry && isRefused(entry)) && (await schedulerPatch20(task, { enabled: true })).ok
    }),
  )
  const left = known.filter((_, place) => !resumed[place])
  changeConnector(id, { bgPaused: left.length > 0 ? left : undefined })
}

/** The tile of the service that a watch reads, or to which something is sent later. */
function serviceIn(extra: unknown): string {
  const { service, watch } = recordOf(extra)
  const named = String(service ?? recordOf(watch).service ?? '')
  return serviceTile112(named) || named
}
