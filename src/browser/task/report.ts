import { forgetPages } from '#browser/task/ask-goals'
import type { AskModel } from '#browser/task/checklist'
import { boasts, findingsOf, isBorneOut, lvComposeAnswer15, lvRelayAnswer36, whyNotDone } from '#browser/task/findings'
import { lvLine5 } from '#browser/task/narration'
import { type BrowserTask, chatOf, lvTaskSave5 } from '#browser/task/record'
import { replyOf, type Told } from '#browser/task/report-words'
import { lvSiteRecord145 } from '#browser/task/site-records'
import { lvTaskRecord78 } from '#browser/task-list'
import { messageKey } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import { markChatNew76 } from '#chats/unseen'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { browserResult } from '#rules/pages/page-view'
import { verifiedRecord106 } from '#tools/search/verified-pages'

const ends: Partial<Record<NonNullable<BrowserTask['status']>, 'done' | 'partly' | 'failed'>> = {
  completed: 'done',
  partly: 'partly',
  failed: 'failed',
}

const composing = { ms: 25_000, least: 6 }

const askModel: AskModel = async (prompt, system) =>
  late.auxCall79?.(prompt, system, composing.ms, composing.least, 'browser-answer')

/** Tells in the chat what came of a task: once, and never more than a page has proved. */
export async function lvReportResult14(message: Message, ask: AskModel = askModel): Promise<void> {
  const task = message.lvTask
  if (!task?.status || !ends[task.status] || task.resultPosted14) return
  task.resultPosted14 = true
  // A model may take its time with the words, and the page be left meanwhile.
  task.isReporting = true
  lvTaskSave5(message)
  const generation = task.gen32
  lower(message, task)
  const told = task.status === 'failed' ? { found: [] } : await toldOf(task, ask)
  // Run anew meanwhile: that run tells how it ends.
  if (task.gen32 !== generation && !task.ended) return
  const content = replyOf(task, told)
  delete task.isReporting
  if (task.status !== 'failed') task.result20 = resultOf(task, told, content)
  const status = ends[task.status]!
  forgetPages(task)
  if (task.liveCheck106 && status === 'done' && task.finalSnapUrl21 && !chatOf(message)?.ephemeral)
    verifiedRecord106(task.finalSnapUrl21, task.instruction ?? '')
  const { url, jobId107, displayTitle107, instruction } = task
  const title = displayTitle107 || instruction
  const entry = { id: messageKey(message), url, jobId107, displayTitle107, title, status, finishedAt: Date.now() }
  guard('Listing a task of the browser', () => lvTaskRecord78(entry), undefined)
  const chat = chatOf(message)
  if (!chat) return
  if (status !== 'done') delete chat.attentionSeen172
  if (!chat.ephemeral) lvSiteRecord145(task.host ?? '', task.engine ?? '', task.status)
  lvTaskSave5(message)
  await postAssistant20(chat, content)
  if (chat.id !== state.currentChatId) markChatNew76(chat.id)
}

/** The last page may not bear out what the steps seemed to prove. */
function lower(message: Message, task: BrowserTask): void {
  const why = task.status === 'completed' ? whyNotDone(task) : ''
  if (!why) return
  Object.assign(task, { status: 'partly', failReason: why, invalidCompletionReason14: why })
  lvLine5(message, `Partially complete — ${why}`)
}

async function toldOf(task: BrowserTask, ask: AskModel): Promise<Told> {
  const found = findingsOf(task)
  const { answer = '', finalSnapText21 = '', found14 = [], status } = task
  const relayed = status === 'completed' && found.length > 0 ? lvRelayAnswer36(task) : ''
  if (relayed) return { found, answer: relayed }
  // Whoever planned the last step has read the page already: nobody has to wait for another call.
  const read = [finalSnapText21, ...found14]
  if (status === 'completed' && answer && isBorneOut(answer, read) && !boasts(answer, read, task))
    return { found, answer, isComplete: true }
  return { found, answer: found.length > 0 ? await lvComposeAnswer15(task, found, ask) : null }
}

function resultOf(task: BrowserTask, { found }: Told, content: string): BrowserTask['result20'] {
  const isDone = task.status === 'completed'
  const { screenshot: _, ...result } = browserResult({
    url: task.finalSnapUrl21 || task.url,
    status: isDone ? 'success' : 'partial',
    summary: found[0] ?? content,
    content: found.join('\n'),
    verified: isDone,
    verification: isDone ? '' : task.invalidCompletionReason14 || 'the task did not complete',
  })
  return result
}
