import { schedulerDelete20, schedulerList20, schedulerPatch20, schedulerTask } from '#schedule/ask-relay'
import { forgetVersion } from '#schedule/relay-version'
import { bringUpToDate } from '#schedule/reminders'
import { isPaused, type Reminder, schedulerMirrorRead20 } from '#schedule/reminders-here'

/**
 * The relay may begin again with an old copy of its data. Its list then says what was so once, and this device knows
 * better: what was deleted here since would come back, and what was moved would come at its former time.
 */
/** False when the relay could not be told all of it. */
export async function bringForward(): Promise<boolean> {
  const { ok, tasks } = await schedulerList20()
  const copies = schedulerMirrorRead20()
  let isAll = ok
  for (const { id, localId, isOwn } of tasks) {
    const copy =
      copies.find(({ workerId }) => workerId === id) ?? copies.find((one) => localId && one.localId === localId)
    // Some are the work of the relay alone, or those of another device.
    if (!copy && !(isOwn && localId)) continue
    const isOver = !copy || copy.done || copy.delivered
    isAll = (isOver ? (await schedulerDelete20(id)).ok : await changeThere(id, copy)) && isAll
  }
  if (isAll) forgetVersion()
  return isAll
}

async function changeThere(id: string, copy: Reminder): Promise<boolean> {
  const task = await schedulerTask(id)
  if (!task) return false
  const isResumed = !task.enabled && !isPaused(copy)
  return (
    (await bringUpToDate(task, copy.localId)).ok && (!isResumed || (await schedulerPatch20(id, { enabled: true })).ok)
  )
}
