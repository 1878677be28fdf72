/*
 * Draws the life log as a screen of its own: a form for a new entry, a search and a time filter,
 * totals, and the entries with an edit form under the open one. What is chosen lives in module
 * variables, which the handlers in presses, changes and inputs set and draw reads afresh. Drawing,
 * totals and export all go through wantedOf, so they agree on what is filtered out. On the way in,
 * typed turns a form into a Candidate, and a returned error text, empty on success, decides
 * whether the form is cleared or closed.
 */
import { repaint } from '#core/shows'
import { downloadBlob } from '#files/downloads'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, type Options, settingGroup, textRow } from '#kit/setting-rows'
import { dayInWords, todayKey104 } from '#memory/log/days'
import { correctLogged, deleteLogged, logEntries } from '#memory/log/life-changes'
import { type Candidate, type LifeEntry, lifeLog98List } from '#memory/log/life-log'
import { entryText, nameOf, numberIn, sumsOf, unitOf } from '#memory/log/life-sums'
import { usualCurrency } from '#memory/log/own-money'
import {
  emptyLine,
  firstOf,
  line,
  listSearch,
  listTop,
  recordButton,
  selectField,
  showMore,
  startAnew,
} from '#memory/record-list'
import { csvText } from '#rules/csv'
import { searchForm } from '#rules/language/words'
import { numberOf } from '#rules/records/amounts'
import { LIFE98_METRICS, measureOf } from '#rules/records/measures'
import { dayOf } from '#rules/time/calendar'
import { isWithin, periodIn } from '#rules/time/periods'

const other = 'other'
/**
 * The keys double as metrics: what is picked goes into the entry unless it is budget or other.
 * Those two are handled by name in fieldsFor and typed, so neither may be the key of a measure.
 */
const kinds: Options = [
  ['budget', 'Spending'],
  ...Array.from(LIFE98_METRICS, ([key, { label }]) => [key, label] as const),
  [other, 'Something else'],
]
/**
 * Each value is the phrase that periodIn reads, so rewording one changes what is looked up, not
 * just its label.
 */
const times: Options = [
  ['', 'All time'],
  ['today', 'Today'],
  ['this week', 'This week'],
  ['last week', 'Last week'],
  ['this month', 'This month'],
  ['last month', 'Last month'],
  ['this year', 'This year'],
]
const sportUnits: Options = [
  ['km', 'km'],
  ['mi', 'miles'],
  ['min', 'minutes'],
  ['h', 'hours'],
]

const weightUnits: Options = [
  ['kg', 'kg'],
  ['lb', 'pounds'],
]

// Another tab has written: what is known here has been forgotten by now.
window.addEventListener('storage', ({ key }) => key?.startsWith('vexora_life_notes_v1') && repaint())

let kind = 'budget'
/**
 * An id and not the entry itself, because the list is read anew after a write and may then hold
 * other objects.
 */
let open: string | null = null
const search = listSearch()
let time = ''

/** What the search looks through, made once for each entry. */
const forms = new WeakMap<LifeEntry, string>()

/**
 * Keyed by the object: a correction builds a new entry, so its old search text is never found
 * again and goes with the old object.
 */
function formOf(entry: LifeEntry): string {
  const known = forms.get(entry)
  if (known !== undefined) return known
  const form = searchForm(`${entryText(entry)} ${entry.note} ${entry.date}`)
  forms.set(entry, form)
  return form
}

/**
 * Keeps the order of the log, oldest first. sumsOf depends on that, as it takes the last of a
 * group for the latest; draw turns the list round only for showing it.
 */
function wantedOf(all: readonly LifeEntry[]): LifeEntry[] {
  const period = time ? periodIn(time, dayOf(todayKey104())!) : null
  return all.filter((entry) => isWithin(entry.date, period) && search.finds(formOf(entry)))
}

