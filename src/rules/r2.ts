import * as blob from '#rules/blob'
import * as urls from '#rules/urls'
import { VERSION } from '#rules/version'

/**
 * The shared rules under their published names, for callers that know them by name alone; our own code imports the
 * rules directly. Rules that take a clock, a zone or a random source get the real one in a row of their own.
 */
const r2 = {
  ...blob,
  ...urls,
  VERSION,
}

export const R2: typeof r2 = r2
