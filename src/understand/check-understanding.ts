import { verifyEvidence20 } from '#builder/plan/requirements'
import { isFoundIn, withoutMadeUp } from '#chats/known-addresses'
import { ensureMessageIds20 } from '#chats/message'
import { holdsOthersWords } from '#chats/others-words'
import { guard } from '#core/guard'
import { isRecord } from '#core/readers'
import type { Chat, Message } from '#core/records'
import { isLiveDataAsk } from '#rules/asks/page-wanted'
import { getLedger, type Requirement } from '#rules/builds/requirements'
import type { Dropped } from '#talk/latest-understanding'
import { logDescribeFirstTrace35, type Trace } from '#talk/trace'
import { approvals, fields, INTENT20, type Intent, isVaultOperation, type Understanding } from '#wishes/intents'

export type Validation =
  | { ok: true; understanding: Understanding; dropped: Dropped[]; reason: 'ok' | 'dropped-requirements' }
  | { ok: false; understanding: null; dropped: Dropped[]; reason: 'not-object' | 'bad-intent' | 'no-want' }

type Proposal = Record<string, unknown> & { intent: Intent }

const mostRequirements = 50
const describeFirstWant = 'describe my project first before anything is built'
/** What a build is, and whether it may start, never comes from a model. */
const neverFromModel = [
  'confidence',
  'probability',
  'build_permission',
  'project_name',
  'projectName',
  'vaultDowngraded74',
]

/**
 * Makes of a model's proposal what the dispatcher may act on, or refuses it. A broken or unproven requirement goes
 * alone; only without a known intent or a want is nothing left. The proposal itself is changed.
 */
export function validateUnderstanding20(proposal: unknown, text: string, chat: Chat, trace?: Trace): Validation {
  if (typeof proposal !== 'object' || proposal === null) return refused('not-object')
  if (!isKnown(proposal)) return refused('bad-intent')
  if (proposal.intent === 'describe_first') {
    logDescribeFirstTrace35(trace, 'E', { invoked: true, defaulted: validateDescribeFirst20(proposal) })
  }
  proposal.what_user_wants = wantOf(proposal, text, chat)
  if (!isFilled(proposal.what_user_wants)) return refused('no-want')
  for (const name of neverFromModel) delete proposal[name]
  settleVaultQuestion(proposal)
  for (const [name, kind] of Object.entries(fields)) {
    const value = kind(proposal[name])
    if (value === undefined) delete proposal[name]
    else proposal[name] = value
  }
  // It has read the talk, and what stands there may want something opened that says what it knows. A command and a mail
  // are shown as they are, and wait for a yes.
  const { terminal: _, mail: __, ...unseen } = proposal
  if (holdsOthersWords(chat)) Object.assign(proposal, withoutMadeUp(unseen, isFoundIn(chat)))
  const dropped: Dropped[] = []
  proposal.requirements = provenRequirements(proposal.requirements, chat, dropped)
  settleSpec(proposal)
  const understanding = proposal as unknown as Understanding
  settleTool(understanding)
  settleLiveData(understanding, text)
  return { ok: true, understanding, dropped, reason: dropped.length > 0 ? 'dropped-requirements' : 'ok' }
}

/** Describing first is itself what is wanted, so a model need not say it. True when it had not. */
export function validateDescribeFirst20(proposal: Record<string, unknown>): boolean {
  if (proposal.intent !== 'describe_first' || isFilled(proposal.what_user_wants)) return false
  proposal.what_user_wants = describeFirstWant
  if (typeof proposal.isEnoughSpec !== 'boolean') proposal.isEnoughSpec = false
  return true
}

function refused(reason: (Validation & { ok: false })['reason']): Validation {
  return { ok: false, understanding: null, dropped: [], reason }
}

const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''
const isKnown = (proposal: object): proposal is Proposal =>
  'intent' in proposal && INTENT20.includes(proposal.intent as Intent)

/** What the user wants, where the app knows it better than the model, which may leave it out. */
function wantOf({ intent, what_user_wants: want, continues_pending_ask }: Proposal, text: string, chat: Chat): unknown {
  const isRestated = !isFilled(want) || want.trim() === text.trim()
  const pending = continues_pending_ask === true && isRestated && pendingAsk(chat)
  if (pending) return pending
  if (isFilled(want)) return want
  if (intent === 'chat' || intent === 'general_task') return text.trim()
  if (approvals.includes(intent)) return getLedger(chat)?.current_want || 'the step waiting in this chat'
  return ''
}

