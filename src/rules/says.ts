import { fill, type Values } from '#rules/language/fill'
import english from './says/en.json'

/** The words around times, and for how things stand that are watched. */
export const timesInEnglish = english

/** Tells them in one language. A page has it from `timeSays` (`#core/when`), the server from its own `says.ts`. */
export interface SayTime {
  (key: keyof typeof english, values?: Values): string
  /** For the names of days and months. */
  tongue: string
}

export const sayInEnglish: SayTime = Object.assign(
  (key: keyof typeof english, values: Values = {}) => fill(english[key], values, 'en'),
  { tongue: 'en' },
)
