import { browserSays } from '#browser/says'
import type { BrowserTask } from '#chats/browser-cards'
import { taskWords } from '#chats/says'
import { begunLarge } from '#rules/text'

/** A line of a task's card in the language of its order. What pages and users say stays as it is. */
export function taskLine(task: BrowserTask, line: string): string {
  const shown = browserSays(task).retell('line', line)
  return shown === line ? taskWords(task, line) : shown
}

/** Why a task has ended, without the words that say that it has. */
export function reasonIn(task: BrowserTask, line: string): string {
  const [, why] = /^Couldn't (?:finish|go on|start): (.+)/.exec(line) ?? []
  return why ? begunLarge(browserSays(task).retell('line.trouble', why)) : taskLine(task, line)
}
