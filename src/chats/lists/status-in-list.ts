import { isAsking } from '#chats/ask-once'
import { isAnswering } from '#core/running'
import '#chats/browser-cards'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import type { PendingJob } from '#schedule/offers'

/** What goes on in a chat, or what went wrong there and nobody has looked at. */
export interface Activity {
  kind: 'review' | 'browsing' | 'working' | 'attention'
  text: string
  /** Says more than there is room for. */
  title?: string
}

let jobs: readonly PendingJob[] = []

/** The jobs are kept on the device, which is read once for a whole list. */
export function readChatPending164(): void {
  jobs = late.VexoJobs20?._readPending() ?? []
}

const buildTroubles: Record<string, string> = {
  error: 'build failed',
  incomplete: 'build incomplete',
  partial: 'build partly done',
  'gate-blocked': 'build blocked',
}

const taskTroubles: Record<string, [short: string, long: string]> = {
  failed: ['browser task failed', 'The browser task failed — open the chat to retry it.'],
  partly: ['browser task partly done', 'The browser task only partly finished — open the chat to see what is missing.'],
}

export function chatActivity164(chat: Chat | null | undefined): Activity | null {
  if (!chat) return null
  const tasks = chat.messages.flatMap(({ lvTask }) => lvTask ?? []).reverse()
  const open = tasks.filter(({ ended, sessionClosed14 }) => !ended && !sessionClosed14)
  const live = open.find(({ status }) => status === 'needs-you' || status === 'working')
  if (live?.status === 'needs-you') return { kind: 'review', text: 'Needs review' }
  if (isAsking(chat.id)) return { kind: 'review', text: 'Needs review' }
  if (live) return { kind: 'browsing', text: 'Browsing…' }

  // What is merely listed there is done by this page, which knows more of it.
  const sent = jobs.filter(({ chatId, jobId, anchor }) => jobId && !anchor && String(chatId) === chat.id)
  const isUnderWay = sent.some(({ status }) => ['queued', 'submitted', 'running'].includes(status))
  if (isBuildingHere(chat) || isAnswering(chat.id) || isUnderWay) return { kind: 'working', text: 'Working…' }
  if (sent.some(({ status }) => status === 'failed' || status === 'expired')) {
    return attention('job failed', 'A job failed or expired — open the chat to retry it.')
  }

  if (chat.buildJob?.cutOff) {
    return attention('build stopped', 'The build stopped when the app was closed — open the chat, and it goes on.')
  }
  if (chat.attentionSeen172) return null
  const cause = buildTroubles[chat.buildJob?.status ?? '']
  if (cause) return attention(cause, `The ${cause} — open the chat to see what happened and retry it.`)
  // What the user has said no to has ended as they wanted.
  const unrefused = tasks.filter(({ declined = [] }) => declined.length === 0)
  const trouble = unrefused.map(({ status }) => taskTroubles[status ?? '']).find(Boolean)
  return trouble ? attention(...trouble) : null
}

/** A stored status alone says nothing: the page that worked on it may be long gone. */
function isBuildingHere(chat: Chat): boolean {
  if (!['building', 'planning', 'verifying'].includes(chat.buildJob?.status ?? '')) return false
  return chat.id === state.currentChatId || (late.isBuilding?.(chat) ?? false)
}

function attention(cause: string, title: string): Activity {
  return { kind: 'attention', text: `Needs attention: ${cause}`, title }
}
