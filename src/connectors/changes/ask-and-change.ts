import { askOnce74 } from '#chats/ask-once'
import { whileUnderWay } from '#chats/lists/under-way'
import { noteNames } from '#chats/others-words'
import { type ConnectorAnswer, connectorCall, type Parameters } from '#connectors/ask-service'
import { eventTime } from '#connectors/changes/event-time-in-words'
import { fieldValue126, prove } from '#connectors/changes/has-landed'
import { valueLines } from '#connectors/changes/lines-on-card'
import { whyAway, whyClosed } from '#connectors/changes/may-change'
import { operationHeard, valuesHeard } from '#connectors/changes/operation-meant'
import type { Changes, Write, WriteWish } from '#connectors/changes/row'
import { changesSays, failureIn } from '#connectors/changes/says'
import { ledgerGet127, ledgerKey127, ledgerSet127 } from '#connectors/changes/sent-already'
import { askOfChange, serviceCalled } from '#connectors/changes/service-meant'
import { changesOf } from '#connectors/changes/table'
import { speaksOf } from '#connectors/changes/thing-meant'
import { whereItIs } from '#connectors/changes/where-it-is'
import type { OperationSpec } from '#connectors/operation-specs'
import { moduleWith } from '#connectors/operation-tables'
import { warnOfPairingCode } from '#connectors/pairing-code-told'
import { warnOfUnread } from '#connectors/told-unread'
import type { Generation } from '#core/generation'
import type { Chat } from '#core/records'
import { listener } from '#core/when'
import type { Attachment } from '#files/attachment'
import { tellingWords } from '#memory/records-for-question'
import { tellingOf } from '#rules/language/languages'
import { literal, literalLines } from '#rules/language/literal'
import { listOf, recordOf } from '#rules/record'
import { serviceName } from '#rules/services'
import { cut, inQuotes, oneLine, textOf } from '#rules/text'

/**
 * Changes something at a connected service: shows exactly what, asks, does it once, and looks whether it is there. What
 * it gives is all that is said about it.
 */
export async function runWrite(
  chat: Chat,
  wish: WriteWish,
  generation: Generation,
  files: readonly Attachment[] = [],
  said = '',
  unread: Unread = async () => [],
): Promise<string> {
  const words = changesSays(tellingOf(said, chat.messages))
  const named = serviceCalled(wish.service ?? '')
    .trim()
    .toLowerCase()
  const placed = await whereItIs(chat, { ...wish, service: named }, said, words)
  if (!placed) return ''
  // What waits for a permission goes on there.
  Object.assign(wish, placed)
  const ordered = await changeOrdered({ chat, files, said, words }, placed)
  if (typeof ordered === 'string') return ordered
  const { write, changes, module, label } = ordered
  const { service, read } = write

  generation.doing = `Looking into ${label}…`
  const unclear = await prepare(ordered, wish)
  if (unclear === null) return ''
  const spec = module.opSpec(service, write.row.leg ?? write.op)!
  const missing = words.retell('card', unclear) || missingIn(write, spec)
  if (missing) return askOfChange(chat, service, missing)
  write.target = changes.target(write)
  noteNames(chat, ...namesTold(write, changes))
  const params = paramsOf(write, spec)
  const key = ledgerKey127(service, write.op, params)
  const settled = await settledBefore(key, write, changes)
  if (settled) return settled
  const trouble = await noteBefore(write, changes)
  generation.doing = undefined
  if (trouble) return trouble
  const choice = generation.stopped
    ? 'cancel'
    : await chosen(write, spec, label, module.paramLabel, changes, { ...wish, unread })
  if (choice === null) return ''
  if (choice !== 'do') return words('write.notDone')

  generation.doing = `Changing it on ${label}…`
  const stuck = await changes.beforeSending?.(write)
  if (stuck) return words.retell('card', stuck)
  const send = async () => write.row.send?.(write) ?? read(write.op, paramsOf(write, spec))
  const answer = await whileUnderWay(chat, failureIn(words, 'uncertain_write', write.target), send)
  // What was corrected on the question is another order.
  const failure = failureOf(answer, ledgerKey127(service, write.op, paramsOf(write, spec)), write)
  if (failure) return failure
  write.answer = recordOf(answer.result)
  const line = await outcomeOf(write, changes, label)
  generation.doing = undefined
  return line
}

/** What of a text the user has neither said nor read, as a sum or an hour. */
type Unread = (text: string, beside?: string) => Promise<readonly string[]>

