/*
 * Answers three questions on one settings screen: what was used, what the providers allow, and how
 * much browser time is gone. Each press goes through `answerWith`, which shows a loading line,
 * awaits the work and then replaces `line` and `detail`, the state that `drawUsage` draws from.
 * Usage alone fills `detail`, with choices of days and model, rows and graphs. Relay data is taken
 * as unknown and narrowed on the way, so missing fields become a dash or 0.
 */
import { repaint } from '#core/shows'
import './usage.late.css'
import { guard } from '#core/guard'
import { html, type Markup } from '#kit/markup'
import { choiceRow, settingGroup, textRow } from '#kit/setting-rows'
import { lvPost5 } from '#relay/live-view'
import { relayFetch76, relayHeaders65 } from '#relay/request'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { OWN_SERVER } from '#rules/wire/models-by-service'
import { hasCloudBrowser } from '#settings/cloud-browser'
import { acceptBudgets163, acceptUsage163, dayChange } from '#settings/limits-screen'

/**
 * In milliseconds, for the relay's requests and for the question about browser time alike.
 */
const patience = 10_000
const longestDays = 30
const day = 86_400_000
/** What the browser allows in a day, in seconds. */
const browserTime = 600

const windows = [
  ['1', 'Today'],
  ['7', 'Last 7 days'],
  ['30', 'Last 30 days'],
] as const

/**
 * Keeps the choice together with the answer it led to, so a repaint needs no new request and the
 * two can't disagree.
 */
interface Detail {
  days: number
  model: string
  answer: Record<string, unknown>
}

/** One line for all three questions; usage has more to show below it. */
let line = ''
let detail: Detail | null = null
/**
 * Number of the newest question; `answerWith` compares against it.
 */
let asked = 0
/** The relay names only the one that was asked for, and the next choice may be another. */
const knownModels = new Set<string>()

export function drawUsage(): Markup {
  return html`
    <section class="setting-group">
      <h2>Usage and limits</h2>
      <div class="setting-buttons">
        <button type="button" id="usageViewBtn20" class="button" data-press="usage">Usage</button>
        <button type="button" id="budgetsViewBtn20" class="button" data-press="budgets">Provider limits</button>
        ${hasCloudBrowser() && html`<button type="button" id="browserLimitsBtn76" class="button" data-press="browserTime">Browser time</button>`}
      </div>
      <div id="usageRow20" ${!line && html`hidden`}><p id="usageText20" class="setting-note" role="status">${line}</p></div>
    </section>
    ${detail && drawDetail(detail)}`
}

/**
 * Starts over with one day and all models, whatever was chosen before.
 */
export const usagePresses = {
  usage: () => renderUsage129(1, ''),
  budgets: showBudgets,
  browserTime: showBrowserTime,
}

/**
 * Each takes the other choice from `detail`. While that is null they fall back to one day and all
 * models.
 */
export const usageChanges = {
  usageDays129: (days: string) => renderUsage129(Number(days) || 1, detail?.model ?? ''),
  usageModel129: (model: string) => renderUsage129(detail?.days ?? 1, model),
}

/** Asks anew each time: an old figure under "today" would be wrong. */
export function renderUsage129(days: number, model: string): Promise<void> {
  const failed = 'Usage is not available right now.'
  // `answerWith` compares this very text to decide whether the old figures stay in view, so a
  // change here has to be made there too.
  return answerWith('Loading usage…', failed, async () => {
    const answer = await ask(`/usage?${usageFilterQuery164({ days, model })}`)
    if (!answer) return failed
    // Happens as soon as the answer is in, even if a newer question has meanwhile taken over this
    // screen.
    acceptUsage163(answer)
    return { line: usageHeadline164(answer.totals), detail: { days, model, answer } }
  })
}

function showBudgets(): Promise<void> {
  const failed = 'Budgets are not available right now.'
  return answerWith('Loading budgets…', failed, async () => {
    const answer = await ask('/budgets')
    if (!answer) return failed
    acceptBudgets163(answer)
    // The services may stand under `budgets` or directly in the answer.
    const entries = Object.entries(recordOf(answer.budgets ?? answer)).map(budgetText)
    if (entries.length === 0) return 'No provider limits reported.'
    return `Provider limits for ${new Date().toLocaleDateString()} — ${entries.join('; ')}.`
  })
}

