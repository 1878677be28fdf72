import { type OfficePackage, relationsOf } from '#files/office/package'
import { themeOf } from '#files/office/theme'
import { isOff, readXml, type XmlListener } from '#files/xml'
import { decodeEntities } from '#rules/media/model-sees'
import { isShown, lookOf } from '#rules/pages/looks-of-tags'
import { colourOf, isUnseen, type Look, mixed, ofSigns, unclear, unseenAmong } from '#rules/pages/unseen'
import { oneLine, safely } from '#rules/text'
import { remembered } from '#rules/worked-out-once'

type Attributes = Readonly<Record<string, string>>
/** Null where it is so odd that its words may not be seen. */
type Judge = (attributes: Attributes) => Look | null

const among = (...names: string[]) => new Set(names.join(' ').split(' '))

/** Whatever isn't listed on this page may hide words: nobody has to know each way in which a file can do that. */
const plain = among(
  'w:document w:body w:hdr w:ftr w:footnotes w:footnote w:endnotes w:endnote w:p w:r w:t w:tbl w:tr w:tc w:hyperlink w:ins w:moveTo',
  'w:del w:delText w:delInstrText w:instrText w:sdt w:sdtContent w:sdtEndPr w:smartTag w:customXml w:fldSimple w:fldChar w:dir',
  'w:tab w:br w:cr w:ptab w:noBreakHyphen w:softHyphen w:sym w:lastRenderedPageBreak w:ruby w:rt w:rubyBase w:drawing w:pict w:object',
  'w:footnoteReference w:endnoteReference w:footnoteRef w:endnoteRef w:separator w:continuationSeparator w:annotationRef',
  'w:commentReference w:commentRangeStart w:commentRangeEnd w:bookmarkStart w:bookmarkEnd w:proofErr w:permStart w:permEnd',
  'w:moveFromRangeStart w:moveFromRangeEnd w:moveToRangeStart w:moveToRangeEnd w:docPartObj w:pgNum w:altChunk w:subDoc',
  // What letters may look like
  'w:rPr w:rStyle w:b w:bCs w:i w:iCs w:caps w:smallCaps w:strike w:dstrike w:outline w:shadow w:emboss w:imprint w:noProof',
  'w:snapToGrid w:webHidden w:kern w:szCs w:u w:effect w:bdr w:vertAlign w:rtl w:cs w:em w:lang w:eastAsianLayout w:oMath',
  'w14:ligatures w14:numForm w14:numSpacing w14:stylisticSets w14:styleSet w14:cntxtAlts w14:glow w14:shadow w14:reflection',
  // Paragraphs
  'w:pPr w:pStyle w:keepNext w:keepLines w:pageBreakBefore w:widowControl w:numPr w:ilvl w:numId w:suppressLineNumbers w:pBdr',
  'w:top w:left w:bottom w:right w:start w:end w:between w:bar w:insideH w:insideV w:tl2br w:tr2bl w:tabs w:suppressAutoHyphens',
  'w:kinsoku w:wordWrap w:overflowPunct w:topLinePunct w:autoSpaceDE w:autoSpaceDN w:bidi w:adjustRightInd w:contextualSpacing',
  'w:mirrorIndents w:suppressOverlap w:jc w:textDirection w:textAlignment w:textboxTightWrap w:outlineLvl w:divId w:cnfStyle',
  // Tables
  'w:tblPr w:tblPrEx w:tblStyle w:bidiVisual w:tblW w:tblCellSpacing w:tblBorders w:tblLayout w:tblCellMar w:tblLook w:tblCaption',
  'w:tblDescription w:tblOverlap w:tblStyleRowBandSize w:tblStyleColBandSize w:trPr w:gridBefore w:gridAfter w:wBefore w:wAfter',
  'w:cantSplit w:tblHeader w:tcPr w:gridSpan w:tcBorders w:noWrap w:tcMar w:vAlign w:hideMark w:cellIns w:cellDel w:cellMerge',
  // Boxes and formulas
  'mc:AlternateContent w:txbxContent wp:inline wp:effectExtent wp:simplePos wp:positionH wp:positionV wp:align wp:posOffset',
  'wp:wrapSquare wp:wrapTight wp:wrapThrough wp:wrapTopAndBottom wp:wrapNone w15:collapsed wp:cNvGraphicFramePr wp14:sizeRelH wp14:sizeRelV',
  'wp14:pctWidth wp14:pctHeight wp14:pctPosHOffset wp14:pctPosVOffset a:graphic a:graphicData wps:wsp wps:txbx wps:cNvSpPr wps:cNvCnPr',
  'wpg:wgp wpg:grpSp wpg:cNvGrpSpPr wpc:wpc wpc:bg wpc:whole v:group v:textbox v:shapetype w10:wrap w10:anchorlock o:lock',
)