export function draw(): Markup {
  // The filters hang on the whole log, not on what is wanted; otherwise a search without a match
  // would take its own field away.
  const all = lifeLog98List()
  const wanted = wantedOf(all)
  // One thing can have several texts: runs of 5 km and 3 km with another of 30 min give a distance
  // of 8 km and, beside it, the minutes, which can't be added to it.
  const sums = sumsOf(wanted).map(({ name, texts, count }) =>
    textRow({ title: name, about: `${count} ${count === 1 ? 'entry' : 'entries'}`, value: texts.join(' · ') }),
  )
  return html`
    <p class="setting-note">What you count of your days: money, kilometres, sleep, push-ups. Add it here, or say it in a chat: “I ran 10 km today, log it”. It stays on this device: a chat is told only what you ask there, and a reset does not wipe it.</p>
    <form class="setting-form" data-key="new entry" data-submit="addEntry">
      <label class="field">What ${selectField('kind', 'What it counts', kinds, kind)}</label>
      ${fieldsFor(kind)}
      <div><button class="button primary">Add to the log</button></div>
    </form>
    ${
      all.length > 0 &&
      html`<div class="setting-form" data-key="filters">
      ${listTop({ id: 'lifeSearch98', query: search.query, label: 'Search the log', placeholder: 'Search the log…' })}
      <div class="key-field">${selectField('time', 'Time', times, time)}<button type="button" class="button" data-press="export">Export</button></div>
    </div>`
    }
    <div id="lifeLogList98" class="record-part">
      ${settingGroup('Totals', sums.slice(0, 12))}
      ${settingGroup('Entries', firstOf(wanted.toReversed(), entryRow)) ?? emptyLine(all.length > 0 ? 'Nothing in the log fits.' : 'No entries yet.')}
    </div>`
}

/**
 * Serves both forms, empty without an entry. The field names are those that typed reads and
 * addEntry clears, so they must change together.
 */
function fieldsFor(metric: string, entry?: LifeEntry): Markup {
  const value = entry ? String(numberIn(entry)) : ''
  const unit = entry ? unitOf(entry) : ''
  // A plain text field, so that "2,6" reaches numberTyped just as it was written.
  const number = html`<input class="input" name="value" inputmode="decimal" value="${value}" placeholder="${metric === 'budget' ? 'Amount' : 'Number'}" aria-label="${metric === 'budget' ? 'Amount' : 'Number'}" autocomplete="off" required />`
  return html`
    ${metric === other && html`<input class="input" name="name" value="${entry?.kind === 'health' ? entry.metric : ''}" maxlength="60" placeholder="What do you count? Push-ups, pages, coffees…" aria-label="What you count" autocomplete="off" dir="auto" required />`}
    <div class="key-field">${number}${unitField(metric, unit)}</div>
    <div class="key-field">
      <input class="input" name="note" value="${entry?.note ?? ''}" maxlength="200" placeholder="${metric === 'budget' ? 'What for' : 'Note'}" aria-label="${metric === 'budget' ? 'What for' : 'Note'}" autocomplete="off" dir="auto" />
      <input class="input" type="date" name="date" value="${entry?.date ?? todayKey104()}" max="9999-12-31" aria-label="Day" />
    </div>`
}

/**
 * Only the last case has no field: the unit is fixed, typed sends an empty one, and healthOf in
 * the log settles it.
 */
function unitField(metric: string, unit: string): Markup {
  if (metric === 'budget' || metric === 'income') {
    const currency = unit || usualCurrency()
    return html`<input class="input" name="unit" value="${currency}" maxlength="3" aria-label="Currency" autocomplete="off" required />`
  }
  const measure = measureOf(metric)
  if (!measure)
    return html`<input class="input" name="unit" value="${unit}" maxlength="20" placeholder="Unit, if any" aria-label="Unit" autocomplete="off" dir="auto" />`
  // Whatever is counted by distance may be given in minutes or hours too.
  const options = measure.of.includes('distance') ? sportUnits : measure.of.includes('weight') ? weightUnits : null
  if (options) return selectField('unit', 'Unit', options, unit || measure.unit)
  return html`<span class="row-end">${measure.unit}</span>`
}

function entryRow(entry: LifeEntry): Markup {
  const { id, note, date } = entry
  const row = actionRow({ title: entryText(entry), about: line(dayInWords(date), note), press: 'openEntry', id })
  return html`<div data-key="entry ${id}">${row}${id === open && drawEntry(entry)}</div>`
}

