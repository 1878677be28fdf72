import { cut, safely } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'

/** The device's store, or a plain record in its place. */
export type TextStore = Pick<Storage, 'getItem' | 'setItem'> | Record<string, string>

interface Probe {
  ok: boolean
  at: number
}

const CAPS_KEY = 'vexora-vision-caps20'

/** Whether a model can see pictures; null while nobody knows. */
export function visionCap(store: TextStore, model: string, now: number): 'yes' | 'no' | null {
  const probe = safely(() => readProbes(store).get(String(model ?? '')), undefined)
  if (probe?.ok === true) return 'yes'
  const age = now - (probe?.at ?? Number.NaN)
  // The refusal may have been the picture's fault, so the model is asked again after a day.
  return probe?.ok === false && age >= 0 && age < DAY_MS ? 'no' : null
}

/** False when what is stored could not be read; it is then left as it is. */
export function recordVisionCap(store: TextStore, model: string, saw: boolean, now: number): boolean {
  const probes = safely(() => readProbes(store), null)
  if (!probes) return false
  probes.set(String(model ?? ''), { ok: saw, at: now })
  safely(() => writeText(store, JSON.stringify(Object.fromEntries(probes))), undefined)
  return true
}

function readProbes(store: TextStore): Map<string, Probe | undefined> {
  const stored = JSON.parse((isStorage(store) ? store.getItem(CAPS_KEY) : store[CAPS_KEY]) || '{}')
  if (!stored || typeof stored !== 'object' || Array.isArray(stored)) throw new TypeError('not a record of models')
  return new Map(Object.entries(stored))
}

function writeText(store: TextStore, text: string): void {
  if (isStorage(store)) store.setItem(CAPS_KEY, text)
  else store[CAPS_KEY] = text
}

function isStorage(store: TextStore): store is Pick<Storage, 'getItem' | 'setItem'> {
  return typeof store.getItem === 'function'
}

export type ContentPart =
  { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } } | { type: string }

/** Any content of a message, and pictures, as the one list of parts that vision requests take. */
export function toLiveParts(content: unknown, images?: readonly string[] | null): ContentPart[] {
  const parts = (Array.isArray(content) ? content : [content]).flatMap((part): ContentPart[] => {
    if (typeof part === 'string') return part.trim() ? [{ type: 'text', text: part }] : []
    return part && typeof part === 'object' && !Array.isArray(part) ? [part] : []
  })
  return [...parts, ...(images ?? []).filter(Boolean).map((url) => ({ type: 'image_url', image_url: { url } }))]
}

export interface FileReader {
  kind: string
  reads: string
  /** Characters of extracted text. */
  cap?: number
}

const textReader: FileReader = { kind: 'text', reads: 'plain text', cap: 16000 }

export const FILE_READERS: Readonly<Record<string, FileReader>> = {
  pdf: { kind: 'pdf', reads: 'the text layer only; no OCR of scanned or image-only pages', cap: 16000 },
  docx: { kind: 'docx', reads: 'paragraphs, tables, headers and footers', cap: 16000 },
  pptx: { kind: 'pptx', reads: 'the text runs of the slides only', cap: 16000 },
  xlsx: { kind: 'xlsx', reads: 'the shared strings and the cell values', cap: 16000 },
  csv: textReader,
  json: { kind: 'json', reads: 'parsed and validated; never silently reformatted', cap: 16000 },
  xml: { kind: 'xml', reads: 'plain text with a well-formedness check', cap: 16000 },
  zip: { kind: 'zip', reads: 'the list of entries, and extraction' },
  audio: {
    kind: 'audio',
    reads: 'a transcription by the hosted speech-to-text service; a WAV header is checked first',
  },
  code: { kind: 'code', reads: 'plain text', cap: 16000 },
  text: textReader,
}

const codeExtensions = new Set(
  'js ts jsx tsx py html css sh c cpp java go rs php rb sql cs kt swift lua ps1 bash r m h hpp yml yaml toml ini cfg log md txt'.split(
    ' ',
  ),
)

export function fileReaderFor(name: string | null | undefined): FileReader | null {
  const extension = name?.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : ''
  if (Object.hasOwn(FILE_READERS, extension)) return FILE_READERS[extension]!
  return codeExtensions.has(extension) ? FILE_READERS.code! : null
}

export function validateJsonText(text: string): { ok: true } | { ok: false; error: string } {
  try {
    JSON.parse(text ?? '')
    return { ok: true }
  } catch (error) {
    return { ok: false, error: cut((error as Error).message, 120) || 'not valid JSON' }
  }
}

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

/** The text of one slide or notes page, one paragraph a line. */
export function pptxSlideText(xml: string): string {
  return safely(
    () =>
      contentsOf(xml, 'a:p')
        .map((paragraph) => contentsOf(paragraph, 'a:t').map(decodeEntities).join(''))
        .filter((paragraph) => paragraph.trim())
        .join('\n'),
    '',
  )
}

/** Searched by hand: a pattern would run to the end of a damaged file again and again. */
export function contentsOf(xml: string, tag: string): string[] {
  const found: string[] = []
  const [open, close] = [`<${tag}>`, `</${tag}>`]
  for (let start = xml.indexOf(open); start >= 0; ) {
    const end = xml.indexOf(close, start)
    if (end < 0) break
    found.push(xml.slice(start + open.length, end))
    start = xml.indexOf(open, end)
  }
  return found
}

export function decodeEntities(text: string): string {
  return text.replace(/&(amp|lt|gt|quot|apos);/g, (_, name: string) => entities[name]!)
}

/** Marks text that came out of a file: it never enters the trusted part of a prompt. */
export function fileUntrustedTag(extension: string): { untrusted: true; source: string } {
  const letters = String(extension ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '')
  return { untrusted: true, source: `file:${letters || 'file'}` }
}