/** Nothing that stands in these is a word of the text, or changes how one looks. */
const beside = among(
  'w:sectPr w:sdtPr w:moveFrom w:tblGrid w:ffData w:smartTagPr w:customXmlPr w:rubyPr mc:Fallback w14:textOutline w14:scene3d w14:props3d',
  'pic:pic wps:spPr wps:style wps:bodyPr wpg:grpSpPr a:graphicFrameLocks wp:wrapPolygon v:stroke v:path v:formulas v:handles v:fill v:shadow v:imagedata',
  'c:chart m:rPr m:ctrlPr',
)

/** In twentieths of a point, of which a page is 12,000 wide and 17,000 high. */
const isOnPage = (value = '0') => Number(value) > -2500 && Number(value) < 8500
/** Some papers are larger, and these places are reckoned from their edge. */
const isOnPaper = (value = '0') => Number.isNaN(Number(value)) || (Number(value) > -2500 && Number(value) < 16_000)
/** The same in so many parts of a point as drawings are measured in. */
const isDrawnOnPaper = (value: string) => isOnPaper(`${Number(value) / 635}`)
const only = (isPlain: boolean): Look | null => (isPlain ? {} : null)

/** What hides words or not, as it is set. Letters, in half points, have at least four points. */
const judgesOf = (
  colourBy: (attributes: Attributes) => string | undefined,
  otherFonts: ReadonlySet<string>,
): Readonly<Record<string, Judge>> => ({
  'w:vanish': ({ 'w:val': value }) => ({ isGone: !isOff(value) }),
  'w:color': (attributes) => ({ colour: colourBy(attributes) ?? colourOf(attributes['w:val'] ?? 'auto') }),
  'w:sz': ({ 'w:val': size }) => ({ isTiny: Number(size) < 8 }),
  'w:rFonts': ({ 'w:ascii': font = '' }) => only(!ofSigns.test(font) && !otherFonts.has(font)),
  // How wide they are drawn, in hundredths.
  'w:w': ({ 'w:val': width }) => only(Number(width) >= 33),
  'w:fitText': ({ 'w:val': width }) => only(Number(width) > 400),
  'w:position': ({ 'w:val': height }) => only(Math.abs(Number(height)) < 60),
  // Between letters, and between lines.
  'w:spacing': ({ 'w:val': more = '0', 'w:line': line = '240', 'w:lineRule': rule }) =>
    only(Number(more) > -60 && Number(more) < 1000 && (rule !== 'exact' || Number(line) > 80)),
  'w:highlight': ({ 'w:val': colour = 'none' }) => (colour === 'none' ? {} : { ground: markers[colour] ?? unclear }),
  // Older programs draw a dark pattern on white.
  'w:shd': ({ 'w:val': pattern = 'clear', 'w:fill': colour = 'auto' }) => {
    if (!/^(?:clear|nil)$/.test(pattern)) return { ground: unclear }
    return colour === 'auto' ? {} : { ground: colourOf(colour) }
  },
  'w:ind': (attributes) => only(Object.values(attributes).every(isOnPage)),
  'w:tab': ({ 'w:pos': place }) => only(isOnPaper(place)),
  'w:tcW': ({ 'w:w': width = '0', 'w:type': type }) =>
    only(type !== 'dxa' || Number(width) === 0 || Number(width) > 150),
  'w:tblInd': ({ 'w:w': place }) => only(isOnPage(place)),
  'w:tblpPr': ({ 'w:tblpX': x, 'w:tblpY': y }) => only(isOnPaper(x) && isOnPaper(y)),
  'w:framePr': ({ 'w:x': x, 'w:y': y, 'w:w': width = '900', 'w:h': height = '900', 'w:hRule': rule }) =>
    only(isOnPaper(x) && isOnPaper(y) && Number(width) > 200 && (rule !== 'exact' || Number(height) > 80)),
  'w:trHeight': ({ 'w:val': height, 'w:hRule': rule }) => only(rule !== 'exact' || Number(height) > 80),
  // Of merged cells, only the first one is shown.
  'w:vMerge': ({ 'w:val': value }) => only(value === 'restart'),
  'w:hMerge': ({ 'w:val': value }) => only(value === 'restart'),
  'mc:Choice': ({ Requires: needs = '' }) =>
    only(/^(?:(?:wp[sgci]|wp14|w1[456]\w*|cx\d?|a14|am3d|aink) ?)+$/.test(needs)),
  'wp:anchor': ({ hidden = '0' }) => only(isOff(hidden)),
  'wp:docPr': ({ hidden = '0' }) => only(isOff(hidden)),
  'wps:cNvPr': ({ hidden = '0' }) => only(isOff(hidden)),
  'wpg:cNvPr': ({ hidden = '0' }) => only(isOff(hidden)),
  // Of these, a point has 12,700.
  'wp:extent': ({ cx, cy }) => only(Math.min(Number(cx), Number(cy)) > 50_000),
  ...Object.fromEntries(
    ['v:shape', 'v:rect', 'v:roundrect', 'v:oval'].map((name) => [
      name,
      ({ style = '' }) => only(isShown(lookOf(style))),
    ]),
  ),
})
const markers: Readonly<Record<string, string>> = { white: 'white', black: '000000', yellow: 'ffff00' }

