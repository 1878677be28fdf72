/*
 * Shows the operations of a connector as rows that unfold into forms, and runs them. The state of
 * each opened row lives in a map outside the markup, so it outlasts a repaint. Run asks the gate
 * first: a refusal only leaves its line, a question waits for Confirm, and otherwise the fields
 * are read, checked and sent through the module that knows the operation. Whatever comes of it, a
 * complaint, an error or a result, ends up as the line of that row.
 */
import type { ConnectorAnswer, Parameters } from '#connectors/ask-service'
import { saveAnswered } from '#connectors/downloads'
import type { OperationSpec } from '#connectors/operation-specs'
import { legsOfTile, moduleWith, type TileLeg } from '#connectors/operation-tables'
import { fitted } from '#connectors/operations/allowed-values'
import { openOperations } from '#connectors/operations/leg'
import { connectorRecord } from '#connectors/records'
import { inWords } from '#connectors/result-for-people'
import { connectorView } from '#connectors/screen-state'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { userZone } from '#core/zone'
import { fileFrom } from '#files/blobs'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { serviceName } from '#rules/services'
import { safely, textOf } from '#rules/text'

/** An operation that has been opened. Folded again, it keeps what was typed and what came of it. */
interface OpenRow {
  isFolded?: boolean
  /**
   * Set while a call is under way. Run and Confirm both do nothing then, so a second press can't
   * send a write twice.
   */
  isRunning?: boolean
  line?: string
  /** The line is a question, and only "Confirm" goes on. */
  asks?: boolean
  /** Something that the user wants to send there was prepared elsewhere. */
  prepared?: PreparedCall
}

export interface PreparedCall {
  op: string
  args: Parameters
  /** It has been sent. */
  done(): void
}

/**
 * By service and operation, as keyOf joins them. No entry means that the row was never opened.
 */
const rows = new Map<string, OpenRow>()
/**
 * Holds the listKey of each list that is shown in full.
 */
const unfolded = new Set<string>()

/**
 * A call still under way keeps its own row object, so its answer doesn't turn up in a row opened
 * after this.
 */
export function forgetOperations(): void {
  rows.clear()
  unfolded.clear()
}

/** Opens the row of what was prepared for this connector, filled in. */
export async function takePreparedCall(id: string): Promise<void> {
  for (const { service } of legsOfTile(id)) {
    const prepared = await late.preparedCall?.(service)
    const spec = prepared && moduleWith(service, prepared.op)?.opSpec(service, prepared.op)
    // Nothing was prepared for this service, or no module knows the operation: the next leg may
    // still have something.
    if (!spec) continue
    rows.set(keyOf(service, spec.name), { prepared })
    // The filled row may lie beyond the first few, where it would stay out of sight.
    unfolded.add(listKey(service, spec.cls))
  }
}

/** All that can be done with a connector by hand. What only reads comes first, and of many just a few are shown. */
export function operationCards(id: string): readonly Markup[] {
  // Several legs of a tile may belong to one service. They share one section, since the sections
  // are keyed by service.
  const services = [...new Set(legsOfTile(id).map(({ service }) => service))]
  return services.flatMap((service, place) => {
    const legs = legsOfTile(id).filter((leg) => leg.service === service)
    const specs = legs.flatMap(specsOf)
    const label = serviceName(service)
    const [reads, writes] = (['r', 'w'] as const).map((kind) => specs.filter(({ cls }) => cls === kind))
    return [
      html`<section class="setting-group connector-operations" data-key="operations-${service}">
        ${place === 0 && html`<h2>Run an operation</h2>`}
        <p class="setting-note">${label}</p>
        ${list(service, 'r', reads!)}
        ${writes!.length > 0 && reads!.length > 0 && html`<p class="setting-note">${kinds.w}</p>`}
        ${list(service, 'w', writes!)}
      </section>`,
    ]
  })
}

function specsOf({ module, service }: TileLeg): OperationSpec[] {
  // An operation without a spec adds an empty list, and so gets no row.
  return openOperations(module.LEGS[service]!).flatMap((op) => module.opSpec(service, op) ?? [])
}

const kinds = { r: 'Read', w: 'Write & delete' } as const
const listKey = (service: string, kind: keyof typeof kinds) => `${service} ${kind}`

function list(service: string, kind: keyof typeof kinds, specs: readonly OperationSpec[]): Markup | null {
  if (specs.length === 0) return null
  const shown = firstOf(
    listKey(service, kind),
    specs.map((spec) => operationRow(service, spec)),
  )
  return html`<div class="rows" data-key="${kind}" role="group" aria-label="${kinds[kind]}">${shown}</div>`
}

const few = 6

