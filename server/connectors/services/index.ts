import type { Service } from '../service'
import { github } from './github'

/** Every service that this server can ask, by its id. A new one is a file beside this one, and a line here. */
export const services: Readonly<Record<string, Service>> = {
  github,
}