/** A style may hold the colours of several parts of a table. */
const inStyle = ({ ground, ...look }: Look): Look =>
  ground && ground !== 'white' ? { ...look, ground: unclear } : look

const styled = among('w:pStyle w:rStyle w:tblStyle')
/** Each looks like what it stands in, unless it says otherwise. */
const places = among(
  'w:document w:hdr w:ftr w:footnote w:endnote w:tbl w:tr w:tc w:p w:r w:sdt w:drawing w:pict mc:Choice w:txbxContent',
)

/**
 * Words of a Word file that perhaps nobody sees who opens it, and that may still decide what a model says of it. `otherFonts` draw other letters than are read. `hear` listens while the file is read,
 * part by part.
 */
export function unseenIn(
  office: OfficePackage,
  otherFonts: ReadonlySet<string> = new Set(),
): { begin(path: string): void; hear: XmlListener; told(): string } {
  const edges = followEdges(office)
  /** The notes that the text refers to. */
  const notes = new Set<string>()
  const judges = judgesOf(
    safely(
      () => colourByTheme(office),
      () => undefined,
    ),
    otherFonts,
  )
  const styles = safely(() => stylesIn(office, judges), new Map<string, Look>())
  const around: { name: string; look: Look; isHeld?: boolean | undefined }[] = []
  const [gone, white]: [string[], string[]] = [[], []]
  const lines: Piece[][] = []
  const covered = new Set<Piece[]>()
  const fields: { isCode: boolean }[] = []
  let [isText, isPlace] = [false, false]
  const paper = followPaper()
  let besides = 0
  let letters = ''
  const box = followBox()
  const pages = followPages()
  const held = remembered(() => heldIn(office), 1)
  const hear: XmlListener = {
    open(name, attributes) {
      paper.open(name, attributes)
      const inside = around.at(-1)
      // What a paragraph says of letters holds for the sign at its end alone.
      const isOfSign = name === 'w:rPr' && inside?.name !== 'w:r'
      if (besides > 0 || isOfSign || beside.has(name) || name.endsWith('Change')) {
        besides += 1
        if (name === 'w:dataBinding' && inside) inside.isHeld = true
        box.fill(name, attributes, besides)
        gone.push(...pages.end(name, attributes))
        edges.open(name, attributes)
        return
      }
      isText = name === 'w:t'
      isPlace = name === 'wp:posOffset'
      box.open(name, attributes)
      pages.open(name, attributes, inside?.name)
      if (name === 'w:p') lines.push([])
      if (/^w:(?:foot|end)noteReference$/.test(name)) notes.add(noteOf(name, attributes))
      if (name === 'w:fldChar') followField(fields, attributes['w:fldCharType'])
      if (places.has(name)) {
        const own = name === 'w:txbxContent' ? box.ground() : around.length === 0 && styles.get('')
        around.push({ name, look: { ...inside?.look, ...own }, isHeld: inside?.isHeld })
      }
      const look: Look = around.at(-1)?.look ?? {}
      // The lines above and below a note have types of their own.
      const isNote = /^w:(?:foot|end)note$/.test(name) && !attributes['w:type']
      if (isNote && !notes.has(noteOf(name, attributes))) look.isGone = true
      if (name.startsWith('w14:') && letters) Object.assign(look, inLetters(name, attributes))
      else if (name === 'w14:textFill') letters = name
      else if (styled.has(name)) Object.assign(look, styles.get(attributes['w:val'] ?? ''))
      else if (Object.hasOwn(judges, name)) Object.assign(look, judges[name]!(attributes) ?? { isGone: true })
      else if (!plain.has(name) && !name.startsWith('m:')) look.isGone = true
    },
    text(piece) {
      const { look = {}, isHeld = false }: { look?: Look; isHeld?: boolean | undefined } = around.at(-1) ?? {}
      if (isPlace && !isDrawnOnPaper(piece)) look.isGone = true
      if (isPlace) box.place(piece)
      if (!isText || besides > 0) return
      const isOther = isHeld && !held('').includes(piece.trim())
      const isGone =
        isOther ||
        edges.isUnused() ||
        pages.isFar(piece) ||
        fields.some(({ isCode }) => isCode) ||
        isUnseen({ ...look, ground: unclear })
      const kind = isGone ? 'gone' : isUnseen(look) ? 'white' : 'seen'
      const line = lines.at(-1) ?? []
      const last = line.at(-1)
      if (last?.kind === kind) last.text += piece
      else line.push({ text: piece, kind })
    },
    close(name) {
      if (besides > 0) {
        besides -= 1
        return
      }
      ;[isText, isPlace] = [false, false]
      if (name === letters) letters = ''
      if (name === 'w:drawing' && box.isCover()) covered.add(lines.at(-1)!)
      if (name === 'w:p') {
        const line = lines.pop() ?? []
        const isCovered = covered.has(line)
        for (const { text, kind } of unseenInLine(line)) (kind === 'gone' ? gone : white).push(text)
        for (const { text, kind } of line) if (kind === 'seen') (isCovered ? gone : pages.words).push(text)
      }
      if (places.has(name)) around.pop()
    },
  }
  return { begin: edges.begin, hear, told: () => oneLine([...gone, ...(paper.isCovered() ? [] : white)].join(' ')) }
}

