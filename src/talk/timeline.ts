/*
 * Keeps a list of the newest run's steps in the typing bubble and redraws it once a second. Each
 * tick first settles the line about silence, then derives the rows and the current work from the
 * open chat's event log and its newest generation, and rebuilds the markup only if more than the
 * running clock has changed. The timer and the last signature are shared by the module, so one
 * loop runs at a time, and it ends itself once the bubble is gone.
 */
import { isBuilding } from '#builder/job/lock'
import { newestGeneration } from '#core/running'
import { openChat } from '#core/state'
import { html, paint } from '#kit/markup'
import { findId } from '#kit/page'
import { fmtDur } from '#rules/time/durations'
import { doingWords, thinksOrWaits } from '#talk/doing-words'

interface Row {
  icon: string
  text: string
  ms: number | null
  state: 'completed' | 'failed' | 'stopped'
  at: number
}

interface Timeline {
  rows: Row[]
  working: { text: string; ms: number } | null
  ahead: readonly string[]
}

const classes = { completed: 'ok', failed: 'err', stopped: 'stop' }
let timer: ReturnType<typeof setInterval> | undefined
let painted = ''

/** What the turn has done so far, with a clock on what it does now. Builds have a panel of their own. */
export function startTimeline(): void {
  const chat = openChat()
  if (timer || (chat && isBuilding(chat))) return
  // The timer is set before the first paint, because that paint stops it again where there is no
  // typing bubble.
  timer = setInterval(repaint, 1000)
  repaint()
}

export function stopTimeline(): void {
  clearInterval(timer)
  timer = undefined
  painted = ''
  findId('messages')?.querySelector('.live-timeline148')?.remove()
}

function repaint(): void {
  const content = findId('typing')?.querySelector('.content')
  if (!content) stopTimeline()
  // A hidden page keeps its timer and merely skips the drawing, so it catches up on the first tick
  // after it is shown.
  if (!content || document.hidden) return
  paintSilence(content)
  const { rows, working, ahead } = liveTimelineRows148()
  const element = content.querySelector('.live-timeline148')
  if (rows.length === 0 && !working) {
    element?.remove()
    return
  }
  // The milliseconds of the current work are left out on purpose: with them each second would give
  // a new signature and rebuild the whole list, where now one text changes.
  const signature = JSON.stringify([rows.map(({ state, text, ms }) => [state, text, ms]), working?.text, ahead])
  const clock = element?.querySelector('[data-working-ms148]')
  if (element && signature === painted) {
    if (clock && working) clock.textContent = fmtDur(working.ms)
    return
  }
  painted = signature
  const target = element ?? content.appendChild(document.createElement('div'))
  target.className = 'live-timeline148'
  const running =
    working &&
    html`<div class="step run"><span class="tl-ic148">›</span><span class="tl-tx148">${working.text}</span><span class="tl-ms148" data-working-ms148="1">${fmtDur(working.ms)}</span></div>`
  const next = ahead.map(
    (text) => html`<div class="step ahead"><span class="tl-ic148">○</span><span class="tl-tx148">${text}</span></div>`,
  )
  paint(target, html`${rows.map(drawRow)}${running}${next}`)
}

const silence = 8000

/** A model may fall silent in the middle of its answer. Then a clock beneath the words says that it is waited for. */
function paintSilence(content: Element): void {
  const { partial, partialAt = 0, pausedUntil, doing } = newestGeneration(openChat()?.id ?? null) ?? {}
  const ms = Date.now() - partialAt
  const line = content.querySelector('.silence')
  if (!partial || ms < silence || pausedUntil || doing) {
    line?.remove()
    return
  }
  const shown = line ?? content.appendChild(document.createElement('div'))
  shown.className = 'silence gen-stage15'
  shown.textContent = `Waiting for more words… ${fmtDur(ms)}`
}

const drawRow = ({ icon, text, ms, state }: Row) =>
  html`<div class="step ${classes[state]}"><span class="tl-ic148">${icon}</span><span class="tl-tx148">${text}</span><span class="tl-ms148">${ms === null ? '' : fmtDur(ms)}</span></div>`

/** Read from the log of the open chat: the events that carry the newest run's id. */
export function liveTimelineRows148(now: number = Date.now()): Timeline {
  const chat = openChat()
  const records = chat?.eventLog20?.records ?? []
  const data = (index: number) => (records[index]?.data ?? {}) as Record<string, unknown>
  // Without such an event the index is -1, `data` gives an empty record, and the run stays empty
  // instead of matching events that have no id.
  const runId = data(records.findLastIndex((_, index) => data(index).runId)).runId
  const run = runId ? records.filter((_, index) => data(index).runId === runId) : []
  // The next event of the run ends a step even if it draws no row itself.
  const rows = run.flatMap((record, index) => row(record, run[index + 1]?.at))
  const generation = chat && newestGeneration(chat.id)
  // The clock starts at the last row shown, else at the start of the generation; with neither it
  // reads 0.
  const since = rows.at(-1)?.at ?? generation?.t0 ?? now
  const ahead = generation?.ahead ?? []
  // While this is positive, `ms` is the time left and counts down; in the ordinary case below it
  // counts up.
  const pause = (generation?.pausedUntil ?? 0) - now
  if (pause > 0)
    return {
      rows,
      working: { text: 'The model server asks for a pause, then this goes on by itself', ms: pause },
      ahead,
    }
  const text = generation ? doingWords(generation.doing || thinksOrWaits(generation)) : ''
  const working = text ? { text, ms: Math.max(0, now - since) } : null
  return { rows, working, ahead }
}

function row(record: { at: number; type: string; data?: unknown }, nextAt: number | undefined): Row[] {
  const { title, dur, outcome, jobId } = (record.data ?? {}) as Record<string, unknown>
  const name = typeof title === 'string' && record.type !== 'understanding' ? title : ''
  // An empty list makes `flatMap` drop the event.
  if (!name || (record.type === 'work' && jobId)) return []
  // The mark in a title outweighs the outcome: "✕ Search" becomes a failed row with the text
  // "Search".
  const failed = outcome === 'failed' || name.startsWith('✕')
  const state = failed ? 'failed' : outcome === 'stopped' ? 'stopped' : 'completed'
  const icon = { failed: '✕', stopped: '■', completed: name.startsWith('✓') ? '✓' : '›' }[state]
  const known = typeof dur === 'number' && dur >= 0 ? dur : null
  // A step logged at 1,000 without a duration, with the next event at 4,500, took 3,500 ms. The
  // last one has null and shows no time.
  const ms = known ?? (nextAt === undefined ? null : Math.max(0, nextAt - record.at))
  return [{ icon, text: name.replace(/^[✓✕›]\s*/, ''), ms, state, at: record.at }]
}
