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
}
type Memory = typeof memory

declare module '#core/records' {
  interface Course {
    /** The address of its page. */
    platform?: string
    notes?: string
    groupDraft?: string
    myDraft?: string
  }
}

declare module '#core/late' {
  interface Offers extends Memory {}

  interface Wishes {
    /** On the tab that it shows, unless another one is named. */
    renderMemoryPane20(tab?: 'facts' | 'activity'): void
    renderMemory69(): void
    /** The active ones first, and of those the one that was worked on last. */
    listGoals104(goals: ListOf<Goal>, options: { topOnly?: boolean }): { title?: string }[]
    renderIdentity103(): void
    renderStudyShelf91(): void
  }
}

offer(memory)
