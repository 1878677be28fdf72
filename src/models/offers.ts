/*
 * Hands `offer` functions from four modules, each behind a dynamic import, and derives the types
 * merged into `Offers` from that same object.
 */
import { offer, onFirstCall } from '#core/late'

const models = {
  ...onFirstCall(() => import('#models/long-talks/sum-up'), 'runCompactionFold132'),
  ...onFirstCall(() => import('#models/show-last-request'), 'showSent132'),
  ...onFirstCall(() => import('#models/keyless'), 'providerBroken', 'providerOstrel'),
  ...onFirstCall(() => import('#models/small-calls'), 'askAfterTalk', 'auxCall79'),
}
type Models = typeof models

declare module '#core/late' {
  interface Offers extends Models {}
}

offer(models)