interface Ordered {
  write: Write
  changes: Changes
  module: NonNullable<ReturnType<typeof moduleWith>>
  label: string
  /** What the user needn't say, as the name of the operation does. */
  implied: Parameters
}

/** What is to be changed, or why that can't be done there. */
async function changeOrdered(
  asked: Pick<Write, 'chat' | 'files' | 'said' | 'words'>,
  { service = '', account, op: wanted = '' }: WriteWish,
): Promise<Ordered | string> {
  const { chat, words } = asked
  const changes = changesOf(service)
  const { op, values: implied = {} } = changes ? operationHeard(changes, wanted.trim()) : { op: '' }
  const row = changes && Object.hasOwn(changes.rows, op) ? changes.rows[op] : undefined
  const module = moduleWith(service, row?.leg ?? op)
  const label = serviceName(service)
  // Nobody was told what can be changed there before it is connected.
  if (!changes || !row || !module)
    return (changes && whyAway(service, chat, true)) || words('write.unknown', { service: label })
  const closed = await whyClosed(service, module.opSpec(service, row.leg ?? op)!.perm, chat, words)
  // "Go ahead" is said once it is open.
  if (closed) return askOfChange(chat, service, closed)
  const read: Write['read'] = (name, params = {}, other = service) =>
    account && other === service ? connectorCall(other, name, params, { account }) : connectorCall(other, name, params)
  const write: Write = { ...asked, service, op, row, values: {}, target: '', answer: {}, read, call: read }
  return { write, changes, module, label, implied }
}

/** Fills in what was said. Gives what is still unclear, and null where the user was asked and has gone on instead. */
async function prepare({ write, changes, module, implied }: Ordered, { args = {} }: WriteWish) {
  const { named, ...others } = args
  const told = module.opSpec(write.service, write.row.leg ?? write.op)!
  const fillIn = async (heard: Parameters) => {
    write.values = { ...implied, ...valuesHeard(heard, told) }
    const unclear = await changes.prepare?.(write)
    return unclear === undefined ? '' : unclear
  }
  const unclear = await fillIn(others)
  // It is another thing than the user has named.
  const isOther = unclear === '' && named && !speaksOf(write.said, textOf(write.values.called))
  return isOther ? fillIn({ ...others, ...recordOf(named) }) : unclear
}

/** As the service calls what is to be changed, and those who hear of it. */
function namesTold(write: Write, { aside }: Changes): string[] {
  const beside = aside?.(write) ?? ''
  return [...write.target.split(' · '), ...textsIn(write.values).filter((text) => beside.includes(text))]
}

const textsIn = (value: unknown): string[] =>
  value && typeof value === 'object' ? Object.values(value).flatMap(textsIn) : [textOf(value)]

/** What came of the same order before, where it needn't or mustn't be sent again. */
async function settledBefore(key: string, write: Write, changes: Changes): Promise<string> {
  const { words, chat } = write
  const earlier = ledgerGet127(key)
  // Who orders it anew may have put it right where nobody here sees it.
  if (earlier?.outcome === 'denied' && earlier.before === orderIn(chat)) return words('write.refused')
  if (earlier?.outcome !== 'uncertain') return ''
  const isThere = await hasLanded({ ...write, before: earlier.before }, changes)
  if (isThere === null) return failureIn(words, 'uncertain_write')
  if (!isThere) return ''
  // Whoever orders it once more wants it twice.
  ledgerSet127(key, 'ok')
  return words('write.landed')
}

/** Which message of the user is being answered. */
const orderIn = ({ messages }: Chat) => messages.findLastIndex(({ role }) => role === 'user')

/** The service has taken it. Whether it is there is looked at. */
async function outcomeOf(write: Write, changes: Changes, label: string): Promise<string> {
  const { answer, row, words } = write
  // Each pull request that is open says of itself that it isn't merged.
  if (write.op === 'mergePR' && answer.merged === false)
    return words('write.unmerged', { service: label, why: textOf(answer.message).slice(0, 200) })
  const { isThere, link } = await prove(write, changes)
  const where = link || (changes.linkTo?.(write) ?? '')
  if (isThere === false) return words('write.unconfirmed', { service: label, where })
  const isOwnWord = row.proof.kind === 'said' && row.done !== undefined
  if (isThere === null && !isOwnWord)
    return words('write.told', {
      service: label,
      change: words.retell('card', row.name),
      target: words('write.quote', { name: write.target }),
      where,
    })
  // Whoever has invited the user has given the event its title.
  return [literalLines(doneLine(write, changes)), write.note, hasGone(row) ? '' : where].filter(Boolean).join(' ')
}

