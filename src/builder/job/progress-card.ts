/*
 * Draws the build card of the open chat as the last element of the message list, and handles the
 * presses on its buttons. `renderBuildPanel` decides whether there is a card at all, has
 * `cardHtml` turn the job into markup, and hands that to `show`, which touches the page only where
 * something differs. Which cards are open is kept in this module and not in the job: a press
 * changes that state and asks for a repaint, which is to lead back here. A ticker is started only
 * for a running build.
 */
import { builderSays } from '#builder/says'
import './progress-card.late.css'
import { startBuildTicker, stopBuildTicker } from '#builder/job/activity'
import type { BuildJob } from '#builder/job/job-record'
import {
  barOf,
  countsOf,
  hasCard,
  isActive,
  isRunning,
  troubleRows,
  waitReason,
  workRows,
} from '#builder/job/progress-card-words'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { openChat } from '#core/state'
import { html, type Markup, paint } from '#kit/markup'
import { findId, onPress } from '#kit/page'
import { isDesktop19 } from '#kit/screen-size'

/** Which cards the user has opened, by the chat and its job. The others are one line. */
const opened = new Map<string, boolean>()
/**
 * The job's id is part of the key, so a new job in the same chat starts with a folded card.
 */
const nameOf = ({ id, buildJob }: Chat) => `${id} ${buildJob?.jobId20 ?? ''}`

export function cardSetOpen20(chat: Chat, isOpen: boolean): void {
  opened.set(nameOf(chat), isOpen)
  repaint()
}

/** For Back: true when there was an open card to fold. */
export function foldBuildLog(): boolean {
  const chat = openChat()
  // A card may be marked as open while no panel is on the page; Back must then not be used up by
  // it.
  if (!chat || !opened.get(nameOf(chat)) || !findId('buildPanel')) return false
  cardSetOpen20(chat, false)
  return true
}

/** Draws what the open chat's build is at, behind its messages. */
export function renderBuildPanel(): void {
  // It stops before the early returns, so a card that is removed leaves no ticker behind.
  stopBuildTicker()
  const list = findId('messages')
  const chat = openChat()
  if (!list || !chat || !(chat.build || chat.projectId)) {
    findId('buildPanel')?.remove()
    return
  }
  const { buildJob: job } = chat
  if (!job || !hasCard(job)) return void findId('buildPanel')?.remove()
  // Drawing writes to the job here: `||=` sets the end once, or the time of a stopped build would
  // grow with each redraw.
  if (!isActive(job)) job.finishedAt ||= Date.now()
  show(list, cardHtml(chat, job, opened.get(nameOf(chat)) ?? false))
  if (isRunning(job)) startBuildTicker(chat.id)
}

/** It stays behind the messages, and the focus in it. */
function show(list: HTMLElement, content: Markup): void {
  const panel =
    findId('buildPanel') ?? Object.assign(document.createElement('div'), { id: 'buildPanel', className: 'build-end' })
  // Messages may have been added behind the panel since. Appending an element that is already in
  // the list moves it.
  if (panel !== list.lastElementChild) list.append(panel)
  // Equal markup is not painted again, which leaves the focus and the scroll position of the steps
  // alone.
  if (drawn.get(panel) === content.text) return
  // This has to be read before painting, which may replace the focused button.
  const hadFocus = panel.contains(document.activeElement)
  paint(panel, content)
  // The handlers sit on the panel, which outlives its content, so they are added once. This must
  // come before `drawn.set`, which marks the panel as known.
  if (!drawn.has(panel)) onPress(panel, presses)
  drawn.set(panel, content.text)
  if (hadFocus) panel.querySelector('button')?.focus({ preventScroll: true })
  const rows = panel.querySelector('.build-rows')
  if (rows) rows.scrollTop = rows.scrollHeight
}

/**
 * Keyed weakly, so a removed panel can be freed. A new panel has no entry and gets its handlers
 * again.
 */
const drawn = new WeakMap<HTMLElement, string>()

/**
 * The open chat is looked up at the press, since the same handlers serve whichever chat is drawn
 * later.
 */
const presses = {
  'data-build-card': (value: string) => {
    const chat = openChat()
    if (chat) cardSetOpen20(chat, value === 'open')
  },
  'data-build-window': () => {
    const chat = openChat()
    if (chat) void late.openBuildWindow?.(chat)
  },
  'data-build-stop': () => {
    const chat = openChat()
    if (chat) late.buildStop?.(chat.id)
  },
  'data-build-say': (value: string) => void late.sendText?.(value, openChat()?.id ?? ''),
}

/** One line. Whoever wants to know more opens the steps below it. */
function cardHtml(chat: Chat, job: BuildJob, isOpen: boolean): Markup {
  const words = builderSays(chat)
  const { mark, before, time, after } = barOf(job, words)
  const { done, total } = countsOf(job)
  // This text is both the button's label and the message that is sent when it is pressed.
  const goesOn = job.status === 'error' ? words('tryAgain') : words('goOn')
  const rows = isOpen ? [...workRows(job, words), ...troubleRows(job, words)] : []
  return html`<div class="build-box">
    <button type="button" class="build-bar" data-build-card="${isOpen ? 'close' : 'open'}" aria-expanded="${String(isOpen)}">
      <span class="build-mark" aria-hidden="true">${isActive(job) ? html`<span class="build-pulse"></span>` : mark}</span>
      <span class="build-line">${before}<span class="build-elapsed">${time}</span>${after}</span>
      <span class="build-chevron" aria-hidden="true">›</span>
    </button>
    ${
      !isActive(job) &&
      html`<div class="build-sub"><p>${waitReason(job)}</p><button type="button" class="button small" data-build-say="${goesOn}">${goesOn}</button></div>`
    }
    ${
      rows.length > 0 &&
      html`<div class="build-rows">${rows.map(
        ({ icon, text }) => html`<div class="log-row"><span>${icon}</span><span>${text}</span></div>`,
      )}</div>`
    }
    ${
      isOpen &&
      isDesktop19() &&
      html`<div class="build-more">${isRunning(job) && html`<button type="button" class="button small" data-build-stop>${words('card.stop')}</button>`}<button type="button" class="button small" data-build-window>${words('card.window')}</button></div>`
    }
    ${
      isRunning(job) &&
      total > 0 &&
      html`<progress class="build-progress" max="${total}" value="${done}" aria-label="Files written"></progress>`
    }
  </div>`
}