function budgetText([key, entry]: [string, unknown]): string {
  const { limit, spent, status } = recordOf(entry)
  const used = Number.isFinite(spent) ? (spent as number) : 0
  // A limit that is missing, 0 or below counts as none, so the word becomes "unknown" and "of" is
  // left out.
  const most = Number.isFinite(limit) && (limit as number) > 0 ? (limit as number) : null
  const word = most === null ? 'unknown' : used >= most ? 'exhausted' : 'ok'
  // Of the relay's own status only "rate-limited" is passed on; otherwise the figures decide. A
  // limit of 5 with 5 spent gives "far: exhausted (spent 5 of 5)".
  return `${key === OWN_SERVER ? 'your server' : key}: ${status === 'rate-limited' ? status : word} (spent ${used}${most === null ? '' : ` of ${most}`})`
}

function showBrowserTime(): Promise<void> {
  const failed = 'Browser time limit is not available right now.'
  return answerWith('Loading browser time…', failed, async () => {
    const { limits } = await lvPost5('/limits', null, patience)
    const { usedBrowserTimeSeconds: seconds } = recordOf(limits)
    // Without this, a missing figure would be told as "NaN of 600 seconds".
    if (!Number.isFinite(seconds)) return failed
    return `Browser today: ${Math.round(seconds as number)} of ${browserTime} seconds used. It resets at ${dayChange()}.`
  })
}

type Shown = string | { line: string; detail: Detail }

/** Of several questions only the newest may write its answer. */
async function answerWith(loading: string, failed: string, work: () => Promise<Shown>): Promise<void> {
  // Taken before anything is awaited. If usage gets 1 and budgets 2, usage finds 2 in `asked` when
  // it returns and drops its answer.
  asked += 1
  const own = asked
  // What is chosen stays in view while new figures come.
  if (loading !== 'Loading usage…') detail = null
  line = loading
  repaint()
  // A rejected request, such as one that timed out, becomes the failure line here, so `ask`
  // needn't catch anything itself.
  const shown = await guard(loading, () => work().catch(() => failed), failed)
  if (own !== asked) return
  // A bare string has no details, so a failed usage request also clears the old figures.
  line = typeof shown === 'string' ? shown : shown.line
  detail = typeof shown === 'string' ? null : shown.detail
  repaint()
}

async function ask(path: string): Promise<Record<string, unknown> | null> {
  const answer = await relayFetch76(path, { headers: relayHeaders65(), signal: AbortSignal.timeout(patience) })
  const body: unknown = answer.ok ? await answer.json() : null
  // A bad status, or JSON that isn't a record, gives null, which the callers turn into their
  // failure line.
  return isRecord(body) ? body : null
}

/**
 * Empty choices are left out of the query, and long ones are cut before they are encoded. `days`
 * is named in any case.
 */
export function usageFilterQuery164(wanted: {
  days?: unknown
  model?: string
  tool?: string
  projectId?: string
}): string {
  const { model, tool, projectId } = wanted
  const query = new URLSearchParams({ days: String(daysIn(wanted.days)) })
  if (model) query.set('model', cut(model, 160))
  if (tool) query.set('tool', cut(tool, 120))
  if (projectId) query.set('projectId', cut(projectId, 160))
  return query.toString()
}

/**
 * Keeps the days whole and between 1 and 30: 99 gives 30, 7.9 gives 7, and 0 or "nonsense" gives
 * 1.
 */
const daysIn = (days: unknown) => Math.min(longestDays, Math.max(1, Math.floor(Number(days) || 1)))

export function usageHeadline164(totals: unknown): string {
  const { calls, total_tokens, prompt_tokens, completion_tokens } = recordOf(totals)
  return `Usage today — calls: ${figure(calls)}, tokens: ${figure(total_tokens)} (${figure(prompt_tokens)} in, ${figure(completion_tokens)} out).`
}

function drawDetail({ days, model, answer }: Detail): Markup {
  const figures = byModel(answer.byModel)
  const names = Array.from(figures.keys()).sort()
  // Must come before the choices are drawn below. An answer for one model brings only that name,
  // and the others stay on offer because they were remembered earlier.
  for (const name of names) knownModels.add(name)
  const series = listOf(answer.days).map(recordOf)
  // Filters the names found, so a chosen model without figures gets no row.
  const shown = model ? names.filter((name) => name === model) : names
  const row = (title: string, totals: unknown) => textRow({ title, value: callsAndTokens(totals) })
  return html`
    ${settingGroup('', [
      choiceRow({ title: 'Days', name: 'usageDays129', chosen: String(days), options: windows }),
      choiceRow({
        title: 'Model',
        name: 'usageModel129',
        chosen: model,
        options: [['', 'All models'], ...Array.from(knownModels, (name) => [name, name] as const).sort()],
      }),
    ])}
    ${settingGroup(
      'By model',
      shown.map((name) => row(name, figures.get(name))),
    )}
    ${
      series.length > 1 &&
      settingGroup(
        'By day',
        series.map((one) => row(usageDayLabel163(one.day), one.totals)),
      )
    }
    ${usageGraphsHtml163(series, days)}
    <p class="setting-note">Per-tool usage is not available yet — tool runs are not counted as usage. Per-project usage is not available yet — turns do not carry a project yet.</p>`
}

