import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { tellingOf } from '#rules/language/languages'
import { inQuotes } from '#rules/text'
import { runOnRelay } from '#schedule/ask-relay'
import { postDelivery149 } from '#schedule/post-into-chat'
import { idOf, isWork, type Reminder, reminderNamed } from '#schedule/reminders-here'
import { sayAsTask } from '#schedule/routine-turn'
import { scheduleSays } from '#schedule/says'
import { recordRun105 } from '#settings/status/records'

interface RunNow {
  ok: boolean
  error: string
  /** What came of it, when that is known already. */
  found?: string
}

/** Runs what a task says as a turn of its chat, or of the open one. */
export async function schedulerRunNow20(id: string): Promise<RunNow> {
  const task = reminderNamed(id)
  const text = (task?.text || task?.name || '').trim()
  if (!task || !text) return { ok: false, error: 'That task has nothing to run.' }
  if (task.kind === 'watch') return lookNow(task)
  if (task.kind === 'publish')
    return { ok: false, error: 'That goes out at its time. To have it out now, ask for it in a chat.' }
  const chatId = task.chatId || state.currentChatId
  // A chat that nobody has opened may still have to be read.
  if (chatId) await wholeChat(chatId)
  const chat = chatId ? state.chats[chatId] : undefined
  if (chat && !isWork(task)) return remindNow(task, text, chat)
  const start = () => Boolean(chat && sayAsTask(text, chat, idOf(task)))
  const isRunning = guard('Running a task now', start, false)
  const run = isRunning ? { outcome: 'ran', found: 'run on demand' } : { outcome: 'failed', found: 'could not start' }
  recordRun105(state.runs105, { taskId: idOf(task), ...run })
  save()
  return isRunning ? { ok: true, error: '' } : { ok: false, error: 'That task could not start just now.' }
}

/** What is to be told is no order: "Add milk to the list" reminds, and adds nothing. It comes at its time all the same. */
async function remindNow(task: Reminder, text: string, chat: Chat): Promise<RunNow> {
  const telling = tellingOf(text, chat.messages)
  await readyToSay(telling)
  const body = scheduleSays(telling)('isDue', { text, when: false })
  if (!(await postDelivery149(chat, { title: 'Reminder', body })))
    return { ok: false, error: 'That task could not start just now.' }
  recordRun105(state.runs105, { taskId: idOf(task), outcome: 'delivered', found: 'run on demand' })
  save(chat)
  return { ok: true, error: '', found: `The reminder stands in ${inQuotes(chat.title || 'New chat')}.` }
}

/** The server looks at the page, and what is new there is told as always. */
async function lookNow({ workerId, text }: Reminder): Promise<RunNow> {
  const hasNews = workerId ? await runOnRelay(workerId) : null
  if (hasNews === null) return { ok: false, error: 'The server could not look at the page just now.' }
  if (!hasNews) return { ok: true, error: '', found: `I have looked, and there is nothing new: ${text}.` }
  void late.schedulerPoll20?.(openChat())
  return { ok: true, error: '', found: 'I have looked, and there is something new.' }
}
