import { html, type Markup } from '#kit/markup'

declare module '#core/records' {
  interface Message {
    /** A job in the background, summed up on the message that tells of it. */
    toolActivity68?: ToolActivity
  }
}

export interface ToolActivity {
  jobId?: string
  /** What ran. */
  label?: string
  state?: string
  /** Why it failed, as recorded when it did. */
  reason?: string
  /** The last steps. */
  detail?: string[]
}

const states: Readonly<Record<string, string>> = {
  queued: 'Queued',
  working: 'Working',
  'awaiting-approval': 'Awaiting approval',
  cancelled: 'Cancelled',
  done: 'Done',
  failed: "Couldn't finish",
}

export function toolActivityState68(state?: string): string {
  return Object.hasOwn(states, state ?? '') ? states[state!]! : states.working!
}

/** One line that opens. It has no buttons: retrying or dropping the job is said in the chat. */
export function toolActivityHtml68(activity?: ToolActivity | null): Markup | null {
  if (!activity || typeof activity !== 'object') return null
  const { jobId, label, state, reason, detail } = activity
  const steps = Array.isArray(detail) ? detail.filter(Boolean) : []
  const rows = [
    ...steps.map((step) => logRow('›', step)),
    ...(reason ? [logRow('✕', reason, ' build-fail-reason')] : []),
  ]
  const title = html`${toolActivityState68(state)} · ${label || 'Tool activity'} <span class="build-done-chev log-mark">›</span>`
  return html`<div class="tool-activity68" data-job68="${jobId ?? ''}"><button type="button" class="tool-activity-head68" data-log-head aria-expanded="false">${title}</button>${
    rows.length > 0 && html`<div class="tool-activity-log68 hidden">${rows}</div>`
  }</div>`
}

function logRow(icon: string, text: string, kind = ''): Markup {
  return html`<div class="build-row log-row${kind}"><span class="build-row-icon">${icon}</span><span>${text}</span></div>`
}
