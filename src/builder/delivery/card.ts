/*
 * Draws the build of the open chat behind its messages, either as a bar of one line or as an
 * opened card. `renderBuildPanel` decides whether there is anything to show and in which form, and
 * `show` puts the markup on the page if it differs from what was painted last. A press changes
 * `opened` and asks for a repaint, so the form always follows from that map and the job. The
 * ticker is stopped at the start of each drawing and started again just for a running job.
 */
import './card.late.css'
import { r6TodoSummary20, r6TurnDiffLine20 } from '#agents/file-changes'
import {
  hasFailed,
  startBuildTicker,
  stopBuildTicker,
  timelineCounts170,
  timelinePanelHtml170,
  timelineTitle170,
} from '#builder/activity'
import { buildCallsTotal75 } from '#builder/calls'
import {
  activityRows,
  barOf,
  countsOf,
  elapsedOf,
  isRunning,
  stateLine,
  stateWord,
  subLine,
  troubleRows,
} from '#builder/delivery/card-words'
import { finalLine20, waitsToBegin } from '#builder/job'
import type { BuildJob } from '#builder/job-record'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { openChat } from '#core/state'
import { html, type Markup, paint } from '#kit/markup'
import { findId, onPress } from '#kit/page'

/** Which cards the user has opened, by the chat and its job. The others are one line. */
const opened = new Map<string, boolean>()
/**
 * The job's id is part of the key, so a new job in the same chat starts folded even if the card of
 * the one before was open.
 */
const nameOf = ({ id, buildJob }: Chat) => `${id} ${buildJob?.jobId20 ?? ''}`

export function cardSetOpen20(chat: Chat, isOpen: boolean): void {
  opened.set(nameOf(chat), isOpen)
  repaint()
}

/** For Back: true when there was an open card to fold. */
export function foldBuildLog(): boolean {
  const chat = openChat()
  // Back may only be used up when something visibly folds, so a card noted as open without a panel
  // on the page gives false.
  if (!chat || !opened.get(nameOf(chat)) || !findId('buildPanel')) return false
  cardSetOpen20(chat, false)
  return true
}

/** Draws what the open chat's build is at, behind its messages. */
export function renderBuildPanel(): void {
  // This stands before the early returns, so that no ticker goes on for a panel that is taken away
  // below.
  stopBuildTicker()
  const list = findId('messages')
  const chat = openChat()
  if (!list || !chat || !(chat.build || chat.projectId)) {
    findId('buildPanel')?.remove()
    return
  }
  const { buildJob: job } = chat
  if (!isShown(chat, job)) return void findId('buildPanel')?.remove()
  // A missing job, or an idle one that doesn't wait to begin, has no progress to sum up and gets
  // the full card at once.
  const isBar = job != null && (job.status !== 'idle' || waitsToBegin(job)) && !opened.get(nameOf(chat))
  // Drawing writes to the job here: one that ended without a time gets the present one, also in
  // the place of 0. Later drawings keep it, so the elapsed time stands still: started at 1000 and
  // finished at 4000 stays 3s.
  if (isBar && !isRunning(job) && !waitsToBegin(job)) job.finishedAt ||= Date.now()
  show(list, isBar ? barHtml(job) : cardHtml(job))
  if (job && isRunning(job)) startBuildTicker(chat.id)
}

function isShown(chat: Chat, job: BuildJob | null | undefined): boolean {
  if (!job) return chat.build === true
  const { manifest = [], files = {}, notice, status = 'idle', completionPosted } = job
  // One of these is enough to give a chat of a project a card; a chat with `build` on doesn't need
  // any of them.
  const hasNews = manifest.length > 0 || Object.keys(files).length > 0 || Boolean(notice) || status !== 'idle'
  if (job.hiddenFromChat20 || (!chat.build && !hasNews)) return false
  // A dismissed panel comes back while its job runs, as the flag counts for a finished one alone.
  if (job.panelDismissed && isFinished(job)) return false
  // After an undo the project is there, and nothing is being done with it.
  if (status === 'idle' && manifest.length === 0 && Object.keys(files).length > 0 && !notice) return false
  // Once the closing message is posted, it tells the result, and the card would repeat it.
  return !(status === 'done' && completionPosted)
}

const ends = ['done', 'error', 'incomplete', 'gate-blocked', 'partial', 'paused', 'abandoned']
/**
 * `stopped` ends a job whatever its status says.
 */
const isFinished = ({ status = '', stopped }: BuildJob) => ends.includes(status) || stopped === true

/** It stays behind the messages, and the focus in it. */
function show(list: HTMLElement, content: Markup): void {
  const panel =
    findId('buildPanel') ?? Object.assign(document.createElement('div'), { id: 'buildPanel', className: 'build-end' })
  // It is moved just when something else has come to stand last in the list.
  if (panel !== list.lastElementChild) list.append(panel)
  // With the same markup the page isn't touched, so the scroll position and the parts opened by
  // `data-press` stay as they are.
  if (drawn.get(panel) === content.text) return
  // This has to be read before painting, which can replace the button that holds the focus.
  const hadFocus = panel.contains(document.activeElement)
  paint(panel, content)
  // A panel without an entry in `drawn` is new, so its presses are bound once, and before the
  // entry is made below. Bound twice, one press could toggle a part open and shut again.
  if (!drawn.has(panel)) onPress(panel, presses)
  drawn.set(panel, content.text)
  if (hadFocus) panel.querySelector('button')?.focus({ preventScroll: true })
  const rows = panel.querySelector('.build-rows')
  // The newest rows stand at the bottom, so the list is scrolled there after each painting.
  if (rows) rows.scrollTop = rows.scrollHeight
}

