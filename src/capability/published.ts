import '#capability/offers'
import { Providers } from '#models/service'
import { Relay } from '#relay/published'
import { R2 } from '#rules/library/r2'
import { R3 } from '#rules/library/r3'

/** What programs that build on the page find under `Vexora`. */
export { Dispatch168 } from '#tools/dispatch'
export const Services = { Relay, Providers, R2, R3 }
