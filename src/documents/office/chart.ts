/*
 * Writes a chart as the XML that Office files keep for it. chartXml settles the kind, one number
 * format and the labels, has data() write names, categories and values, and hands the finished
 * series to the matching entry of plots, which puts axes around bars and lines. Values stand in
 * the chart as literals, or as a cache beside the cells they were read from. Loose input gets
 * defaults, such as bars for an unknown type.
 */
import { Xml, xml } from '#documents/office/xml'
import { textOf } from '#rules/text'

/** Of a sheet or a slide. */
export interface Chart {
  type?: unknown
  title?: unknown
  categories?: readonly unknown[]
  /**
   * A null series keeps its place, without values and named by its number.
   */
  series?: readonly ({ name?: unknown; values?: readonly unknown[]; at?: string; nameAt?: string } | null)[]
  /** The cells that the categories stand in. Then it changes with them, and so does a series that says the same. */
  at?: string
}

/**
 * Stands between axId and axPos, as the schema fixes the order of elements.
 */
const scaling = xml`<c:scaling><c:orientation val="minMax"/></c:scaling><c:delete val="0"/>`
/** Bars that begin anywhere else make little of much. */
const fromZero = xml`<c:scaling><c:orientation val="minMax"/><c:min val="0"/></c:scaling><c:delete val="0"/>`

const ticks = xml`<c:majorTickMark val="none"/><c:minorTickMark val="none"/>`

/** Below the bars, also where some of them go down. */
const axesFor = (format: string, isFromZero = false) => xml`
  <c:catAx>
    <c:axId val="1"/>${scaling}<c:axPos val="b"/>${ticks}<c:tickLblPos val="low"/><c:crossAx val="2"/>
  </c:catAx>
  <c:valAx>
    <c:axId val="2"/>${isFromZero ? fromZero : scaling}<c:axPos val="l"/>
    <c:majorGridlines><c:spPr><a:ln w="6350"><a:solidFill><a:srgbClr val="D9D9D9"/></a:solidFill></a:ln></c:spPr></c:majorGridlines>
    <c:numFmt formatCode="${format}" sourceLinked="0"/>${ticks}<c:tickLblPos val="nextTo"/><c:crossAx val="1"/>
  </c:valAx>`

/**
 * The keys are the kinds that a chart can have. The axis ids 1 and 2 have to match those in
 * axesFor, and a pie has no axes.
 */
const plots: Readonly<Record<string, (series: readonly Xml[], format: string, isUpward: boolean) => Xml>> = {
  bar: (series, format, isUpward) => xml`
    <c:barChart>
      <c:barDir val="col"/><c:grouping val="clustered"/>${series}
      <c:gapWidth val="150"/><c:overlap val="0"/><c:axId val="1"/><c:axId val="2"/>
    </c:barChart>${axesFor(format, isUpward)}`,
  // Lines leave the start of their axis to the program that draws them, even when all values are
  // above zero.
  line: (series, format) => xml`
    <c:lineChart>
      <c:grouping val="standard"/>${series}<c:marker val="1"/><c:axId val="1"/><c:axId val="2"/>
    </c:lineChart>${axesFor(format)}`,
  pie: (series) => xml`<c:pieChart><c:varyColors val="1"/>${series}<c:firstSliceAng val="0"/></c:pieChart>`,
}

