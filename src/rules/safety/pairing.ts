/** Capital letters and digits, without those that are taken for one another. */
export const PAIR_ALPHABET150 = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'

const length = 10

/** The code is all that guards the backup of the paired devices, so `random` has to be a cryptographic source. */
export function makePairCode(random: () => number): string {
  const sign = () => PAIR_ALPHABET150[Math.floor(random() * PAIR_ALPHABET150.length)]!
  return Array.from({ length }, sign).join('')
}

/** The code that was meant, however it was typed. */
export function foldPairCode(typed: string): string {
  return typed.replace(/[\s-]/g, '').toUpperCase()
}

/** Why a typed code can't be right. Empty for one that can. */
export function pairCodeProblem150(typed: string): string {
  const code = foldPairCode(typed)
  if (!code) return 'Type the 10-letter pairing code shown on your other device.'
  if (code.length !== length) {
    return `That code is ${code.length} characters — it needs 10 letters and numbers, shown on your other device.`
  }
  if (Array.from(code).every((sign) => PAIR_ALPHABET150.includes(sign))) return ''
  return 'That code does not look right — pairing codes never use 0, 1, I, L or O. Check the code shown on your other device.'
}
