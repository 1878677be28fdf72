import { guard } from '#core/guard'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { runOnRelay } from '#schedule/ask-relay'
import { idOf, type Reminder, reminderNamed } from '#schedule/reminders-here'
import { sayAsTask } from '#schedule/routine-turn'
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
  const start = () => Boolean(chat && sayAsTask(text, chat, idOf(task)))
  const isRunning = guard('Running a task now', start, false)
  const run = isRunning ? { outcome: 'ran', found: 'run on demand' } : { outcome: 'failed', found: 'could not start' }
  recordRun105(state.runs105, { taskId: idOf(task), ...run })
  save()
  return isRunning ? { ok: true, error: '' } : { ok: false, error: 'That task could not start just now.' }
}

/** The server looks at the page, and what is new there is told as always. */
async function lookNow({ workerId, text }: Reminder): Promise<RunNow> {
  const hasNews = workerId ? await runOnRelay(workerId) : null
  if (hasNews === null) return { ok: false, error: 'The server could not look at the page just now.' }
  if (!hasNews) return { ok: true, error: '', found: `I have looked, and there is nothing new: ${text}.` }
  void late.schedulerPoll20?.(openChat())
  return { ok: true, error: '', found: 'I have looked, and there is something new.' }
}
