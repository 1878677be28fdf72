import { isTemporary } from '#core/temporary'
import './build-window.late.css'
import { isUsedAsPage } from '#builder/check/programs'
import { cardSetOpen20 } from '#builder/job/progress-card'
import { switchChat } from '#chats/chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { shows } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { notify20 } from '#kit/notices'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { begunLarge } from '#rules/text'

const parameters = { chat: 'vexora_build_runner20', job: 'jobId20' }
const shape = 'popup,width=1240,height=900'

/**
 * Shows a build in a window of its own, beside the conversation. It is the same app with nothing else in it: what either
 * of them writes is there for the other, and when the conversation is closed, the window builds on.
 */
export function openBuildWindow(chat: Chat): void {
  const { id, buildJob: job } = chat
  if (!job?.jobId20) return
  if (isTemporary(chat)) return void notify20('action', 'A temporary chat stays in this window.')
  save(chat)
  // Without an address, one that is open already comes to the front as it stands.
  const view = window.open('', `vexora-build-${job.jobId20}`, shape)
  if (!view) return void notify20('action', 'Your browser has blocked the window. The build goes on here.')
  const address = new URL(location.pathname, location.href)
  address.searchParams.set(parameters.chat, id)
  address.searchParams.set(parameters.job, job.jobId20)
  if (view.location.search !== address.search) view.location.href = address.href
  view.focus()
}

const buildOfWindow = (): string => new URLSearchParams(location.search).get(parameters.chat) ?? ''

/** In such a window: the build, and what it is at. */
export async function fillBuildWindow(): Promise<void> {
  const chatId = buildOfWindow()
  const chat = await wholeChat(chatId)
  const job = chat?.buildJob
  if (!chat || job?.jobId20 !== new URLSearchParams(location.search).get(parameters.job)) {
    return void notify20('action', 'This build is no longer there. It may have given way to another one in its chat.')
  }
  document.body.classList.add('builder-window20')
  document.title = `${begunLarge(job?.projectName || chat.title)} · Vexora`
  switchChat(chatId)
  cardSetOpen20(chat, true)
  let before = ''
  const follow = () => {
    const isNow = isRunning(chatId)
    const latest = isNow ? Object.keys(state.chats[chatId]?.buildJob?.files ?? {}).at(-1) : undefined
    const now = `${isNow} ${latest}`
    // Each file comes into view when it is there, and at the end what it was all about.
    if (now !== before) void late.openCanvas20?.(state.chats[chatId]!, latest, isNow ? 'text' : viewOf(chatId))
    else late.refreshCanvas?.(chatId)
    before = now
  }
  follow()
  shows(follow)
}

const isRunning = (chatId: string) => isInFlightJobStatus1(state.chats[chatId]?.buildJob?.status)

function viewOf(chatId: string): 'page' | 'text' {
  const job = state.chats[chatId]?.buildJob
  return job?.status === 'done' && isUsedAsPage(job) ? 'page' : 'text'
}
