import { isRecord } from '#rules/record'

/** The places that the rail and the phone's bar lead to, in their usual order. */
export const sectionNames = {
  chat: 'Chat',
  feed: 'Feed',
  ideas: 'Ideas',
  goals: 'Goals',
  library: 'Library',
  status: 'Status',
} as const

export type Section = keyof typeof sectionNames

const all = Object.keys(sectionNames) as Section[]

export const isSection = (key: unknown): key is Section => typeof key === 'string' && Object.hasOwn(sectionNames, key)

/** How the user has arranged them. A hidden one keeps its place, for when it comes back. */
export interface Arrangement {
  /** Each of them once, the chat first. */
  order: Section[]
  hidden: Section[]
}

/** Few look at the status every day, and a new user has enough to look at. */
export const usualArrangement = (): Arrangement => ({ order: [...all], hidden: ['status'] })

/** Whatever was stored becomes an arrangement. */
export function normNav105(stored: unknown): Arrangement {
  const { order, hidden } = isRecord(stored) ? stored : {}
  const known = (list: unknown) => (Array.isArray(list) ? list.filter(isSection) : [])
  return {
    order: [...new Set<Section>(['chat', ...known(order), ...all])],
    hidden: [...new Set(known(hidden))].filter((key) => key !== 'chat'),
  }
}

export function visibleTabs105({ order, hidden }: Arrangement): Section[] {
  return order.filter((key) => !hidden.includes(key))
}

/** The chat stays first, and the last one last. */
export function moveTab105(arranged: Arrangement, key: Section, by: -1 | 1): Arrangement {
  const place = arranged.order.indexOf(key) + by
  if (key === 'chat' || place < 1 || place >= arranged.order.length) return arranged
  const others = arranged.order.filter((one) => one !== key)
  return { ...arranged, order: others.toSpliced(place, 0, key) }
}

export function hideTab105(arranged: Arrangement, key: Section): Arrangement {
  return normNav105({ ...arranged, hidden: [...arranged.hidden, key] })
}

export function showTab105(arranged: Arrangement, key: Section): Arrangement {
  return { ...arranged, hidden: arranged.hidden.filter((one) => one !== key) }
}
