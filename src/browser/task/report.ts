/*
 * Reports an ended browser task and files what came of it. The task on the message is marked as
 * reported, its text is composed, and a result is kept on it unless it failed. The task then goes
 * into the history, and if its chat still exists, the site's record is updated, the message is
 * saved and the text is posted.
 */
import { browserSays } from '#browser/says'
import { replyOf } from '#browser/task/reply'
import { lvSiteRecord145 } from '#browser/task/site-records'
import { type BrowserTask, chatOf, lvTaskSave5 } from '#browser/task/task-record'
import { forgetPages } from '#browser/task/what-was-seen'
import { lvTaskRecord78 } from '#browser/task-history'
import { markChatNew76 } from '#chats/lists/unseen'
import { messageKey } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { browserResult } from '#rules/pages/page-view'
import { cut } from '#rules/text'
import { verifiedRecord106 } from '#tools/search/verified-pages'

/**
 * A status that is absent here has not ended, and the report leaves such a task untouched.
 */
const ends: Partial<Record<NonNullable<BrowserTask['status']>, 'done' | 'partly' | 'failed'>> = {
  completed: 'done',
  partly: 'partly',
  failed: 'failed',
}

/** Tells in the chat what came of a task: once, and never more than what was seen. */
export async function lvReportResult14(message: Message): Promise<void> {
  const task = message.lvTask
  if (!task?.status || !ends[task.status] || task.resultPosted14) return
  // Set before anything is awaited, so a second call made while the first is still posting returns
  // at once.
  task.resultPosted14 = true
  const content = replyOf(task)
  if (task.status !== 'failed') task.result20 = resultOf(task, content)
  const status = ends[task.status]!
  forgetPages(task)
  if (task.liveCheck106 && status === 'done' && task.finalSnapUrl21 && !isTemporary(chatOf(message)))
    verifiedRecord106(task.finalSnapUrl21, task.instruction ?? '')
  const { url, jobId107, displayTitle107, instruction } = task
  const title = displayTitle107 || instruction
  const findings = foundBy(task)
    .slice(0, mostFindings)
    .map((line) => cut(line, longestFinding))
  const named = { id: messageKey(message), url, jobId107, displayTitle107, title }
  const entry = { ...named, status, finishedAt: Date.now(), ...(findings.length > 0 && { findings }) }
  guard('Listing a task of the browser', () => lvTaskRecord78(entry), undefined)
  const chat = chatOf(message)
  // The history entry is made above this check, so a task whose chat is gone is still listed.
  if (!chat) return
  if (status !== 'done') delete chat.attentionSeen172
  // Passes the task's own status, because the site's record counts 'completed' and 'failed' and
  // doesn't know 'done'. An empty host records nothing.
  if (!isTemporary(chat)) lvSiteRecord145(task.host ?? '', task.engine ?? '', task.status)
  task.isTold = true
  lvTaskSave5(message)
  await postAssistant20(chat, content, {
    details: { title: browserSays(task)('report.steps'), text: '' },
    ofTask: messageKey(message),
    // Its planner has read the pages, and so each link shows where it leads.
    tellsKept: true,
    // The page was read already.
    previewChecked159: true,
  })
  // Compared after the post, so it goes by the chat that is open by then.
  if (chat.id !== state.currentChatId) markChatNew76(chat.id)
}

const mostFindings = 3
const longestFinding = 300

/**
 * What was sent stands in only where nothing was found.
 */
const foundBy = ({ found14 = [], sent = [] }: BrowserTask): string[] =>
  found14.length > 0 ? found14 : sent.flatMap(({ shows = [] }) => shows)

function resultOf(task: BrowserTask, content: string): BrowserTask['result20'] {
  const isDone = task.status === 'completed'
  const { answer } = task
  const found = foundBy(task)
  // The screenshot is taken out, so it isn't kept with the task. The summary is the answer, else
  // the first finding, else the text of the chat.
  const { screenshot: _, ...result } = browserResult({
    url: task.finalSnapUrl21 || task.url,
    status: isDone ? 'success' : 'partial',
    summary: answer || (found[0] ?? content),
    content: found.join('\n'),
    verified: isDone,
    verification: isDone ? '' : task.invalidCompletionReason14 || 'the task did not complete',
  })
  return result
}
