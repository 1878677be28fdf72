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

/** Long names that the chart holds and doesn't show, as those of columns without a legend. Short ones are on many an honest chart. */
export function unseenNamesIn(xml: string): string[] {
  const isOn = (tag: string) => new RegExp(`<c:${tag} val="(?:1|true)"`).test(xml)
  const series = contentsOf(xml, 'c:ser')
  const axes = [...contentsOf(xml, 'c:catAx'), ...contentsOf(xml, 'c:dateAx')]
  const hasNames = xml.includes('<c:legend') || xml.includes('<c:dTable') || isOn('showSerName')
  // The only one is the title, unless that was taken away.
  const isTitle = series.length === 1 && !isOn('autoTitleDeleted')
  const hasPlaces =
    isOn('showCatName') || axes.length === 0 || axes.some((axis) => !/<c:delete val="(?:1|true)"/.test(axis))
  const names = series.flatMap((one) => [
    ...(hasNames || isTitle ? [] : pointsIn(one, 'c:tx').values()),
    ...(hasPlaces ? [] : pointsIn(one, 'c:cat', 'c:xVal').values()),
  ])
  return [...new Set(names)].filter((name) =>
    /(?:\S+\s+){4}\S|[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]{8}/u.test(name),
  )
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
