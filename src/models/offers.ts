import { offer } from '#core/late'
import { rescue87 } from '#models/failure-texts'
import { providerBroken, providerOstrel } from '#models/keyless'
import { auxCall79 } from '#models/small-calls'

const models = {
  auxCall79,
  providerBroken,
  providerOstrel,
  rescue87,
}
type Models = typeof models

declare module '#core/late' {
  interface Offers extends Models {}
}

offer(models)
