import { shape } from '#core/readers'
import type { Surface } from '#studio/types'
import type { Secrets } from '../secrets'
import { stored } from '../stored'
import { type Maker, makerAt } from './maker'

export interface Makers {
  of(kind: Surface): Maker | null
  /** Whether it was connected on the page. */
  isKept(kind: Surface): boolean
  keep(maker: Maker): void
  forget(kind: Surface): void
}

const readKept = shape<{ url: string; key: string; model: string; since?: number }>(() => ({
  url: '',
  key: '',
  model: '',
}))
const secretOf = (kind: Surface) => `maker-${kind}`

/** What was connected on the page takes the place of a provider whose key is there, never of what was named for this. */
export function openMakers(secrets: Secrets, usual: Readonly<Record<Surface, Maker | null>>): Makers {
  return {
    of(kind) {
      const kept = usual[kind]?.isSet ? null : stored(secrets.use(secretOf(kind)), readKept)
      if (!kept?.url) return usual[kind]
      const { url, key, model, since } = kept
      return { ...makerAt(kind, url, key, model), since }
    },
    isKept: (kind) => !usual[kind]?.isSet && secrets.has(secretOf(kind)),
    keep: ({ kind, url, key, model, since = Date.now() }) =>
      secrets.put(secretOf(kind), JSON.stringify({ url, key, model, since })),
    forget: (kind) => void secrets.remove(secretOf(kind)),
  }
}
