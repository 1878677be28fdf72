/** The whole number that a value begins with, held within its limits: "12 steps" is 12. */
export function clampInt(value: unknown, least: number, most: number, usual: number): number {
  const isReadable = typeof value === 'number' || typeof value === 'string'
  const number = isReadable ? Number.parseInt(String(value), 10) : Number.NaN
  return Number.isNaN(number) ? usual : Math.min(Math.max(number, least), most)
}

/** Held within its limits too. What is no number above 0 tells nothing. */
export const within = (value: unknown, usual: number, least: number, most: number): number => {
  const number = Number(value)
  return Number.isFinite(number) && number > 0 ? Math.min(Math.max(Math.floor(number), least), most) : usual
}