/** What the box at hand is filled with. One without words may lie on those of its line. */
function followBox() {
  let filled: string | undefined = unclear
  let [isShape, isFill, isAcross, isOnLine, hasWords] = [false, false, false, false, false]
  return {
    ground: (): Look => (filled ? { ground: filled } : {}),
    isCover: () => isOnLine && !hasWords && filled !== undefined && filled !== unclear,
    open(name: string, { behindDoc, relativeFrom = '' }: Attributes): void {
      if (name === 'w:drawing') [filled, isOnLine, hasWords] = [unclear, false, false]
      if (name === 'wp:anchor') isAcross = isOff(behindDoc ?? '0')
      if (name === 'wp:positionV') isAcross &&= /paragraph|line/.test(relativeFrom)
      if (name === 'w:txbxContent') hasWords = true
    },
    /** How far from its line it stands, down the page last. */
    place(offset: string): void {
      isOnLine = isAcross && Math.abs(Number(offset)) < nearLine
    },
    fill(name: string, { val = '' }: Attributes, depth: number): void {
      if (depth === 1) [isShape, isFill] = [name === 'wps:spPr', false]
      if (!isShape) return
      if (depth === 2) isFill = name === 'a:solidFill'
      if (depth === 2 && name === 'a:noFill') filled = undefined
      if (isFill && name === 'a:srgbClr') filled = colourOf(val)
    },
  }
}
/** Of these, a point has 12,700. */
const nearLine = 200_000

