/*
 * Lists the agents that come with the app and the levels of effort, and adds to the chat the
 * fields that store what was chosen. Those fields are plain optional strings, so the two functions
 * at the end match a stored value against the list of levels before it is used as one.
 */
import type { Chat } from '#core/records'

declare module '#core/records' {
  interface Chat {
    /** The agent that answers here; none is General. */
    agent129?: string | null
    effort129?: string | null
    /** How thoroughly Explore looks; none is the usual way. */
    exploreDepth131?: string | null
  }
}

export interface BuiltInAgent {
  id: string
  name: string
  /** For the user, who picks it. */
  description: string
  /** For the model. */
  posture: string
}

export const AGENTS129: readonly BuiltInAgent[] = [
  { id: 'general', name: 'General', description: 'Answers anything, the usual way.', posture: '' },
  {
    id: 'plan',
    name: 'Plan',
    description: 'Lays out the plan first, then waits for a go-ahead.',
    posture: 'Before acting, lay out the plan first and wait for a go-ahead.',
  },
  {
    id: 'explore',
    name: 'Explore',
    description: 'Researches and reports what it finds. Builds nothing.',
    posture: 'Research and report what you find. Do not change or build anything.',
  },
  {
    id: 'build',
    name: 'Build',
    description: 'Builds what was asked for, starting with the work.',
    posture: 'Build what was asked for. Start with the work, not a description.',
  },
]

export const EFFORTS129 = ['off', 'low', 'high', 'max'] as const
export type Effort = (typeof EFFORTS129)[number]

const effortLabels: Record<Effort, string> = { off: 'Off', low: 'Low', high: 'High', max: 'Max' }

/**
 * Null, a missing value or a word outside the list, such as 'medium', counts as 'off'.
 */
export function effectiveEffort129(chat: Chat): Effort {
  return EFFORTS129.find((effort) => effort === chat.effort129) ?? 'off'
}

/**
 * Takes raw values as well: 'max' gives 'Max', while null or an unknown word gives 'Off', so a
 * label always comes back.
 */
export function effortLabel129(effort: unknown): string {
  return effortLabels[EFFORTS129.find((known) => known === effort) ?? 'off']
}