function drawEntry(entry: LifeEntry): Markup {
  return html`<form class="record-detail" data-submit="saveEntry" data-id="${entry.id}">
    ${fieldsFor(kindOf(entry), entry)}
    <div class="setting-buttons"><button class="button primary">Save</button>${recordButton('Delete', 'deleteEntry', entry.id, 'danger')}</div>
  </form>`
}

/**
 * The choice under which an entry would be added again: "push-ups", being no measure, becomes
 * other and gets its name field back. Drawing and saving both ask here, so typed looks for the
 * fields that were drawn.
 */
const kindOf = (entry: LifeEntry) =>
  entry.kind === 'budget' ? 'budget' : measureOf(entry.metric) ? entry.metric : other

/**
 * Checks nothing itself. The metric must be the one the form was drawn for, since the unit field
 * holds a currency for budget, and a name field exists for other alone.
 */
function typed(form: HTMLElement, metric: string): Candidate {
  const data = new FormData(form as HTMLFormElement)
  const text = (name: string) => String(data.get(name) ?? '').trim()
  // An empty number stays empty text, as Number would make it 0. "1 000" loses its blank first,
  // while "-5" doesn't fit the pattern and goes on as text, which Number can read later.
  const value = numberTyped(text('value'))
  const about = { note: text('note'), date: text('date') }
  if (metric === 'budget') return { kind: 'budget', amount: value, currency: text('unit'), ...about }
  return { kind: 'health', metric: metric === other ? text('name') : metric, value, unit: text('unit'), ...about }
}

/** A comma is as good as a point. */
const numberTyped = (text: string) =>
  text === '' ? '' : /^[\d.,'’\s]+$/.test(text) ? numberOf(text.replace(/\s/g, '')) : text

export const presses = {
  more: showMore,
  addEntry(_: string, form: HTMLElement) {
    const { error } = logEntries([typed(form, kind)])
    if (error) return void notify20('action', error)
    // The next one is of today again, unless its writer says otherwise.
    for (const [name, value] of Object.entries({ value: '', note: '', date: todayKey104() })) {
      // Set on the field itself, because a new value attribute no longer shows once somebody has
      // typed there. Kind and unit are left for the next entry.
      const field = form.querySelector<HTMLInputElement>(`[name="${name}"]`)
      if (field) field.value = value
    }
  },
  openEntry(id: string) {
    open = open === id ? null : id
  },
  saveEntry(id: string, form: HTMLElement) {
    // Looked up again, as another tab may have deleted it while the form stood open.
    const entry = lifeLog98List().find((one) => one.id === id)
    // No field shows whose entry it is, so that is handed on here; a correction without it would
    // make the entry the user's own.
    const error = entry
      ? correctLogged(entry, { ...typed(form, kindOf(entry)), of: entry.of })
      : 'That entry is already gone.'
    if (error) notify20('action', error)
    else open = null
  },
  deleteEntry: (id: string): void => deleteLogged([id]),
  /** What the search and the time leave, as a table that any spreadsheet opens. */
  async export() {
    // Takes all that fits the filters, oldest first, including entries that the screen still holds
    // back behind "more".
    const rows = wantedOf(lifeLog98List()).map((entry) => [
      entry.date,
      nameOf(entry),
      String(numberIn(entry)),
      unitOf(entry),
      entry.note,
    ])
    // Without the mark, some programs read letters beyond English wrongly.
    const text = `\uFEFF${csvText([['date', 'what', 'number', 'unit', 'note'], ...rows])}`
    const file = new Blob([text], { type: 'text/csv' })
    const { ok } = await downloadBlob(file, `vexora-log-${todayKey104()}.csv`)
    if (!ok) notify20('fail', 'The log could not be exported just now.')
  },
}

export const changes = {
  kind(value: string) {
    kind = value
  },
  time(value: string) {
    time = value
    startAnew()
  },
}

export const inputs = {
  search: search.set,
}

/**
 * The kind stays as chosen, so the form for a new entry opens with it next time.
 */
export function closed(): void {
  open = null
  time = ''
  search.set()
}
