import { isInUse } from '#browser/live/session'
import { lvAct102 } from '#browser/run/act'
import { isSaidBy } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { browserSays } from '#browser/says'
import { getSession } from '#browser/sessions'
import { isLive } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { wishIn } from '#browser/task/quotes'
import { quoted } from '#browser/task/reply'
import { lvTaskSave5, type Snapshot } from '#browser/task/task-record'
import { newsSince } from '#browser/task/what-was-seen'
import { sentBy } from '#browser/task/what-was-sent'
import { lvTaskRecord78 } from '#browser/task-history'
import { markChatNew76 } from '#chats/lists/unseen'
import { messageKey } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import { state } from '#core/state'
import { pause } from '#relay/deadline'
import { lvHost102 } from '#rules/pages/browser-address'

/** In milliseconds, one after another. */
const waits = [6000, 12_000]

/**
 * A card is declined and a lock jams when the page has thanked already, and its task is over. So the page of an order is looked at
 * again, and where it takes back what the chat was told, the chat is put right. Only a page that says something new needs a model.
 */
export async function lookAgain(job: Job): Promise<void> {
  const { message, task, chat, run } = job
  const order = sentBy(task).findLast(({ weight, isTaken }) => weight === 'deed' && isTaken)
  if (!order || !run.seen || task.mcMode19) return
  let before = run.seen.page
  for (const wait of waits) {
    await pause(wait)
    const now = await readAgain(job)
    const news = now ? newsSince(run, before, now) : []
    if (!now) return
    before = now
    if (news.length === 0 || !(await isTakenBack(job, news))) continue
    Object.assign(order, { isTaken: false, shows: news })
    Object.assign(task, { status: 'partly', isConfirmed: false })
    const words = browserSays(task)
    const to = lvHost102(now.url)
    lvLine5(message, `Found: ${news.join(' ')}`)
    lvTaskRecord78({ id: messageKey(message), status: 'partly' })
    lvTaskSave5(message)
    await postAssistant20(chat, words('report.changed', { to, words: quoted(news, words) }), {
      ofTask: messageKey(message),
    })
    if (chat.id !== state.currentChatId) markChatNew76(chat.id)
    return
  }
}

/** Null once the page has gone, or somebody else is at work there. */
async function readAgain({ task, message }: Job): Promise<Snapshot | null> {
  const isGone = !isLive(task) || getSession(task.sessionId!)?.state === 'closed'
  if (isGone || isInUse(task.sessionId!, message)) return null
  return (await lvAct102(task, { action: 'snapshot' }).catch(() => null))?.snapshot ?? null
}

const isTakenBack = (job: Job, news: readonly string[]): Promise<boolean> =>
  isSaidBy(
    job,
    news,
    `This says that it has failed, was declined or undone, or isn’t so after all: “${wishIn(job.task)}”`,
  )
