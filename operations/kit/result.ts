import type { Adapters } from '#operations/kit/adapters'

/** How most libraries answer. */
export interface Result<Data = unknown> {
  ok: boolean
  status: string
  data: Data | null
  /** For the user; empty when all is well. */
  reason: string
}

export type Input = Record<string, unknown>
export type Operation = (input?: unknown, adapters?: Adapters) => Promise<Result>
