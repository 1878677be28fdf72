/*
 * Offers the connectors to programs under a fixed set of names. The tables of services and
 * operations are built from the catalogue once, when the module loads, and hold reads only. A read
 * by operation id takes two calls: `approveApiOperation88` checks the arguments and the user's
 * rule and stores an approval, then `execApiOperation88` spends it and asks the server through
 * `read`. Changes go through `runWrite` in the open chat instead. A refusal is thrown as an error
 * with a `code`, and a success is a record with `ok: true`.
 */
import { postAssistant20 } from '#chats/post'
import { connStatus74 } from '#connectors/accounts'
import { askServer, type ConnectorAnswer, connectorCall, type Extras, type Parameters } from '#connectors/ask-service'
import { type CatalogueEntry, CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { connSignout64, permitReads } from '#connectors/check-and-sign-out'
import { signIn } from '#connectors/connect'
import { errLine113 } from '#connectors/failure-in-words'
import { connFind76 } from '#connectors/find-connector'
import { saveKey } from '#connectors/keys'
import { permissionValue } from '#connectors/may-do'
import { infoTile, legsOfTile } from '#connectors/operation-tables'
import { fitted, isAllowedSomewhere } from '#connectors/operations/allowed-values'
import { openOperations } from '#connectors/operations/leg'
import { connectorRecord, isUsable } from '#connectors/records'
import { signInPage } from '#connectors/sign-in'
import { isSame } from '#core/copy-and-compare'
import { newId } from '#core/ids'
import { onFirstCall } from '#core/late'
import { genEnd81, genStart } from '#core/running'
import { openChat, state } from '#core/state'
import { userZone } from '#core/zone'
import { confirmDlg132 } from '#kit/dialogs'
import { addressIn } from '#operations/services/own-models'
import { isRecord, recordOf } from '#rules/record'

/** The user's accounts at other services, for callers that know these names. All of it is done by the connectors. */

// Every page loads this file, and hardly any calls it.
const { runWrite } = onFirstCall(() => import('#connectors/changes/ask-and-change'), 'runWrite')
const { lookFor } = onFirstCall(() => import('#connectors/look-for'), 'lookFor')

interface Service {
  service: string
  label: string
  /** Of its pages: where it is asked, only the server knows. */
  host: string
  auth: 'apikey' | 'oauth2' | 'server'
}

interface Operation {
  /** "github.getIssue" */
  id: string
  service: string
  op: string
  desc: string
  action: 'read'
  /** What it can't do without, and what it takes besides. */
  params: readonly string[]
  query: readonly string[]
}

const auths = { key: 'apikey', oauth_s2s: 'apikey', oauth: 'oauth2', relay: 'server' } as const
const entries = CONNECTOR_CATALOG76.flatMap(({ items }) => items)

function serviceOf({ id, name, url = '' }: CatalogueEntry): Service[] {
  // The first leg alone decides how the service is signed in to. A tile without legs gives an
  // empty list, which `flatMap` drops, so it is no service here.
  const [leg] = legsOfTile(id)
  const host = URL.canParse(url) ? new URL(url).host : ''
  return leg ? [{ service: id, label: name, host, auth: auths[leg.module.keyForm(leg.service)] }] : []
}

const API_SERVICES88: readonly Service[] = entries.flatMap(serviceOf)
const API_BLOCKED88 = entries.flatMap(({ id, name }) => {
  const told = infoTile(id)
  return told ? [{ service: id, label: name, reason: told.desc }] : []
})
/**
 * Keyed by tile. A tile can have several legs with service names of their own, so an operation's
 * `service` needn't be the key that it is found under.
 */
const API_OPERATIONS88: Readonly<Record<string, readonly Operation[]>> = Object.fromEntries(
  API_SERVICES88.map(({ service }) => [service, legsOfTile(service).flatMap(readsOf)]),
)

function readsOf({ module, service }: ReturnType<typeof legsOfTile>[number]): Operation[] {
  return openOperations(module.LEGS[service]!).flatMap((op) => {
    const { cls, label, params } = module.opSpec(service, op)!
    // Sorts the names by whether they are required: `number` of `github.getIssue` is, so it lands
    // in `params`, and the optional ones go to `query`.
    const named = (isRequired: boolean) => params.flatMap(({ name, required }) => (required === isRequired ? name : []))
    const told = { id: `${service}.${op}`, service, op, desc: label, action: 'read' } as const
    // Only class `r` gets through. A change such as `github.deleteFile` has no entry, so asking
    // for its approval ends in `unknown_op`.
    return cls === 'r' ? [{ ...told, params: named(true), query: named(false) }] : []
  })
}

const plain = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toLowerCase()
/**
 * Without the check for an empty text, an empty name would match a service whose host is empty.
 */
const calledSo = (text: unknown) => (one: { service: string; label: string; host?: string }) =>
  plain(text) !== '' && [one.service, one.label.toLowerCase(), one.host].includes(plain(text))

const apiService88 = (name: unknown): Service | null => API_SERVICES88.find(calledSo(name)) ?? null
const apiOperationsFor88 = (service: unknown): Operation[] => {
  const name = String(service ?? '')
  // `hasOwn` keeps a name like `constructor` from finding what each object inherits. The list is
  // copied, so that a caller who sorts or cuts it leaves the table as it is.
  return Object.hasOwn(API_OPERATIONS88, name) ? [...API_OPERATIONS88[name]!] : []
}
const apiOperation88 = (service: unknown, id: unknown): Operation | null =>
  apiOperationsFor88(service).find((operation) => operation.id === id) ?? null

const names = new Set(
  Object.values(API_OPERATIONS88).flatMap((all) => all.flatMap((one) => [...one.params, ...one.query])),
)
/**
 * Compared with the length of the JSON text, so it counts UTF-16 units and not bytes.
 */
const mostGiven = 131_072
/**
 * Lists, records, null and an empty text fail; 0 and false pass.
 */
const isPlain = (value: unknown) => ['string', 'number', 'boolean'].includes(typeof value) && value !== ''

/** By its name alone: services may take more, or other things, by the same name. */
function apiParamOk88(name: string, value: unknown): boolean {
  return names.has(name) && isPlain(value) && isAllowedSomewhere(name, value)
}

function apiArgsOk88(operation: Operation | null, given: unknown): boolean {
  if (!operation || !isRecord(given) || JSON.stringify(given).length > mostGiven) return false
  // Arguments pass only if `fitted` would leave them just as they are. One that it has to change
  // fails, which is why approval fits them first and checks the result.
  const fit = fitted(operation.service, given, userZone())
  const isTaken = (name: string) => operation.params.includes(name) || operation.query.includes(name)
  return (
    Object.entries(given).every(([name, value]) => isTaken(name) && isPlain(value)) &&
    operation.params.every((name) => name in given) &&
    'params' in fit &&
    isSame(fit.params, given)
  )
}

interface Connected {
  ref: string
  displayName: string
  service: string
  serviceName: string
  verificationStatus: 'verified' | 'unverified'
}

function connectionOf(id: string): Connected[] {
  const entry = connFind76(id)
  // A record that can't be used is still listed, as `unverified`; without a record or a catalogue
  // entry there is nothing to list.
  if (!entry || !connectorRecord(id)) return []
  const verificationStatus = isUsable(id) ? 'verified' : 'unverified'
  return [{ ref: id, displayName: entry.name, service: id, serviceName: entry.name, verificationStatus }]
}

const apiServices88List = (): Connected[] => Object.keys(state.connectors76).flatMap(connectionOf)
const apiServiceGet88 = (ref: unknown): Connected | null => apiServices88List().find((one) => one.ref === ref) ?? null

/** Failures are thrown, with the code that `apiErrorText88` has words for. */
function refused(code: string, told: Partial<ConnectorAnswer> = {}): Error {
  // `ok` and `error` come after the spread, so that the answer's own members can't replace them.
  return Object.assign(new Error(errLine113({ ...told, ok: false, error: code })), { code })
}
const apiErrorText88 = (code: unknown): string => refused(String(code ?? '')).message

type Good = Record<string, unknown> & { ok: true }

function good(answer: Partial<ConnectorAnswer>): Good {
  // Anything but a plain true is a failure, and one without a code becomes `no_answer`. The whole
  // answer goes along, for the words of the message.
  if (answer.ok !== true) throw refused(answer.error ?? 'no_answer', answer)
  return { ...answer, ok: true }
}

const read = async (service: string, op: string, given: Parameters): Promise<Good> => {
  const { result } = good(await connectorCall(service, op, given))
  return { ok: true, data: result }
}

interface Approval {
  ref: string
  operation: Operation
  args: Parameters
  until: number
}

/**
 * Kept in the page's memory, so an approval doesn't outlast a reload.
 */
const approvals = new Map<string, Approval>()
/**
 * Ten minutes, counted from the moment the approval is stored.
 */
const approvedMs = 600_000

/** The user's rule for the service decides, and where that is "ask", the user. It holds for this one read. */
async function approveApiOperation88(ref: string, id: string, given: Parameters = {}): Promise<Good> {
  const operation = apiOperation88(ref, id)
  if (!operation) throw refused('unknown_op')
  const fit = fitted(operation.service, recordOf(given), userZone())
  // For `page: 6` this gives the detail “page takes a number from 1 to 5”.
  if ('wrong' in fit) throw refused('invalid_request', { detail: `${fit.wrong} takes ${fit.takes}` })
  const args = fit.params
  // Still needed after fitting: it insists on each required name and refuses names that the
  // operation doesn't take.
  if (!apiArgsOk88(operation, args)) throw refused('invalid_request')
  // There is one, because the operation was itself built from this tile's legs.
  const leg = legsOfTile(ref).find(({ service }) => service === operation.service)!
  // `allow` goes straight through, `deny` ends in `scope_missing` without a question, and any
  // other rule opens the dialog.
  const rule = permissionValue(connectorRecord(ref), leg.module.opSpec(operation.service, operation.op)!.perm)
  const name = connFind76(ref)!.name
  const isAllowed =
    rule === 'allow' ||
    (rule !== 'deny' &&
      (await confirmDlg132(
        `Look into ${name}?`,
        `A program wants to read there: ${operation.desc}.`,
        'Allow',
        'primary',
      )))
  if (!isAllowed) throw refused('scope_missing')
  const approvalId = newId('read-')
  // Copied, so that a later change to the object can't alter what was approved.
  approvals.set(approvalId, { ref, operation, args: structuredClone(args), until: Date.now() + approvedMs })
  return { ok: true, approvalId }
}

/** Once. */
async function execApiOperation88(ref: string, approvalId: string, pages: Parameters = {}): Promise<Good> {
  const approval = approvals.get(approvalId)
  // Taken out before it is checked and before anything is sent, so a second run finds nothing,
  // even while the first still waits. A call with the wrong `ref` uses it up too.
  approvals.delete(approvalId)
  // An unknown or spent id gives undefined, which differs from any `ref`, so the first comparison
  // covers it.
  if (approval?.ref !== ref || approval.until < Date.now()) throw refused('invalid_request')
  const { operation, args } = approval
  // The page is the one thing that may differ from what was approved, and only where the operation
  // has it as an optional parameter. Other members of `pages` are ignored.
  const { page } = pages
  return read(operation.service, operation.op, {
    ...args,
    ...(page !== undefined && operation.query.includes('page') && { page }),
  })
}

const unsaid = { step: '', output: '', row: { input: '', outcome: '' } }

/** Looks for words in what a service holds. */
async function queryVaultApi118(ref: string, words: string): Promise<Good> {
  const { generalReads } = await import('#connectors/general-reads')
  if (!Object.hasOwn(generalReads, ref)) throw refused('unknown_op')
  let data: unknown
  // `lookFor` decides what to ask and calls back for it. Its own result is dropped: `data` keeps
  // what the last read gave, and stays undefined if there was none.
  await lookFor(generalReads[ref]!, words, words, async (op, given, service = ref) => {
    data = (await read(service, op, given)).data
    return { result: data, tell: async () => unsaid }
  })
  return { ok: true, data }
}

/** In the open chat, where the user sees exactly what is to be changed, and says yes or no. */
async function writeVaultApi119(
  _ref: string,
  service: string,
  op: string,
  args: Record<string, unknown> = {},
): Promise<Good> {
  const chat = openChat()
  if (!chat) throw refused('invalid_request')
  const generation = genStart(chat.id)
  try {
    const told = await runWrite(chat, { service, op, args }, generation)
    // With nothing told, nothing is posted, and the caller still gets `ok` with that empty `told`.
    if (told) await postAssistant20(chat, told)
    return { ok: true, told }
  } finally {
    // Reached when `runWrite` throws as well, so the generation begun above is ended either way.
    genEnd81(generation)
  }
}

async function startVaultOAuth88(_ref: string, service: string): Promise<Good> {
  if (!signInPage(service)) throw refused('unknown_service')
  await signIn(service, 'read')
  return { ok: true }
}

const tiers = ['allow', 'ask', 'deny'] as const

export const connectedServices = {
  API_SERVICES88,
  API_BLOCKED88,
  apiService88,
  apiReviewedServices88: (): Omit<Service, 'host'>[] =>
    API_SERVICES88.map(({ service, label, auth }) => ({ service, label, auth })),
  apiBlocked88: (name: unknown): (typeof API_BLOCKED88)[number] | null => API_BLOCKED88.find(calledSo(name)) ?? null,
  // Only the host counts here, not the id or label. A closing dot is dropped, so `github.com.` is
  // found too.
  apiServiceForHost88: (host: unknown): Service | null =>
    API_SERVICES88.find((one) => one.host !== '' && one.host === plain(host).replace(/\.$/, '')) ?? null,
  normalizeApiBase88: (raw: unknown): ReturnType<typeof addressIn> => addressIn(raw),
  API_OPERATIONS88,
  apiOperation88,
  apiOperationsFor88,
  apiParamOk88,
  apiArgsOk88,
  /** Each service is connected once, whatever its address. */
  apiServiceRef88: (service: unknown): string => apiService88(service)?.service ?? '',
  apiServices88List,
  apiServiceGet88,
  apiServiceVerified88: (ref: unknown): boolean => apiServiceGet88(ref)?.verificationStatus === 'verified',
  apiServiceDisplay88: (one?: Partial<Connected> | null): string => one?.displayName || 'Connected service',
  apiErrorText88,
  saveVaultApiService88: async ({ service }: Pick<Connected, 'service'>, key: string, extras?: Extras): Promise<Good> =>
    good(await saveKey(service, key, extras, () => undefined)),
  deleteVaultApiService88: async (ref: string): Promise<Good> => good(await connSignout64(ref)),
  async verifyVaultApiService88(ref: string): Promise<Good> {
    const { valid, reason } = await connStatus74(ref)
    // A connection that fails its check isn't thrown: the caller gets `verified: false` with a
    // code.
    return { ok: true, verified: valid === true, ...(valid !== true && { code: reason || 'no_answer' }) }
  },
  listVaultApiServices88: async (): Promise<Good> => ({ ok: true, services: apiServices88List() }),
  approveApiOperation88,
  execApiOperation88,
  fetchVaultApiSchema118: async (service?: string): Promise<Good> => ({
    ...{ ok: true, catalogueVersion: 1 },
    operations: service ? { [service]: apiOperationsFor88(service) } : API_OPERATIONS88,
  }),
  queryVaultApi118,
  async fetchVaultApiPermissions119(): Promise<Good> {
    // The rules are copied, so callers can't change the record through them. A connection without
    // rules gives an empty record.
    const permissions = apiServices88List().map(({ ref }) => [ref, { ...connectorRecord(ref)?.perms }])
    return { ok: true, permissions: Object.fromEntries(permissions) }
  },
  async setVaultApiPermissions119(service: string, operation: string, change: { readTier?: string }): Promise<Good> {
    // An unknown or missing tier is found nowhere in the list, and is refused before any rule
    // changes.
    const tier = tiers.find((one) => one === change.readTier)
    if (!tier || !apiServiceGet88(service)) throw refused('invalid_request')
    // The last part of the id is what counts: `github.getIssue` gives `getIssue`, and an empty
    // text stays empty.
    permitReads(service, tier, operation.split('.').at(-1))
    return { ok: true }
  },
  writeVaultApi119,
  startGoogleOAuth88: startVaultOAuth88,
  startVaultOAuth88,
  fetchPlacePhoto121: (_ref: string, place: string): Promise<Good> => read('places', 'getPhotos', { place }),
  // Filtering first means that a text or a sender alone leaves no stray space in the query.
  searchMessenger122: (_ref: string, { pageId, text, sender }: Partial<Record<string, string>>): Promise<Good> =>
    read('facebook', 'listMessages', { pageId, query: [text, sender].filter(Boolean).join(' ') }),
  // The two renamed members come after the spread, so they win over a `date` or `infants` in the
  // wish, even when they are undefined.
  searchDuffel123: (_ref: string, { departureDate, lapInfants, ...wish }: Record<string, unknown>): Promise<Good> =>
    read('duffel', 'searchFlights', { ...wish, date: departureDate, infants: lapInfants }),
  async listApiAudit88(): Promise<Good> {
    // This answer comes from the server directly and not through `connectorCall`, so it is judged
    // by `isGood`.
    const { isGood, body } = await askServer('/api/connectors/journal')
    if (!isGood) throw refused('no_answer')
    return { ok: true, entries: recordOf(body).entries ?? [] }
  },
}
