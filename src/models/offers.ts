import { offer, onFirstCall } from '#core/late'
import { chatModel68, effort68 } from '#models/effort'
import { rescue87 } from '#models/failure-texts'
import { pickedModelReadsImages160 } from '#models/picked-model'

const models = {
  chatModel68,
  effort68,
  pickedModelReadsImages160,
  rescue87,
  ...onFirstCall(() => import('#models/keyless'), 'providerBroken', 'providerOstrel'),
  ...onFirstCall(() => import('#models/small-calls'), 'askAfterTalk', 'auxCall79'),
}
type Models = typeof models

declare module '#core/late' {
  interface Offers extends Models {}
}

offer(models)
