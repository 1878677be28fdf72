import { permissionValue } from '#connectors/gate'
import { connFind76 } from '#connectors/lookup'
import { legsOfTile, serviceTile112 } from '#connectors/modules'
import { changeConnector, connectorRecord } from '#connectors/records'
import { notify20 } from '#kit/notices'
import { inLine } from '#rules/in-line'
import { recordOf } from '#rules/record'
import { schedulerList20, schedulerPatch20, schedulerTask } from '#schedule/client'
import { idOf, schedulerMirrorRead20 } from '#schedule/mirror'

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

/** Whoever turns off that something is sent there also means what goes out by itself. */
export async function stopRefusedReplies(id: string): Promise<void> {
  const writes = legsOfTile(id).flatMap(({ module, service }) => Object.values(module.LEGS[service]!.ops))
  const isRefused = writes.some(
    ([, permission]) => sends.test(permission) && permissionValue(connectorRecord(id), permission) === 'deny',
  )
  const replies = (isRefused ? schedulerMirrorRead20() : []).filter(({ extra }) => {
    const watch = recordOf(extra?.watch)
    return watch.reply && watch.service === id
  })
  const stopped = await Promise.all(replies.map((reply) => schedulerPatch20(idOf(reply), { enabled: false })))
  if (stopped.some(({ ok }) => !ok)) tellUnstopped(id)
}

const sends = /^Send .*(?:mail|messages)$/

async function resumeJobs(id: string): Promise<void> {
  const paused = connectorRecord(id)?.bgPaused ?? []
  if (paused.length === 0) return
  const { ok, tasks } = await schedulerList20()
  // Some may have been deleted meanwhile.
  const known = ok ? paused.filter((task) => tasks.some((row) => row.id === task)) : paused
  const results = await Promise.all(known.map((task) => schedulerPatch20(task, { enabled: true })))
  const left = known.filter((_, place) => !results[place]!.ok)
  changeConnector(id, { bgPaused: left.length > 0 ? left : undefined })
}

/** The tile of the service that a watch reads, or to which something is sent later. */
function serviceIn(extra: unknown): string {
  const { service, watch } = recordOf(extra)
  const named = String(service ?? recordOf(watch).service ?? '')
  return serviceTile112(named) || named
}
