/*
 * Keeps a small bar at the top of the chat that stands in for a running task's card once that card
 * has scrolled up out of view. Workspace states come in through one subscription, and the last one
 * is kept, so that scrolling or resizing can run the same update again without a new state. The
 * bar is built when it is first needed and hidden afterwards, not removed. Its buttons look up the
 * task at the moment they are pressed, so one bar serves whichever task is followed then.
 */
import './compact-card.late.css'
import { askToStop } from '#browser/stop-task'
import { tasksAtWork } from '#browser/task/latest'
import { openFromCard } from '#browser/task-card'
import { onWorkspace } from '#browser/workspace/publish'
import type { WorkspaceState } from '#browser/workspace/state'
import { messageKey } from '#chats/message'
import type { Message } from '#core/records'
import { html, paint } from '#kit/markup'
import { findId } from '#kit/page'
import { cut } from '#rules/text'

/** A small bar over the chat, while a task is at work and its card has scrolled out of view. */
let bar: HTMLElement | undefined
let latest: WorkspaceState | undefined

export function watchTaskCard(): void {
  if (latest) return
  onWorkspace(updateCompact172)
  findId('chatContainer')?.addEventListener('scroll', refresh, { passive: true })
  window.addEventListener('resize', refresh)
}

/**
 * Before the first state has come there is nothing to draw, so early scrolling does nothing.
 */
const refresh = () => latest && updateCompact172(latest)

const atWork = ['working', 'connecting', 'waiting']

export function updateCompact172(state: WorkspaceState): void {
  latest = state
  const view = findId('chatContainer')
  const { taskId, open, statusKey } = state
  const isWanted = !open && atWork.includes(statusKey)
  // Measured last, since this runs with each picture and each step of scrolling.
  if (!(isWanted && view && taskId && isAbove(taskId, view))) return void bar?.classList.add('hidden')
  // A bar that has dropped out of the page, say because the chat was emptied, is replaced by a new
  // one.
  bar = bar?.isConnected ? bar : build(view)
  bar.classList.remove('hidden')
  const words = cut(state.activity || state.statusText || 'Working…', 120)
  const line = bar.querySelector('.browser-status')!
  if (line.textContent !== words) line.textContent = words
  const picture = bar.querySelector('img')!
  picture.hidden = !state.snapshot
  if (state.snapshot && picture.src !== state.snapshot) picture.src = state.snapshot
}

/**
 * A card that isn't in the page counts as not above, so no bar appears for it. With the view's top
 * at 100, a card at 95 is above and one at 97 is not yet.
 */
function isAbove(taskId: string, view: HTMLElement): boolean {
  const card = document.querySelector(`[data-bw-card][data-bw-msg="${CSS.escape(taskId)}"]`)
  return card !== null && card.getBoundingClientRect().top < view.getBoundingClientRect().top - 4
}

function build(view: HTMLElement): HTMLElement {
  const wrapper = document.createElement('div')
  wrapper.className = 'browser-card-wrap172 hidden'
  paint(
    wrapper,
    html`<div class="compact-task"><button type="button" class="compact-task-open" aria-label="Open the browser"><img alt="" hidden><span class="browser-status"></span></button><button type="button" class="button stop-task-btn">Stop task</button></div>`,
  )
  wrapper.querySelector<HTMLElement>('.compact-task-open')!.onclick = () => {
    const message = followed()
    if (message) void openFromCard(message.lvTask?.url ?? '', message)
  }
  wrapper.querySelector<HTMLElement>('.stop-task-btn')!.onclick = () => void askToStop(followed())
  view.prepend(wrapper)
  return wrapper
}

/**
 * Undefined once the task is no longer at work, even if the bar can still be seen for a moment.
 */
function followed(): Message | undefined {
  return tasksAtWork().find((message) => messageKey(message) === latest?.taskId)
}
