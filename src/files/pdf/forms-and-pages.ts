import type { PDFDocumentProxy } from 'pdfjs-dist'
import { NotLoaded } from '#core/late'
import { type Box, boxOf, labelOf } from '#documents/pdf/field-labels'
import { withDistinctFields } from '#documents/pdf/form'
import { withTurnedPages } from '#documents/pdf/turn-pages'
import type { FieldText } from '#files/pdf/field-letters'
import { withPdf } from '#files/pdf/open-pdf'
import { isOn } from '#files/pdf/remarks'
import { grouped, wordsOf } from '#files/tables/asked'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { bytesOfLetters, lettersOf } from '#rules/media/base64'
import { cut, oneLine } from '#rules/text'

/**
 * Changes that leave all the rest of a PDF as it is. The reader makes them: it opens whatever a bank or an office sends,
 * draws new values as the form wants them, and keeps the lock that an owner has put on the file.
 */
export interface PdfParts {
  count: number
  form: FormField[]
  /** What its owner allows nobody who has no password of theirs. */
  forbidden: Deed[]
  /** Why nothing else is known of it: it may need a password to be opened. */
  obstacle?: 'closed' | 'broken'
}

export interface FormField {
  name: string
  /** What the page says beside it. */
  label: string
  value: string
  /** What it can be set to, where it is no text. */
  choices?: string[]
  /** Whoever has made the form would read what its user never sees there. */
  isUnseen?: true
}

export type Deed = 'fill' | 'arrange' | 'join' | 'rewrite'

/** As the standard counts them. */
const right = { change: 8, copy: 16, annotate: 32, fill: 256, arrange: 1024 }

/** Of each list one is enough. */
const needed: Readonly<Record<Deed, readonly (readonly number[])[]>> = {
  fill: [[right.annotate, right.fill]],
  arrange: [[right.change, right.arrange]],
  join: [[right.change, right.arrange], [right.copy]],
  rewrite: [[right.change], [right.copy]],
}
const deeds = Object.keys(needed) as Deed[]

/** What there is to be changed in a PDF without writing it anew. */
export async function partsOfPdf(file: Blob, password?: string): Promise<PdfParts> {
  try {
    return await withPdf(file, { password }, async (document) => {
      const rights = await document.getPermissions()
      const isAllowed = (deed: Deed) => !rights || needed[deed].every((list) => list.some((one) => rights.has(one)))
      const form = (await fieldsOf(document)).map(({ places, ...field }) => field)
      return { count: document.numPages, form, forbidden: deeds.filter((deed) => !isAllowed(deed)) }
    })
  } catch (error) {
    if (error instanceof NotLoaded) throw error
    const obstacle = (error as Error).name === 'PasswordException' ? 'closed' : 'broken'
    return { count: 0, form: [], forbidden: [], obstacle }
  }
}

/** One of the places where a field stands, as the reader tells of it. */
interface Place {
  id: string
  type: string
  page: number
  rect: Box
  value: string | null
  editable?: boolean
  hidden?: boolean
  multiline?: boolean
  /** How many letters fit, or 0. */
  charLimit?: number
  /** Of a box that can be ticked. */
  exportValues?: string
  items?: { exportValue: string; displayValue: string }[]
  /** What the page says beside it. */
  label: string
  /** What it says before the first of several boxes. */
  head: string
  isSeen: boolean
}

interface Field extends FormField {
  places: Place[]
}

const kinds = ['text', 'combobox', 'listbox', 'checkbox', 'radiobutton']
const isTick = ({ exportValues }: Place) => exportValues !== undefined

async function fieldsOf(document: PDFDocumentProxy): Promise<Field[]> {
  const found = ((await document.getFieldObjects()) ?? new Map()) as Map<string, Place[]>
  const own = [...found].map(([name, places]) => ({
    name,
    places: places.filter(({ type, editable }) => editable && kinds.includes(type)),
  }))
  const fields = own.filter(({ name, places }) => name && places.length > 0)
  const hints = await label(
    document,
    fields.flatMap(({ places }) => places),
  )
  return fields.map(({ name, places }) => {
    const [{ id, value, items, head }] = places as [Place]
    const choices = choicesOf(places).map((one) => one.shown)
    const shown = choicesOf(places).find(({ stored }) => stored === value)?.shown ?? value ?? ''
    const isOfSeveral = !items && choices.length > 1
    const said = isOfSeveral ? bothOf(head, hints.get(id)) : namesOf(places, hints)
    const isUnseen = !places.some((place) => place.isSeen)
    return {
      ...{ name, label: said, value: shown, places },
      ...(choices.length > 0 && { choices }),
      ...(isUnseen && { isUnseen }),
    }
  })
}

