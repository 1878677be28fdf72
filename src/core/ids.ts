import * as rules from '#rules/ids'

/** A new record's id: `newId('t104-')` gives "t104-", the time, "-" and six random digits. */
export function newId(prefix: string, digits = 6): string {
  return rules.timedId(prefix, digits, Date.now(), Math.random)
}

/** For the few ids of another form. */
export function randomDigits(count: number): string {
  return rules.randomDigits(count, Math.random)
}
