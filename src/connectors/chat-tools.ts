import { block } from '#chats/chat-tools'
import { latestAnswer } from '#chats/messages/latest-answer'
import { accountsToAsk } from '#connectors/accounts'
import type { ConnectorAnswer } from '#connectors/ask-service'
import { CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { canBeRevalidated, connRevalidate64 } from '#connectors/check-and-sign-out'
import { saveAnswered } from '#connectors/downloads'
import { textOfFile } from '#connectors/file-text'
import { generalReads, mayReadUnasked, readsMeant, readsNamed } from '#connectors/general-reads'
import { inviterOf } from '#connectors/invitations'
import { type Ask, foundIn, lookFor, type Read } from '#connectors/look-for'
import { noteMailsRead } from '#connectors/mails-read'
import { permissionValue } from '#connectors/may-do'
import type { OperationSpec } from '#connectors/operation-specs'
import { legsOfTile, moduleWith, serviceTile112, type TileLeg } from '#connectors/operation-tables'
import { fitted } from '#connectors/operations/allowed-values'
import { openOperations } from '#connectors/operations/leg'
import { readOrRecall } from '#connectors/reads/last-answers'
import { connBgSyncAllowed74, connectorRecord, connState76 } from '#connectors/records'
import { entriesIn, linesForModel, oncePerSeries } from '#connectors/result-for-models'
import { copyOf, isReadable } from '#connectors/saved-copy'
import { isSame } from '#core/copy-and-compare'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { passagesFor } from '#files/for-model'
import { parseModelJson } from '#rules/answers/replies'
import { appNames } from '#rules/app-names'
import { extractUrls } from '#rules/pages/urls'
import { isRecord, listOf, recordOf } from '#rules/record'
import { agoInWords } from '#rules/records/devices'
import { peopleIn } from '#rules/records/mails'
import { cut, oneLine, textOf } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'
import { typedAddress } from '#rules/wire/typed-addresses'
import type { Sent, ToolCallRun, ToolOutcome } from '#tools/native'
import { isQuestion, saysYes } from '#wishes/answers'
import { says } from '#wishes/said'
import { isAboutLast, servicesMeant } from '#wishes/services'

/** How models read from connected services. What these answer was written by others, and steers nobody. */

interface Tile {
  id: string
  name: string
}

/** An operation that changes nothing. */
interface ReadOperation extends TileLeg {
  spec: OperationSpec
}

const tiles = (): Tile[] => CONNECTOR_CATALOG76.flatMap(({ items }) => items)
const connected = () => tiles().filter(({ id }) => isReadable(id))

const services = () =>
  connected().flatMap(({ id, name }) => legsOfTile(id).map(({ service }) => ({ id: service, name })))

function reads(tile: string): ReadOperation[] {
  return legsOfTile(tile).flatMap(({ service, module }) =>
    openOperations(module.LEGS[service]!)
      .map((op) => ({ service, module, spec: module.opSpec(service, op)! }))
      .filter(({ spec }) => spec.cls === 'r' && !spec.upload),
  )
}

/** `gmail: searchMessages(q), getThread(id*)`: a star marks what is needed. */
function told(all: readonly ReadOperation[], most = all.length): string {
  const services = [...new Set(all.map(({ service }) => service))]
  const ofOne = (service: string) => {
    const own = all.filter((read) => read.service === service)
    const more = own.length > most ? ['help for more'] : []
    return `${service}: ${[...own.slice(0, most).map(written), ...more].join(', ')}`
  }
  return services.map(ofOne).join('\n')
}

/** How many come at once, and in which order, matters less than the time it takes a model to read of it. */
const rarelyNeeded = /^(?:\$top|per_?page|page|page_?size|limit|offset|sort|order|max_?results|cursor)$/i

function written({ spec: { name, params } }: ReadOperation): string {
  const inputs = params.filter((one) => one.required || !rarelyNeeded.test(one.name))
  return `${name}(${inputs.map((one) => one.name + (one.required ? '*' : '')).join(', ')})`
}

/** Past that, a model asks a service what it can do, instead of reading it of all with each question. */
const mostServices = 6
/** A model at home reads each word of it before it begins. */
const mostMeant = 3
const mostOperations = 12

/** All that can be read now, for models that get declarations. */
export function whatCanBeRead(): string {
  const all = connected()
  const names = all.map(({ name }) => name).join(', ')
  const [first, others] = [all.slice(0, mostServices), all.slice(mostServices)]
  const operations = first.map(({ id }) => told(reads(id), 2 * mostOperations)).filter(Boolean)
  const more = others.length > 0 ? `\n${others.map(({ id }) => id).join(', ')}: ask with the operation "help".` : ''
  return `Read from a connected service — ${names}. Reads only: it cannot change, create or delete anything. For a change, the user has the service’s own screen in Settings. Give the service, the operation and its inputs, of which those with a star are needed:\n${operations.join('\n')}${more}`
}

/** For a model without declarations, of those services alone that its question may be about. */
export function howToRead(question: string, before: readonly string[]): string {
  const all = connected().flatMap(({ id, name }) => reads(id).map((read) => ({ ...read, name })))
  const meant = servicesMeant(question, services())
  const wanted = (meant.length > 0 ? meant : isAboutLast(question) ? before : []).slice(0, mostMeant)
  const fitting = namedFirst(
    question,
    all.filter(({ service }) => wanted.includes(service)),
  )
  const example = fitting.find(({ spec }) => spec.params.length > 0) ?? fitting[0]
  if (!example) return ''
  const names = [...new Set(fitting.map(({ name }) => name))].join(' or ')
  const [input] = example.spec.params
  const inputs = input ? ` {"${input.name}": "…"}` : ''
  return `What only the user's own ${names} can tell, read there first: reply with one block and nothing else, as in \`\`\`connector\n${example.service} ${example.spec.name}${inputs}\n\`\`\`. It can do this, where a star marks what is needed:\n${told(fitting, mostOperations)}`
}

/** "Which releases are there?" wants `listReleases`, which stands too far down a long list to be told. */
function namedFirst<R extends ReadOperation>(question: string, all: readonly R[]): R[] {
  const asked = question.toLowerCase().match(/\p{L}{4,}/gu) ?? []
  const isNamed = ({ spec }: R) =>
    (spec.name.match(/[A-Z][a-z]{3,}/g) ?? []).some((thing) =>
      asked.some((word) => word.startsWith(thing.slice(0, 4).toLowerCase())),
    )
  return [...all.filter(isNamed), ...all.filter((read) => !isNamed(read))]
}

export function connectionStatus(given: Record<string, unknown>): ToolOutcome {
  const wanted = textOf(given.service).trim()
  const body = wanted ? statusOf(wanted) : allConnected()
  return {
    step: '✓ Checked connections',
    output: block('connection_status', body),
    row: { input: cut(wanted, 60), outcome: cut(body, 80) },
  }
}

function statusOf(wanted: string): string {
  const tile = named(wanted)
  if (!tile) return `No connection called "${wanted}".`
  const state = connState76(tile.id)
  if (state === 'connected') return `${tile.name}: connected.`
  return `${tile.name}: ${state === 'attention' ? 'connected but needs attention' : 'not connected'}.`
}

function allConnected(): string {
  const states = tiles().map(({ id, name }) => ({ name, state: connState76(id) }))
  const there = states.filter(({ state }) => state === 'connected' || state === 'attention')
  if (there.length === 0) return 'Nothing is connected.'
  return `Connected: ${there.map(({ name, state }) => `${name} (${state})`).join(', ')}.`
}

/** By its id or name, or by the id of a service that stands on it. */
function named(wanted: string): Tile | undefined {
  const name = wanted.trim().toLowerCase()
  return (
    tiles().find((tile) => [tile.id, tile.name.toLowerCase()].includes(name)) ??
    tiles().find(({ id }) => legsOfTile(id).some(({ service }) => service === name))
  )
}

export async function readFromService(given: Record<string, unknown>, run: ToolCallRun): Promise<ToolOutcome> {
  if (textOf(given.op).trim() === 'look') return look(given, run)
  const read = await readOnce(given, run)
  return (await inFewerWords(read, given, run)) ?? read.tell()
}

/** Most services find only what holds all the words, and a model would take "none found" for "there is none". */
async function inFewerWords(read: Read, given: Record<string, unknown>, run: ToolCallRun): Promise<ToolOutcome | null> {
  const { params = {}, result } = read
  const { q, query, ...besides } = params
  const words = textOf(q ?? query).trim()
  if (result === undefined || entriesIn(result).length > 0 || !/\s/.test(words)) return null
  const [service, op] = [textOf(given.service).trim(), textOf(given.op).trim().toLowerCase()]
  const row = readsNamed(service)
    .map((id) => generalReads[id]!)
    .find((row) => row.op.toLowerCase() === op)
  if (!row?.searches?.(words, run.question).length) return null
  const ask: Ask = async (op, inputs, other = service) => {
    const asked = op === row.op ? { ...besides, ...inputs } : inputs
    // The first search is often the one that has just found nothing.
    return isSame(params, asked) ? read : readOnce({ ...given, service: other, op, params: asked }, run)
  }
  return foundIn([await lookFor({ ...row, list: undefined }, words, run.question, ask)])
}

/** For whoever only says where to look and for what: in all services that go by that name, and all accounts there. */
async function look(given: Record<string, unknown>, run: ToolCallRun): Promise<ToolOutcome> {
  const [wanted, what] = [textOf(given.service).trim(), textOf(recordOf(given.params).what).trim()]
  const asked: Answers = new Map()
  const named = readsNamed(wanted)
  const meant = readsMeant(wanted, run.question).filter((id) => named.includes(id) || mayReadUnasked(id))
  const looks = meant.map(async (id) => {
    const tile = serviceTile112(id) || id
    const accounts = given.account ? [textOf(given.account)] : await accountsToAsk(tile)
    const each = accounts.map((account) => {
      const ask: Ask = (op, params, service = id) =>
        readOnce({ service, op, params, account, isLook: true }, run, asked)
      return lookFor(generalReads[id]!, what || run.question, run.question, ask)
    })
    return Promise.all(each)
  })
  const places = (await Promise.all(looks)).flat()
  return places.length > 0 ? foundIn(places) : (await readOnce({ service: wanted, op: 'help' }, run)).tell()
}

/** What the user has said to each question whether something may be read, so that one look asks it once. */
type Answers = Map<string, Promise<string>>

async function readOnce(given: Record<string, unknown>, run: ToolCallRun, asked: Answers = new Map()): Promise<Read> {
  const ready = readyToRead(given, run)
  if ('tell' in ready) return ready
  const { tile, read, inputs, params, nothing } = ready
  const { service, spec } = read
  const question = `${tile.id} ${spec.perm}`
  const refused = asked.get(question) ?? refusalOf(tile, service, spec, params, run)
  asked.set(question, refused)
  const refusal = await refused
  if (refusal) return nothing(refusal, `✕ Not read from ${tile.name}`)

  const account = textOf(given.account)
  const options = { signal: run.controller.signal, account, isLook: given.isLook === true }
  const answer = await readOrRecall(service, spec.name, params, options)
  if (answer.error === 'token_invalid' && canBeRevalidated(tile.id)) {
    void guard('Looking whether a sign-in still holds', () => connRevalidate64(tile.id), undefined)
  }
  const copy = answer.ok ? null : copyOf(service, spec.name, params)
  if (!answer.ok && !copy) return nothing(failureOf(answer, read.module), `✕ ${tile.name} gave no answer`)
  const chat = state.chats[run.chatId]
  if (chat) chat.accountsRead = true
  if (chat) noteMailsRead(chat, service, answer.result, account)
  const { result: all, note: whence } = copy ?? { result: oncePerSeries(answer.result), note: ageOf(answer, tile) }
  const note = [whence, firstOfMany(all, params, inputs)].filter(Boolean).join('\n')
  const text = typeof all === 'string' ? all : answer.ok ? await textOfFile(all, run.controller.signal) : ''
  // Whoever asks what a file says wants no file. Others can share one with the user, and a program may be called “Budget”.
  const { name = params.path } = recordOf(answer.result)
  const isWanted = (!text && isShown.test(textOf(name))) || ordersFile(run.question, chat)
  const isSaved = answer.ok && isWanted && !run.isScheduled && saveAnswered(answer, params)
  return {
    result: all,
    params,
    async tell(heading = '', result = all) {
      const passages = text && (await passagesFor(text, run.question, longestPassages))
      const head = [account && `Account ${account}:`, heading].filter(Boolean).join(' ')
      return outcomeOf(tile.name, read, { result, params, note, isSaved, passages, head, account })
    },
  }
}

/** "Send me the photos", or a yes to “Shall I download them?”, and not "which files do I have?" */
function ordersFile(question: string, chat?: Chat): boolean {
  const asked = saysYes(question) ? (latestAnswer(chat)?.content ?? '') : question
  return says(asked, 'fetch') || (says(asked, 'stored', 'zip') && !isQuestion(question))
}
/** What only opens, and starts nothing. */
const isShown = /(?:^|\.(?:png|jpe?g|gif|webp|heic|pdf|mp[34]|m4a|mov|wav))$/i

interface Ready {
  tile: Tile
  read: ReadOperation
  /** As the model has given them, and as the service takes them. */
  inputs: Record<string, unknown>
  params: Record<string, unknown>
  nothing(body: string, step?: string): Read
}

/** What a model has asked for, or why that can't or mustn't be read. */
function readyToRead(given: Record<string, unknown>, run: ToolCallRun): Ready | Read {
  const [wanted, op] = [textOf(given.service).trim(), textOf(given.op).trim()]
  const tile = named(wanted)
  const name = tile?.name ?? wanted
  const nothing = (body: string, step = `✕ Nothing read from ${name}`): Read => ({
    tell: async () => ({
      step,
      output: block(`connector_call ${oneLine(cut(`${wanted} ${op}`, 60))}`, body),
      row: { input: cut(`${wanted} ${op}`, 60), outcome: cut(body, 80) },
    }),
  })
  if (!tile || !isReadable(tile.id)) return nothing(notThere(wanted, tile))
  const read = readNamed(tile, wanted, op)
  if (!read) {
    const about = op.toLowerCase() === 'help' ? '' : `${name} has no such read. `
    return nothing(`${about}From the chat it can only be read, with these operations:\n${told(reads(tile.id))}`)
  }
  const { service, spec } = read
  const inputs = inputsOf(given.params, spec)
  const missing = spec.params.find((one) => one.required && !textOf(inputs[one.name]).trim())
  if (missing) return nothing(`Not run: it needs "${missing.name}".`)
  const fit = fitted(service, inputs, userZone())
  if ('wrong' in fit) return nothing(`Not run: "${fit.wrong}" takes ${fit.takes}.`)
  const held = heldBack(tile, service, fit.params, run)
  return held ? nothing(held, `✕ Not read from ${name}`) : { tile, read, inputs, params: fit.params, nothing }
}

function ageOf({ savedAt }: { savedAt?: number | undefined }, { name }: Tile): string {
  const age = savedAt && agoInWords(savedAt, Date.now())
  return age ? `[${name} can't be reached now. This is what it said ${age}: tell the user so.]` : ''
}

/** More was asked for than comes at once. */
function firstOfMany(result: unknown, params: Record<string, unknown>, asked: Record<string, unknown>): string {
  const most = Object.keys(params).find((name) => Number(params[name]) < Number(asked[name]))
  const isCut = most !== undefined && entriesIn(result).length >= Number(params[most])
  return isCut ? `[These are the first ${textOf(params[most])}: no more come at once.]` : ''
}

/** Why nothing can be read there, and what is connected besides. */
function notThere(wanted: string, tile?: Tile): string {
  const others = connected().map((one) => one.name)
  const state = tile ? statusOf(tile.id) : `There is no service called "${wanted}".`
  return `${state} Services are connected in Settings → ${appNames.services}. Connected now: ${others.join(', ')}.`
}

/** A tile may have several services with an operation of that name. */
function readNamed(tile: Tile, wanted: string, op: string): ReadOperation | undefined {
  const fitting = reads(tile.id).filter(({ spec }) => spec.name.toLowerCase() === op.toLowerCase())
  return fitting.find(({ service }) => service === wanted.toLowerCase()) ?? fitting[0]
}

/** What no permission covers. */
function heldBack(tile: Tile, service: string, params: Record<string, unknown>, run: ToolCallRun): string {
  if (run.isScheduled && !connBgSyncAllowed74(tile.id)) {
    return `Not read: the user has turned background sync off for ${tile.name}.`
  }
  const chat = state.chats[run.chatId]
  if (chat?.fileTainted && !isWanted(service, run.question, chat)) {
    return 'Not read: in a chat with files, only what the user asks for in their own words is looked up there.'
  }
  // That one is the web itself.
  if (service === 'firecrawl' && run.noWeb) return run.noWeb
  if (service === 'firecrawl' && !run.maySearch(textOf(params.query))) {
    return 'Not read: these words hold something of the user that is not to go to a search service.'
  }
  // Some services open a page for whoever asks.
  const addresses = Object.entries(params).flatMap(([input, value]) =>
    /url|link/i.test(input) ? typedAddress(textOf(value)) : extractUrls(textOf(value)),
  )
  return addresses.every(run.mayRead) ? '' : 'Not read: only addresses that the user has named are opened there.'
}

interface Answered {
  result: unknown
  params: Record<string, unknown>
  /** What a model has to know of it besides. */
  note: string
  isSaved: boolean
  /** Of a text or a file, what the question is about. */
  passages: string
  /** Whose it is, or how it was found. */
  head: string
  account: string
}

function outcomeOf(name: string, { service, module, spec }: ReadOperation, answered: Answered): ToolOutcome {
  const { result, params, note, isSaved, passages, head, account } = answered
  const found = passages || linesForModel(result, module.formatResult(service, spec.name, result, params))
  const lines = [head, found].filter(Boolean).join('\n')
  const body = [lines, idsIn(result, lines), note].filter(Boolean).join('\n\n')
  const saved = isSaved ? "\nThe file now lies among the user's downloads." : ''
  return {
    step: `✓ Read ${name}`,
    output: block(`connector_call ${service} ${spec.name}`, untrusted(body, 'connector') + saved),
    row: { input: `${service} ${spec.name}`, outcome: cut(oneLine(lines), 80) },
    results: `[TOOL RESULTS — ${name}]\n${lines}`,
    pictures: listOf(recordOf(result).photos).map((photo) => {
      const { url, caption } = recordOf(photo)
      return { url: textOf(url), title: textOf(caption), description: '' }
    }),
    shows: { readFrom: [service] },
    writtenBy: [
      ...writersIn(result, account),
      ...invitersIn(result),
      ...taskWritersIn(result, lines),
      ...commentersIn(result),
    ],
  }
}

/** Of mails alone the sender is known: all else that stands there may say that it is from anybody. */
function writersIn(result: unknown, account: string): Sent[] {
  const own = account || connectorRecord('gmail')?.email
  return entriesIn(result).flatMap((mail): Sent[] => {
    const { from, subject, snippet, body, isSent, unseen = '' } = recordOf(mail)
    const text = [subject, body || snippet].map(textOf).join('\n')
    const isForged = isSent === false && peopleIn(textOf(from)).some(({ address }) => address === own)
    return from ? [{ from: textOf(from), text, unseen: textOf(unseen), ...(isForged && { isForged }) }] : []
  })
}

/** Whoever invites the user writes into their calendar, and that may be anybody. */
function invitersIn(result: unknown): Sent[] {
  return [result, ...entriesIn(result)].map(recordOf).flatMap((event) => {
    const from = inviterOf(event)
    const text = [event.summary, event.location, event.description].map(textOf).join('\n')
    const begins = Date.parse(textOf(recordOf(event.start).dateTime))
    return from ? { from, text, isInvitation: true as const, begins } : []
  })
}

/** In a list that is shared, others write tasks beside the user's own. Of a single one, all lines are theirs. */
function taskWritersIn(result: unknown, lines: string): Sent[] {
  const of = (task: unknown, text: string): Sent[] => {
    const from = textOf(recordOf(task).written_by)
    return from ? [{ from, text, isInvitation: true, isTask: true }] : []
  }
  return [
    ...of(result, lines),
    ...entriesIn(result).flatMap((one) => of(one, textOf(recordOf(recordOf(one).fields).Title))),
  ]
}

/** Below a task of the user's own, colleagues may have written where the money goes. */
const commentersIn = (result: unknown): Sent[] =>
  listOf(recordOf(result).comments).flatMap((comment) => {
    const { written_by: by, text } = recordOf(comment)
    return by ? [{ from: textOf(by), text: textOf(text), isInvitation: true as const, isComment: true as const }] : []
  })

/** A file may say anything, also that the user's mail should be read. */
function isWanted(service: string, question: string, chat: Chat): boolean {
  const before = latestAnswer(chat)?.readFrom ?? []
  return servicesMeant(question, services()).includes(service) || (isAboutLast(question) && before.includes(service))
}

/** What the service has said of it helps a model to ask better. It may quote the name of a file, which can say anything. */
function failureOf({ detail, ...answer }: ConnectorAnswer, { errLine }: TileLeg['module']): string {
  const line = errLine(answer)
  return detail ? `${line}\n${untrusted(detail, 'connector')}` : line
}

/** Only what the operation takes, however a model has written it down. */
function inputsOf(given: unknown, { params }: OperationSpec): Record<string, unknown> {
  const told = recordOf(typeof given === 'string' ? parseModelJson(given) : given)
  const entries = params.flatMap(({ name }) => {
    const key = Object.keys(told).find((one) => one.toLowerCase() === name.toLowerCase())
    return key && told[key] != null && told[key] !== '' ? [[name, told[key]]] : []
  })
  const [only] = params
  const [value] = Object.values(told)
  // "query" for "q": where there is one input, there is no doubt.
  const isClear = entries.length === 0 && only && value !== undefined && Object.keys(told).length === 1
  return isClear && (only.required || params.length === 1) ? { [only.name]: value } : Object.fromEntries(entries)
}

/** The user decides what the assistant may look at. */
async function refusalOf(
  { id, name }: Tile,
  service: string,
  { name: op, perm }: OperationSpec,
  params: object,
  { chatId, controller }: ToolCallRun,
): Promise<string> {
  const permission = permissionValue(connectorRecord(id), perm)
  if (permission === 'allow') return ''
  if (permission === 'deny') {
    return `Not read: the user has set "${perm}" to Deny for ${name}. It can be allowed again in Settings → ${appNames.services}.`
  }
  const { paramLabel } = moduleWith(service, op)!
  const told = Object.entries(params).map(([key, value]) => `${paramLabel(key)}: ${textOf(value)}`)
  const detail = [perm, ...told].join('\n')
  const options = { forceAsk: true, chatId, signal: controller.signal }
  const isAllowed = await late.permAsk6?.(id, `Let Vexora look into ${name}?`, detail, undefined, options)
  return isAllowed ? '' : `Not read: the user did not allow it.`
}

const longestNote = 160
/** A model at home reads each word of it before it begins. */
const longestPassages = 6000
const longestText = 2500

/**
 * What the lines for people leave out and a model needs to go on: the ids by which it asks for one of them, and how each
 * begins. Of the only one that was found, all that it says, so that nobody has to ask again.
 */
function idsIn(result: unknown, lines: string): string {
  const shown = Math.max(10, lines.split('\n').filter((line) => line.startsWith('• ')).length)
  const entries = entriesIn(result).slice(0, shown).filter(isRecord)
  const notes = entries.map(({ id, snippet, body, location, description }, index) => {
    const isLacking = id != null && !lines.includes(textOf(id))
    const text = entries.length === 1 ? cut(textOf(body ?? description ?? snippet), longestText) : textOf(snippet)
    const about = [
      isLacking && `id ${textOf(id)}`,
      textOf(location),
      entries.length === 1 ? text : cut(text, longestNote),
    ]
    const note = about.filter((part) => part && !lines.includes(String(part))).join(' — ')
    return note && `${index + 1}. ${note}`
  })
  return notes.filter(Boolean).join('\n')
}
