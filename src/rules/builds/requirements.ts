export interface Ledger {
  /** Counts the changes. */
  revision20: number
  /** In one sentence. */
  current_want: string
  requirements: Requirement[]
}

export interface Requirement {
  claim_id: string
  claim: string
  type: string
  /** "NEGATIVE" is a thing that the user does not want; anything else is wanted. */
  polarity: string
  source_message_id: string
  /** Word for word from that message. */
  quote: string
  intent20?: string
  /** "SUPERSEDED" once something later has taken its place. */
  status20?: string
}

type Requirements = Pick<Ledger, 'requirements'> | readonly Requirement[] | null | undefined

export function getLedger(chat: { wantLedger20?: Ledger } | null | undefined): Ledger | null {
  return chat?.wantLedger20 ?? null
}

export function liveRequirements(from: Requirements): Requirement[] {
  const all = from && 'requirements' in from ? from.requirements : (from ?? [])
  return all.filter((one) => one.status20 !== 'SUPERSEDED')
}

/** What is to be built: the unwanted things stay in the ledger as limits. */
export function specRequirements(from: Requirements): Requirement[] {
  return liveRequirements(from).filter(({ polarity, claim }) => polarity !== 'NEGATIVE' && claim)
}
