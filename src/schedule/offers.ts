/*
 * Gathers the schedule's functions in one object and hands it to `offer`, so that other code
 * reaches them through `#core/late` without importing their modules. What is needed at once, such
 * as the clock and the list of reminders, is imported here. The rest stands behind `onFirstCall`
 * or a dynamic import and is loaded when it is first used. Small checks come before some of these
 * calls, so that a chat with nothing pending loads nothing.
 */
import { addPieces } from '#chats/messages/row-parts'
import { offer, onFirstCall } from '#core/late'
import type { Chat } from '#core/records'
import { html } from '#kit/markup'
import { nowDoes } from '#models/abilities'
import { installCreds } from '#relay/device-secret'
import { setClock, watchTheClock } from '#schedule/clock'
import { isAtNode86, pendingJobs } from '#schedule/pending-jobs'
import { isPaused, passBy, remindersAbove, schedulerMirrorRead20 } from '#schedule/reminders-here'

export type { PendingJob } from '#schedule/pending-jobs'
export type { Reminder as ScheduledTask } from '#schedule/reminders-here'

const nodes = onFirstCall(() => import('#schedule/node-turns'), 'answerAtNode86', 'cancelNodeTurn86')
const jobs = onFirstCall(
  () => import('#schedule/background-jobs'),
  'submitBackgroundJob',
  'restartJob',
  'syncCompletedJobs',
  'markBuildJobDone144',
  'markBrowserJobDone145',
)

const schedule = {
  watchTheClock,
  schedulerMirrorRead20,
  isTaskPaused: isPaused,
  remindersAbove,
  /** Whoever writes in a chat has seen what was told there. Mostly nothing was, so nothing is loaded. */
  async pendingAckDrain20(chat: Chat): Promise<void> {
    passBy(chat.id)
    // Either mark on the chat is enough. Without one, the module is not even loaded.
    if (chat.pendingAcks20 || chat.pendingAck20)
      await (await import('#schedule/seen-reminders')).pendingAckDrain20(chat)
  },
  /** What the relay last said of itself. */
  noteBackgroundJobs(isLive: boolean): void {
    window.__jobsLive132 = isLive
  },
  async cancelNodeTurn86(chatId: string, messageId: string): Promise<void> {
    // Looks among the pending jobs first: a message that no node is answering has nothing to
    // cancel, and `node-turns` stays unloaded.
    if (isAtNode86(chatId, messageId)) await nodes.cancelNodeTurn86(chatId, messageId)
  },
  answerAtNode86: nodes.answerAtNode86,
  VexoJobs20: {
    _readPending: pendingJobs.all,
    installCreds,
    ...jobs,
    // This and `restartJob` have to stand below `...jobs`, or the spread would put the plain ones
    // back in their place. The clock is set only after the job was submitted; if that throws, it
    // stays as it was.
    async submitBackgroundJob(...job: Parameters<typeof jobs.submitBackgroundJob>) {
      const submitted = await jobs.submitBackgroundJob(...job)
      setClock()
      return submitted
    },
    async restartJob(...job: Parameters<typeof jobs.restartJob>) {
      const submitted = await jobs.restartJob(...job)
      setClock()
      return submitted
    },
  },
  ...onFirstCall(() => import('#schedule/tell-what-is-due'), 'schedulerPoll20'),
  ...onFirstCall(() => import('#schedule/devices-told'), 'tellNewDevices', 'tellCodeReplaced'),
  ...onFirstCall(() => import('#schedule/post-into-chat'), 'postDelivery149'),
  ...onFirstCall(() => import('#schedule/run-now'), 'schedulerRunNow20'),
  ...onFirstCall(() => import('#schedule/when-then-rules'), 'runHooks147'),
  ...onFirstCall(
    () => import('#schedule/check-ins'),
    'scheduleGoalCheckin104',
    'scheduleTrackedCheckin104',
    'cancelGoalJobs104',
    'cancelTrackedJobs104',
  ),
  /** With all that was set together with it. */
  async dropReminderSet(localId: string): Promise<void> {
    const { dropTask, taskOfCopy } = await import('#schedule/tasks')
    // Any one copy of a set leads to the whole task. An id that no task belongs to is passed over
    // in silence.
    const task = taskOfCopy(localId)
    if (task) await dropTask(task)
  },
  ...onFirstCall(() => import('#schedule/speak-reminders'), 'speakDeliveryText117'),
  ...onFirstCall(() => import('#schedule/ask-relay'), 'schedulerPatch20', 'schedulerWorkerConfirm20'),
}
/**
 * Taken from the object itself, so a member added above is known to `Offers` without being
 * declared again.
 */
type Schedule = typeof schedule

declare global {
  interface Window {
    /** False for a relay that does nothing while the app is closed. */
    __jobsLive132?: boolean
  }
}

declare module '#core/late' {
  interface Offers extends Schedule {}
}

offer(schedule)
// Nobody has typed it just now.
addPieces({
  'by-itself': ({ role, origin107 }) =>
    role === 'user' && origin107 === 'scheduled' && html`<small class="by-itself">Routine</small>`,
})
nowDoes('reminders')