/** Of a long list its beginning, and a row that shows the rest. */
export function firstOf(key: string, all: readonly Markup[]): readonly Markup[] {
  // With seven entries, a row that shows the rest would take the place of the only one it hides.
  // From eight on, six are shown and "Show all 8" follows.
  if (all.length <= few + 1 || unfolded.has(key)) return all
  return [
    ...all.slice(0, few),
    html`<button type="button" class="row connector-more" data-key="more" data-press="showAll" data-id="${key}"><span class="row-text">Show all ${all.length}</span></button>`,
  ]
}

const keyOf = (service: string, op: string) => `${service}.${op}`

function operationRow(service: string, spec: OperationSpec): Markup {
  const key = keyOf(service, spec.name)
  const row = rows.get(key)
  const isOpen = Boolean(row && !row.isFolded)
  return html`<div class="operation" data-key="${key}" ${row?.prepared && html`data-prepared`}>
    <button type="button" class="row" data-press="fold" data-id="${key}" aria-expanded="${String(isOpen)}"><span class="row-text">${spec.label}</span>${icon('forward')}</button>
    ${row && operationForm(service, key, spec, row)}
  </div>`
}

function operationForm(service: string, key: string, spec: OperationSpec, row: OpenRow): Markup {
  const { isFolded, isRunning, asks, line, prepared } = row
  const running = isRunning && html`disabled`
  // A folded form is hidden rather than left out, so its inputs stay in the page with what was
  // typed.
  return html`<form class="operation-form" data-submit="run" data-id="${key}" novalidate ${isFolded && html`hidden`}>
    ${spec.params.map((parameter) => field(service, spec, parameter, prepared))}
    <div class="setting-buttons"><button class="button" ${running}>Run</button></div>
    <div class="operation-result" role="status">
      ${line && html`<p class="as-written">${line}</p>`}
      ${asks && html`<button type="button" class="button primary" data-press="confirm" data-id="${key}" ${running}>Confirm</button>`}
    </div>
  </form>`
}

function field(
  service: string,
  spec: OperationSpec,
  { name, required, json }: OperationSpec['params'][number],
  prepared: PreparedCall | undefined,
): Markup | null {
  if (spec.upload && name === 'content') {
    // The prepared file goes along by itself through fileIn, so there is nothing to choose.
    if (fileIn(prepared)) return null
    return html`<input type="file" class="input" data-key="${name}" name="${name}" aria-label="File" />`
  }
  // Nobody could read it, nor change it.
  if (name === 'base64' && prepared) return null
  const label = labelOf(service, spec, name)
  const placeholder = required ? `${label} (required)` : label
  const value = prepared?.args[name]
  // Prepared values that aren't text are written out as JSON, which readFields parses again for a
  // JSON field. Where nothing was prepared the field stays empty.
  const text = typeof value === 'string' || value === undefined ? value : JSON.stringify(value, null, 2)
  const input =
    json || takesLines.includes(name)
      ? html`<textarea class="input" name="${name}" aria-label="${name}" placeholder="${placeholder}" rows="${json ? 3 : 1}" spellcheck="${String(!json)}">${text}</textarea>`
      : html`<input class="input" name="${name}" aria-label="${name}" placeholder="${placeholder}" value="${text}" autocomplete="off" autocapitalize="off" />`
  return html`<div class="operation-field" data-key="${name}">${input}<span aria-hidden="true">${label}</span></div>`
}

/** A field of one line would run the lines of a longer text together. */
const takesLines = [
  'body',
  'text',
  'content',
  'description',
  'notes',
  'message',
  'replaceText',
  'custom_instructions',
  'commit_message',
]

function labelOf(service: string, { name: op }: OperationSpec, name: string): string {
  return moduleWith(service, op)!.paramLabel(name)
}

export const operationPresses = {
  /** Whoever goes by the keyboard goes on where the list did. */
  showAll(key: string, button: HTMLElement): void {
    const { parentElement: shown } = button
    // The place of the button itself, where the first hidden row will stand: six rows and the
    // button make seven children, so 6. It is taken before the repaint, which removes the button.
    // The focus below needs the list to be redrawn in the same element by the time repaint
    // returns.
    const place = shown!.childElementCount - 1
    unfolded.add(key)
    repaint()
    shown!.children[place]?.querySelector<HTMLElement>('button, select')?.focus({ preventScroll: true })
  },
  fold(key: string): void {
    const row = rows.get(key)
    // The entry stays when the row is folded, and with it the line and what was prepared; only the
    // first press makes a new one.
    if (row) row.isFolded = !row.isFolded
    else rows.set(key, {})
  },
  run(key: string, form: HTMLElement): Promise<void> | void {
    const row = rows.get(key)
    if (!row || row.isRunning) return
    const id = connectorView.detail
    const [service, op] = key.split('.') as [string, string]
    const { ok, confirm, line } = moduleWith(service, op)!.opGate(id, service, op, connectorRecord(id))
    // Replaces what an earlier run left, so an old result or question doesn't stand beside the new
    // outcome.
    Object.assign(row, { line: line ?? '', asks: ok && confirm === true })
    // This calls the function `run` below, not this method, whose name isn't in scope here. If the
    // gate wants a confirmation, nothing is sent yet.
    if (ok && !confirm) return run(key, row, form as HTMLFormElement)
  },
  confirm(key: string, button: HTMLElement): Promise<void> | void {
    const row = rows.get(key)
    // Goes on only from a question that Run left open. The fields are read at this press, so
    // changes made since the question count.
    if (row?.asks && !row.isRunning) return run(key, row, button.closest('form')!)
  },
}

