import { textOf } from '#rules/text'
import { inQuietHours } from '#rules/time/schedule'
import type { Capability } from '../ground'
import type { FiredTask } from '../work/task-rows'

const minute = 60_000
/** An open page tells it at once, or when it next asks what is due. */
const forThePage = 4000
const forOtherPages = 65_000
/** Somebody who looks at the answer needs no notification of it. */
const forResults = 20_000

/** What reaches a closed app: reminders, and the answers to what was asked in the background. */
export const pushNews: Capability = (_, { pushes, schedule, jobs }) => {
  schedule.whenFired((task) => {
    const { id, kind, firedAt, text, name, untold: result, extra } = task
    // After a long time without service the app itself tells what was missed.
    if (Date.now() - firedAt > 60 * minute) return
    const ofResult = kind === 'watch' ? 'watched' : 'success'
    const what = result ? ofResult : kind === 'task' ? 'routine' : 'reminder'
    const isOfFile = extra.isOfFile === true
    const news = { what, text: result || text || name, chatId: textOf(extra.chatId), isOfFile } as const
    const patience = schedule.isWatched(task) ? forOtherPages : forThePage
    pushes.announce({ about: `task ${id} ${firedAt}`, news, at: afterQuiet(task, patience) }, pushes.devicesOf(task))
  })
  pushes.isWanted('task', ([, id = '', firedAt]) => schedule.isUntold({ id, firedAt: Number(firedAt) }))
  pushes.whenShown(([kind, id = '', firedAt]) => {
    if (kind === 'task') schedule.shown({ id, firedAt: Number(firedAt) })
  })

  jobs.whenOver(({ id, type, install, user, status, result, payload }) => {
    // Who has asked a node for an answer sits before the page, as a rule.
    const own = pushes.devicesOf({ install, user }).filter((device) => device.install === install)
    const what = status === 'failed' ? 'failure' : result.trim() ? 'success' : 'empty'
    const text = textOf(payload.prompt || payload.question) || result
    const news = { what, text, chatId: textOf(payload.chatId) } as const
    if (type !== 'turn') pushes.announce({ about: `job ${id}`, news, at: Date.now() + forResults }, own)
  })
}

/** The end of the quiet hours that the user has set for it. */
function afterQuiet({ extra, tz }: FiredTask, patience: number): number {
  const [start = '', end = ''] = textOf(extra.quietHours).split('-')
  let at = Date.now() + patience
  for (let steps = 0; steps < 24 * 12 && start && end && inQuietHours(at, { start, end }, tz); steps += 1) {
    at += 5 * minute
  }
  return at
}
