import { adapterOf, ask, siblingOf } from '#operations/kit/adapters'
import { copier, endless, leftOut } from '#operations/kit/copy'
import { textFrom } from '#operations/kit/read'
import { type Input, id, isConfirmed, type Operation, type Result } from '#operations/meta-business/frame'
import { IntegCoreR19 } from '#operations/meta-business/library'
import { listOf, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { hideSecrets } from '#tools/guard/secrets'

export type { Input, Operation, Result }
export { id, isConfirmed }

export const text = (value: unknown, most = 2000): string => cut(textFrom(value).trim(), most)

/** An address, a path or a reference, or nothing: without its end it would be another one. */
export function entire(value: unknown, most: number): string {
  const given = textFrom(value).trim()
  return given.length > most ? '' : given
}

export const texts = (value: unknown, items: number, most: number): string[] =>
  listOf(value)
    .slice(0, items)
    .map((item) => text(item, most))

/** As far as an address goes, and no further: "anna@b.example-2" holds one too. A long text is read once. */
const hideAddresses = (given: string): string =>
  given.replace(/[\w.%+-]{1,64}@[a-z\d.-]{1,255}/gi, (found) => found.replace(/^.*@.*\.[a-z]{2,}/i, '[email hidden]'))

const masked = (given: string): string => hideAddresses(hideSecrets(given, 'Bearer [hidden]'))

/** Words for people: no key, no address and no telephone number stays in them. */
export const plainText = (value: unknown, most = 2000): string =>
  masked(text(value, most)).replace(/\+?\d[\d .()-]{7,}\d/g, '[number hidden]')

/** Whole names only: "tokenExpiry" is a date. */
export const isSecretName = (name: string): boolean =>
  /^(?:(?:access_?|refresh_?)?token|(?:app_?)?secret|password|authorization|cookies?|(?:raw_?|user_?)?(?:email|phone)|credential|private_?key)$/i.test(
    name,
  )

const rules = {
  number: (value: number) => (Number.isFinite(value) ? value : leftOut),
  isSecret: isSecretName,
  below: leftOut,
  other: () => leftOut,
  unsafe: ['__proto__'],
}
const copy = copier({ ...rules, levels: 8, items: 500, fields: 500, text: (given) => masked(text(given, 20_000)) })
/** What goes out is stored or sent there, so no limit of ours touches it. */
const copyAll = copier({ ...rules, ...endless, text: masked })

export const clean = (value: unknown): unknown => copy(value ?? null).value
export const cleanRecord = (value: unknown): unknown => clean(value ?? {})

export const result = (ok: boolean, status: string, data: unknown = null, message: unknown = ''): Result => ({
  ok,
  status: plainText(status, 80) || (ok ? 'ready' : 'MISSING'),
  data: clean(data),
  message: plainText(message, 600),
})
export const ready = (status: string, data: unknown): Result => result(true, status, data)
export const refuse = (status: string, message: string, data?: unknown): Result => result(false, status, data, message)
export const invalid = (message: string): Result => refuse('invalid-input', message)
export const missing = (message: string): Result => refuse('MISSING', message)
export const denied = (message: string): Result => refuse('not-allowed', message)
export const unconfirmed = (message: string): Result => refuse('approval-required', message)

export function readAnswer(given: unknown, otherwise?: string): Result {
  const answer = recordOf(given)
  const data = 'data' in answer ? answer.data : answer.result
  if (answer.ok === true) return result(true, textFrom(answer.status) || 'completed', data, answer.message)
  const said = textFrom(answer.message) || textFrom(answer.reason) || otherwise
  return refuse(textFrom(answer.status) || 'MISSING', said || 'The connection did not complete the request.', data)
}

/** What has to arrive whole (`fixed`) is set on the cleaned payload. */
export async function call(
  adapters: unknown,
  name: string,
  payload: object,
  absent?: string,
  fixed?: object,
): Promise<Result> {
  const adapter = adapterOf(adapters, name)
  if (!adapter) return missing(absent ?? `The ${name} connection is not available.`)
  const request = { ...recordOf(copyAll(payload).value), ...fixed }
  const failed = () => refuse('connection-error', 'The connection could not complete the request.')
  return ask(adapter, [request], (answer) => readAnswer(answer, absent), failed)
}

export const has = (adapters: unknown, ...names: string[]): boolean =>
  names.every((name) => adapterOf(adapters, name) !== null)

export const isVersion = (value: string): boolean => /^v\d+\.\d+$/.test(value)

export interface Session {
  connectionRef: string
  apiVersion: string
  credentialsRemainInWorker: true
}

export function sessionFrom(input: unknown): Session | null {
  const { apiSession } = recordOf(input)
  const connectionRef = id(recordOf(apiSession).connectionRef)
  const apiVersion = text(recordOf(apiSession).apiVersion, 40)
  return connectionRef && isVersion(apiVersion) ? { connectionRef, apiVersion, credentialsRemainInWorker: true } : null
}

/** A path below the service's own address, which can't lead to another host. */
export const isPath = (path: string): boolean =>
  /^\/(?!\/)/.test(path) && !path.includes('..') && !/[\\\p{Cc}]|%2e/iu.test(path)

export const methodOf = (request: unknown): string => text(recordOf(request).method || 'GET', 12).toUpperCase()

export const isReading = (method: string): boolean => method === 'GET' || method === 'HEAD'

/** An operation of the first integrations library, with the adapters that are meant for it. */
export async function callR19(adapters: unknown, name: string, input: unknown): Promise<Result> {
  const library = siblingOf(adapters, 'integCoreR19', IntegCoreR19)
  const run = adapterOf(library, name)
  if (!run) return missing(`The operation ${name} is not available.`)
  const given = recordOf(recordOf(adapters).r19Adapters ?? adapters)
  const otherwise = 'The earlier integration could not complete the request.'
  const failed = () => refuse('connection-error', otherwise)
  return ask(run, [input ?? {}, given], (answer) => readAnswer(answer, otherwise), failed)
}

export const services = ['whatsapp', 'meta_catalog', 'meta_capi', 'meta_pixel', 'meta_ads']

/** Only the build gate may ask; whoever claims to be it is looked up. */
export const claimsGate = (input: unknown, adapters: unknown): boolean =>
  recordOf(input).gateInvocation === true && has(adapters, 'verifyBuilderGateInvocation')

export const verifyGate = (adapters: unknown): Promise<Result> =>
  call(adapters, 'verifyBuilderGateInvocation', { gateInvocation: true, expectedConsumer: 'BuilderGate20' })