/** A model may be had from several services: what it did for each of them counts together. */
function byModel(legs: unknown): Map<string, { calls: number; total_tokens: number }> {
  const figures = new Map<string, { calls: number; total_tokens: number }>()
  for (const models of Object.values(recordOf(legs))) {
    for (const [name, totals] of Object.entries(recordOf(models))) {
      const { calls, total_tokens } = recordOf(totals)
      const known = figures.get(name) ?? { calls: 0, total_tokens: 0 }
      // With 2 calls under one service and 1 under another, the model ends at 3. Anything that
      // isn't a number adds 0, since a single NaN would spoil the sum.
      figures.set(name, {
        calls: known.calls + (Number(calls) || 0),
        total_tokens: known.total_tokens + (Number(total_tokens) || 0),
      })
    }
  }
  return figures
}

/**
 * Day totals come here unsummed, so a missing figure shows as a dash, while those from `byModel`
 * are already numbers.
 */
function callsAndTokens(totals: unknown): string {
  const { calls, total_tokens } = recordOf(totals)
  const shown = (amount: unknown) => (Number.isFinite(amount) ? (amount as number).toLocaleString() : '—')
  return `${shown(calls)} calls · ${shown(total_tokens)} tokens`
}

/** A day without use has an empty bar: left out, the others would seem to follow one another. */
export function usageGraphsHtml163(series: unknown, days: unknown): Markup | null {
  // Should a day occur twice, its later entry counts.
  const byDay = new Map(listOf(series).map((one) => [textOf(recordOf(one).day), recordOf(recordOf(one).totals)]))
  // The graph ends at the last day in the answer, not at today, so the series has to come in
  // rising order. An empty series or an unreadable last stamp gives null and no graph.
  const last = dayIn(Array.from(byDay.keys()).at(-1))
  if (last === null) return null
  const count = daysIn(days)
  // Oldest first: with 7 days up to 7 January, index 0 goes back 6 days to 1 January. Steps of a
  // fixed length hold because the times are UTC, which has no clock changes.
  const stamps = Array.from({ length: count }, (_, index) => stampOf(last - (count - 1 - index) * day))
  const graph = (title: string, field: string) => {
    const bars = stamps.map((stamp) => ({
      label: usageDayLabel163(stamp),
      value: Number(byDay.get(stamp)?.[field]) || 0,
    }))
    // Each graph is measured against its own highest day: with a peak of 40, a day of 10 fills
    // 25%. The 1 avoids dividing by 0 when no day has any use.
    const scale = Math.max(1, ...bars.map(({ value }) => value))
    const rows = bars.map(
      ({ label, value }) =>
        html`<div class="ug-row163"><span class="ug-label163">${label}</span><span class="ug-bar163"><i style="width: ${Math.round((100 * value) / scale)}%"></i></span><span class="ug-val163">${figure(value)}</span></div>`,
    )
    return html`<section class="setting-group usage-graph163"><h2>${title}</h2>${rows}</section>`
  }
  return html`${graph('Calls per day', 'calls')}${graph('Tokens per day', 'total_tokens')}`
}

/**
 * In the order of `getUTCDay` and `getUTCMonth`, which count from 0 with Sunday and January.
 */
const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

/** "20250105" is "Sun 5 Jan", as the relay counts its days. */
export function usageDayLabel163(stamp: unknown): string {
  const time = dayIn(stamp)
  if (time === null) return textOf(stamp)
  // Read with the UTC getters, since `dayIn` made the time in UTC; local ones could name the day
  // before.
  const date = new Date(time)
  return `${weekdays[date.getUTCDay()]} ${date.getUTCDate()} ${months[date.getUTCMonth()]}`
}

function dayIn(stamp: unknown): number | null {
  const [, year, month, date] = /^(\d{4})(\d\d)(\d\d)$/.exec(textOf(stamp)) ?? []
  // `Date.UTC` counts months from 0, hence the minus 1. It doesn't reject days past the month's
  // end but runs on into the next month.
  return year === undefined ? null : Date.UTC(Number(year), Number(month) - 1, Number(date))
}

/**
 * Turns a time back into the form that `dayIn` reads. Its result is used as the key into the
 * relay's days, so the two have to match digit for digit.
 */
const stampOf = (time: number) => new Date(time).toISOString().slice(0, 10).replaceAll('-', '')

function figure(amount: unknown): string {
  // The fixed locale gives 1200 as "1,200" on any device. A number written as text isn't converted
  // and gets the dash.
  return Number.isFinite(amount) ? (amount as number).toLocaleString('en-GB') : '—'
}
