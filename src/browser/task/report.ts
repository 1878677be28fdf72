import { type BrowserTask, chatOf, lvTaskSave5 } from '#browser/task/record'
import { lvTaskRecord78 } from '#browser/task-list'
import { messageKey } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import { markChatNew76 } from '#chats/unseen'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { lvScrub14 } from '#rules/engine-names'
import { browserResult } from '#rules/page-view'
import { oneLine } from '#rules/text'

/** Tells in the chat what came of a task: once, and never more than a page has proved. */
export async function lvReportResult14(message: Message): Promise<void> {
  const task = message.lvTask
  const chat = chatOf(message)
  const status = task?.status && ends[task.status]
  if (!task || !status || task.resultPosted14) return
  task.resultPosted14 = true
  const content = replyOf(task)
  if (task.status !== 'failed') task.result20 = resultOf(task, content)
  tidy(task)
  const { url, jobId107, displayTitle107: title } = task
  lvTaskRecord78({
    id: messageKey(message),
    url,
    jobId107,
    displayTitle107: title,
    title,
    status,
    finishedAt: Date.now(),
  })
  if (!chat) return
  if (task.status !== 'completed') delete chat.attentionSeen172
  lvTaskSave5(message)
  await postAssistant20(chat, content)
  if (chat.id !== state.currentChatId) markChatNew76(chat.id)
}

const ends: Partial<Record<NonNullable<BrowserTask['status']>, 'done' | 'partly' | 'failed'>> = {
  completed: 'done',
  partly: 'partly',
  failed: 'failed',
}

export function replyOf(task: BrowserTask): string {
  const { status, instruction = '', host, found14 = [], answer, goals = [], lines = [] } = task
  const said = `"${instruction}"`
  const findings = found14.slice(-3).map((line) => `- ${line}`)
  const told = answer || findings.join('\n')
  const address = (task.finalSnapUrl21 || task.url || host || 'the page').replace(/^https?:\/\//, '').replace(/\/$/, '')
  if (status === 'completed') {
    if (!told) return `Done — I verified the requested result on ${address}. The Browser card above has the full trail.`
    return `${told}\n\n(Source: ${host || 'the page'}, via the browser - the card above keeps the full trail.)`
  }
  const open = goals.filter(({ state }) => state !== 'done').map(({ desc }) => desc)
  const why = task.invalidCompletionReason14 || open.join('; ') || 'the final steps'
  if (status === 'partly' && findings.length > 0) {
    const intro = `Partially complete — I could not verify the whole task for ${said}, but here is the evidence I found:`
    return [intro, findings.join('\n'), `Not confirmed: ${why}`, 'The Browser card above shows the task trail.'].join(
      '\n\n',
    )
  }
  if (status === 'partly') {
    const done = goals.filter(({ state }) => state === 'done').map(({ desc }) => desc)
    return `Partially complete — I could not finish everything for ${said}. Done: ${done.join(', ') || 'nothing I could verify'}. Not confirmed: ${why.replace(/\.$/, '')}. The browser card above shows exactly where it stopped.`
  }
  const reason = lines.findLast((line) => /couldn|failed|stuck|not answering|busy|stopped unexpectedly/i.test(line))
  const parts = [`I couldn't finish ${said}.`, reason && lvScrub14(oneLine(reason)), lvNextStep145(task)]
  return parts.filter(Boolean).join(' ')
}

/** What the user can do after a failure. */
export function lvNextStep145({ failReason }: BrowserTask): string {
  const why = failReason ?? ''
  if (why === 'blocked') return "Try a different address, or ask me to open the site's home page instead."
  if (/budget spent/i.test(why)) return 'The browser budget resets at 03:00 — say "try again" after then.'
  if (why === 'no session' || why === 'crashed') return 'Say "try again" and I\'ll open a fresh browser.'
  return 'Say "try again" to retry, or tell me what to do differently.'
}

function resultOf(task: BrowserTask, summary: string): BrowserTask['result20'] {
  const { screenshot: _, ...result } = browserResult({
    url: task.finalSnapUrl21 || task.url,
    status: task.status === 'completed' ? 'success' : 'partial',
    summary: task.found14?.at(-1) ?? summary,
    content: (task.found14 ?? []).join('\n'),
    verified: task.status === 'completed',
    verification: task.status === 'completed' ? '' : task.invalidCompletionReason14 || 'the task did not complete',
  })
  return result
}

const longestKept = 4000

/** Whole pages are only of use while the task runs. */
function tidy(task: BrowserTask): void {
  delete task.preSubmitText26
  delete task.preTokens28
  task.finalSnapText21 = task.finalSnapText21?.slice(0, longestKept)
}
