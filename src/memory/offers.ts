import { offer, onFirstCall } from '#core/late'
import { activeGoals } from '#memory/active-goals'
import { addFact } from '#memory/facts'
import { unlearn } from '#memory/forget'
import { maybeLearn } from '#memory/learn'
import { coreMemory } from '#memory/memory'
import { formerForQuestion85, recallFacts } from '#memory/recall'
import { nowDoes } from '#models/abilities'

const memory = {
  activeGoals,
  addFact,
  coreMemory,
  formerForQuestion85,
  maybeLearn,
  recallFacts,
  unlearn,
  ...onFirstCall(() => import('#memory/extract'), 'extractFacts'),
  ...onFirstCall(() => import('#memory/memory-screen'), 'showMemoryTab'),
  ...onFirstCall(() => import('#memory/goals-screen'), 'openGoal104'),
  ...onFirstCall(() => import('#memory/library-screen'), 'openLibrary116'),
  ...onFirstCall(() => import('#memory/feed-pass'), 'runProactivePassOnce104'),
}
type Memory = typeof memory

declare module '#core/late' {
  interface Offers extends Memory {}
}

offer(memory)
nowDoes('records')