/** Tells each place what stands beside it. Gives what some forms say of a field themselves, for those who can't see it. */
async function label(document: PDFDocumentProxy, places: readonly Place[]): Promise<Map<string, string>> {
  const hints = new Map<string, string>()
  for (const number of new Set(places.map(({ page }) => page))) {
    const page = await document.getPage(number + 1)
    const [{ items }, notes] = await Promise.all([page.getTextContent(), page.getAnnotations()])
    const words = items.flatMap((item) => {
      if (!('str' in item) || !item.str.trim()) return []
      const [left, bottom] = [item.transform[4] as number, item.transform[5] as number]
      return { text: item.str, box: [left, bottom, left + item.width, bottom + item.height] as const }
    })
    const here = places.filter((place) => place.page === number)
    const boxes = here.map(({ rect }) => rect)
    for (const place of here) {
      place.label = labelOf(place.rect, isTick(place), words, boxes)
      place.head = labelOf(place.rect, false, words, boxes)
      place.isSeen = !place.hidden && isOn(place.rect, boxOf(page.view))
    }
    for (const { id, alternativeText } of notes) if (alternativeText) hints.set(id, alternativeText)
    page.cleanup()
  }
  return hints
}

/** What is set in one of its places stands in all of them: a name may stand below an order as well. */
const namesOf = (places: readonly Place[], hints: ReadonlyMap<string, string> = new Map()): string =>
  [...new Set(places.map(({ id, label }) => bothOf(label, hints.get(id))))].filter(Boolean).join(' / ')

/** Only programs read what a form says of a field itself: “Name”, it may be, where the page has “Guarantor”. */
function bothOf(label: string, hint = ''): string {
  const [onPage, inForm] = [label, hint].map(wordsOf) as [string[], string[]]
  const isWithin = (some: readonly string[], all: readonly string[]) =>
    some.every((word) => all.some((one) => one.startsWith(word) || word.startsWith(one)))
  if (isWithin(onPage, inForm)) return hint || label
  return isWithin(inForm, onPage) ? label : `${label} / ${hint}`
}

/** Of several boxes each goes by the words beside it, if these differ. */
function choicesOf(places: readonly Place[]): { stored: string; shown: string }[] {
  const [first] = places
  if (first?.items)
    return first.items.map(({ exportValue, displayValue }) => ({ stored: exportValue, shown: displayValue }))
  const boxes = [...grouped(places.filter(isTick), ({ exportValues }) => exportValues!)]
  const names = new Set(boxes.map(([, same]) => namesOf(same)))
  const isNamed = boxes.length > 1 && names.size === boxes.length && !names.has('')
  return boxes.map(([stored, same]) => ({ stored, shown: isNamed ? namesOf(same) : stored }))
}

export interface FilledForm {
  bytes: Uint8Array<ArrayBuffer>
  filled: string[]
  /** Those that don't take what was to stand there. */
  missing: string[]
  /** Some viewers leave out letters that the form's own font doesn't have. */
  lacksLetters: boolean
}

/** Sets fields by their names. */
export async function fillForm(
  file: Blob,
  values: Readonly<Record<string, string>>,
  password?: string,
): Promise<FilledForm> {
  const wanted = new Map<string, string>()
  const texts: FieldText[] = []
  const saved = await withPdf(file, { password }, async (document) => {
    for (const { name, places, isUnseen } of await fieldsOf(document)) {
      const value = !isUnseen && Object.hasOwn(values, name) ? valueFor(values[name]!.trim(), places) : null
      if (value === null) continue
      wanted.set(name, value)
      for (const place of places) {
        document.annotationStorage.setValue(place.id, { value: isTick(place) ? place.exportValues === value : value })
        if (!isTick(place)) texts.push(textIn(place, value))
      }
    }
    return document.saveDocument()
  })
  const given = saved as Uint8Array<ArrayBuffer>
  const isWestern = texts.every(({ text }) => /^[\0-\xFF]*$/.test(text))
  const drawn = isWestern ? given : await (await import('#files/pdf/field-letters')).withAllLetters(given, texts)
  const bytes = drawn ?? given
  // The reader passes over what it can't set, so the new file is asked.
  const holds = await withPdf(new Blob([bytes]), { password }, async (document) => {
    const now = new Map((await fieldsOf(document)).map(({ name, places }) => [name, places[0]!.value ?? '']))
    return (name: string) => wanted.has(name) && plain(now.get(name)) === plain(wanted.get(name))
  })
  const names = Object.keys(values)
  return { bytes, filled: names.filter(holds), missing: names.filter((name) => !holds(name)), lacksLetters: !drawn }
}

function textIn({ id, rect, multiline = false, items }: Place, value: string): FieldText {
  const [left, bottom, right, top] = rect
  const text = items?.find(({ exportValue }) => exportValue === value)?.displayValue ?? value
  return { num: Number.parseInt(id, 10), text, width: right - left, height: top - bottom, isMultiline: multiline }
}

const plain = (value = '') => value.replace(/\s+/g, ' ').trim()

