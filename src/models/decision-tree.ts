import type { DecisionCard } from '#chats/message-fields'
import { count, isRecord, membersOf } from '#core/readers'
import { jsonRequest } from '#models/adapter-services'
import { providerFailure } from '#models/failures'
import { notJson } from '#models/read-reply'
import type { ProviderFailure } from '#models/types'
import { deepseekFetch76, relayHeaders65 } from '#relay/request'
import { cut } from '#rules/text'

export interface DecisionQuestion {
  key: string
  question: string
  options: readonly string[]
  /** Answered with yes or no. */
  binary: boolean
}

export const DECISION_QUESTIONS158: readonly DecisionQuestion[] = [
  { key: 'reply', question: 'Does it need a reply?', options: ['yes', 'no'], binary: true },
  {
    key: 'kind',
    question: 'What kind of message is it?',
    options: ['question', 'instruction', 'statement', 'greeting'],
    binary: false,
  },
  { key: 'urgency', question: 'How urgent is it?', options: ['low', 'medium', 'high'], binary: false },
  {
    key: 'private',
    question: "Does it hold private details you shouldn't paste into a cloud AI?",
    options: ['yes', 'no'],
    binary: true,
  },
]

export const DECISION_LABELS158: Readonly<Record<string, string>> = {
  yes: 'Yes',
  no: 'No',
  question: 'Question',
  instruction: 'Instruction',
  statement: 'Statement',
  greeting: 'Greeting',
  low: 'Low',
  medium: 'Medium',
  high: 'High',
}

export interface Decision {
  decision: NonNullable<DecisionCard['questions']>
  elapsedMs?: unknown
}

const longestMessage = 4000
const readShares = membersOf(membersOf(count))

/** Has the relay say how likely each answer about a message is. Null when its reply is no decision. */
export async function runDecision158(text: string, signal?: AbortSignal): Promise<Decision | null> {
  const request = jsonRequest({ message: cut(text, longestMessage) }, { relayHeaders65 }, signal)
  const response = await deepseekFetch76('/decision', request)
  const reply: unknown = await response.json().catch(notJson)
  const found = isRecord(reply) ? reply : {}
  if (!response.ok) throw refusal(response.status, found.userMessage)
  const decision = readShares(found.decision)
  return decision ? { decision, elapsedMs: found.elapsedMs } : null
}

/** What the relay says to the user comes along. */
function refusal(status: number, userMessage: unknown): ProviderFailure & { userMessage?: string } {
  const failure = providerFailure(`http ${status}`, { status })
  return typeof userMessage === 'string' && userMessage ? Object.assign(failure, { userMessage }) : failure
}

/** Each option's part of the whole, in thousandths. Without anything to go by, all are alike. */
export function decisionNormalize158(
  shares: Readonly<Record<string, unknown>> | null | undefined,
  options: readonly string[],
): Record<string, number> {
  const values = options.map((option) => {
    const share = shares?.[option]
    return typeof share === 'number' && Number.isFinite(share) ? Math.min(1, Math.max(0, share)) : 0
  })
  const sum = values.reduce((total, value) => total + value, 0)
  const part = (value: number) => (sum > 0 ? value / sum : 1 / options.length)
  return Object.fromEntries(options.map((option, at) => [option, Math.round(part(values[at]!) * 1000) / 1000]))
}

const unsure = { verdict: '', unsure: true }

/** The answer that stands out, if one does. */
export function decisionVerdict158(
  { options, binary }: Pick<DecisionQuestion, 'options' | 'binary'>,
  shares: Readonly<Record<string, unknown>> | null | undefined,
): { verdict: string; unsure: boolean } {
  const parts = decisionNormalize158(shares, options)
  if (binary) {
    const { yes = 0.5 } = parts
    return Math.abs(yes - 0.5) < 0.1 ? unsure : { verdict: yes > 0.5 ? 'yes' : 'no', unsure: false }
  }
  const [first, second] = options.toSorted((one, other) => parts[other]! - parts[one]!)
  if (!first || (second && parts[first]! - parts[second]! < 0.05)) return unsure
  return { verdict: first, unsure: false }
}
