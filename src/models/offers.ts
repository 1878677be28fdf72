import { offer, onFirstCall } from '#core/late'
import { chatModel68, effort68 } from '#models/effort'
import { pickedModelReadsImages160 } from '#models/picked-model'

const models = {
  chatModel68,
  effort68,
  pickedModelReadsImages160,
  ...onFirstCall(() => import('#models/failure-texts'), 'rescue87'),
  ...onFirstCall(() => import('#models/keyless'), 'providerBroken', 'providerOstrel'),
  ...onFirstCall(() => import('#models/small-calls'), 'askAfterTalk', 'auxCall79'),
}
type Models = typeof models

declare module '#core/late' {
  interface Offers extends Models {}
}

offer(models)