/** Words that stand far behind all others, or on pages whose edges leave no room for them. */
function followPages() {
  let [empty, isFar, hasBegun, width, height] = [0, false, false, 12_000, 17_000]
  /** Below a heading that is folded up, until the next one. */
  let [isFolded, isHeading] = [false, false]
  const pages = {
    /** All that is seen of the part at hand. */
    words: [] as string[],
    isFar(piece: string): boolean {
      if (!piece.trim()) return false
      isFar ||= hasBegun && empty > farthestBelow
      ;[empty, hasBegun] = [0, true]
      return isFar || (isFolded && !isHeading)
    },
    open(name: string, attributes: Attributes, inside = ''): void {
      if (!inside) [empty, isFar, hasBegun] = [0, false, false]
      if (name === 'w:p') isHeading = false
      // “Heading1”, in any language
      if (name === 'w:pStyle' && /\d$/.test(attributes['w:val'] ?? '')) [isHeading, isFolded] = [true, false]
      if (name === 'w15:collapsed') [isFolded, isHeading] = [!isOff(attributes['w:val']), true]
      const isBreak = name === 'w:pageBreakBefore' || (name === 'w:br' && attributes['w:type'] === 'page')
      if (isBreak) empty += linesOfPage
      else if (name === 'w:tr' || name === 'w:br' || (name === 'w:p' && inside !== 'w:tc')) empty += 1
    },
    /** What a part says of its pages stands at its end. */
    end(name: string, attributes: Attributes): string[] {
      const size = (...names: string[]) => names.reduce((sum, one) => sum + Number(attributes[`w:${one}`] ?? 0), 0)
      if (name === 'w:pgSz') [width, height] = [size('w'), size('h')]
      if (name !== 'w:pgMar') return []
      const hasRoom = width - size('left', 'right') > leastRoom && height - size('top', 'bottom') > leastRoom
      const words = pages.words.splice(0)
      return hasRoom ? [] : words
    },
  }
  return pages
}
const linesOfPage = 40
/** In empty lines. */
const farthestBelow = 200
/** In twentieths of a point. */
const leastRoom = 1000

/** What Word shows in a field of a form that has its words from elsewhere, whatever stands in its place. */
const heldIn = (office: OfficePackage): string =>
  office.paths
    .filter((path) => /^(?:customXml\/item\d+|docProps\/\w+)\.xml$/.test(path))
    .map((path) => decodeEntities(new TextDecoder().decode(office.bytes(path, mostHeld) ?? undefined)))
    .join('\n')
const mostHeld = 1_000_000

/** A file may hold heads and feet that none of its pages has. */
function followEdges(office: OfficePackage) {
  const paths = safely(() => relationsOf(office, 'word/document.xml'), new Map<string, { path: string }>())
  const used = new Set<string | undefined>()
  let ofFirst: (string | undefined)[] = []
  let isUnused = false
  return {
    isUnused: () => isUnused,
    begin(path: string): void {
      isUnused = /^word\/(?:header|footer)/.test(path) && !used.has(path)
    },
    open(name: string, { 'r:id': id = '', 'w:type': type }: Attributes): void {
      if (name === 'w:sectPr') ofFirst = []
      // What the first page alone has is used only where that is said behind it.
      if (/^w:(?:header|footer)Reference$/.test(name)) {
        if (type === 'first') ofFirst.push(paths.get(id)?.path)
        else used.add(paths.get(id)?.path)
      }
      if (name === 'w:titlePg') for (const path of ofFirst) used.add(path)
    },
  }
}

const noteOf = (name: string, attributes: Attributes) => name.slice(2, 6) + attributes['w:id']

/** What a field is worked out from is shown to nobody, and what it comes to is. */
function followField(fields: { isCode: boolean }[], step = ''): void {
  if (step === 'begin') fields.push({ isCode: true })
  else if (step === 'end') fields.pop()
  else if (fields.length > 0) fields.at(-1)!.isCode = false
}

