/*
 * Shows, searches, clears and exports the browsing history, joining what this device holds with
 * what the server returns. The state lives in bw27.history78, which is replaced by a copy at each
 * step and then published. Local entries come first, and fetched ones are merged in later.
 */
import {
  clearHistory,
  exportFileName107,
  exportJson107,
  historySearch107,
  lvHistoryFetch78,
  lvHistoryLoad13,
  mergeHistory107,
} from '#browser/history'
import { lvSetStatus102 } from '#browser/live/panel'
import { lvTasksFetch78, lvTasksLoad78 } from '#browser/task-history'
import { bwPublish27 } from '#browser/workspace/publish'
import { bw27 } from '#browser/workspace/record'
import { downloadBlob } from '#files/downloads'
import { confirmDlg132 } from '#kit/dialogs'

export async function openHistory(): Promise<void> {
  bw27.history78 = { ...bw27.history78, open: true, tasks: lvTasksLoad78() }
  await findVisits(bw27.history78.query)
  const tasks = await lvTasksFetch78()
  // Spread anew after the wait, so that a search or a closing made meanwhile is kept and only the
  // tasks change.
  bw27.history78 = { ...bw27.history78, tasks }
  bwPublish27()
}

/** What this device knows shows at once, and that of the others as soon as it is there. */
export async function findVisits(query: string): Promise<void> {
  const own = historySearch107(lvHistoryLoad13(), query)
  bw27.history78 = { ...bw27.history78, query, items: own, offline: false }
  bwPublish27()
  const synced = await lvHistoryFetch78(query)
  // An answer that comes late is dropped: if "news" was typed while "ne" was still being fetched,
  // the result for "ne" must not replace the newer list.
  if (bw27.history78.query !== query) return
  // Null means that the shared list could not be had and marks the view offline; an empty array is
  // a real answer without matches.
  bw27.history78 = { ...bw27.history78, items: mergeHistory107(own, synced ?? []), offline: synced === null }
  bwPublish27()
}

export async function askToClearHistory(): Promise<void> {
  const detail = 'The pages you visited go from this device and from the list that your devices share.'
  if (!(await confirmDlg132('Clear the browser history?', detail, 'Clear'))) return
  const isAll = await clearHistory()
  // Searching for nothing resets the query and draws the list from what is left.
  await findVisits('')
  lvSetStatus102(
    isAll
      ? 'Browser history cleared.'
      : 'Cleared on this device. The list that your devices share could not be reached: clear it once more later.',
  )
}

export async function exportHistory(): Promise<void> {
  const synced = await lvHistoryFetch78()
  const made = exportJson107(lvHistoryLoad13(), synced ?? [], Date.now())
  const file = new Blob([JSON.stringify(made, null, 2)], { type: 'application/json' })
  const saved = await downloadBlob(file, exportFileName107)
  if (!saved?.ok) return lvSetStatus102('Could not export history just now.')
  const from = synced ? '' : ' (from this device only)'
  lvSetStatus102(`Exported ${made.count} history entries${from}.`)
}
