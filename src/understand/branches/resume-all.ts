import { literal } from '#rules/language/literal'
import { oneLine } from '#rules/text'
import { scheduleSays } from '#schedule/says'
import { enableTask, openTasks, type Task } from '#schedule/tasks'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { isSure } from '#understand/branches/which-record'

/**
 * Who comes to a new phone with their backup finds all that works by itself paused, since anybody may have written the file.
 * So they read first what each of them does, to the last word.
 */
export async function resumeAll({ chat, said }: Asked): Promise<Dispatch> {
  const tell = scheduleSays(said)
  const paused = (await openTasks()).tasks.filter(({ isPaused }) => isPaused)
  const count = paused.length
  if (count === 0) return say(chat, tell('nonePaused'))
  const question = tell('resumeAll', { count, titles: paused.map(lineOf).join('\n') })
  if (!(await isSure(chat, 'schedule-resume', question, tell('yesResumeAll'), tell('leavePaused'))))
    return say(chat, tell('stayPaused'))
  for (const task of paused) {
    const changed = await enableTask(task, true)
    if (!changed.ok) return say(chat, tell('notChanged', { title: task.title, why: changed.error }))
  }
  const [{ title }] = paused as [Task]
  return say(chat, count === 1 ? tell('resumed', { title: literal(title) }) : tell('resumedAll', { count }))
}

function lineOf({ title, copy }: Task): string {
  const { text = '' } = copy ?? {}
  return `- ${oneLine(text && text !== title ? `${title}: ${text}` : title)}`
}
