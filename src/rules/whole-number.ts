/** The whole number that a value begins with, held within its limits: "12 steps" is 12. */
export function clampInt(value: unknown, least: number, most: number, usual: number): number {
  const isReadable = typeof value === 'number' || typeof value === 'string'
  const number = isReadable ? Number.parseInt(String(value), 10) : Number.NaN
  return Number.isNaN(number) ? usual : Math.min(Math.max(number, least), most)
}