async function run(key: string, row: OpenRow, form: HTMLFormElement): Promise<void> {
  const [service, op] = key.split('.') as [string, string]
  const module = moduleWith(service, op)!
  const spec = module.opSpec(service, op)!
  const typed = readFields(service, spec, new FormData(form), row.prepared)
  // The question is used up even if a field turns out wrong below, so the next try goes through
  // Run and the gate again.
  row.asks = false
  if (typeof typed === 'string') {
    row.line = typed
    return
  }
  const chosen = form.querySelector<HTMLInputElement>('[type=file]')?.files?.[0]
  // A file chosen by hand goes before the prepared one. For operations without an upload this is
  // null, which also selects the plain call below.
  const file = spec.upload ? (chosen ?? fileIn(row.prepared)) : null
  if (spec.upload && !file) {
    row.line = 'Choose a file first.'
    return
  }
  Object.assign(row, { line: 'Running…', isRunning: true })
  // Shows the waiting line and disables the buttons before the call is awaited. The fields were
  // read before this.
  repaint()
  try {
    const answer = file
      ? await module.connectorUpload(service, op, typed, file)
      : await module.connectorCall(service, op, typed)
    if (!file) saveAnswered(answer, typed)
    row.line = linesOf(module, service, op, answer, typed)
    // Only a successful answer settles what was prepared. After a failure it stays with the row,
    // so that it can be run again.
    if (answer.ok && row.prepared) {
      row.prepared.done()
      delete row.prepared
    }
  } catch (error) {
    row.line = module.errLine(error)
  } finally {
    // Also after an error, or else the row would refuse each further press.
    row.isRunning = false
  }
}

/** One that was made for this, and travels unseen. */
function fileIn(prepared: PreparedCall | undefined): File | null {
  const { base64, title, name, format } = prepared?.args ?? {}
  if (typeof base64 !== 'string' || !base64) return null
  // `name` goes before `title`: a title "Plan" with the format "pdf" gives "Plan.pdf", and with
  // none of the three it is "file".
  return fileFrom(
    `data:application/octet-stream;base64,${base64}`,
    `${name ?? title ?? 'file'}${format ? `.${format}` : ''}`,
  )
}

function linesOf(
  module: TileLeg['module'],
  service: string,
  op: string,
  answer: ConnectorAnswer,
  typed: Parameters,
): string {
  if (answer.ok === false) {
    // A write without an answer may have reached the service, so running it again could do it
    // twice. A read has no such risk.
    const isOpen = answer.error === 'no_answer' && module.opSpec(service, op)?.cls === 'w'
    return `${module.errLine(answer)}${isOpen ? ' It may have been done all the same: look there before you run it again.' : ''}`
  }
  // An answer that carries no result of its own is shown as a whole.
  const result = answer.result ?? answer
  return inWords(result, module.formatResult(service, op, result, typed))
}

/** What was typed, as the operation takes it, or what is wrong with it. */
function readFields(
  service: string,
  spec: OperationSpec,
  form: FormData,
  prepared: PreparedCall | undefined,
): Parameters | string {
  const typed: Record<string, unknown> = {}
  for (const { name, required, json } of spec.params) {
    if (spec.upload && name === 'content') continue
    // What `field` left out, such as base64, is taken from the prepared call. Otherwise a required
    // one would be reported as missing though nobody could fill it in.
    if (!form.has(name) && prepared) {
      typed[name] = prepared.args[name]
      continue
    }
    const text = textOf(form.get(name)).trim()
    const label = labelOf(service, spec, name)
    if (!text && required) return `${label} is needed.`
    // An empty optional field is left out altogether, not sent as an empty text.
    if (!text) continue
    typed[name] = json ? safely(() => JSON.parse(text) as unknown, undefined) : text
    // JSON.parse never gives undefined, so this can only mean that it failed; a typed `null`
    // passes.
    if (typed[name] === undefined) return `${label} must be valid JSON.`
  }
  // Only the values of reads are fitted to what the service allows; those of a write go out as
  // typed.
  const fit = spec.cls === 'r' ? fitted(service, typed, userZone()) : { params: typed }
  return 'wrong' in fit ? `${labelOf(service, spec, fit.wrong)} takes ${fit.takes}.` : fit.params
}
