/** However it is quoted, cut into lines or begun large. */
export const bare = (text: string): string => (text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).join(' ')

/** For names that are bare. Most have a word that stands nowhere in a text, which is found out at once. */
export function finderIn(text: string): (name: string) => boolean {
  const whole = ` ${bare(text)} `
  const words = new Set(whole.split(' '))
  return (name) => name !== '' && name.split(' ').every((word) => words.has(word)) && whole.includes(` ${name} `)
}

/** All that stands in a record, but for ids, which say nothing. */
export function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value]
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([name, one]) => (isId(name, one) ? [] : textsIn(one)))
}
const isId = (name: string, value: unknown) =>
  /(?:^id|Id)\d*$/.test(name) && typeof value === 'string' && !/\s/.test(value)
