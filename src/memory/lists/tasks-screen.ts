/*
 * Draws the settings screen of tracked items and answers what is pressed, typed or chosen on it.
 * `draw` builds the markup from `state.tracked104`; the names it gives to buttons, forms and
 * fields are the keys of `presses` and `changes`. Those handlers find the item by its id and alter
 * it inside `change`, with the functions of to-dos that leave saving to their caller. Which item
 * is unfolded and what is searched for are kept in this module, outside the state, until `closed`
 * clears them.
 */
import { openMessageById103 } from '#chats/messages/go-to-message'
import { late } from '#core/late'
import type { TrackedItem } from '#core/records'
import { state } from '#core/state'
import { confirmDlg132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, rowWithButton, settingGroup, textRow } from '#kit/setting-rows'
import { change } from '#memory/change-with-undo'
import {
  completeTracked104,
  createTracked104,
  deleteTracked104,
  findSimilarTracked104,
  isOpen,
  logProgress104,
  mostItems,
  planTracked,
  reopenTracked104,
  reviewTracked104,
  setBlocked104,
  suggestions104,
} from '#memory/lists/to-dos'
import { dayInWords, todayKey104 } from '#memory/log/days'
import { fixLine } from '#memory/log/log-lines'
import {
  emptyLine,
  firstOf,
  line,
  lineFixed,
  lineForm,
  listSearch,
  listTop,
  logOf,
  openLine,
  recordButton,
  selectField,
  showMore,
  takeLine,
  takeName,
} from '#memory/record-list'
import { trackedTypes } from '#rules/records/life-records'
import { begunLarge, inQuotes } from '#rules/text'

const items = ['tracked104'] as const
/**
 * Compared with all items, not with those found, so the search field doesn't vanish while typing
 * narrows the list. It comes with the ninth item.
 */
const fewEnough = 8
/**
 * "task" goes first and is taken out of the rest, or it would be offered twice.
 */
const types = ['task', ...trackedTypes.filter((type) => type !== 'task')].map(
  (type) => [type, begunLarge(type)] as const,
)

const priorities = [
  ['normal', 'Normal priority'],
  ['high', 'High priority'],
  ['low', 'Low priority'],
] as const

/**
 * The id of the one item whose details are unfolded, or null. `openItem`, `showTask` and `closed`
 * set it.
 */
let open: string | null = null
const search = listSearch()

/** Opens it with the next drawing. */
export function showTask(id: string): void {
  open = id
}

export function draw(): Markup {
  // Only the title and the next step are searched, not the logged notes.
  const isWanted = ({ title, nextAction }: TrackedItem) => search.holds(`${title} ${nextAction}`)
  const all = state.tracked104.list
  // `filter` has made a new array, so sorting it in place leaves the order of the store alone.
  // What changed last comes first.
  const wanted = all.filter(isWanted).sort((one, other) => other.updatedAt - one.updatedAt)
  // Blocked items count as open, so they stand among the routines or one-offs and not under
  // "Done".
  const active = wanted.filter(isOpen)
  return html`
    <p class="setting-note">Reservations, deliveries, reminders, ongoing projects and tasks — each with a status, a next step, and a link back to where it came from. Progress is logged without closing the item; an item closes only when its result is achieved.</p>
    <form class="setting-form" data-submit="addItem" data-own>
      <input class="input" id="tasksNewTitle104" name="text" maxlength="120" placeholder="Track something…" aria-label="New tracked item" autocomplete="off" dir="auto" />
      <div class="key-field">
        ${selectField('type', 'Type', types, 'task')}
        ${selectField('priority', 'Priority', priorities, 'normal')}
      </div>
      <div class="key-field">
        <input class="input" type="date" name="due" aria-label="Due date" />
        <button class="button primary">Track it</button>
      </div>
    </form>
    ${!search.query && drawReview()}
    ${all.length > fewEnough && listTop({ id: 'taskSearch104', query: search.query, label: 'Search tasks', placeholder: 'Search tasks…' })}
    <div id="tasksList104" class="record-part">
      ${wanted.length === 0 && emptyLine(search.query ? `Nothing has “${search.query}”.` : 'Nothing tracked yet — add one above, or ask in a chat (“Track my flight to Mombasa on Friday”).')}
      ${settingGroup(
        'Routines',
        firstOf(
          active.filter(({ routine }) => routine),
          itemRow,
          open,
        ),
      )}
      ${settingGroup(
        'One-offs',
        firstOf(
          active.filter(({ routine }) => !routine),
          itemRow,
          open,
        ),
      )}
      ${settingGroup(
        'Done',
        firstOf(
          wanted.filter((item) => !isOpen(item)),
          itemRow,
          open,
        ),
      )}
    </div>`
}

/**
 * Goes over the whole store whatever is searched for, which is why `draw` leaves it out during a
 * search.
 */
