import { adapterOf, ask } from '#operations/kit/adapters'
import { copier } from '#operations/kit/copy'
import { maskedText, numberFrom, textFrom } from '#operations/kit/read'
import type { Input, Operation, Result } from '#operations/kit/result'
import { eachOf } from '#operations/kit/row'
import { isPlainRecord, recordOf } from '#rules/record'

export type { Input, Operation, Result }

export const version = '7.0.168-r12-draft'

export const text = maskedText

/** Only what is no number counts as not given: null and an empty text are 0. */
export function within(value: unknown, least: number, most: number, otherwise: number): number {
  const given = value === null ? 0 : numberFrom(value)
  return Math.min(most, Math.max(least, Number.isFinite(given) ? given : otherwise))
}

const isMedia = (value: unknown): boolean =>
  value instanceof Blob || value instanceof ArrayBuffer || ArrayBuffer.isView(value)

/** As much as is handed on of one text. */
export const mostText = 12_000

/** A picture written as a text is one only as a whole. */
const isPicture = (value: string): boolean => /^data:[^,]{1,200};base64,/i.test(value)

function copiers(most: { text: number; items: number; fields: number }) {
  const rules = { ...most, levels: 12, text: (value: string) => (isPicture(value) ? value : text(value, most.text)) }
  // Media come back by reference only.
  const other = (value: unknown) => (isMedia(value) ? { mediaHandleRequired: true } : null)
  return { clean: copier(rules), cleanAnswer: copier({ ...rules, other }) }
}

const endless = Number.POSITIVE_INFINITY
const brief = copiers({ text: mostText, items: 32, fields: 200 })
const whole = copiers({ text: endless, items: endless, fields: endless })

export const cleanRecord = (value: unknown): Input => recordOf(brief.clean(value).value)

/** The fields in which media themselves travel; anywhere else they are left behind. */
const mediaFields = new Set([
  'file',
  'image',
  'images',
  'mask',
  'video',
  'audio',
  'document',
  'attachment',
  'reference',
  'references',
])
const mediaLists = new Map([
  ['images', 16],
  ['references', 16],
  ['referenceimages', 16],
  ['attachments', 16],
  ['pageimages', 100],
])

/** Whoever makes or changes a picture, a film or a song gets a short request. All others get everything, and answer everything. */
const makers = new Set([
  'imageEditing',
  'backgroundRemoval',
  'imageProxy',
  'relayGeneration',
  'videoGeneration',
  'audioGeneration',
  'promptOptimiser',
  'mediaHistory',
  'agentTool',
])

/** What an adapter is handed; `isWhole` where nothing may be missing. */
export function requestOf(input: Input, isWhole = false): Input {
  const { clean } = isWhole ? whole : brief
  const mediaIn = ([name, value]: [string, unknown]): [string, unknown][] => {
    const field = name.toLowerCase()
    if (isMedia(value)) return mediaFields.has(field) ? [[name, value]] : []
    const most = mediaLists.get(field)
    if (!most || !Array.isArray(value)) return []
    const entries = value
      .slice(0, isWhole ? endless : most)
      .filter((entry) => isMedia(entry) || isPlainRecord(entry) || typeof entry === 'string')
    return [[name, entries.map((entry) => (isMedia(entry) ? entry : clean(entry).value))]]
  }
  const fields = Object.entries(input).slice(0, isWhole ? endless : 100)
  return { ...recordOf(clean(Object.fromEntries(fields)).value), ...Object.fromEntries(fields.flatMap(mediaIn)) }
}

export const result = <Data>(ok: boolean, status: string, data?: Data | null, reason = ''): Result<Data> => ({
  ok,
  status: text(status, 64),
  data: data ?? null,
  reason: text(reason),
})
export const ready = <Data>(data: Data): Result<Data> => result(true, 'descriptor-ready', data)
export const refuse = (status: string, reason: string): Result<never> => result<never>(false, status, null, reason)
export const invalid = (reason: string): Result<never> => refuse('invalid-input', reason)
export const missing = (reason: string): Result<never> => refuse('MISSING', reason)
export const outOfScope = (reason: string): Result<never> => refuse('out-of-scope', reason)

/** What one operation hands on to its adapter. */
export interface Task {
  adapter: string
  /** How the adapter is told what to do. */
  operation: string
  /** What makes the input unfit, or the user unprotected. */
  refuses?: (input: Input) => Result | null
  /** Said when the input is no record. */
  needs?: string
  /** What holds for every request, whatever the caller says. */
  terms?: object
  /** Why an answer that came can't be handed on. */
  rejects?: (data: unknown) => Result | null
  /** Said when the adapter isn't there. */
  absent?: string
}

export const taskOf =
  (task: Task): Operation =>
  async (input, adapters) => {
    if (!isPlainRecord(input)) return invalid(task.needs ?? 'A plain input object is required.')
    const refusal = task.refuses?.(input) ?? tooManyPages(input)
    if (refusal) return refusal
    const adapter = adapterOf(adapters, task.adapter)
    if (!adapter) return missing(task.absent ?? `The ${task.adapter} adapter is not wired.`)
    // A table, a game or a list of layers that lost its end would pass for all there is.
    const isWhole = !makers.has(task.adapter)
    const request = { ...requestOf(input, isWhole), ...task.terms }
    const context = Object.freeze({ operation: task.operation, version })
    const failed = () => refuse('adapter-error', 'The media adapter failed.')
    const { cleanAnswer } = isWhole ? whole : brief
    const answer = await ask(adapter, [request, context], (told) => readAnswer(told, cleanAnswer), failed)
    return (answer.ok && task.rejects?.(answer.data)) || answer
  }

/** Pages that were left behind would be missing from the text without a word. */
function tooManyPages({ pageImages }: Input): Result | null {
  const isTooMuch = Array.isArray(pageImages) && pageImages.length > 100
  return isTooMuch ? invalid('Up to 100 page images can be read at once.') : null
}

function readAnswer(answer: unknown, clean: typeof brief.cleanAnswer): Result {
  if (!isPlainRecord(answer)) {
    return refuse('invalid-adapter-result', 'The adapter did not return a successful result.')
  }
  const { ok, status, data, reason } = answer
  return ok === true
    ? result(true, 'ok', clean(data).value)
    : refuse(textFrom(status) || 'adapter-failed', textFrom(reason))
}

/** Operations that differ in nothing but what they ask of one adapter. */
export const tasksOf = <Name extends string>(adapter: string, absent: string, names: readonly Name[], needs?: string) =>
  eachOf(names, (operation) => taskOf({ adapter, operation, absent, needs }))

interface Approval {
  guard: string
  /** What the guard is shown. */
  request: unknown
  options: object
  absent: string
  denied: string
  failed: string
}

/** Nothing goes on without a plain yes; null is one. */
export async function notApproved(
  { guard, request, options, absent, denied, failed }: Approval,
  adapters: unknown,
): Promise<Result | null> {
  const adapter = adapterOf(adapters, guard)
  if (!adapter) return missing(absent)
  return ask<Result | null>(
    adapter,
    [request, options],
    (answer) => {
      const { ok, status } = recordOf(answer)
      return ok === true ? null : refuse(textFrom(status) || 'policy-blocked', denied)
    },
    () => refuse('guard-error', failed),
  )
}