const hasGone = ({ proof }: Write['row']) => proof.kind === 'gone' || (proof.kind === 'seen' && proof.isGone === true)

/** Each change tells best itself what was done, if it can in the user's language. */
function doneLine(write: Write, { speaksAll }: Changes): string {
  const { row, words, target } = write
  const own = row.done?.(write) ?? ''
  const told = words.retell('card', own)
  const isTold = words.tongue === 'en' || speaksAll || told !== own
  // A date may end in a dot of its own: "26. Dez."
  if (told && isTold) return told.replace(/\.\.$/, '.')
  // What others have called it could go on in our voice.
  return words('write.done', { change: words.retell('card', row.name), target: words('write.quote', { name: target }) })
}

const phrases: Readonly<Record<string, string>> = {
  owner: 'the repo (owner/repo)',
  repo: 'the repo (owner/repo)',
  number: 'the issue or PR number',
  issue_number: 'the issue or PR number',
  title: 'a title',
  body: 'the text',
  id: 'the document',
  listId: 'the task list',
  taskId: 'the task',
  issueId: 'the issue',
  parent: 'the page it belongs to',
  text: 'the text',
  domain: 'the domain',
  start: 'its time',
  eventId: 'the event',
  containerId: 'the container',
}

function missingIn({ values, row, words }: Write, { params }: OperationSpec): string {
  const needed = row.needs ?? params.filter(({ required }) => required).map(({ name }) => name)
  const missing = needed
    .filter((name) => isEmpty(values[name]))
    .map((name) => words.retell('card', phrases[name] ?? name))
  // The calendar that an event lies in is no change of it.
  const isSaid = params.some(({ name }) => !needed.includes(name) && !name.endsWith('Id') && !isEmpty(values[name]))
  if ((row.edits || row.proof.kind === 'changed') && !isSaid) missing.push(words.retell('card', 'the change itself'))
  return missing.length > 0 ? words('write.needs', { what: [...new Set(missing)].join(', ') }) : ''
}

const isEmpty = (value: unknown) => value === undefined || value === null || value === ''

function paramsOf({ values }: Write, { params }: OperationSpec): Parameters {
  return Object.fromEntries(params.flatMap(({ name }) => (isEmpty(values[name]) ? [] : [[name, values[name]]])))
}

/** What has to have grown, or a document as it was. What can't be read can't be changed either. */
async function noteBefore(write: Write, changes: Changes): Promise<string> {
  const { proof } = write.row
  const isCounted = proof.kind === 'rows' && proof.at === 'end'
  if (write.before !== undefined || !(proof.kind === 'increased' || proof.kind === 'text' || isCounted)) return ''
  const { ok, result, error, detail } = await write.read(proof.op, changes.place(write))
  if (!ok) return failureIn(write.words, error, detail)
  const record = changes.recordIn ? changes.recordIn(result, write) : result
  write.before = isCounted
    ? listOf(recordOf(record).values).length
    : fieldValue126(record, proof.kind === 'increased' ? proof.field : 'text')
  return ''
}

/** Null when the service can't be asked: nobody knows then. */
async function hasLanded(write: Write, changes: Changes): Promise<boolean | null> {
  const { lookFor, proof } = write.row
  // It can't be looked up. The user was told to do that, and is asked once more.
  const isKnown = proof.kind !== 'seen' || (proof.isSo && Object.values(changes.itself?.(write) ?? {}).every(Boolean))
  if (!lookFor && !(isKnown && 'op' in proof)) return false
  let isRead = true
  const read: Write['read'] = async (...asked) => {
    const answer = await write.read(...asked)
    isRead &&= answer.ok || answer.error === 'not_found'
    return answer
  }
  if (!lookFor) {
    const { isThere } = await prove({ ...write, read }, changes, [0])
    return isRead ? isThere : null
  }
  const { result } = await read(lookFor.op, { ...changes.place(write), state: 'all' })
  const latest = Object.values(recordOf(result)).find(Array.isArray) ?? []
  const isIt = (one: Record<string, unknown>) =>
    textOf(one[lookFor.field]) === textOf(write.values[lookFor.value]) &&
    (!lookFor.since || Number(one[lookFor.since]) >= Number(write.before))
  return isRead ? latest.map(recordOf).some(isIt) : null
}