/** Only what is on record: an ask is never made up. */
function pendingAsk(chat: Chat): string {
  return chat.conv20?.lastUnderstanding20?.what_user_wants.trim() || getLedger(chat)?.current_want.trim() || ''
}

/** A question about saved logins is never lost: in a broken form it is still answered, from the real list. */
function settleVaultQuestion(proposal: Proposal): void {
  if (proposal.intent !== 'vault_query' || fields.vault_query(proposal.vault_query)) return
  const { vault_query: query } = proposal
  proposal.intent = 'question'
  if (isRecord(query) && isVaultOperation(query.operation)) proposal.vaultDowngraded74 = true
}

const toolOf: Partial<Record<Intent, string>> = {
  carbon_image: 'carbon',
  qr_code: 'qr',
  password_gen: 'password',
  photo_edit: 'photo_edit',
}

/** Arguments for another tool are none for this one, which then asks for what it lacks. */
function settleTool({ intent, tool }: Understanding): void {
  if (tool && toolOf[intent] && tool.kind !== toolOf[intent]) tool.kind = null
}

const needsSpec: readonly Intent[] = [
  'build_request',
  'confirm_spec',
  'approve_plan',
  'build_authorization',
  'describe_write',
]

function settleSpec(proposal: Proposal): void {
  if (typeof proposal.isEnoughSpec === 'boolean') return
  if (needsSpec.includes(proposal.intent)) proposal.isEnoughSpec = false
  else delete proposal.isEnoughSpec
}

/** A web search answers a question about today better than a drive through some site. */
function settleLiveData(understanding: Understanding, text: string): void {
  if (understanding.intent === 'open_browser' && isLiveDataAsk(text)) understanding.intent = 'question'
}

const isText = (value: unknown, limit: number) => isFilled(value) && value.length <= limit

interface Claim {
  given: Record<string, unknown>
  chat: Chat
  taken: Set<unknown>
  source?: Message
}

/** In this order: the first that fails says why a requirement is left out. */
const requirementChecks: [code: string, holds: (claim: Claim) => boolean][] = [
  ['MISSING_CLAIM_ID', ({ given }) => isText(given.claim_id, 64)],
  ['DUPLICATE_CLAIM_ID', ({ given, taken }) => !taken.has(given.claim_id)],
  ['MISSING_CLAIM', ({ given }) => isText(given.claim, 2000)],
  ['MISSING_QUOTE', ({ given }) => isText(given.quote, 4000)],
  ['UNKNOWN_SOURCE_MESSAGE', ({ given }) => isText(given.source_message_id, 64)],
  ['INVALID_POLARITY', ({ given }) => given.polarity === 'POSITIVE' || given.polarity === 'NEGATIVE'],
  ['UNKNOWN_SOURCE_MESSAGE', takeId],
  ['QUOTE_NOT_EXACT', ({ given, source }) => (source?.content ?? '').includes(String(given.quote))],
  ['EVIDENCE_NOT_VERIFIED', ({ given, chat }) => verifyEvidence20(chat, given as never)],
]

/** One that is well formed keeps its id to itself, whether or not its proof then holds. */
function takeId(claim: Claim): boolean {
  const { given, chat, taken } = claim
  taken.add(given.claim_id)
  claim.source = ensureMessageIds20(chat).find(({ role, id20 }) => role === 'user' && id20 === given.source_message_id)
  return claim.source !== undefined
}

function provenRequirements(given: unknown, chat: Chat, dropped: Dropped[]): Requirement[] {
  const taken = new Set<unknown>()
  const all: unknown[] = Array.isArray(given) ? given : []
  return all.filter((entry, index): entry is Requirement => {
    const claim = { given: isRecord(entry) ? entry : {}, chat, taken }
    const code =
      index >= mostRequirements
        ? 'TOO_MANY_REQUIREMENTS'
        : requirementChecks.find(([, holds]) => !guard('Checking a requirement', () => holds(claim), false))?.[0]
    const { claim_id: id } = claim.given
    if (code) dropped.push({ claim_id: typeof id === 'string' ? id : '', code })
    return !code
  })
}
