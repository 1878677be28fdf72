import { isForUser } from '#browser/errands'
import { lvLine5 } from '#browser/task/narration'
import { lvTaskSave5, type TaskGoal } from '#browser/task/task-record'
import type { BrowserTask } from '#chats/browser-cards'
import { withoutPasted } from '#chats/others-words'
import { broughtIn } from '#chats/writing/composer'
import { withoutSecrets } from '#chats/writing/secrets.soon'
import type { Message } from '#core/records'
import { cut, oneLine } from '#rules/text'

const most = { instructions: 10, characters: 500, note: 2000, line: 120, goal: 90 }

/** Tells a task that is under way what else the user wants. Its next step hears of it; the one that runs is not disturbed. */
export function lvFeedInstruction145(message: Message, said: string): boolean {
  const task = message.lvTask
  // A letter that was pasted beside a question wants nothing of the task.
  const own = withoutPasted({ content: said, pasted: broughtIn(said) }) || said
  const text = withoutSecrets(own.trim())
  if (!task || !text) return false
  addInstruction(task, text)
  if (isForUser(text)) task.isForUser = true
  // Otherwise the task could end without it, all of its first goals being done.
  if (task.goals?.length) task.goals = [...task.goals, goalFor(text)]
  lvLine5(message, `New instruction: ${cut(oneLine(text), most.line)}`)
  lvTaskSave5(message)
  return true
}

export function goalFor(text: string): TaskGoal {
  return { desc: cut(oneLine(text), most.goal), check: { type: 'none' }, state: 'pending' }
}

/** For the next plan, and without a goal of its own. */
export function addInstruction(task: BrowserTask, said: string): void {
  const text = withoutSecrets(said)
  const news = { text: cut(text, most.characters), at: Date.now() }
  task.instructions145 = [...(task.instructions145 ?? []), news].slice(-most.instructions)
  task.userNote77 = [task.userNote77, text].filter(Boolean).join('\n').slice(-most.note)
}

/**
 * What the user has said since the task began, for the next plan. All of it is told each time, since a planner remembers
 * nothing; what none has read yet is marked.
 */
export function takeInstructions(task: BrowserTask): string {
  const { instructions145 = [], userNote77 = '' } = task
  delete task.userNote77
  if (instructions145.length === 0) return ''
  const lines = instructions145.map(({ text }) => `- ${oneLine(text)}`)
  const news = userNote77 && `\nNew since the last step:\n${userNote77}`
  return `What the user has added since, which counts more than the first words of the task:\n${lines.join('\n')}${news}`
}
