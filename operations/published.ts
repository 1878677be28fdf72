import { R2 } from '#operations/rules/r2'
import { R3 } from '#operations/rules/r3'
import { Providers } from '#operations/services/providers'
import { Relay } from '#operations/services/relay'
import { Library116 } from '#operations/services/workflows'

/** What programs that build on the page find under `Vexora`. */
export { Dispatch168 } from '#operations/dispatch'
export const Services = { Relay, Providers, R2, R3 }
export const Modules = { Library116 }
