/*
 * Paints the history sheet of the workspace: the visited pages, which can be searched, and below
 * them the recent browser tasks. The sheet is built once, and later calls only change what is in
 * it, so the search field and its handler stay. Typing changes nothing here by itself: it sends a
 * command, and the lists change only when showHistory gets another History object. The object
 * painted last is remembered, so that the same one isn't painted twice.
 */
import type { TaskEntry } from '#browser/task-history'
import { command } from '#browser/workspace/send'
import { siteOf, type WorkspaceState } from '#browser/workspace/state'
import { tile } from '#browser/workspace/tile'
import { counted } from '#chats/lists/badges'
import { icon } from '#kit/icons'
import { paintRows } from '#kit/keyed-rows'
import { html, type Markup, paint } from '#kit/markup'
import { byId } from '#kit/page'

type History = WorkspaceState['history78']

const pause = 300
const mostTasks = 10

let shown: History | null = null

export function showHistory(history: History): void {
  // Compared by identity: a History changed in place is not painted again while the sheet stays
  // open, so a change has to come as a new object.
  if (shown === history && byId('bwHistory').hidden === !history.open) return
  shown = history
  const place = byId('bwHistory')
  const wasOpen = !place.hidden
  place.hidden = !history.open
  place.classList.toggle('hidden', !history.open)
  if (!history.open) return
  if (!place.firstElementChild) build(place)
  const { query, items, tasks, offline } = history
  const field = byId<HTMLInputElement>('bwHistorySearch')
  // While someone types, the field is ahead of the query by at least the pause, and setting it
  // would take away the latest letters.
  if (document.activeElement !== field && field.value !== query) field.value = query
  byId('bwHistoryOff').hidden = !offline
  byId('bwHistoryCount').textContent = items.length > 0 ? counted(items.length, 'visit') : ''
  // With a query that finds nothing the button stays, since an empty result doesn't mean an empty
  // history.
  byId('bwHistoryClear').hidden = items.length === 0 && !query
  byId('bwHistoryNone').hidden = items.length > 0
  byId('bwHistoryNone').textContent = query ? 'No page matches.' : 'No pages visited yet.'
  // Where the host is empty, the address takes its place. The small line is cut to 60 characters,
  // while the button carries the full address.
  paintRows(
    byId('bwHistoryList'),
    items.map(({ url, host }): [string, Markup] => [
      url,
      html`<button type="button" class="row bw-history-row" data-bw-hist-url="${url}">${tile(siteOf(host))}<span class="row-text"><span class="bw-history-tx">${host.replace(/^www\./, '') || url}</span><small class="bw-history-sub">${url.replace(/^https?:\/\//, '').slice(0, 60)}</small></span></button>`,
    ]),
  )
  byId('bwHistoryTasksHead').hidden = tasks.length === 0
  paintRows(
    byId('bwHistoryTasks'),
    tasks.slice(0, mostTasks).map((task): [string, Markup] => [task.id, taskRow(task)]),
  )
  // Only when the sheet has just opened: a repaint with new results would otherwise pull the focus
  // out of the search field.
  if (!wasOpen) byId('bwHistoryBack').focus()
}

const states: Record<NonNullable<TaskEntry['status']>, string> = {
  working: 'At work',
  done: 'Done',
  partly: 'Partly done',
  failed: 'Failed',
  interrupted: 'Interrupted',
}

/**
 * A pending question replaces the status only while the task is at work. Without a jobId107 there
 * is nothing to rename, and the button is left out.
 */
function taskRow({ displayTitle107, title, url, status, jobId107, pendingQuestion }: TaskEntry): Markup {
  const name = displayTitle107 || title || url || 'Browser task'
  return html`<div class="row bw-history-task"><span class="row-text bw-history-tx">${name}<small class="bw-history-status">${status === 'working' && pendingQuestion?.question ? `Asks you: ${pendingQuestion.question}` : status && states[status]}</small></span>${
    jobId107 &&
    html`<button type="button" class="button quiet bw-history-rename" data-job107="${jobId107}" data-title107="${displayTitle107 || title}" aria-label="Rename: ${name}">Rename</button>`
  }</div>`
}

/**
 * Creates the elements that showHistory looks up by id, so it has to run before those lookups.
 */
function build(place: HTMLElement): void {
  paint(
    place,
    html`<div class="bw-sheet-head">
        <button type="button" id="bwHistoryBack" class="icon-button" title="Back to the page" aria-label="Back to the page" data-bw="history-back">${icon('back')}</button>
        <h3>History</h3>
        <span id="bwHistoryCount" role="status"></span>
        <button type="button" id="bwHistoryExport" class="icon-button" title="Export" aria-label="Export the history" data-bw="history-export">${icon('download')}</button>
        <button type="button" id="bwHistoryClear" class="icon-button" title="Clear browser history" aria-label="Clear browser history" data-bw="history-clear">${icon('delete')}</button>
      </div>
      <div class="search-field">${icon('search')}<input type="search" id="bwHistorySearch" placeholder="Search the pages you visited" aria-label="Search the pages you visited" autocomplete="off" dir="auto"></div>
      <p id="bwHistoryOff" class="bw-hint" hidden>Only the pages of this device: the others can't be reached just now.</p>
      <p id="bwHistoryNone" class="empty"></p>
      <div id="bwHistoryList"></div>
      <h4 id="bwHistoryTasksHead">Recent tasks</h4>
      <div id="bwHistoryTasks"></div>`,
  )
  let waiting: ReturnType<typeof setTimeout> | undefined
  byId<HTMLInputElement>('bwHistorySearch').oninput = ({ target }) => {
    clearTimeout(waiting)
    // The value is read when the timer fires. Letters typed at 0, 100 and 250 ms lead to one
    // search, at 550 ms.
    waiting = setTimeout(() => command('history-search', { q: (target as HTMLInputElement).value }), pause)
  }
}
