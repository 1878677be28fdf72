const forms = { raised: '⁰¹²³⁴⁵⁶⁷⁸⁹', lowered: '₀₁₂₃₄₅₆₇₈₉' }
export type Place = keyof typeof forms

/** “80¹ euros” would else read as 801, and 10⁶ as 106. */
export const smallDigits = (text: string, place: Place): string =>
  text.replace(/\d/g, (digit) => forms[place][Number(digit)]!)

/** As files say it: "superscript", "sub", a share of the height. */
export function placeSaid(said: string = ''): Place | undefined {
  if (/^super/.test(said) || Number(said) > 0) return 'raised'
  return /^sub/.test(said) || Number(said) < 0 ? 'lowered' : undefined
}
