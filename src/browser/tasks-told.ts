/*
 * Answers in Markdown what the assistant is doing or has done in the browser. `tellTasks` joins
 * the running tasks with the latest ended ones, and `tellWaiting` names only those that need the
 * user. Both take running tasks from `tasksAtWork` and word each with `rowOf`, while ended ones
 * come from the history through `pastRow`.
 */
import { browserSays } from '#browser/says'
import { tasksAtWork } from '#browser/task/latest'
import { taskLine } from '#browser/task/line-words'
import { keptTasks, lvTasksLoad78, type TaskEntry } from '#browser/task-history'
import { messageKey, vexoChatOfMsg70 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { isOfTemporary, isTemporary } from '#core/temporary'
import { momentOf } from '#core/when'
import { literal } from '#rules/language/literal'

const most = { before: 5, waiting: 3 }

/** "Show me my browser tasks" */
export function tellTasks(chat: Chat, said: string): string {
  const words = browserSays(said)
  const isKept = !isTemporary(chat)
  // A kept chat doesn't mention what runs for a temporary one; a temporary chat lists everything
  // that runs.
  const running = tasksAtWork().filter((message) => !(isKept && isOfTemporary(vexoChatOfMsg70(message))))
  const isOver = ({ id, status }: TaskEntry) => status !== 'working' && !running.some((one) => messageKey(one) === id)
  // Filtered before it is cut, so that running entries don't use up the five places.
  const before = (isKept ? keptTasks() : lvTasksLoad78()).filter(isOver).slice(0, most.before)
  const parts = [
    running.length > 0 && [words('tasks.now'), ...running.map((message) => rowOf(message, said, chat))],
    before.length > 0 && [
      running.length > 0 ? words('tasks.before') : '',
      ...before.map((entry) => pastRow(entry, said)),
    ],
  ]
  // A part without tasks is `false` and vanishes here, and so does the blank heading when nothing
  // runs.
  const told = parts.flatMap((part) => (part ? part.filter(Boolean).join('\n') : []))
  return told.join('\n\n') || words('tasks.none')
}

/** Where no more pages can be opened: those that the user can do something about. Empty without any. */
export function tellWaiting(chat: Chat, said: string): string {
  const waiting = tasksAtWork().filter(({ lvTask }) => lvTask?.status === 'needs-you')
  if (waiting.length === 0) return ''
  const rows = waiting.slice(0, most.waiting).map((message) => rowOf(message, said, chat))
  return [browserSays(said)('tasks.waiting'), ...rows].join('\n')
}

function rowOf(message: Message, said: string, chat: Chat): string {
  const { displayTitle107: title = '', status } = message.lvTask!
  const itsChat = state.chats[vexoChatOfMsg70(message) ?? '']
  // A task whose chat can't be found counts as being here, since there is no title to point to.
  const isHere = !itsChat || itsChat === chat
  const where = isHere ? '' : browserSays(said)('tasks.there', { chat: literal(itsChat.title) })
  return row(title, say(said, status === 'needs-you' ? 'Waiting for you' : 'Working…'), where)
}

const ends: Partial<Record<NonNullable<TaskEntry['status']>, string>> = {
  done: 'Completed',
  partly: 'Partly done',
  failed: 'Couldn’t finish',
  interrupted: 'Stopped.',
}

function pastRow({ displayTitle107, title = '', status, finishedAt }: TaskEntry, said: string): string {
  // The full stop goes because a time may follow: “Stopped.” becomes “**Stopped**, ” and then the
  // moment.
  const end = say(said, (status && ends[status]) || '').replace(/[.。]$/, '')
  return row(displayTitle107 || title, end, finishedAt ? momentOf(finishedAt, said) : '')
}

/** Nobody has to press an address here. */
const row = (title: string, state: string, more: string) =>
  `- ${literal(title.replace(/https?:\/\//g, ''))}: ${[`**${state}**`, more].filter(Boolean).join(', ')}`
const say = (said: string, english: string) => taskLine({ instruction: said }, english)
