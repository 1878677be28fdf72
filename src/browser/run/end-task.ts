import { stopInOwnChrome } from '#browser/chrome/mode'
import { lvPaintStatus13 } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { lvUnlockLiveSession40 } from '#browser/run/input'
import { goOnWith } from '#browser/run/stages'
import { enterLatest, isAtWork } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { leftBy } from '#browser/task/reply'
import { lvReportResult14 } from '#browser/task/report'
import { lvRt5 } from '#browser/task/runs'
import { runTask } from '#browser/task/start'
import { chatOf, handTo, invalidateLiveviewTask20, lvStatusFinish30, lvTaskSave5 } from '#browser/task/task-record'
import { allTaken, forgetPages } from '#browser/task/what-was-seen'
import { lvTaskRecord78 } from '#browser/task-list'
import { cancelPendingAsks74 } from '#chats/ask-once'
import { messageKey, vexoChatOfMsg70 } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'

/** Ends a task together with its page. A second time changes nothing. */
export function lvEndTask13(message: Message, reason?: 'stop'): void {
  const task = message.lvTask
  if (!task || task.ended) return
  const wasAtWork = isAtWork(task)
  const chatId = vexoChatOfMsg70(message)
  const chat = chatOf(message)
  const left = wasAtWork ? leftBy(task) : ''
  invalidateLiveviewTask20(message)
  // Its question would otherwise wait for an answer that nobody hears.
  if (wasAtWork && chatId) cancelPendingAsks74(chatId, messageKey(message))
  lvStatusFinish30(task)
  if (wasAtWork) lvTaskRecord78({ id: messageKey(message), status: 'interrupted', finishedAt: Date.now() })
  const stopped = task.mcMode19 ? 'Stopped — the browser stays open so you can take control.' : 'Stopped.'
  if (task.mcMode19)
    void guard('Stopping in the user’s Chrome', () => stopInOwnChrome(task, reason !== 'stop'), undefined)
  const closed = task.mcMode19 ? 'The tab in your Chrome is yours alone again.' : 'Browser closed.'
  lvLine5(message, reason === 'stop' && wasAtWork ? stopped : closed)
  if (chat && left) void postAssistant20(chat, left, { ofTask: messageKey(message) })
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
    'answer',
    'doubtful',
    'completedUrls170',
  ] as const),
  ...(['finalSnapText21', 'finalSnapUrl21', 'navVerified20', 'invalidCompletionReason14'] as const),
  ...(['isSaidDone', 'isConfirmed', 'isCut', 'came', 'hasSaidMore'] as const),
]

/** The user takes the page, or gives it back: the task waits meanwhile, and then reads it anew. */
export function lvToggleDrive5(): void {
  const message = lv102.taskMsg
  const run = message && lvRt5.get(message)
  if (message && run && isAtWork(message.lvTask)) {
    if (run.owner !== 'user') {
      lvUnlockLiveSession40()
      handTo(run, 'user')
      lvLine5(
        message,
        "You've taken control of the browser — I'll wait while you work. Press Done when you're finished.",
      )
    } else goOnWith(message)
  }
  lvPaintStatus13()
}

/** "I've done it — continue". */
export function continueTask(message: Message): void {
  if (!goOnWith(message) && isAtWork(message.lvTask)) runTask(message)
}

/** After a reload: what was under way goes on where it was. */
export function goOnAfterReload(chats: readonly Chat[] = Object.values(state.chats)): void {
  for (const chat of chats) {
    const left = chat.messages.filter(({ lvTask }) => isAtWork(lvTask))
    if (left.length === 0 || left.some((message) => lvRt5.has(message))) continue
    // Nobody hears the answers to their questions any more: they ask again.
    for (const { confirm74: card } of chat.messages) if (card?.kind?.startsWith('browser-')) card.resolved ||= 'expired'
    for (const message of left) {
      const { status, sessionId } = message.lvTask!
      // Its question still stands there: were it asked anew, an answer that is written meanwhile would be lost.
      if (status === 'needs-you' && message.ask76?.done === false && sessionId) enterLatest(message, chat.id)
      // One that had no page yet has nothing to go on with.
      else if (sessionId) {
        lvLine5(message, 'Going on after the page was loaded anew.')
        runTask(message)
      } else void guard('Ending a task in the browser', () => endAfterReload(message), undefined)
    }
  }
}

async function endAfterReload(message: Message): Promise<void> {
  Object.assign(message.lvTask!, { status: 'failed', failReason: 'no session' })
  lvLine5(
    message,
    "I couldn't pick this browser task back up — the browser never opened. Send a new instruction to start over.",
  )
  await lvReportResult14(message)
  invalidateLiveviewTask20(message)
  lvTaskSave5(message)
}
