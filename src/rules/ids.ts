/** Digits and small letters drawn at random; always as many as asked for. */
export function randomDigits(count: number, random: () => number): string {
  return Array.from({ length: count }, () => Math.floor(random() * 36).toString(36)).join('')
}

/**
 * The id of a record: its prefix, the time, the prefix's own mark again and random digits,
 * as in "t104-mb2x9k0a-4f7q2z" and "q_mb2x9k0a_4f7q2z".
 */
export function timedId(prefix: string, digits: number, now: number, random: () => number): string {
  const mark = prefix.endsWith('_') ? '_' : '-'
  return `${prefix}${now.toString(36)}${mark}${randomDigits(digits, random)}`
}
