/*
 * Hands what a build has made to an outside service in two steps. `buildDestinationCall116` notes
 * a pending call on the job and opens the service's screen; `preparedCall` is asked later for what
 * waits there and adds the content. That content is read from the job's files at the time of
 * asking, so the pending entry itself stays small. It is cleared by `done`, and a new destination
 * replaces it.
 */
import type { CompiledRecord } from '#builder/delivery/documents'
import type { BuildJob } from '#builder/job/job-record'
import type { PreparedCall } from '#connectors/operation-cards'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { openChat } from '#core/state'
import { save } from '#core/storage'
import {
  type ConnectorCall,
  canvaDestination116,
  type Destined,
  gammaDestination116,
  googleDestination116,
  overleafDestination116,
} from '#documents/destinations'
import { constantOf, recalcWorkbook116 } from '#documents/office/formulas'
import type { DeckSpec } from '#documents/office/slides'
import type { DocumentSpec } from '#documents/office/word'
import type { WorkbookSpec } from '#documents/office/workbook'
import { serviceName } from '#rules/services'
import { textOf } from '#rules/text'

/** A document that waits on the screen of its service for the user's yes. */
export interface PendingDestination {
  dest: string
  /**
   * Null when the destination gets a file to take there by hand and there is no call to make.
   */
  call: ConnectorCall | null
  mode: string
  at: number
}

/**
 * A null service has no screen to open. `deck` is the content of the compiled deck's file, which
 * the makers that don't need it ignore.
 */
type Place = readonly [service: string | null, make: (job: BuildJob, deck: string) => Destined]

/**
 * An empty project name gives way to the fallback too.
 */
const nameOf = ({ projectName }: BuildJob, otherwise: string) => projectName || otherwise

const places: Readonly<Record<string, Place>> = {
  'google-docs': ['gdocs', (job) => googleDestination116('doc', { title: nameOf(job, 'Document') })],
  'google-sheets': ['gsheets', (job) => googleDestination116('sheet', { title: nameOf(job, 'Spreadsheet') })],
  'google-slides': [
    'gslides',
    (job) => googleDestination116('deck', { title: nameOf(job, 'Deck'), slides: deckOf(job)?.slides }),
  ],
  canva: ['canva', (job, base64) => canvaDestination116({ base64, title: nameOf(job, 'Design'), format: 'pptx' })],
  gamma: [null, (job, base64) => gammaDestination116({ base64, title: nameOf(job, 'Deck') })],
  overleaf: [null, ({ files }) => overleafDestination116({ files: { 'main.tex': files?.['main.tex'] ?? '' } })],
}

/** As people call it. */
export const nameOfPlace = (destination: string): string => serviceName(places[destination]?.[0] ?? destination)

const deckOf = ({ compiled116 }: BuildJob): CompiledRecord | undefined =>
  compiled116?.find(({ kind }) => kind === 'deck')

/** Prepares what a build has made for a service, and opens that service's screen, where the user sends it. */
export function buildDestinationCall116(chat: Chat, job: BuildJob, destination: string): Destined {
  // Looked up as an own key, so that a word such as `constructor` is unknown and doesn't find
  // something inherited.
  const place = Object.hasOwn(places, destination) ? places[destination] : undefined
  if (!place) return { ok: false, error: `Unknown destination "${destination}".` }
  const [service, make] = place
  // Without a deck or its file this is an empty text, and the maker decides whether it can go on.
  const made = make(job, job.files?.[deckOf(job)?.out ?? ''] ?? '')
  // This comes before the job is touched, so a refusal leaves an earlier pending entry in place.
  if (!made.ok) return made
  job.pendingDestination116 = {
    dest: destination,
    call: 'call' in made ? made.call : null,
    mode: 'mode' in made ? made.mode : 'call',
    at: Date.now(),
  }
  // Saved before the screen opens, so the pending entry is kept by the time the user gets there.
  save(chat)
  if (service) late.openConnDetail64?.(service)
  return made
}

/** What the open chat wants to send to a service, with the content that its build has given it. */
export function preparedCall(service: string): PreparedCall | null {
  const chat = openChat()
  const job = chat?.buildJob
  const call = job?.pendingDestination116?.call
  // An operation carries its service in front: `gdocs.createDoc` gives `gdocs` as the owner and
  // `createDoc` as the operation.
  const [owner, op = ''] = call?.op.split('.') ?? []
  if (!chat || !job || !call || owner !== service) return null
  // The content is spread last and wins over an argument of the same name in the pending call.
  return {
    op,
    args: { ...call.args, ...contentFor(op, job) },
    // It holds on to this job and chat, so it clears the right entry even if another chat has been
    // opened meanwhile.
    done() {
      job.pendingDestination116 = null
      save(chat)
    },
  }
}

const contents: Readonly<Record<string, readonly [kind: string, read: (spec: object) => Record<string, unknown>]>> = {
  createDoc: ['document', (spec) => ({ text: wordsOf(spec) })],
  createSheet: ['workbook', (spec) => ({ values: valuesOf(spec) })],
  createDeck: [
    'deck',
    ({ slides = [] }: DeckSpec) => ({
      slides: slides.map(({ title, bullets = [] }) => ({ title: textOf(title), bullets: bullets.map(textOf) })),
    }),
  ],
}

function contentFor(op: string, { compiled116, files }: BuildJob): Record<string, unknown> {
  // An operation that isn't listed, such as Canva's import, adds nothing, as its call already
  // carries the file.
  const [kind, read] = Object.hasOwn(contents, op) ? contents[op]! : []
  // The last compiled record of the kind counts, so a document made anew goes out in the place of
  // the earlier one.
  const spec = files?.[compiled116?.findLast((made) => made.kind === kind)?.spec ?? '']
  return spec && read ? read(JSON.parse(spec)) : {}
}

function wordsOf({ blocks = [] }: DocumentSpec): string {
  return blocks
    .map(({ text, items, rows, caption }) => {
      // Items are looked for first, then rows, then text or caption. A row of `Tea` and `2`
      // becomes one line with a tab between them, and blocks that give no text are dropped before
      // joining.
      if (Array.isArray(items)) return items.map((item) => `• ${textOf(item)}`).join('\n')
      if (Array.isArray(rows)) return rows.map((row: unknown[]) => row.map(textOf).join('\t')).join('\n')
      return textOf(text) || textOf(caption)
    })
    .filter(Boolean)
    .join('\n\n')
}

function valuesOf(spec: WorkbookSpec): unknown[][] {
  // Just the first sheet is sent; a workbook without sheets gives an empty list.
  const [sheet] = spec.sheets ?? []
  const worked = recalcWorkbook116(spec).values[String(sheet?.name)] ?? []
  // For each cell the worked-out value comes first, then its constant, then an empty text. As `??`
  // passes over null and undefined alone, a result of 0 stays 0.
  return (sheet?.rows ?? []).map((row, place) =>
    row.map((cell, column) => worked[place]?.[column] ?? constantOf(cell) ?? ''),
  )
}