/** As the form keeps it. Null for what can't stand there, and for a tick that agrees to something else in another place. */
function valueFor(value: string, places: readonly Place[]): string | null {
  const stored = storedFor(value, places)
  const ticked = places.filter((place) => isTick(place) && place.exportValues === stored)
  return new Set(ticked.map(({ label }) => label)).size > 1 ? null : stored
}

function storedFor(value: string, places: readonly Place[]): string | null {
  const choices = choicesOf(places)
  const { charLimit = 0, items } = places[0]!
  if (choices.length === 0) {
    const fits = [value, value.replace(/\s+/g, '')].find(({ length }) => !charLimit || length <= charLimit)
    return fits ?? null
  }
  const isSame = (one: string) => one.toLowerCase() === value.toLowerCase()
  const named = choices.find(({ stored, shown }) => isSame(shown) || isSame(stored))
  if (named) return named.stored
  if (items) return value === '' ? '' : null
  // Whatever stands for "yes" ticks a single box. Of several, one has to be named, and that may be the one called "No".
  if (/^(?:|off|false|0)$/i.test(value) || yesOrNo(value) === false) return 'Off'
  return choices.length === 1 ? choices[0]!.stored : null
}

const longestHead = 80
const mostHeads = 100

/** How each page begins: "the invoice first" is said of what stands there, and not of numbers. */
export function headsOfPages(file: Blob, password?: string): Promise<string[]> {
  return withPdf(file, { password }, async (document) => {
    const heads: string[] = []
    for (let number = 1; number <= Math.min(document.numPages, mostHeads); number += 1) {
      const page = await document.getPage(number)
      const { items } = await page.getTextContent()
      const text = items.map((item) => ('str' in item ? item.str : '')).join(' ')
      heads.push(cut(oneLine(text), longestHead))
      page.cleanup()
    }
    return heads
  })
}

/** How far a page is turned, clockwise and in degrees, by its number from 1. */
export type Turns = Readonly<Record<number, number>>

/**
 * Pages by their numbers from 1, in the order in which they are to stand, some of them turned. Null when that can't be done.
 */
export async function keepPages(
  file: Blob,
  wanted: readonly number[],
  password?: string,
  turns: Turns = {},
): Promise<Uint8Array<ArrayBuffer> | null> {
  const kept = [...new Set(wanted)]
  const made = await arranged(file, kept, password)
  return made && Object.keys(turns).length > 0
    ? withTurnedPages(
        made,
        kept.map((page) => turns[page] ?? 0),
      )
    : made
}

function arranged(file: Blob, wanted: readonly number[], password?: string): Promise<Uint8Array<ArrayBuffer> | null> {
  return withPdf(file, { password }, async (document) => {
    const kept = wanted.filter((page) => page >= 1 && page <= document.numPages)
    const inOrder = kept.toSorted((one, other) => one - other)
    const places = inOrder.map((page) => kept.indexOf(page))
    const pages = { document: null, includePages: inOrder.map((page) => page - 1), pageIndices: places }
    const made = kept.length > 0 && (await document.extractPages([pages]))
    return made ? (made as Uint8Array<ArrayBuffer>) : null
  })
}

type Joined =
  { bytes: Uint8Array<ArrayBuffer>; pages: number } | { obstacle: 'closed' | 'broken' | 'owner'; at: number }

/** A page of somebody else's could send on what stands in the user's own, or run something as soon as it is shown. All places stay as they are. */
function sendingNothing(file: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const text = lettersOf(file)
  const harmless = text.replace(sending, (found, one?: string, other = '') => {
    const start = one ?? other
    return start + '/None'.padEnd(found.length - start.length)
  })
  return harmless === text ? file : bytesOfLetters(harmless)
}
const sending = /(\/S\s*)\/(?:SubmitForm|ImportData|Launch)\b|(?<=\/O\s*<<[^<>]{0,200})(\/S\s*)\/JavaScript\b/g

/** Several PDFs in their order, with their chapters and forms. Else what is in the way, and in which of them. */
export async function joinPdfs(files: readonly Blob[]): Promise<Joined> {
  let pages = 0
  for (const [at, file] of files.entries()) {
    const { count, forbidden, obstacle } = await partsOfPdf(file)
    if (obstacle) return { obstacle, at }
    if (forbidden.includes('join')) return { obstacle: 'owner', at }
    pages += count
  }
  const [first, ...others] = files as [Blob, ...Blob[]]
  const more = await Promise.all(others.map(async (file) => ({ document: new Uint8Array(await file.arrayBuffer()) })))
  const made = await withPdf(first, {}, (document) => document.extractPages([{ document: null }, ...more]))
  if (!made) throw new Error('The reader could not join these files')
  return { bytes: withDistinctFields(sendingNothing(made as Uint8Array<ArrayBuffer>)), pages }
}
