import { largestOf } from '#rules/largest'
import { anyOf } from '#rules/phrases'

/** Headings up to this level begin a slide: smaller ones stand on it. */
export function slideLevel(levels: readonly number[]): number {
  const usual = [1, 2, 3, 4].find((level) => levels.filter((one) => one === level).length > 1)
  return usual ?? largestOf(levels, 1)
}

const words = anyOf('slide, folie, diapositiva, diapositive, diapo, slajd', 'i')
const numbered = new RegExp(`^(?:${words.source}|第)\\s*\\d+\\s*(?:[页頁张張])?\\s*[:：.–—-]*\\s*`, 'iu')

export const hasSlideNumber = (text: string): boolean => numbered.test(text)

/** "Slide 3: Sales" is called "Sales". */
export function withoutSlideNumber(title: string): string {
  return title.replace(numbered, '') || title
}
