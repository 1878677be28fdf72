/*
 * Writes the XML of a bar, line or pie chart for an Office document. The type picks a plot, the
 * series are written one by one with the shared categories and their own values, and the plot
 * wraps them and brings its axes along where it has any. Missing lists count as empty, so even
 * null gives a bar chart without series.
 */
import { type Xml, xml } from '#files/office-writer/xml'
import { textOf } from '#rules/text'

/** Of a sheet or a slide. */
export interface Chart {
  type?: unknown
  title?: unknown
  categories?: readonly unknown[]
  series?: readonly ({ name?: unknown; values?: readonly unknown[] } | null)[]
}

const scaling = xml`<c:scaling><c:orientation val="minMax"/></c:scaling><c:delete val="0"/>`

const ticks = xml`<c:majorTickMark val="none"/><c:minorTickMark val="none"/>`

/**
 * Each axis carries its own axId and names the other's in crossAx. The bar and line plots refer to
 * both, so the numbers 1 and 2 have to change in all these places together.
 */
const axes = xml`
  <c:catAx>
    <c:axId val="1"/>${scaling}<c:axPos val="b"/>${ticks}<c:tickLblPos val="nextTo"/><c:crossAx val="2"/>
  </c:catAx>
  <c:valAx>
    <c:axId val="2"/>${scaling}<c:axPos val="l"/>
    <c:majorGridlines><c:spPr><a:ln w="6350"><a:solidFill><a:srgbClr val="D9D9D9"/></a:solidFill></a:ln></c:spPr></c:majorGridlines>
    <c:numFmt formatCode="General" sourceLinked="1"/>${ticks}<c:tickLblPos val="nextTo"/><c:crossAx val="1"/>
  </c:valAx>`

const plots: Readonly<Record<string, (series: readonly Xml[]) => Xml>> = {
  bar: (series) => xml`
    <c:barChart>
      <c:barDir val="col"/><c:grouping val="clustered"/>${series}
      <c:gapWidth val="150"/><c:overlap val="0"/><c:axId val="1"/><c:axId val="2"/>
    </c:barChart>${axes}`,
  line: (series) => xml`
    <c:lineChart>
      <c:grouping val="standard"/>${series}<c:marker val="1"/><c:axId val="1"/><c:axId val="2"/>
    </c:lineChart>${axes}`,
  pie: (series) => xml`<c:pieChart><c:varyColors val="1"/>${series}<c:firstSliceAng val="0"/></c:pieChart>`,
}

/** A chart that holds its numbers itself, wherever it stands. Below a heading that says the same it needs no title. */
export function chartXml(chart: Chart | null, heading: string = ''): Xml {
  const { type, title, categories = [], series = [] } = chart ?? {}
  // Leaving the title out isn't enough: autoTitleDeleted has to be 1 as well, or Office may show
  // the name of a single series in its place.
  const isTitled = !heading || heading !== title
  // Asks for own keys, so that a type such as "constructor" falls back to bars and isn't looked up
  // on the prototype.
  const kind = Object.hasOwn(plots, String(type)) ? String(type) : 'bar'
  const points = (values: readonly unknown[]) => xml`
    <c:ptCount val="${values.length}"/>
    ${values.map((value, place) => xml`<c:pt idx="${place}"><c:v>${textOf(value)}</c:v></c:pt>`)}`
  const written = series.map((one, place) => {
    // What isn't a finite number becomes 0 and isn't dropped, since a value belongs to the
    // category at the same place: [3, null, 5] is written as 3, 0, 5. Text counts as no number,
    // even "4".
    const values = (one?.values ?? []).map((value) => (Number.isFinite(value) ? value : 0))
    return xml`
      <c:ser>
        <c:idx val="${place}"/><c:order val="${place}"/>
        <c:tx><c:v>${textOf(one?.name) || `Series ${place + 1}`}</c:v></c:tx>
        ${kind === 'line' && xml`<c:marker><c:symbol val="circle"/></c:marker>`}
        <c:cat><c:strLit>${points(categories)}</c:strLit></c:cat>
        <c:val><c:numLit><c:formatCode>General</c:formatCode>${points(values)}</c:numLit></c:val>
        ${kind === 'line' && xml`<c:smooth val="0"/>`}
      </c:ser>`
  })
  return xml`
    <c:chartSpace
      xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart"
      xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"
      xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships">
      <c:chart>
        ${!isTitled && xml`<c:autoTitleDeleted val="1"/>`}
        ${
          isTitled &&
          xml`<c:title>
          <c:tx><c:rich>
            <a:bodyPr/><a:lstStyle/><a:p><a:r><a:rPr lang="en-GB"/><a:t>${textOf(title) || 'Chart'}</a:t></a:r></a:p>
          </c:rich></c:tx>
          <c:overlay val="0"/>
        </c:title>
        <c:autoTitleDeleted val="0"/>`
        }
        <c:plotArea><c:layout/>${plots[kind]!(written)}</c:plotArea>
        <c:legend><c:legendPos val="b"/><c:layout/><c:overlay val="0"/></c:legend>
        <c:plotVisOnly val="1"/>
      </c:chart>
      <c:txPr><a:bodyPr/><a:lstStyle/><a:p><a:pPr><a:defRPr/></a:pPr><a:endParaRPr lang="en-GB"/></a:p></c:txPr>
    </c:chartSpace>`
}
