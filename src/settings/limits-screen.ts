import { guard } from '#core/guard'
import { repaint } from '#core/shows'
import { html, type Markup } from '#kit/markup'
import { settingGroup, textRow } from '#kit/setting-rows'
import { LV_BASE102 } from '#relay/deployment'
import { relayFetch76, relayHeaders65 } from '#relay/request'
import { isRecord, recordOf } from '#rules/record'
import { DAY_MS } from '#rules/time/calendar'
import { hasCloudBrowser } from '#settings/cloud-browser'

const patience = 10_000
/** What the browser allows in a day, in seconds. */
const browserTime = 600

/** As last heard: a source that doesn't answer leaves what it said before. */
const known: {
  usage: Record<string, unknown>
  budgets: Record<string, unknown>
  browser: number | null
} = { usage: {}, budgets: {}, browser: null }

export function draw(): Markup {
  const legs = getLegs163()
  const isComplete = legs.length > 0 && (known.browser !== null || !hasCloudBrowser())
  return html`
    ${settingGroup('Today', [
      textRow({ title: 'Calls', value: shown(known.usage.calls) }),
      textRow({ title: 'Tokens', value: shown(known.usage.total_tokens) }),
    ])}
    ${settingGroup('Usage limits', legs.length > 0 ? legs.map(textRow) : [missing('Limits are not available right now.')])}
    ${hasCloudBrowser() && browserGroup()}
    ${!isComplete && html`<button type="button" class="button" data-press="retry">Retry</button>`}
    <p class="setting-note">Resets daily at ${dayChange()}.</p>`
}

export const opened = refresh163
export const presses = { retry: refresh163 }

/** Each source has its own time, and shows as soon as it has come. */
export async function refresh163(): Promise<void> {
  await Promise.all([
    ask('/usage?days=1').then(acceptUsage163),
    ask('/budgets').then(acceptBudgets163),
    hasCloudBrowser() && refreshBrowser163(),
  ])
}

/** Whoever else asks for the usage hands it on, so that both show the same. */
export function acceptUsage163(answer: unknown): void {
  const { totals } = recordOf(answer)
  if (!isRecord(totals)) return
  known.usage = totals
  repaint()
}

export function acceptBudgets163(answer: unknown): void {
  const budgets = recordOf(answer).budgets ?? answer
  if (!isRecord(budgets)) return
  known.budgets = budgets
  repaint()
}

async function refreshBrowser163(): Promise<void> {
  const answer = recordOf(await askAt(`${LV_BASE102}/limits`, () => fetch(`${LV_BASE102}/limits`, request())))
  const { usedBrowserTimeSeconds: seconds } = recordOf(answer.limits)
  known.browser = Number.isFinite(seconds) ? (seconds as number) : null
  repaint()
}

const request = () => ({ headers: relayHeaders65(), signal: AbortSignal.timeout(patience) })
const ask = (path: string) => askAt(path, () => relayFetch76(path, request()))

async function askAt(place: string, fetching: () => Promise<Response>): Promise<unknown> {
  const read = async () => {
    const answer = await fetching().catch(() => null)
    return answer?.ok ? ((await answer.json()) as unknown) : null
  }
  return guard(`Asking ${place}`, read, null)
}

/** The relay's own names of its services mean nothing to anybody else. */
export function getLegs163(): { title: string; value: string }[] {
  return Object.keys(known.budgets)
    .sort()
    .map((key, place) => {
      const { spent, used, usedCount, limit, cap } = recordOf(known.budgets[key])
      const amount = [spent, used, usedCount].find(Number.isFinite)
      const most = [limit, cap].find(Number.isFinite)
      // Most services don't tell how much they allow. What was used is known all the same.
      const value = most === undefined ? `${shown(amount)} used` : `${shown(amount)} of ${shown(most)}`
      return { title: `Service ${place + 1}`, value: amount === undefined ? 'Usage unavailable' : value }
    })
}

function browserGroup(): Markup | null {
  if (known.browser === null) {
    return settingGroup('Browser', [missing('Browser time is not available right now.')])
  }
  const seconds = Math.round(known.browser)
  const excess =
    known.browser > browserTime ? `${seconds - browserTime}s over today's 600s — resets ${dayChange()}.` : ''
  const row = textRow({ title: 'Time used', value: `${seconds} of ${browserTime} seconds` })
  return settingGroup('Browser', [row], excess)
}

const missing = (text: string) => html`<p class="row setting-missing">${text}</p>`

function shown(amount: unknown): string {
  return Number.isFinite(amount) ? (amount as number).toLocaleString('en-GB') : '—'
}

/** What is counted by day begins anew at midnight in Greenwich: at three in the morning in Nairobi. */
export function dayChange(now: number = Date.now()): string {
  const midnight = Math.ceil(now / DAY_MS) * DAY_MS
  return new Date(midnight).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' })
}
