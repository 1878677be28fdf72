import { type Adapters, adapterOf, ask } from '#operations/kit/adapters'
import { copier } from '#operations/kit/copy'
import { textFrom, withoutControls } from '#operations/kit/read'
import { type Frame, rowsOf } from '#operations/kit/row'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { hideSecrets, isSecretName } from '#tools/guard/secrets'

/** What an operation found stands in `data`; why it refused, in `message`. */
export interface Answer<Data = unknown> {
  ok: boolean
  status: string
  data?: Data
  message?: string
  [field: string]: unknown
}

export type Input = Record<string, unknown>
export type Operation = (input?: unknown, adapters?: Adapters) => Promise<Answer>

/** Cut, but not trimmed. */
export const text = (value: unknown, most = 1000): string =>
  cut(withoutControls(textFrom(value)).replaceAll('\u007F', ''), most)
export const trimmed = (value: unknown, most?: number): string => text(value, most).trim()
/** What is said or was said is read to its end. */
export const whole = (value: unknown): string => text(value, Number.POSITIVE_INFINITY)

export function id(value: unknown): string {
  const given = whole(value).trim()
  return /^[A-Za-z\d][\w.:-]{0,159}$/.test(given) ? given : ''
}

export const list = (value: unknown, most = 100): unknown[] => listOf(value).slice(0, most)
export const records = (value: unknown, most?: number): Input[] => list(value, most).map(recordOf)
/** For what was said, and what is to be said. */
export const all = (value: unknown): Input[] => listOf(value).map(recordOf)

/** Only what was really measured or told: nothing and an empty text are no 0. */
export function number(value: unknown, least: number, most: number): number | null {
  const isGiven = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
  const given = isGiven ? Number(value) : Number.NaN
  return given >= least && given <= most ? given : null
}

export const distinct = (value: unknown, most = 50): string[] => [
  ...new Set(
    list(value, most)
      .map((entry) => trimmed(entry, 120))
      .filter(Boolean),
  ),
]

export interface Span {
  start: number
  end: number
}

const year = 31_622_400

export function span({ start, end }: Input): Span | null {
  const [from, to] = [number(start, 0, year), number(end, 0, year)]
  return from !== null && to !== null && to >= from ? { start: from, end: to } : null
}

/** The track of a shared screen has a kind of its own. */
const mediaKinds =
  /^\[object (?:Blob|File|FileSystemFileHandle|ArrayBuffer|SharedArrayBuffer|AudioBuffer|MediaStream|\w*MediaStreamTrack|ImageBitmap)\]$/

/** Sound and pictures: they reach the adapter as they are, and never come back. */
const isMedia = (value: unknown): boolean =>
  ArrayBuffer.isView(value) || mediaKinds.test(Object.prototype.toString.call(value))

const limits = { levels: 8, items: Number.POSITIVE_INFINITY, fields: 100 }

/** Adapters get what the caller has given, secrets and media included. */
const handOver = copier({
  ...limits,
  text: (value) => value,
  isSecret: () => false,
  number: (value) => (Number.isFinite(value) ? value : null),
  other: (value) => (isMedia(value) ? value : null),
})

const named =
  /((?:access|refresh|client).?token|api.?key|secret|password|authorization)(\s*[:=]\s*)(?:(?:basic|bearer)\s+)?[^\s,;]+/gi

/** "Password: …" is written down as it was said, but for the password. */
export const scrub = (value: string): string => hideSecrets(value).replace(named, '$1$2[redacted]')

/** Beside the names of secrets: whatever holds a token, a voice or a picture. */
const privateNames =
  /token|voice.?sample|reference.?audio|local.?reference|(?:audio|video|image).?blob|audio.?buffer|media.?stream|(?:^|_)sample(?:_|$)/i
/** Settings of a session that only sound like secrets. */
const harmless = /^(?:max_\w*tokens|sample_rate)$/i

