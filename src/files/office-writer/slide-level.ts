import { largestOf } from '#rules/largest'

/** Headings up to this level begin a slide: smaller ones stand on it. */
export function slideLevel(levels: readonly number[]): number {
  const usual = [1, 2, 3, 4].find((level) => levels.filter((one) => one === level).length > 1)
  return usual ?? largestOf(levels, 1)
}
