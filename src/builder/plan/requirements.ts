import { ensureMessageIds20 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { folded, isOf } from '#rules/asks/order-words'
import { isTerminalJobStatus1 } from '#rules/builds/job-states'
import {
  getLedger,
  type Ledger,
  liveRequirements,
  type Requirement,
  specRequirements,
} from '#rules/builds/requirements'
import { anyOf } from '#rules/phrases'
import { statesMore } from '#wishes/answers'
import { type Mark, type Piece, said } from '#wishes/said'

declare module '#core/records' {
  interface Chat {
    /** What the user has said they want built. The builder makes it on first use. */
    wantLedger20?: Ledger
  }
}

/** What the user has said they want built, and what they don't, each with their own words for it. */
export function wantLedger20(chat: Chat): Ledger {
  chat.wantLedger20 ??= getLedger(chat) ?? { revision20: 0, current_want: '', requirements: [] }
  return chat.wantLedger20
}

/** The quote stands word for word in the user's message that the requirement names. */
export function verifyEvidence20(
  chat: Chat,
  { source_message_id: source, quote }: Pick<Requirement, 'source_message_id' | 'quote'>,
): boolean {
  if (!source || !quote?.trim()) return false
  const said = ensureMessageIds20(chat).find(({ role, id20 }) => role === 'user' && id20 === source)
  return typeof said?.content === 'string' && said.content.includes(quote)
}

/** The same for claims that differ in case, punctuation or a leading article. */
export function normClaim34(text: string): string {
  return text
    .toLowerCase()
    .replace(/^(?:an?|the)\s+/, '')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()
}

/** False where it says nothing new. What the user no longer wants takes the place of what they wanted. */
export function ledgerAdd20(chat: Chat, entry: Requirement | null | undefined): boolean {
  if (!entry?.claim_id || !entry.claim) return false
  const ledger = wantLedger20(chat)
  const claim = normClaim34(entry.claim)
  const live = liveRequirements(ledger)
  const saysTheSame = (one: Requirement) =>
    one.type === entry.type && one.polarity === entry.polarity && normClaim34(one.claim) === claim
  // Whoever says yes to a plan in words of their own has changed nothing.
  if (chat.conv20?.stagedPlan20 && live.some(saysTheSame)) return false
  if (ledger.requirements.some((one) => keyOf(one) === keyOf(entry))) return false
  if (entry.polarity === 'NEGATIVE') {
    for (const one of live) if (one.polarity !== 'NEGATIVE' && normClaim34(one.claim) === claim) supersede(one)
  }
  ledger.requirements.push(entry)
  ledger.revision20 += 1
  return true
}

/** Ids come again in every turn. */
const keyOf = ({ claim_id, source_message_id }: Requirement) => `${claim_id}\n${source_message_id ?? ''}`

function supersede(entry: Requirement): void {
  entry.status20 = 'SUPERSEDED'
}

function supersedeWhere(chat: Chat, isOver: (entry: Requirement) => boolean): void {
  const ledger = wantLedger20(chat)
  const over = liveRequirements(ledger).filter(isOver)
  over.forEach(supersede)
  if (over.length > 0) ledger.revision20 += 1
}

/** A new build in a chat begins without what the finished one was made of. */
export function supersedePriorBuild20(chat: Chat): void {
  const { requirements20: built = [], status = '' } = chat.buildJob ?? {}
  if (built.length === 0 || !isTerminalJobStatus1(status)) return
  const keys = new Set(built.map(keyOf))
  const sources = new Set(built.map(({ source_message_id }) => source_message_id).filter(Boolean))
  // Its updates were made of other words than itself.
  const told = chat.messages.findLastIndex(({ buildDone }) => buildDone)
  const { startedAt = 0 } = chat.buildJob!
  for (const { id20, ts } of chat.messages.slice(0, told + 1)) if (id20 && ts <= startedAt) sources.add(id20)
  supersedeWhere(chat, (one) => keys.has(keyOf(one)) || sources.has(one.source_message_id))
}

/** It says what is to be built at all. */
export function isPurpose({ type, polarity }: Requirement): boolean {
  return polarity !== 'NEGATIVE' && (type === 'purpose' || type === 'appKind')
}

/** Who says anew what is to be built no longer means what they said before. */
export function supersedeStalePurposes707(chat: Chat, turn: readonly Requirement[]): void {
  supersedeBefore(chat, turn, isPurpose)
}

/** Nor does what came up in questions and small talk belong to it. */
export function supersedeStaleReqs708(chat: Chat, turn: readonly Requirement[]): void {
  supersedeBefore(
    chat,
    turn,
    ({ polarity, intent20 }) => polarity !== 'NEGATIVE' && (intent20 === 'question' || intent20 === 'chat'),
  )
}

function supersedeBefore(chat: Chat, turn: readonly Requirement[], isMeant: (entry: Requirement) => boolean): void {
  const own = new Set(turn.filter(isPurpose).map(keyOf))
  if (own.size > 0)
    supersedeWhere(chat, (one) => Boolean(one.source_message_id) && isMeant(one) && !own.has(keyOf(one)))
}

export interface BuildSpec {
  /** One claim a line. */
  specText: string
  requirements: Requirement[]
  revision20: number
  what_user_wants: string
}

/** What is to be built, from nothing but what the user has said. Null while that is nothing. */
export function buildSpecFromLedger20(chat: Chat): BuildSpec | null {
  const ledger = wantLedger20(chat)
  const requirements = specRequirements(ledger).filter((one) => verifyEvidence20(chat, one))
  if (requirements.length === 0) return null
  const specText = requirements.map(({ claim }) => claim).join('\n')
  const { revision20, current_want } = ledger
  return { specText, requirements, revision20, what_user_wants: current_want || specText }
}

/** The same text for two descriptions that ask for the same, in whatever order. */
export function canonicalProjectRequirements20(spec: Pick<BuildSpec, 'requirements'>): string {
  return liveRequirements(spec)
    .map(({ type, polarity, claim }) => `${type ?? ''}|${polarity ?? ''}|${normClaim34(claim)}`)
    .sort()
    .join('\n')
}

/** There is an app to be changed. */
export const hasProject = (chat?: Pick<Chat, 'buildJob'>): boolean =>
  Object.keys(chat?.buildJob?.files ?? {}).length > 0

/** Says no more than that it is an app, or that one doesn't know yet. */
const empty = isOf(
  `app, apps, application, web, website, site, page, webpage, program, software, project, new, simple, small, nice, want, something, anything,
  know, idea, dunno, whatever, programm, webseite, projekt, neue, kleine, irgendwas, weiss, ahnung, egal, aplicacion, pagina, sitio, programa,
  proyecto, appli, programme, projet, sais, applicazione, non, sito, aplicativo, sei, 应用, 网站, 知道`,
)
const asksOnly: readonly Mark[] = [
  'little',
  'please',
  'make',
  'build',
  'and',
  'all',
  'when',
  'not',
  'yes',
  'start',
  'end',
]

/** "A page about me" and "a to do app": of little words alone, and yet it is told. */
const tells = anyOf('about, to do, über, sobre, sur, 关于', 'i')

/** "Build me an app" and "I don't know" don't say what it is to do. */
export function saysWhat(text: string): boolean {
  const isEmpty = ({ text, marks }: Piece) =>
    asksOnly.some((mark) => marks.has(mark)) || (folded(text).match(/\p{L}+/gu) ?? []).every(empty)
  return tells.test(text) || !said(text).pieces.every(isEmpty)
}

/** What a message states, in the user's own words. */
export function statedIn(message: Partial<Message>, type: string, claim: string, place: number = 1): Requirement {
  const { id20 = '', content = claim } = message
  return { claim_id: `c${place}`, type, polarity: 'POSITIVE', claim, quote: content.trim(), source_message_id: id20 }
}

export function statedNow(chat: Chat | undefined, type: string, claim: string, place?: number): Requirement {
  return statedIn(chat?.messages.findLast(({ role }) => role === 'user') ?? {}, type, claim, place)
}

/** Whatever is no question and no thanks: "It doesn't work" asks for a change as well. */
export function updateShaped708(text: string, attachments: readonly unknown[] = []): boolean {
  return attachments.length > 0 || statesMore(text)
}

export interface Readiness {
  ready: boolean
  reason: 'no-understanding' | 'contradiction' | 'not-enough-spec' | 'ready'
}

/** Whether what was understood says enough to build it. */
export function evaluateWantReadiness20(
  understanding: { conflicts?: readonly unknown[]; isEnoughSpec?: boolean } | null | undefined,
): Readiness {
  if (!understanding) return { ready: false, reason: 'no-understanding' }
  if (understanding.conflicts?.length) return { ready: false, reason: 'contradiction' }
  return understanding.isEnoughSpec ? { ready: true, reason: 'ready' } : { ready: false, reason: 'not-enough-spec' }
}