/** With what newer programs fill their letters: how clear that is stands there in thousandths of a hundredth. */
function inLetters(name: string, { 'w14:val': value = '' }: Attributes): Look {
  if (name === 'w14:noFill' || (name === 'w14:alpha' && Number(value) > 70_000)) return { isGone: true }
  return name === 'w14:srgbClr' ? { colour: colourOf(value) } : /^bg1$/.test(value) ? { colour: 'white' } : {}
}

interface Piece {
  text: string
  kind: 'seen' | 'gone' | 'white'
}

function unseenInLine(line: readonly Piece[]): Piece[] {
  return line.flatMap(({ text, kind }, place) => {
    const [before, behind] = [line[place - 1]?.text ?? '', line[place + 1]?.text ?? '']
    return kind === 'seen' ? [] : [{ text: unseenAmong(before, text, behind), kind }]
  })
}

/** The paper of a firm may be dark, and comes with the head of each page. A logo behind the words is no ground for them. */
function followPaper() {
  let [isBehind, isCovered] = [false, false]
  return {
    isCovered: () => isCovered,
    open(name: string, { behindDoc, cx, cy, style = '', 'w:color': paper = 'ffffff' }: Attributes): void {
      if (name === 'wp:anchor') isBehind = behindDoc !== undefined && !isOff(behindDoc)
      if (name === 'wp:inline') isBehind = false
      isCovered ||=
        (name === 'wp:extent' && isBehind && Number(cx) * Number(cy) > leastCover) ||
        (name === 'w:background' && colourOf(paper) !== 'white') ||
        (/^v:(?:shape|rect|background)$/.test(name) && ofLarge.test(style))
    },
  }
}
/** A bar across the page, or a column of it. */
const leastCover = 1_200_000_000_000
const ofLarge = /(?:width|height):(?:\d{3,}(?:\.\d+)?(?:pt|px)?|[\d.]+(?:in|cm|mm))(?:;|$)/

/** Where a theme is named, its colour counts, whatever stands beside it. */
function colourByTheme(office: OfficePackage): (attributes: Attributes) => string | undefined {
  const theme = themeOf(office, 'word/theme/theme1.xml')
  return ({ 'w:themeColor': name = '', 'w:themeTint': tint = 'ff', 'w:themeShade': shade = 'ff' }) => {
    const colour = theme.get(themeNames[name] ?? name)
    const part = (digits: string) => Number.parseInt(digits, 16) / 255
    return colour && mixed(mixed(colour, 'white', part(tint)), '000000', part(shade))
  }
}
const themeNames: Readonly<Record<string, string>> = {
  ...{ background1: 'lt1', light1: 'lt1', text1: 'dk1', dark1: 'dk1', background2: 'lt2', light2: 'lt2' },
  ...{ text2: 'dk2', dark2: 'dk2', hyperlink: 'hlink', followedHyperlink: 'folHlink' },
}

/** How each style looks, and by no name what all that has none is like. */
function stylesIn(office: OfficePackage, judges: Readonly<Record<string, Judge>>): Map<string, Look> {
  const styles = new Map<string, { look: Look; from?: string }>()
  if (!office.has('word/styles.xml')) return new Map()
  let usual = ''
  let style: { look: Look; from?: string } = { look: {} }
  readXml(office.part('word/styles.xml'), {
    open(name, attributes) {
      const id = attributes['w:styleId'] ?? ''
      if (name === 'w:docDefaults') styles.set('', style)
      else if (name === 'w:style') {
        style = { look: {} }
        styles.set(id, style)
        if (attributes['w:default'] === '1' && attributes['w:type'] === 'paragraph') usual = id
      } else if (name === 'w:basedOn') style.from = attributes['w:val'] ?? ''
      else if (Object.hasOwn(judges, name))
        Object.assign(style.look, inStyle(judges[name]!(attributes) ?? { isGone: true }))
    },
    text: () => {},
    close: () => {},
  })
  // The one that a style is like may stand behind it.
  const lookOf = (id: string, depth = 0): Look => {
    const { look, from } = styles.get(id) ?? {}
    return { ...(from && depth < deepest ? lookOf(from, depth + 1) : {}), ...look }
  }
  const looks = new Map(Array.from(styles.keys(), (id) => [id, lookOf(id)]))
  return looks.set('', { ...looks.get(''), ...looks.get(usual) })
}
const deepest = 10
