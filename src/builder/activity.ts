import type { ActivityRow, BuildJob, Timeline } from '#builder/job-record'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { progressLine } from '#rules/builds/tasks'
import { fmtDur } from '#rules/time/durations'

/** The newest lines that a build keeps. */
const mostRows = 60

/** Notes what a build does, in a line for its user. The caller saves. */
export function buildLog(job: BuildJob | null | undefined, icon: string, line: string): void {
  if (!job) return
  const text = progressLine(line)
  if (job.activity?.at(-1)?.text === text) return
  const row: ActivityRow = { icon, text, t: Date.now(), job20: job.jobId20 ?? '' }
  job.activity = [...(job.activity ?? []), row].slice(-mostRows)
  guard('Keeping the steps of a build', () => timelineRecord170(job, icon, text), undefined)
}

const TIMELINE_KINDS170 = {
  analyzing: 'Sorting out problems',
  editing: 'Writing files',
  searching: 'Searching the web',
  commands: 'Running commands',
  verifying: 'Checking',
  inspecting: 'Reading the project',
  thinking: 'Planning',
} as const
type Kind = keyof typeof TIMELINE_KINDS170

/** The first that fits: by the sign, the words, or what the build is at. */
const kinds: readonly { kind: Kind; icons?: readonly string[]; words?: RegExp; during?: string }[] = [
  { kind: 'analyzing', icons: ['⚠️', '🚫', '🛑'], words: /repair|gate|fail|error|couldn/i },
  { kind: 'editing', icons: ['✏️', '✂️'], words: /^(?:Created|Updated) / },
  { kind: 'searching', icons: ['🔍'], words: /search(?:ed|ing)? the web|web search/i },
  { kind: 'commands', icons: ['🖥️', '⌨️', '💻'], words: /command/i },
  { kind: 'verifying', during: 'verifying' },
  { kind: 'inspecting', icons: ['🔎', '📂', '📁'], words: /^(?:Listed|Read|Found|Inspecting|Checked)/ },
  { kind: 'thinking', icons: ['📦', '🌳', '📥', '🔁'], words: /plan|spec|understand/i, during: 'planning' },
]

export function timelineKind170(icon: string, text: string, status?: string): Kind {
  const fits = kinds.find(
    ({ icons, words, during }) => icons?.includes(icon) || words?.test(text) || (during && during === status),
  )
  return fits?.kind ?? 'inspecting'
}

export function timelineRecord170(job: BuildJob, icon: string, text: string): void {
  const now = Date.now()
  job.timeline170 ??= { startedAt: job.startedAt || now, steps: [] }
  const { steps } = job.timeline170
  const kind = timelineKind170(icon, text, job.status)
  let step = steps.find((one) => one.kind === kind)
  if (!step) {
    step = { kind, title: TIMELINE_KINDS170[kind], desc: '', count: 0, at: now, live: true }
    steps.push(step)
  }
  for (const one of steps) one.live = one === step
  Object.assign(step, { desc: text, count: step.count + 1, at: now })
}

const written = /^(?:(?:Created|Updated) (.+)|Wrote (.+) \(\d+\/\d+\))$/

/** "12 actions · 3 files", over everything that the build has noted. */
export function timelineCounts170({ activity = [], status }: BuildJob): string {
  const files = new Set(activity.flatMap(({ text }) => written.exec(text)?.slice(1).find(Boolean) ?? []))
  const ofKind = (kind: Kind) =>
    activity.filter(({ icon, text }) => timelineKind170(icon, text, status) === kind).length
  const counts = { action: activity.length, file: files.size, command: ofKind('commands'), source: ofKind('searching') }
  return Object.entries(counts)
    .flatMap(([name, count]) => (count > 0 ? [`${count} ${name}${count === 1 ? '' : 's'}`] : []))
    .join(' · ')
}

const openings: Readonly<Record<string, string>> = {
  done: 'Completed in',
  stopped: 'Stopped after',
  paused: 'Stopped after',
  abandoned: 'Stopped after',
  error: 'Failed after',
  incomplete: 'Failed after',
  partial: 'Failed after',
  'gate-blocked': 'Failed after',
}

export function timelineTitle170({ status = '', startedAt, finishedAt }: BuildJob): string {
  const opening = openings[status]
  return opening ? `${opening} ${startedAt ? fmtDur((finishedAt || Date.now()) - startedAt) : ''}` : 'Working'
}

export const hasFailed = (status: string | undefined): boolean => openings[status ?? ''] === 'Failed after'

export function timelinePanelHtml170(
  title: string,
  summary: string,
  steps: Timeline['steps'],
  running: boolean,
  failed: boolean,
): Markup {
  const state = running ? 'working' : failed ? 'failed' : 'stopped'
  return html`<div class="activity-panel170${running && ' working'}">
    <button type="button" class="activity-header170" data-press="timeline">
      <span class="status-dot170 ${state}"></span>
      <span class="activity-title170">${title}</span>
      <span class="activity-summary170">${summary}</span>
      <span class="chevron170" aria-hidden="true">›</span>
    </button>
    <div class="activity-body170"><div class="activity-body-inner170">
      <div class="activity-divider170"></div>
      ${timelineStepsHtml170(steps, running)}
    </div></div>
  </div>`
}

export function timelineStepsHtml170(steps: Timeline['steps'], running: boolean): Markup[] {
  return steps.map(({ title, desc, count, live }) => {
    const isNow = running && live
    return html`<div class="step170 ${isNow ? 'analyzing' : 'completed'}">
      <span class="step-icon170" aria-hidden="true">${isNow ? '⟳' : '✓'}</span>
      <div class="step-content170">
        <div class="step-title170">${title}</div>
        <div class="step-desc170">${desc}${count > 1 && ` · ×${count}`}</div>
      </div>
    </div>`
  })
}

let ticker: ReturnType<typeof setInterval> | undefined

/** Keeps the time on the card of a running build. It stops when the card is gone. */
export function startBuildTicker(chatId: string): void {
  stopBuildTicker()
  ticker = setInterval(() => {
    const shown = document.querySelector('#buildPanel .build-elapsed')
    const startedAt = state.chats[chatId]?.buildJob?.startedAt
    if (shown && startedAt) shown.textContent = fmtDur(Date.now() - startedAt)
    else stopBuildTicker()
  }, 1000)
}

export function stopBuildTicker(): void {
  clearInterval(ticker)
  ticker = undefined
}

/** After a build has changed its state. */
export function buildRefresh(chatId: string): void {
  repaint()
  late.refreshCanvas?.(chatId)
  repaint()
}
