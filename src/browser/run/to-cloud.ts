import { lvEndTask13 } from '#browser/run/end-task'
import { jobInChrome, moveToCloud } from '#browser/run/long-jobs'
import { isAtWork } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { runTask } from '#browser/task/start'
import { forgetPages } from '#browser/task/what-was-seen'
import { allTaken } from '#browser/task/what-was-sent'
import type { Message } from '#core/records'
import { state } from '#core/state'

/** What a chat has last begun in the user's own Chrome goes on in the server's browser. False when all is done there. */
export function goOnInCloud(chatId: string): boolean {
  const job = jobInChrome(chatId)
  const message = state.chats[chatId]?.messages.findLast(
    ({ lvTask: task }) => task?.browserChoice19 === 'mychrome' && task.status !== 'completed',
  )
  if (job && job.createdAt > (message?.lvTask?.startedAt ?? 0)) {
    moveToCloud(job)
    return true
  }
  if (!message) return false
  const task = message.lvTask!
  if (isAtWork(task)) lvEndTask13(message, 'stop')
  task.mcFailed19 = true
  switchToCloud(message)
  return true
}

/** The card offers it where the user's own Chrome could not be had. It begins anew. */
export function switchToCloud(message: Message): void {
  const task = message.lvTask
  if (!task?.mcFailed19) return
  // What was seen there, and sent from there, proves nothing in this one.
  forgetPages(task)
  const takenBefore = allTaken(task)
  for (const name of ofOneBrowser) delete task[name]
  Object.assign(task, {
    ...{ mcFailed19: false, mcMode19: false, mcTabId19: undefined, browserChoice19: 'cloud' },
    ...{ sessionId: null, engine: '', viewUrl: '', ended: false, sessionClosed14: false, endedAt14: undefined },
    ...{
      failReason: null,
      result20: null,
      resultPosted14: false,
      isTold: false,
      canVault: false,
      statusTaskId30: undefined,
    },
    goals: task.goals?.map((goal) => ({ ...goal, state: 'pending' as const })),
    ...(takenBefore.length > 0 && { takenBefore }),
  })
  lvLine5(message, 'Switching to Vexora’s browser — starting over there.')
  runTask(message)
}

const ofOneBrowser = [
  ...([
    'sent',
    'declined',
    'stayed',
    'unclear',
    'filled',
    'found14',
    'finds',
    'answer',
    'doubtful',
    'completedUrls170',
  ] as const),
  ...(['finalSnapText21', 'finalSnapUrl21', 'comesBackTo', 'navVerified20', 'invalidCompletionReason14'] as const),
  ...(['isSaidDone', 'isConfirmed', 'isCut', 'came', 'hasSaidMore', 'given'] as const),
]
