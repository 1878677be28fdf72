import { contentsOf, decodeEntities } from '#rules/media/model-sees'
import { cut, oneLine } from '#rules/text'

/** Nobody reads more points off a slide. */
const mostRows = 200

/** What a chart shows, with a line for each of its categories: "Year | Kilos", "2024 | 12". Empty where it has no numbers of its own. */
export function numbersOfChart(xml: string): string[] {
  const series = contentsOf(xml, 'c:ser').map((one) => ({
    name: pointsIn(one, 'c:tx').get(0) ?? '',
    at: pointsIn(one, 'c:cat', 'c:xVal'),
    values: pointsIn(one, 'c:val', 'c:yVal'),
  }))
  const places = [...new Set(series.flatMap(({ values }) => [...values.keys()]))].sort((one, other) => one - other)
  if (places.length === 0) return []
  const rows = places
    .slice(0, mostRows)
    .map((place) => [
      series.find(({ at }) => at.has(place))?.at.get(place) ?? String(place + 1),
      ...series.map(({ values }) => values.get(place) ?? ''),
    ])
  return [['', ...series.map(({ name }) => name)], ...rows].map((row) => row.join(' | '))
}

/** By their places: those without a value are left out. */
function pointsIn(series: string, ...tags: string[]): Map<number, string> {
  const [part = ''] = tags.flatMap((tag) => contentsOf(series, tag))
  const points = part.split('<c:pt ').slice(1)
  return new Map(
    points.map((point) => {
      const [value = ''] = contentsOf(point, 'c:v')
      return [Number(/idx="(\d{1,6})"/.exec(point)?.[1] ?? 0), cell(value)]
    }),
  )
}

const cell = (text: string) => cut(oneLine(decodeEntities(text)).replaceAll('|', '/'), 100)
