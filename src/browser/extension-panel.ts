import { lvHistoryLoad13, type Visit } from '#browser/history'
import { isAtWork } from '#browser/task/latest'
import { lvTasksLoad78, type TaskEntry } from '#browser/task-history'
import { bw27 } from '#browser/workspace/record'
import { messageKey } from '#chats/message'
import { withBeside } from '#chats/messages/answer-text'
import { keepBrought } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { openChat, state } from '#core/state'
import { syncKey150 } from '#core/sync-key'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { VERSION } from '#rules/version'

type Refused<Word extends string> = { ok: false; error: Word }
type Steered = { ok: true; taskId: string } | Refused<'bad_request' | 'not_found' | 'not_working' | 'failed'>

const most = { messages: 50, characters: 4000 }

/**
 * What the side panel of the browser extension asks of the page: it never reads or presses anything here itself. Each
 * member answers, whatever goes wrong. The panel looks at `version` first.
 */
export const __vexoraPanelApi78 = {
  version: 2,
  appVersion: () => ({ app: VERSION.app, webVersion: VERSION.webVersion, code: 169 }),
  getUserKey: (): string => guard('Telling the side panel the key', syncKey150, ''),
  getCurrentChat() {
    const chat = openChat()
    const seen = chat?.messages.filter(({ hidden71 }) => !hidden71) ?? []
    const messages = seen.slice(-most.messages).map((message) => ({
      role: message.role,
      content: withBeside(cut(textOf(message.content), most.characters), message),
    }))
    return { chatId: chat?.id ?? null, title: chat?.title ?? '', messages }
  },
  /** `pasted` in the options names the passages that were pasted into the panel. */
  submitText: (text: string, options?: unknown): Promise<object> => late.sendPanelText78(textOf(text), options),
  /** The same options. */
  sendToTask(jobId: string, text: string, options?: unknown): Steered {
    const tell = () => {
      keepBrought(pastedIn(options) ?? [])
      return steer(textOf(jobId), textOf(text).trim())
    }
    return guard('Steering a task from the side panel', tell, { ok: false, error: 'failed' })
  },
  getTasks: (): TaskEntry[] => guard('Listing the tasks of the browser', lvTasksLoad78, []),
  getHistory(): Visit[] {
    const { items } = bw27.history78
    return items.length > 0 ? items : guard('Listing the pages that were open', lvHistoryLoad13, [])
  },
  /** It ends there, and nothing can be taken up again. */
  pauseTask(): { ok: boolean } {
    void guard(
      'Stopping a task from the side panel',
      async () => (await import('#browser/live/open-page')).lvStopTask13(),
      undefined,
    )
    return { ok: true }
  },
  resumeTask(): { ok: boolean } {
    const resume = () => {
      late.resumeLongJobs45()
      return { ok: true }
    }
    return guard('Resuming jobs from the side panel', resume, { ok: false })
  },
}

/** Undefined for panels that don't tell. */
export function pastedIn(options: unknown): string[] | undefined {
  const { pasted } = recordOf(options)
  return Array.isArray(pasted) ? pasted.flatMap((one) => textOf(one).trim() || []) : undefined
}

function steer(jobId: string, text: string): Steered {
  if (!jobId || !text) return { ok: false, error: 'bad_request' }
  const chats = Object.values(state.chats)
  const inOrder = [...chats.filter(({ id }) => id === state.currentChatId), ...chats]
  const isMeant = ({ lvTask }: Message) => lvTask?.jobId107 === jobId
  const message = inOrder.map(({ messages }) => messages.findLast(isMeant)).find(Boolean)
  if (!message) return { ok: false, error: 'not_found' }
  // One that waits for the user has a question, which comes first.
  if (!isAtWork(message.lvTask) || message.lvTask.status !== 'working') return { ok: false, error: 'not_working' }
  const feed = async () => (await import('#browser/task/further-wishes')).lvFeedInstruction145(message, text)
  void guard('Steering a task', feed, false)
  return { ok: true, taskId: messageKey(message) }
}
