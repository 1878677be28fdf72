import { numbersOfChart, unseenNamesIn } from '#files/office/chart-numbers'
import { type OfficePackage, relationsOf } from '#files/office/package'
import { contentsOf, pptxSlideText } from '#rules/media/model-sees'
import { safely } from '#rules/text'

/** What stands in a drawing that has a part of its own, as charts and SmartArt have. */
export interface Drawing {
  /** By which the text around refers to it. */
  id: string
  /** Its words, and the numbers of a chart as a table. */
  text: string
  /** Words that it holds and doesn't show. */
  unseen: string[]
}

export function drawingsOf(office: OfficePackage, part: string): Drawing[] {
  const relations = relationsOf(office, part)
  const xmlAt = (path = '') => safely(() => xmlOf(office, path), '')
  return [...relations].flatMap(([id, { type, path }]) => {
    if (type.endsWith('/chart')) return chart(id, xmlAt(path))
    return type.endsWith('/diagramData') ? diagram(id, xmlAt(path), (own) => xmlAt(relations.get(own)?.path)) : []
  })
}

function chart(id: string, xml: string): Drawing | [] {
  const rows = safely(() => numbersOfChart(xml), [])
  const [title = ''] = contentsOf(xml, 'c:title').map(pptxSlideText)
  const text = [title, ...(rows.length > 0 ? ['[Table]', ...rows] : [])].filter(Boolean).join('\n')
  return text ? { id, text, unseen: unseenNamesIn(xml) } : []
}

/** Office keeps beside its words how it has drawn them, and for some there may have been no room. */
function diagram(id: string, xml: string, xmlAt: (id: string) => string): Drawing | [] {
  const text = pptxSlideText(xml)
  const drawn = xmlAt(/<dsp:dataModelExt\b[^>]*\srelId="([^"]*)"/.exec(xml)?.[1] ?? '')
  const shown = pptxSlideText(drawn)
  const unseen = drawn ? text.split('\n').filter((line) => !shown.includes(line)) : []
  return text ? { id, text, unseen } : []
}

const longest = 50_000_000

/** No drawing that somebody has made by hand is as long. */
export function xmlOf(office: OfficePackage, path: string): string {
  const bytes = office.bytes(path, longest)
  if (!bytes) throw new Error('This part is too long')
  return new TextDecoder().decode(bytes)
}
