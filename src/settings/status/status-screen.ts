/*
 * Joins the tabs into the Status screen and routes its presses and changes to the modules that own
 * them. `current` picks the tab that `draw` shows; handlers change state and leave drawing to the
 * caller. `opened` starts a timer that renews just the live part, and `closed` has to follow to
 * stop it.
 */
import { html, type Markup } from '#kit/markup'
import { findId } from '#kit/page'
import { renew } from '#kit/renew'
import { drawActivity, drawLive, openChatFromStatus } from '#settings/status/activity'
import { decide, drawApprovals, removeApproval } from '#settings/status/approvals'
import { chooseLevel, clearLogs, drawLogs, showLogs } from '#settings/status/logs'
import { stopRunning } from '#settings/status/running'
import { shellPresses } from '#settings/status/shells'
import { closeTask, drawUpcoming, taskChanges, taskPresses } from '#settings/status/upcoming'

/**
 * The keys serve as the `data-id` of the tab buttons, so `current` must be one of them.
 */
const tabs: Record<string, { name: string; draw(): Markup }> = {
  activity: { name: 'Activity', draw: drawActivity },
  approvals: { name: 'Approvals', draw: drawApprovals },
  upcoming: { name: 'Upcoming', draw: drawUpcoming },
  logs: { name: 'Logs', draw: drawLogs },
}

let current = 'activity'
let timer: ReturnType<typeof setInterval> | undefined

export function draw(): Markup {
  const buttons = Object.entries(tabs).map(
    ([id, { name }]) =>
      html`<button type="button" data-press="tab" data-id="${id}" aria-pressed="${String(id === current)}">${name}</button>`,
  )
  return html`
    <p class="setting-note">What Vexora finished while you were away, what is waiting on your go-ahead, and what is coming up. Nothing here buzzes you — it is there when you open it.</p>
    <div class="segments" role="group" aria-label="Status">${buttons}</div>
    <div id="statusBody105" class="status-part">${tabs[current]!.draw()}</div>`
}

export const presses = {
  tab(id: string) {
    current = id
    // An opened task is closed on each change of tab, so it isn't still open on coming back.
    closeTask()
  },
  stop: stopRunning,
  openChat: openChatFromStatus,
  // The button says `allow`, the record `allowed`; any other word would deny.
  allow: (id: string) => decide(id, 'allowed'),
  deny: (id: string) => decide(id, 'denied'),
  removeApproval,
  ...taskPresses,
  ...shellPresses,
  level: chooseLevel,
  clearLogs,
}

/**
 * Any value but `on` turns the logs off.
 */
export const changes = { ...taskChanges, logs: (value: string) => showLogs(value === 'on') }

/** What runs stays true while somebody looks at it. Nothing else is drawn again by the clock. */
export function opened(): void {
  // Opening twice would otherwise leave a first timer that nothing can stop.
  clearInterval(timer)
  timer = setInterval(statusTick148, 1000)
}

function statusTick148(): void {
  const live = findId('statusLive148')
  // Skips the second if the live part isn't on the page or the page is hidden.
  if (live && !document.hidden) renew(live, drawLive())
}

/** The next time begins with what runs. */
export function closed(): void {
  // Does no harm when no timer was started.
  clearInterval(timer)
  current = 'activity'
  closeTask()
}
