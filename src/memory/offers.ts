import { offer } from '#core/late'
import { extractFacts } from '#memory/extract'
import { addFact } from '#memory/facts'
import { maybeLearn } from '#memory/learn'
import { coreMemory } from '#memory/memory'
import { formerForQuestion85, recallFacts } from '#memory/recall'

const memory = { addFact, coreMemory, extractFacts, formerForQuestion85, maybeLearn, recallFacts }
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
  interface Offers extends Memory {
    renderMemoryPane20(): void
    renderMemory69(): void
  }
}

offer(memory)