/** A chart that holds its numbers itself, wherever it stands. Below a heading that says the same it needs no title. */
export function chartXml(chart: Chart | null, heading: string = '', workbook: string = ''): Xml {
  const { type, title, categories = [], series = [], at } = chart ?? {}
  const isTitled = !heading || heading !== title
  // hasOwn keeps out inherited names such as "toString", which a plain lookup would find.
  const kind = Object.hasOwn(plots, String(type)) ? String(type) : 'bar'
  // A heading is the only sign of a slide, where text is set at 1400 hundredths of a point, so 14
  // points.
  const isOnSlide = heading !== ''
  const all = series.flatMap((one) => (one?.values ?? []).map(Number))
  // One small fraction is enough for decimals: 2.5 brings them, 1250.5 alone doesn't. What is no
  // number fails the second test and changes nothing.
  const format = all.some((value) => value % 1 !== 0 && Math.abs(value) < 100) ? '#,##0.##' : '#,##0'
  // One series of up to 12 values gets its numbers written beside it, unless it is a line. A pie
  // shows shares instead of values.
  const isFew = series.length === 1 && all.length <= 12
  const labels =
    isFew &&
    kind !== 'line' &&
    xml`
    <c:dLbls>
      <c:numFmt formatCode="${kind === 'pie' ? '0%' : format}" sourceLinked="0"/>
      ${kind === 'pie' && xml`<c:dLblPos val="outEnd"/>`}
      <c:showLegendKey val="0"/><c:showVal val="${Number(kind === 'bar')}"/><c:showCatName val="0"/>
      <c:showSerName val="0"/><c:showPercent val="${Number(kind === 'pie')}"/><c:showBubbleSize val="0"/>
    </c:dLbls>`
  // Serves names, categories and values alike. The idx ties a value to the category at the same
  // place.
  const points = (values: readonly unknown[]) => xml`
    <c:ptCount val="${values.length}"/>
    ${values.map((value, place) => xml`<c:pt idx="${place}"><c:v>${textOf(value)}</c:v></c:pt>`)}`
  const written = series.map((one, place) => {
    // What is no finite number becomes 0 instead of dropping out, or later values would slide
    // under the wrong categories.
    const values = (one?.values ?? []).map((value) => (Number.isFinite(value) ? value : 0))
    return xml`
      <c:ser>
        <c:idx val="${place}"/><c:order val="${place}"/>
        <c:tx>${one?.nameAt ? data('str', points([one.name]), one.nameAt) : xml`<c:v>${textOf(one?.name) || `Series ${place + 1}`}</c:v>`}</c:tx>
        ${kind === 'line' && xml`<c:marker><c:symbol val="circle"/></c:marker>`}
        ${labels}
        <c:cat>${data('str', points(categories), at)}</c:cat>
        <c:val>${data('num', xml`<c:formatCode>${format}</c:formatCode>${points(values)}`, one?.at)}</c:val>
        ${kind === 'line' && xml`<c:smooth val="0"/>`}
      </c:ser>`
  })
  // Without a title autoTitleDeleted has to be 1, or Office puts the name of a single series
  // there. Bars start from zero only if no value is negative, since the others would be cut off.
  // The legend is left out for a single series, except in a pie, where it names the slices.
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
        <c:plotArea><c:layout/>${plots[kind]!(
          written,
          format,
          all.every((value) => !(value < 0)),
        )}</c:plotArea>
        ${(series.length > 1 || kind === 'pie') && xml`<c:legend><c:legendPos val="b"/><c:layout/><c:overlay val="0"/></c:legend>`}
        <c:plotVisOnly val="1"/>
      </c:chart>
      <c:txPr><a:bodyPr/><a:lstStyle/><a:p><a:pPr><a:defRPr${isOnSlide && xml` sz="1400"`}/></a:pPr><a:endParaRPr lang="en-GB"/></a:p></c:txPr>
      ${workbook && xml`<c:externalData r:id="${workbook}"><c:autoUpdate val="0"/></c:externalData>`}
    </c:chartSpace>`
}

/**
 * With cells, "num" gives a numRef that holds their address and a numCache of the values, which
 * can be shown before the cells are read. Without cells it gives a numLit, and nothing links the
 * chart to a sheet.
 */
function data(kind: 'str' | 'num', values: Xml, at?: string): Xml {
  const [cells, cache, own] = [`c:${kind}Ref`, `c:${kind}Cache`, `c:${kind}Lit`].map((name) => new Xml(name))
  return at ? xml`<${cells}><c:f>${at}</c:f><${cache}>${values}</${cache}></${cells}>` : xml`<${own}>${values}</${own}>`
}
