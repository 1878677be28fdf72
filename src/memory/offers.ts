import { offer, onFirstCall } from '#core/late'
import type { Goal, ListOf } from '#core/records'
import { addFact } from '#memory/facts'
import { maybeLearn } from '#memory/learn'
import { coreMemory } from '#memory/memory'
import { formerForQuestion85, recallFacts } from '#memory/recall'

const memory = {
  addFact,
  coreMemory,
  formerForQuestion85,
  maybeLearn,
  recallFacts,
  ...onFirstCall(() => import('#memory/extract'), 'extractFacts'),
  ...onFirstCall(() => import('#memory/memory-screen'), 'showMemoryTab'),
}
type Memory = typeof memory

declare module '#core/late' {
  interface Offers extends Memory {}

  interface Wishes {
    /** The active ones first, and of those the one that was worked on last. */
    listGoals104(goals: ListOf<Goal>, options: { topOnly?: boolean }): { title?: string }[]
    renderIdentity103(): void
    renderStudyShelf91(): void
  }
}

offer(memory)
