/**
 * Holds a fixed set of questions about a message and turns the likelihoods given for their options
 * into one verdict or none. The shares are first cleaned and scaled to parts of the whole; a
 * yes-or-no question then needs enough distance from the middle, and any other a clear lead over
 * the runner-up. Missing or unusable shares end in an unsure verdict for these questions rather
 * than in an error.
 */
export interface DecisionQuestion {
  key: string
  question: string
  options: readonly string[]
  /** Answered with yes or no. */
  binary: boolean
}

/**
 * The options double as the keys under which shares are looked up. A binary question must offer
 * `yes`, because its verdict is read from that part alone.
 */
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

/**
 * The type does not demand an entry for each option, so a new option compiles without its label.
 */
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

/** Each option's part of the whole, in thousandths. Without anything to go by, all are alike. */
export function decisionNormalize158(
  shares: Readonly<Record<string, unknown>> | null | undefined,
  options: readonly string[],
): Record<string, number> {
  // Limited before summing: 2 and -1 become 1 and 0, where the raw values would add up to 1 and
  // leave parts outside 0 to 1. Text, NaN and infinity count as 0.
  const values = options.map((option) => {
    const share = shares?.[option]
    return typeof share === 'number' && Number.isFinite(share) ? Math.min(1, Math.max(0, share)) : 0
  })
  const sum = values.reduce((total, value) => total + value, 0)
  const part = (value: number) => (sum > 0 ? value / sum : 1 / options.length)
  return Object.fromEntries(options.map((option, at) => [option, Math.round(part(values[at]!) * 1000) / 1000]))
}

/**
 * One object shared by all unsure results, so a caller that changed it would change the later ones
 * too.
 */
const unsure = { verdict: '', unsure: true }

/** The answer that stands out, if one does. */
export function decisionVerdict158(
  { options, binary }: Pick<DecisionQuestion, 'options' | 'binary'>,
  shares: Readonly<Record<string, unknown>> | null | undefined,
): { verdict: string; unsure: boolean } {
  const parts = decisionNormalize158(shares, options)
  if (binary) {
    // Without a `yes` option the part falls back to the middle, which is unsure.
    const { yes = 0.5 } = parts
    return Math.abs(yes - 0.5) < 0.1 ? unsure : { verdict: yes > 0.5 ? 'yes' : 'no', unsure: false }
  }
  // The sort works on a copy and is stable, so equal parts keep the order of the options. A sole
  // option has no rival and wins; an empty list gives no first and is unsure.
  const [first, second] = options.toSorted((one, other) => parts[other]! - parts[one]!)
  if (!first || (second && parts[first]! - parts[second]! < 0.05)) return unsure
  return { verdict: first, unsure: false }
}
