import { linesOf, type PageLine } from '#browser/task/page-lines'
import type { Run, Snapshot } from '#browser/task/task-record'
import { isSameSite, placeOf } from '#browser/task/what-was-sent'
import { sumIn } from '#rules/money'
import { isSum } from '#rules/pages/costs'
import { hostOf, isIn } from '#rules/pages/question-before-sending'
import { oneLine } from '#rules/text'
import type { Asked } from '#rules/wire/live-view-routes'

/** What a page ends with as others of its site do: when it is open, where it is, what drinks cost there. No order is about that. */
export function footOf(page: Snapshot, { pressedOn }: Pick<Run, 'pressedOn'>): PageLine[] {
  const own = linesOf(page, page.text).lines
  const isOther = ({ url }: Snapshot) => isSameSite(hostOf(url), hostOf(page.url)) && placeOf(url) !== placeOf(page.url)
  const alike = [...(pressedOn?.values() ?? [])].filter(isOther).map((one) => {
    const there = linesOf(one, one.text).lines
    const end = own.findLastIndex(({ form }, at) => form !== there[there.length - own.length + at]?.form)
    return own.length - 1 - end
  })
  // Two steps of an order may both end with what it costs, but not the page that has led there.
  return alike.length > 0 ? own.slice(own.length - Math.min(...alike)) : []
}

/**
 * “Free drinks from 25 €”, and no total, unless something is pressed there. Whoever reads the page before a yes names it if it binds the user all the same.
 */
export function pricesInFoot({ seen, pressedOn }: Pick<Run, 'seen' | 'pressedOn'>, label: string): string[] {
  const foot = (seen ? footOf(seen.page, { pressedOn }) : []).map(({ text }) => oneLine(text))
  return foot.some((line) => isIn(line, label)) ? [] : foot.filter((line) => sumIn(line) !== '' && !isSum(line))
}

/** The lines of a question without these. But where they name its only price, each step of the order may end with what that costs. */
export function withoutFoot(
  { lines, label }: Pick<Asked, 'lines' | 'label'>,
  run: Parameters<typeof pricesInFoot>[0],
): string[] {
  const foot = pricesInFoot(run, label)
  const own = lines.filter((line) => !foot.includes(line))
  return own.some(sumIn) ? own : lines
}
