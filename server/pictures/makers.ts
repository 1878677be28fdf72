import type { Surface } from '#studio/types'
import type { Secrets } from '../secrets'
import { type Maker, makerAt } from './maker'

export interface Makers {
  of(kind: Surface): Maker | null
  /** Whether it was connected on the page. */
  isKept(kind: Surface): boolean
  keep(maker: Maker): void
  forget(kind: Surface): void
}

const secretOf = (kind: Surface) => `maker-${kind}`

/** What was connected on the page takes the place of a provider whose key is there, never of what was named for this. */
export function openMakers(secrets: Secrets, usual: Readonly<Record<Surface, Maker | null>>): Makers {
  return {
    of(kind) {
      const kept = usual[kind]?.isSet ? null : secrets.use(secretOf(kind))
      if (!kept) return usual[kind]
      const { url, key, model, since } = JSON.parse(kept)
      return { ...makerAt(kind, url, key, model), since }
    },
    isKept: (kind) => !usual[kind]?.isSet && secrets.has(secretOf(kind)),
    keep: ({ kind, url, key, model, since = Date.now() }) =>
      secrets.put(secretOf(kind), JSON.stringify({ url, key, model, since })),
    forget: (kind) => void secrets.remove(secretOf(kind)),
  }
}
