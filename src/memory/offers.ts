// It hears of each change from the first one on.
import '#memory/of-others'
import '#memory/notes/secret-card'
import { offer, onFirstCall } from '#core/late'
import { nowDoes } from '#models/abilities'

/**
 * Each import stands inside an arrow function, so its module loads when that arrow is called and
 * not with this one.
 */
const memory = {
  ...onFirstCall(() => import('#memory/facts/learn-by-model'), 'extractFacts', 'drainExtract87'),
  ...onFirstCall(() => import('#memory/memory-screen'), 'showMemoryTab'),
  ...onFirstCall(() => import('#memory/goals/goals-screen'), 'openGoal104'),
  ...onFirstCall(() => import('#memory/records-for-question'), 'nameBrought', 'holdsWordsOfFile'),
  ...onFirstCall(() => import('#memory/feed/feed-pass'), 'runProactivePassOnce104'),
}
type Memory = typeof memory

/**
 * Merging the type of the object into Offers gives callers the true signatures without a list kept
 * by hand.
 */
declare module '#core/late' {
  interface Offers extends Memory {}
}

offer(memory)
nowDoes('records')
