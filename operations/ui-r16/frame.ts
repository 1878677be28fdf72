import { connection } from '#operations/kit/connection'
import { copier } from '#operations/kit/copy'
import { type Given, idFrom, textFrom } from '#operations/kit/read'
import { recordOf } from '#rules/record'
import { cut, safely } from '#rules/text'
import { hideSecrets, isSecretName } from '#tools/guard/secrets'

/**
 * What the operations of this library share. Settings, sounds and screens belong to the app, which is asked through the
 * adapters; what it answers to a change goes back to the caller as it is.
 */

export interface Refusal {
  ok: false
  status: string
  /** For the user. */
  message: string
  [detail: string]: unknown
}

export function refuse(status: string, message: string, details?: object): Refusal {
  return { ok: false, status, message, ...details }
}

export const { ask, inSteps } = connection(
  (adapter) => refuse('MISSING', 'The required app connection is not available.', { adapter }),
  (adapter) => refuse('ERROR', 'The app connection could not complete this action.', adapter ? { adapter } : {}),
)

export const isRefused = (answer: unknown): answer is Refusal => recordOf(answer).ok === false

/** All that was made, or the first refusal. */
export const allOf = <Made>(made: readonly (Made | Refusal)[]): Made[] | Refusal =>
  made.find(isRefused) ?? (made as Made[])

/** What doesn't say so in as many words is no yes. */
export const isConfirmed = (answer: unknown): boolean => recordOf(answer).ok === true

const changes = { theme: 'applying', sound: 'choosing', colour: 'applying' }

/** Nothing that one sees or hears changes before it was shown, the user has agreed, and the app knows of that preview. */
export function changeOnceShown(
  what: keyof typeof changes,
  given: Given<'previewed' | 'confirmed' | 'previewId'>,
  verify: (previewId: string) => unknown,
  change: (previewId: string) => unknown,
): unknown {
  const { previewed, confirmed, previewId: id } = recordOf(given)
  const previewId = text(id, 160)
  const deny = (again: string) => refuse('DENIED', `Preview the ${what}${again} before ${changes[what]} it.`)
  if (previewed !== true || confirmed !== true || !previewId) return deny('')
  return inSteps(function* () {
    return isConfirmed(yield verify(previewId)) ? change(previewId) : deny(' again')
  })
}

export function text(value: unknown, most = 500, otherwise = ''): string {
  return cut(textFrom(value).trim(), most) || otherwise
}

export function safeId(value: unknown, most = 128): string {
  return idFrom(text(value, most), most)
}

const inAddress = 'access_token|refresh_token|id_token|api[_-]?key|token|signature|sig|auth|password|secret'
const beforeValue =
  '(?:api[_-]?key|(?:access|refresh|id)[_-]?token|authorization|password|passwd|secret|cookie|credential)'

/** "Bearer …", "?token=…" and "password: …" tell by their names that a secret follows, whatever it looks like. */
const named: readonly (readonly [RegExp, string])[] = [
  [/(?<!\w)bearer\s+[\w.~+/-]+=*/gi, 'Bearer [redacted]'],
  [new RegExp(`([?&](?:${inAddress})=)[^&#\\s]+`, 'gi'), '$1[redacted]'],
  [new RegExp(`(?<!\\w)(${beforeValue})\\s*[:=]\\s*["']?[^,\\s&"']+`, 'gi'), '$1=[redacted]'],
]

const redacted = (text: string): string =>
  hideSecrets(named.reduce((left, [secret, shown]) => left.replace(secret, shown), text))

const copied = copier({ levels: 8, items: 500, fields: 500, text: redacted })

/** A copy without secrets, for whatever is handed on or shown. */
export const clean = <Value>(value: Value): Value => copied(value).value as Value

const colours =
  /^(?:#[\da-f]{3,8}|(?:rgb|hsl)a?\([\d.%+\-,/\s]+\)|transparent|currentcolor|black|white|red|green|blue|gr[ae]y|rebeccapurple)$/i

/** The colour itself, or nothing where it is none or could be more than one. */
export function colour(value: unknown): string {
  const given = text(value, 96)
  return colours.test(given) ? given : ''
}

const longestAddress = 2048

/** Where an address without a host belongs when there is no page. Nobody ever answers there. */
const nowhere = 'https://page.invalid'

/** The whole address without its fragment. Nothing for one that isn't https, or that carries credentials. */
export function secureAddress(value: unknown): string {
  const given = textFrom(value).trim()
  const url = safely(() => new URL(given, globalThis.location?.href ?? nowhere), null)
  // Cut short, it would lead somewhere else.
  if (!given || given.length > longestAddress || url?.protocol !== 'https:' || url.username || url.password) return ''
  const names = [...url.searchParams.keys()]
  if (names.some((name) => isSecretName(name) || /^(?:sig|signature|token|auth)$/i.test(name))) return ''
  url.hash = ''
  return url.href
}