const forAnswer = copier({
  ...limits,
  text: (value) => scrub(whole(value)),
  isSecret: (name) => (isSecretName(name) || privateNames.test(name)) && !harmless.test(name),
  below: '[omitted]',
  other: (value) => (isMedia(value) ? '[media omitted]' : '[omitted]'),
})
export const redact = (value: unknown): unknown => forAnswer(value).value
export const redactRecord = (value: unknown): Input => recordOf(redact(recordOf(value)))
/** Whether the copy for others says less than the value itself. */
export const losesSomething = (value: unknown): boolean => !forAnswer(value).isWhole

/** For a file or a program made of texts that were scrubbed: as a whole, its own signs would pass for parts of a secret. */
export const made = <Data extends object>(status: string, data: Data): Answer<Data> => ({ ok: true, status, data })
/** The names of its own fields an operation has chosen itself, so only their values are looked through. */
export const ready = <Data extends object>(status: string, data: Data): Answer<Data> =>
  made(status, Object.fromEntries(Object.entries(data).map(([name, value]) => [name, redact(value)])) as Data)
export const invalid = (code: string, message: string): Answer<never> => ({
  ok: false,
  status: 'INVALID',
  code,
  message,
})
export const missing = (
  required = 'verified integration adapter',
  message = 'The required runtime seam has not been verified; this operation is not run.',
): Answer<never> => ({ ok: false, status: 'MISSING', mark: 'NEEDS-BUILDER-CHECK', required, message })
export const failed = (message: string): Answer<never> => ({ ok: false, status: 'FAILED', message })
export const unapproved = (planned: object = {}): Answer<never> => ({
  ok: false,
  status: 'APPROVAL_REQUIRED',
  executed: false,
  ...planned,
})

const frame: Frame<Answer> = {
  refuse: (code, message) => {
    if (code === 'MISSING') return missing(message)
    return code === 'APPROVAL_REQUIRED' ? unapproved() : invalid(code, message)
  },
  call: async (adapters, name, payload, fixed, absent) => {
    const adapter = adapterOf(adapters, name)
    if (!adapter) return missing(name, absent)
    const given = { ...recordOf(handOver(payload).value), ...fixed }
    return ask<Answer>(adapter, [given], readAnswer, lost)
  },
}

const lost = () => failed('The requested voice operation failed; no fallback action was taken.')

function readAnswer(answer: unknown): Answer {
  if (typeof answer !== 'object' || answer === null || isMedia(answer)) return ready('completed', { value: answer })
  const told = redact(answer)
  return typeof told === 'object' ? (told as Answer) : lost()
}

export const row = rowsOf(frame)
export const { call } = frame

type Check = readonly [holds: (fields: object, input: Input) => boolean, code: string, message: string]

/** For rows: the user has said yes to just this. */
export const consent = (field: string, label: string): Check => [
  (_, input) => input[field] === true,
  'consent-required',
  `Explicit ${label} approval is required.`,
]
export function refusesConsent(input: Input, field: string, label: string): Answer | null {
  const [holds, code, message] = consent(field, label)
  return holds({}, input) ? null : invalid(code, message)
}

export const isApproved = (input: Input): boolean => recordOf(input.approval).confirmedByUser === true
export const approval: Check = [(_, input) => isApproved(input), 'APPROVAL_REQUIRED', '']

/** For rows: these fields of the input have to be there. */
export const given = (names: readonly string[], code: string, message: string): Check => [
  (_, input) => names.every((name) => Boolean(input[name])),
  code,
  message,
]
/** For rows: these have to be true, and nothing like it. */
export const isTrue = (names: readonly string[], code: string, message: string): Check => [
  (_, input) => names.every((name) => input[name] === true),
  code,
  message,
]
/** For rows: these say something once they were read. */
export const filled = <Name extends string>(names: readonly Name[], code: string, message: string) =>
  [(fields: Readonly<Record<Name, unknown>>) => names.every((name) => Boolean(fields[name])), code, message] as const

export const upTo = (most: number) => (value: unknown) => text(value, most)
export const trimmedTo = (most: number) => (value: unknown) => trimmed(value, most)
export const asGiven = (value: unknown): unknown => value
export const isYes = (value: unknown): boolean => value === true
export const record = (value: unknown): Input => (isRecord(value) ? value : {})
