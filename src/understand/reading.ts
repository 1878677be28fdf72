/** What the understanding call made of a message, checked and typed. */
export interface Understanding {
  intent: string
  what_user_wants: string
}

export type Reading =
  | { status: 'OK'; understanding: Understanding; dropped?: unknown[]; diag?: unknown }
  | { status: 'UNCLEAR'; reason: string; suggestedWant76?: string; understanding?: null; diag?: unknown }
  | { status: 'FAILED'; reason: string; candidate76?: unknown; understanding?: null; diag?: unknown }