function drawReview(): Markup | null {
  const now = Date.now()
  const { overdue, dueSoon, blocked, noNextStep } = reviewTracked104(state.tracked104, now)
  // The keys are the headings on the screen, in this order. An overdue item that is blocked as
  // well is named in both rows.
  const rows = Object.entries({ Overdue: overdue, 'Due soon': dueSoon, Blocked: blocked, 'No next step': noNextStep })
    .filter(([, found]) => found.length > 0)
    .map(([title, found]) => {
      // With 7 overdue items the row names five and ends in "; and 2 more"; with exactly 5 it ends
      // after the last name.
      const more = found.length > 5 ? `; and ${found.length - 5} more` : ''
      const names = found.slice(0, 5).map((item) => item.title)
      return textRow({ title, about: `${names.join('; ')}${more}` })
    })
  // Said only while something is open. With an empty store, or with everything done, there is
  // nothing to reassure anyone about.
  if (rows.length === 0 && state.tracked104.list.some(isOpen)) {
    rows.push(textRow({ title: 'Nothing overdue, blocked, or missing a next step.' }))
  }
  const advice = suggestions104(state.tracked104, now, 5).map((title) => textRow({ title }))
  return settingGroup('Review', [...rows, ...advice])
}

function itemRow(item: TrackedItem): Markup {
  const { id, title, type, status, due, priority, nextAction } = item
  // Days are written as 2026-03-09, so comparing them as text puts them in order. What is due
  // today isn't late yet, and a finished item never is.
  const isLate = isOpen(item) && due && due < todayKey104()
  // The usual is left out: status "open", normal priority, and a next step that only repeats the
  // title, as `createTracked104` fills it in when none is given.
  const about = line(
    type,
    status !== 'open' && status,
    due && `${isLate ? 'was due' : 'due'} ${dayInWords(due)}`,
    priority !== 'normal' && `${priority} priority`,
    nextAction !== title && nextAction && `next: ${nextAction}`,
  )
  const row = rowWithButton(actionRow({ title, about, press: 'openItem', id }), {
    label: isOpen(item) ? 'Done' : 'Reopen',
    sign: isOpen(item) && 'to-do',
    about: title,
    press: isOpen(item) ? 'completeItem' : 'reopenItem',
    id,
  })
  // `noteBeside` looks for this key, starting with "item", to get from a button to the note form.
  // The row and its details must therefore stay inside one such element.
  return html`<div data-key="item ${id}">${row}${id === open && drawItem(item)}</div>`
}

function drawItem(item: TrackedItem): Markup {
  const { id, title, due, priority, nextAction, entries, status, source } = item
  // A next step equal to the title is shown as an empty field, since nobody has planned anything
  // yet. "Not blocked any more" shares `reopenItem` with the "Reopen" button of a finished item,
  // and "From chat" appears only while that chat is still in the state.
  return html`<div class="record-detail">
    ${lineForm({ submit: 'logItem', id, label: 'Add a note…', button: 'Log it', most: 2000 })}
    ${logOf(entries, { fix: 'fixItemLine', remove: 'unlogItem' }, id)}
    ${lineForm({ submit: 'nextItem', id, label: 'Next step…', button: 'Set', value: nextAction === title ? '' : nextAction })}
    ${lineForm({ submit: 'dateItem', id, label: 'Due date', button: 'Set date', value: due, type: 'date' })}
    ${hasCheckIn(id) && html`<p class="setting-note">Has a scheduled check-in.</p>`}
    ${selectField('itemPriority', 'Priority', priorities, priority, id)}
    <div class="setting-buttons">
      ${status === 'open' && recordButton('Blocked', 'blockItem', id)}
      ${status === 'blocked' && recordButton('Not blocked any more', 'reopenItem', id)}
      ${status !== 'done' && recordButton('Remind me tomorrow', 'remindOfItem', id)}
      ${source && state.chats[source.chatId] && recordButton('From chat', 'openSource', id)}
      ${recordButton('Delete', 'deleteItem', id, 'danger')}
    </div>
  </div>`
}

function hasCheckIn(id: string): boolean {
  // Until the scheduler has put its reader into `late`, there are no jobs and no check-in is
  // shown. Jobs that are done or delivered don't count.
  const jobs = late.schedulerMirrorRead20?.() ?? []
  return jobs.some((job) => job.trackedId104 === id && !job.done && !job.delivered)
}

/**
 * Turns a handler that wants the item into one that takes an id. If no item has that id any more,
 * nothing happens.
 */
const on = (act: (item: TrackedItem, element: HTMLElement) => unknown) => (id: string, element: HTMLElement) => {
  const item = state.tracked104.list.find((one) => one.id === id)
  return item && act(item, element)
}