/**
 * Keyed by the element: a panel that was removed takes its entry along, and the next one is
 * painted and bound afresh.
 */
const drawn = new WeakMap<HTMLElement, string>()

const presses = {
  'data-build-card': (value: string) => {
    const chat = openChat()
    if (!chat) return
    cardSetOpen20(chat, value === 'open')
  },
  'data-press': (_: string, header: HTMLElement) => {
    // This is kept in the page alone and not in `opened`, so it lasts until the panel is painted
    // anew.
    const isOpen = header.parentElement!.classList.toggle('open')
    header.setAttribute('aria-expanded', String(isOpen))
  },
}

function barHtml(job: BuildJob): Markup {
  const { mark, before, time, after, kind } = barOf(job)
  const sub = subLine(job, tasksOf(job))
  return html`<div class="build-box">
    <button type="button" class="build-bar ${kind}" data-build-card="open" aria-expanded="false">
      <span class="build-mark" aria-hidden="true">${kind === 'running' ? html`<span class="build-pulse"></span>` : mark}</span>
      <span class="build-line">${before}<span class="build-elapsed">${time}</span>${after}</span>
      <span class="build-chevron" aria-hidden="true">›</span>
    </button>
    ${sub && html`<p class="build-sub">${sub}</p>`}
    ${progress(job)}
  </div>`
}

/**
 * A total of 0 gives no bar, since the `max` of a progress element must be greater than zero.
 */
function progress(job: BuildJob): Markup | false {
  const { done, total } = countsOf(job)
  return (
    isRunning(job) &&
    total > 0 &&
    html`<progress class="build-progress" max="${total}" value="${done}" aria-label="Files written"></progress>`
  )
}

/**
 * If the summing up fails, the fallback is an empty text, and the card is drawn without that line.
 */
const tasksOf = (job: BuildJob) => guard('Summing up the tasks of a build', () => r6TodoSummary20(job), '')

function cardHtml(job: BuildJob | null | undefined): Markup {
  if (!job) return html`<div class="build-box build-card"><p class="build-state">${stateLine(job)}</p></div>`
  const { done, total } = countsOf(job)
  const isNow = isRunning(job)
  const rows = [...activityRows(job), ...troubleRows(job)]
  // An empty text, false or undefined is handed on as it is, so the callers below can write their
  // condition in front of the text.
  const line = (text: string | false | undefined) => text && html`<p class="build-note">${text}</p>`
  // The counter runs on across jobs, so the job's share is the difference to its start: 13 now and
  // 10 then are 3 calls. A counter that is lower than the start gives 0, and -1 stands for a job
  // without a recorded start, which hides the line.
  const calls = job.modelCallsStart75 === undefined ? -1 : Math.max(0, buildCallsTotal75 - job.modelCallsStart75)
  // Here too -1 hides the line, while an existing project without files is still told as 0.
  const before = job.iterateRequest && job.preIterate99 ? Object.keys(job.preIterate99).length : -1
  const tasks = tasksOf(job)
  const { timeline170: timeline, runNumber20: run = 1 } = job
  return html`<div class="build-box build-card">
    <button type="button" class="build-head" data-build-card="close" aria-expanded="true">
      ${isNow && html`<span class="build-pulse" aria-hidden="true"></span>`}
      <span class="build-elapsed">${elapsedText(job)}</span>
      <span class="build-counts">${total > 0 && `${done}/${total} files`}</span>
      <span class="build-chevron open" aria-hidden="true">›</span>
    </button>
    ${stateWord(job.status) && html`<strong class="build-word">${stateWord(job.status)}</strong>`}
    <p class="build-state">${stateLine(job)}</p>
    ${line(job.planNote)}
    ${line(calls >= 0 && `Budget: ${done}/${total} files · ${calls} model ${calls === 1 ? 'call' : 'calls'}`)}
    ${line(before >= 0 && `Existing project - ${before} files`)}
    ${line(job.retryNote20)}
    ${line(run > 1 && `Run ${run} of this job`)}
    ${
      timeline &&
      timeline.steps.length > 0 &&
      timelinePanelHtml170(timelineTitle170(job), timelineCounts170(job), timeline.steps, isNow, hasFailed(job.status))
    }
    ${
      rows.length > 0 &&
      html`<div class="build-rows">${rows.map(
        ({ icon, text }) =>
          html`<div class="build-row log-row"><span class="build-row-icon">${icon}</span><span>${text}</span></div>`,
      )}</div>`
    }
    ${line(!isNow && finalLine20(job))}
    ${line(tasks && `Tasks: ${tasks}`)}
    ${line(guard('Summing up what a build has changed', () => r6TurnDiffLine20(job), null) ?? undefined)}
    ${progress(job)}
  </div>`
}

function elapsedText(job: BuildJob): string {
  const { startedAt, finishedAt, stopped } = job
  // How long it ran is told only if both times are known.
  if (stopped) return startedAt && finishedAt ? `Stopped after ${elapsedOf(job)}` : 'Stopped'
  return startedAt ? elapsedOf(job) : ''
}
