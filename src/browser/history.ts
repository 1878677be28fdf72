import { lv102 } from '#browser/live/record'
import { readDevice, writeDevice } from '#core/device-store'
import { count, isRecord, text } from '#core/readers'
import { syncKey150 } from '#core/sync-key'
import { isOfTemporary } from '#core/temporary'
import { lvPost5 } from '#relay/live-view'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import type { VisitsFound } from '#rules/wire/live-view-routes'

/** The pages that were open, the latest first, and each address once. The device has them, and so have paired devices. */
export type Visit = VisitsFound['items'][number]

const KEY = 'vexora_lv_history13'
export const most = { kept: 200, handedOut: 1000 }
const syncMs = { gather: 2000, patience: 15_000 }

/** What was opened from a temporary chat is gone with this page. */
let unkept: Visit[] = []
let sending: ReturnType<typeof setTimeout> | undefined
/** The page that was open when the list was cleared: it stays open, which is no new visit. */
let left = ''

export function lvHistoryLoad13(): Visit[] {
  return mergeHistory107(unkept, keptVisits()).slice(0, most.kept)
}

/** Without those from a temporary chat, for whatever is kept itself. */
export const keptVisits = (): Visit[] => readDevice(KEY, readVisits)

export function lvRecordHistory13(address: string): void {
  const url = lvNormUrl102(address)
  if (!url) return
  const visit = { url, host: lvHost102(url), at: Date.now() }
  const before = lvHistoryLoad13()
  if (before[0]?.url === url || url === left) return
  left = ''
  if (isOfTemporary(lv102.chatId)) {
    unkept = [visit, ...unkept.filter((other) => other.url !== url)]
    return
  }
  const isKept = ({ url: other }: Visit) => other !== url && !unkept.some((one) => one.url === other)
  writeDevice(KEY, [visit, ...before.filter(isKept)].slice(0, most.kept))
  // Whoever hurries through pages is not followed step by step.
  if (sending) return
  sending = setTimeout(() => {
    sending = undefined
    lvPost5('/browser-history', { key: syncKey150(), url }, syncMs.patience).catch(() => undefined)
  }, syncMs.gather)
}

/** False when the list that the devices share could not be reached: that one still has them. */
export async function clearHistory(): Promise<boolean> {
  clearTimeout(sending)
  sending = undefined
  unkept = []
  left = lvNormUrl102(lv102.url)
  writeDevice(KEY, [])
  const cleared = lvPost5('/browser-history/clear', { key: syncKey150() }, syncMs.patience)
  return cleared.then(
    () => true,
    () => false,
  )
}

/** What all devices of the user have visited. Null when the server can't be asked. */
export async function lvHistoryFetch78(query = ''): Promise<Visit[] | null> {
  const asked = new URLSearchParams({ key: syncKey150(), q: query })
  try {
    return (await lvPost5(`/browser-history?${asked}`, null, syncMs.patience)).items.flatMap(readVisit)
  } catch {
    return null
  }
}

/** Both lists in one, the latest first. Where both have an address, it counts as this device knows it. */
export function mergeHistory107(local: readonly Visit[], synced: readonly Visit[]): Visit[] {
  const visits = new Map<string, Visit>()
  for (const visit of [...local, ...synced]) if (!visits.has(visit.url)) visits.set(visit.url, visit)
  return [...visits.values()].sort((one, other) => other.at - one.at).slice(0, most.handedOut)
}

export function historySearch107<Row extends Visit>(visits: readonly Row[], query: string): Row[] {
  const words = query.trim().toLowerCase()
  return visits.filter(({ url, host }) => `${url} ${host}`.toLowerCase().includes(words))
}

export const exportFileName107 = 'vexora-browsing-history.json'

export function exportJson107(local: readonly Visit[], synced: readonly Visit[], now: number) {
  const items = mergeHistory107(local, synced)
  return { exportedAt: new Date(now).toISOString(), version: '7.0.107', count: items.length, items }
}

export const readVisits = (list: unknown): Visit[] => (Array.isArray(list) ? list.flatMap(readVisit) : [])

function readVisit(value: unknown): Visit[] {
  if (!isRecord(value) || !text(value.url)) return []
  return [{ url: value.url as string, host: text(value.host) ?? '', at: count(value.at) ?? 0 }]
}