/** Whoever writes a note and presses "Done" or "Blocked" has said how it ended, or what is in the way. */
function noteBeside(button: HTMLElement): string {
  // The form exists only while the item is unfolded. Otherwise the note is empty, and the log gets
  // a plain "Done." instead of "Done — " with the words.
  const form = button.closest('[data-key^="item"]')?.querySelector<HTMLFormElement>('[data-submit="logItem"]')
  const note = form ? takeLine(form) : ''
  // Emptied after reading, so that the same words aren't left there to be logged once more.
  form?.reset()
  return note
}

async function addItem(_: string, element: HTMLElement): Promise<void> {
  const form = element as HTMLFormElement
  const title = takeName(form, { label: 'tracked item', message: 'Enter a name to track first.' })
  if (!title) return
  // Read before the question below is asked, so the item gets what the form held when it was sent.
  const [type, due, priority] = ['type', 'due', 'priority'].map((name) => takeLine(form, name))
  // Looks among open items only: something finished can be tracked again without a question.
  const [similar] = findSimilarTracked104(state.tracked104, title)
  const question = `You already track ${inQuotes(similar?.title ?? '')}. Add another one anyway?`
  if (similar && !(await confirmDlg132('Add another one?', question, 'Add anyway', 'primary'))) return
  let made: TrackedItem | null = null
  // The notice is a function because `made` is set only by the edit that follows it. It gives no
  // words when nothing could be made.
  const isKept = change(
    items,
    () => (made ? 'Tracked' : ''),
    () => {
      made = createTracked104(state.tracked104, { title, type, due, priority }, Date.now())
    },
  )
  // The title isn't empty here, so null means that the store is full, finished items included. The
  // form keeps its contents unless the item was kept.
  if (!made) notify20('action', `There is room for ${mostItems} items — delete one first.`)
  else if (isKept) form.reset()
}

export const presses = {
  more: showMore,
  addItem,
  // Pressing the unfolded item folds it up, and pressing another one unfolds that in its place.
  openItem(id: string) {
    open = open === id ? null : id
  },
  completeItem: on((item, button) => {
    const note = noteBeside(button)
    // The scheduled jobs are cancelled in a function apart from the edit, as in `deleteItem`.
    // Blocking and reopening leave the jobs as they are.
    change(
      items,
      `“${item.title}” is done`,
      () => completeTracked104(item, note, Date.now()),
      () => late.cancelTrackedJobs104?.(item.id),
    )
  }),
  reopenItem: on((item) => change(items, `“${item.title}” is open again`, () => reopenTracked104(item, Date.now()))),
  blockItem: on((item, button) => {
    const note = noteBeside(button)
    change(items, `“${item.title}” is blocked`, () => setBlocked104(item, note, Date.now()))
  }),
  remindOfItem: (id: string) => late.scheduleTrackedCheckin104?.(id),
  logItem: on((item, form) => {
    const text = takeLine(form)
    // An empty line is never logged, and the form is emptied only once the note is kept.
    if (text && change(items, 'Note logged', () => logProgress104(item, text, Date.now()))) {
      ;(form as HTMLFormElement).reset()
    }
  }),
  openLine,
  fixItemLine: lineFixed(items, (id, entryId, text) => {
    const item = state.tracked104.list.find((one) => one.id === id)
    return item !== undefined && fixLine(item.entries, entryId, text)
  }),
  unlogItem(ids: string) {
    // Two ids arrive in one string, the item's and then the line's, with a space between them.
    // That is why `on`, which looks up a single id, isn't used here.
    const [id = '', entryId] = ids.split(' ')
    const item = state.tracked104.list.find((one) => one.id === id)
    if (!item) return
    change(items, 'Line deleted', () => {
      item.entries = item.entries.filter((entry) => entry.id !== entryId)
    })
  },
  nextItem: on((item, form) =>
    change(items, 'Next step set', () => planTracked(item, { nextAction: takeLine(form) }, Date.now())),
  ),
  dateItem: on((item, form) => change(items, 'Date set', () => planTracked(item, { due: takeLine(form) }, Date.now()))),
  deleteItem: on((item) =>
    change(
      items,
      `“${item.title}” is no longer tracked`,
      () => deleteTracked104(state.tracked104, item.id),
      () => late.cancelTrackedJobs104?.(item.id),
    ),
  ),
  openSource: on(({ source }) => {
    if (!source) return
    late.closeSettings76?.()
    openMessageById103(source.chatId, source.msgId)
  }),
}

export const changes = {
  itemPriority(priority: string, field: HTMLElement) {
    // A field hands over its new value first and carries the id in its data, so `on` doesn't fit
    // here either.
    const item = state.tracked104.list.find((one) => one.id === field.dataset.id)
    if (item) change(items, 'Priority set', () => planTracked(item, { priority }, Date.now()))
  },
}

export const inputs = {
  search: search.set,
}

/**
 * The next visit starts with everything folded and the whole list. A `showTask` meant for that
 * visit has to come after this.
 */
export function closed(): void {
  open = null
  search.set()
}