/** What the user says to it; null when they have gone on. */
async function chosen(
  write: Write,
  spec: OperationSpec,
  label: string,
  labelOf: (name: string) => string,
  { unsaid, aside }: Changes,
  { answered, unread }: WriteWish & { unread: Unread },
): Promise<string | null> {
  const { chat, row, target, values, words } = write
  const known = ['owner', 'repo', 'number', 'issue_number', 'id', 'listId', 'taskId', 'domain']
  const inTarget = [...known, ...(unsaid?.(write) ?? [])]
  const sent = Object.fromEntries(
    // What is posted with it is no value of every operation.
    [
      ...new Set([...(row.takesMedia ? ['text', 'file', 'mediaUrl'] : []), ...spec.params.map(({ name }) => name)]),
    ].flatMap((name) => (isEmpty(values[name]) ? [] : [[name, values[name]]])),
  )
  const phrase = (text: string) => words.retell('card', text)
  const lines = valueLines(sent, inTarget, labelOf, phrase, (count) => words('write.longer', { count })).join('\n')
  const told = aside?.(write) ?? ''
  const texts = textsIn(sent)
  // The number of a task tells nothing.
  const sentences = texts.filter((text) => /\s/.test(text)).join('\n')
  // Of what is moved, the old hour and the new one stand there. When it ends follows from when it begins.
  const reader = listener(tellingOf(write.said, chat.messages))
  const news = Object.entries(sent)
    .flatMap(([name, value]) =>
      row.edits || name === 'end' || /(?:^|[a-z])(?:id|Id)$/.test(name) ? [] : textsIn(value),
    )
    .map((text) => (/^\d{4}-\d\d-\d\d/.test(text) ? eventTime(text, reader) : text))
  const strange = await unread(news.join('\n'), answered?.value)
  const text = [
    words('write.ask', { change: words.retell('card', row.name), service: label }),
    // Markdown has lines and formulas that nobody sees, and a stranger may have written them.
    ...[isSaying.test(textOf(values.called)) ? words('write.quote', { name: target }) : target, lines, told].map(
      literalLines,
    ),
    row.warning && literal(toldOfIt(chat, target)),
    warnOfPairingCode(chat, texts.join('\n')),
    literal(warnOfUnread(chat, sentences, [answered?.value, told], strange)),
    row.warning && words.retell('card', row.warning),
    words('write.eachTime'),
  ]
  const buttons = [
    { id: 'do', label: words('write.yes') },
    { id: 'cancel', label: words('write.no') },
  ]
  const question = {
    kind: 'connector-write',
    text: text.filter(Boolean).join('\n\n'),
    buttons,
    outsideText: true,
  } as const
  const { corrects = '' } = row
  const value = values[corrects]
  const isOpen = typeof value === 'string' && value !== ''
  const editable = [
    ...(isOpen ? [{ id: corrects, label: words.retell('card', labelOf(corrects)), value, multiline: true }] : []),
    ...(answered ? [{ id: 'answered', ...answered, fixed: true as const }] : []),
  ]
  if (editable.length === 0) return askOnce74(chat, question)
  const answer = await askOnce74(chat, { ...question, editable })
  if (answer === null || typeof answer === 'string') return answer
  if (isOpen) values[corrects] = answer.fields[corrects]?.trim() || value
  return answer.choice
}

/** “Buy milk. Todoist is locked: sign in at …” would stand there as if the app said it. */
const isSaying = /[.!?]\s+\p{L}/u

/** "Your dentist has moved, the old appointment is cancelled" may stand in an invitation that anybody has sent. */
function toldOfIt({ messages }: Chat, target: string): string {
  const at = messages.findLastIndex(({ role }) => role === 'assistant')
  const { content = '', whence = '' } = messages[at] ?? {}
  const read = tellingWords(`${messages[at - 1]?.content ?? ''} ${content}`)
  const isOfIt = whence.includes('@') && tellingWords(target).some((word) => read.includes(word))
  return isOfIt ? `${inQuotes(cut(oneLine(content), 160))} ${whence}` : ''
}

function failureOf({ ok, error = '', detail }: ConnectorAnswer, key: string, { before, words, chat }: Write): string {
  if (ok) {
    ledgerSet127(key, 'ok')
    return ''
  }
  const isUnknown = !error || error === 'no_answer' || error === 'network'
  if (isUnknown) ledgerSet127(key, 'uncertain', before)
  else if (error === 'scope_missing') ledgerSet127(key, 'denied', orderIn(chat))
  return failureIn(words, isUnknown ? 'uncertain_write' : error, detail)
}
