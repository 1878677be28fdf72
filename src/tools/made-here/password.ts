/** In this order, each of them on unless it is switched off. */
export const CLASSES = {
  lowercase: 'abcdefghijklmnopqrstuvwxyz',
  uppercase: 'ABCDEFGHIJKLMNOPQRSTUVWXYZ',
  numbers: '0123456789',
  symbols: '!@#$%^&*()-_=+[]{};:,.<>?',
} as const

export const MIN_LENGTH = 1
export const MAX_LENGTH = 4096
const usualLength = 16

export type PasswordOptions = { length?: unknown } & { [Name in keyof typeof CLASSES]?: unknown }

/** A new password with a sign of each kind, from the device's own source for secrets. */
export function generate(options: PasswordOptions = {}): string {
  const { length: asked } = options
  const length = typeof asked === 'number' && Number.isFinite(asked) ? Math.floor(asked) : usualLength
  if (length < MIN_LENGTH || length > MAX_LENGTH) {
    throw new Error(`password length must be between ${MIN_LENGTH} and ${MAX_LENGTH}`)
  }
  const kinds = Object.entries(CLASSES).flatMap(([name, signs]) =>
    options[name as keyof typeof CLASSES] === false ? [] : signs,
  )
  if (kinds.length === 0) throw new Error('at least one character class must be enabled')
  if (length < kinds.length) throw new Error('password length is too short to include one of each enabled class')
  const pool = kinds.join('')
  const signs = kinds.map(drawFrom)
  while (signs.length < length) signs.push(drawFrom(pool))
  for (let last = signs.length - 1; last > 0; last -= 1) {
    const other = randomBelow(last + 1)
    const sign = signs[last]!
    signs[last] = signs[other]!
    signs[other] = sign
  }
  return signs.join('')
}

const drawFrom = (signs: string) => signs[randomBelow(signs.length)]!

/** Values at the top would favour the first numbers, so they are drawn again. */
function randomBelow(limit: number): number {
  const drawn = new Uint16Array(1)
  const most = 65_536 - (65_536 % limit)
  do crypto.getRandomValues(drawn)
  while (drawn[0]! >= most)
  return drawn[0]! % limit
}
