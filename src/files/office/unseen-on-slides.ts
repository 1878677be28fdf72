import { type OfficePackage, relationsOf } from '#files/office/package'
import { elementsOf } from '#files/xml'
import { decodeEntities } from '#rules/media/model-sees'
import { colourOf, isUnseen, type Look, unclear, unseenAmong } from '#rules/pages/unseen'
import { oneLine, safely } from '#rules/text'
import { remembered } from '#rules/worked-out-once'

/** Left, top, right, bottom. */
type Box = readonly [number, number, number, number]

/** What lies on a slide. Whatever comes later lies above it. */
interface Thing {
  xml: string
  box?: Box | undefined
  ground?: string | undefined
  isGone: boolean
  /** Which of the places it takes that the layout has for words. */
  place: string
}

/** In hundredths of a point. */
const smallestRead = 200

/** What the names of colours mean in this file, such as "bg1". */
type Colours = ReadonlyMap<string, string>

/** The first colour that stands there, with what makes it darker than its name says. */
function colourIn(xml: string, colours: Colours): string | undefined {
  const [, attributes = '', isWhole, more = ''] = /<a:\w+Clr ([^>]*?)(\/?)>([\s\S]{0,200})/.exec(xml) ?? []
  const [, value = ''] = /lastClr="(\w+)"/.exec(attributes) ?? /val="(\w+)"/.exec(attributes) ?? []
  const changes = isWhole ? '' : more.replace(/<\/a:\w+Clr>[\s\S]*/, '')
  if (changes.includes('<a:alpha val="0"/>')) return 'transparent'
  return value && (colours.get(value) ?? colourOf(value)) + changes
}

/** What something is filled with. Undefined where nothing is said of it, and transparent where it is empty. */
function fillIn(xml: string, colours: Colours): string | undefined {
  const [, kind] = /<a:(no|solid|blip|grad|patt|grp)Fill\b/.exec(xml.replace(/<a:ln\b[\s\S]*/, '')) ?? []
  if (!kind) return undefined
  return kind === 'no' ? 'transparent' : kind === 'solid' ? colourIn(xml, colours) : unclear
}

const between = (xml: string, start: string, end: string) => xml.split(start)[1]?.split(end)[0] ?? ''

const things = /<p:(?:sp|pic|graphicFrame|cxnSp|grpSp)(?=[ >])/g
const ownProgram = /^(?:a14|p1[4-6]|p159|c14|c16\w*|cx\d*|am3d|aink|v|psez|pslz|wp\w*)$/

/** What stands there for other programs is shown by none that its reader has. */
function withoutOthers(xml: string): string {
  const [start = '', ...choices] = xml.split('<mc:Choice')
  const parts = choices.map((part) => {
    const [, needs = ''] = /^[^>]*\sRequires="([^"]*)"/.exec(part) ?? []
    if (needs.split(' ').every((one) => ownProgram.test(one))) return part
    const [choice = '', ...rest] = part.split('</mc:Choice>')
    return [choice.replace(things, '$& hidden="1"'), ...rest].join('</mc:Choice>')
  })
  return [start, ...parts].join('<mc:Choice')
}

/** No chart can be read that has less room. A point has 12,700 of these. */
const smallestChart = 50_000

function thingsIn(all: string, colours: Colours): Thing[] {
  const xml = withoutOthers(all)
  /** All of a group counts as large as that. */
  const groups: Thing[] = []
  return xml.split(/(?=<p:(?:sp|pic|graphicFrame|cxnSp|grpSp)[ >])/).flatMap((part, at) => {
    const [, x, y, width, height] = /<a:off x="(-?\d+)" y="(-?\d+)"\/>\s*<a:ext cx="(\d+)" cy="(\d+)"/.exec(part) ?? []
    const [left, top] = [Number(x), Number(y)]
    const [, place = ''] = /<p:ph\b([^>]*)>/.exec(part) ?? []
    const styled = /<a:fillRef idx="[1-9]\d*">[\s\S]{0,300}/.exec(part)?.[0]
    const isPicture = /^<p:(?:pic|graphicFrame)\b/.test(part)
    const thing = {
      xml: part,
      box: groups[0]?.box ?? (x ? ([left, top, left + Number(width), top + Number(height)] as const) : undefined),
      ground: isPicture
        ? unclear
        : (fillIn(between(part, '<p:spPr', '</p:spPr>'), colours) ?? (styled && colourIn(styled, colours))),
      isGone:
        Boolean(groups.at(-1)?.isGone) ||
        /<p:(?:cNvPr\b[^>]*|sp|pic|graphicFrame|cxnSp|grpSp)\shidden="(?:1|true)"/.test(part) ||
        (/<(?:c:chart|dgm:relIds)\b/.test(part) && Math.min(Number(width), Number(height)) < smallestChart),
      place: /type="\w*title"/i.test(place) ? 'title' : (/idx="(\d+)"/.exec(place)?.[1] ?? place),
    }
    const isGroup = /^<p:grpSp\b/.test(part)
    if (isGroup) groups.push(thing)
    for (const _ of part.matchAll(/<\/p:grpSp>/g)) groups.pop()
    return isGroup || at === 0 ? [] : thing
  })
}

/** The words of a shape or of each cell of a table, which says at its end what colour it has. */
function wordsIn({ xml, ground }: Thing, colours: Colours, behind: string): { text: string; look: Look }[] {
  const usual = colourIn(
    between(xml, '<a:lstStyle>', '</a:lstStyle>') || between(xml, '<a:fontRef', '</a:fontRef>'),
    colours,
  )
  return xml.split('</a:tc>').flatMap((part) => {
    const isTable = xml.includes('<a:tbl>')
    const own = isTable ? (fillIn(between(part, '<a:tcPr', '</a:tcPr>'), colours) ?? unclear) : ground
    return part
      .split('<a:r>')
      .slice(1)
      .map((run) => {
        const [looks = '', text = ''] = run.split('</a:t>')[0]!.split('<a:t>')
        const isTiny = Number(/\ssz="(\d+)"/.exec(looks)?.[1] ?? smallestRead) < smallestRead
        const colour = fillIn(looks, colours) ?? usual
        return {
          text,
          look: { isTiny, ground: own && own !== 'transparent' ? own : behind, ...(colour && { colour }) },
        }
      })
  })
}

/** What is the same on all slides of a kind. */
export interface Frame {
  colours: Colours
  things: Thing[]
  ground: string
  /** What it says on each of them, and not only until somebody writes there. */
  words: string
}

const usualColours = { bg1: 'white', lt1: 'white' }

const nextOf = (office: OfficePackage, path: string, kind: string): string =>
  [...relationsOf(office, path).values()].find(({ type }) => type.endsWith(`/${kind}`))?.path ?? ''

function frameOf(office: OfficePackage, layout: string): Frame {
  const textOf = (path: string) => (path ? new TextDecoder().decode(office.bytes(path, mostOfFrame) ?? undefined) : '')
  const master = nextOf(office, layout, 'slideMaster')
  const [inLayout, inMaster, theme] = [layout, master, nextOf(office, master, 'theme')].map(textOf) as [
    string,
    string,
    string,
  ]
  const colours = new Map(Object.entries(usualColours))
  const named = between(theme, '<a:clrScheme', '</a:clrScheme>').matchAll(/<a:(\w+)>\s*(<a:\w+Clr [^>]*>)/g)
  for (const [, name, colour] of named) colours.set(name!, colourIn(colour!, new Map()) ?? '')
  const meant = between(inMaster, '<p:clrMap ', '>').matchAll(/(\w+)="(\w+)"/g)
  for (const [, name, other] of meant) colours.set(name!, colours.get(other!) ?? other!)
  const written = isWithoutMaster.test(inLayout) ? [inLayout] : [inMaster, inLayout]
  return {
    colours,
    things: [inMaster, inLayout].flatMap((xml) => thingsIn(xml, colours)),
    ground: groundOf(inLayout, colours) ?? groundOf(inMaster, colours) ?? 'white',
    words: written.map(withoutPlaces).join(''),
  }
}
const isWithoutMaster = /^[^<]*(?:<\?[^>]*>\s*)?<p:sld(?:Layout)?\b[^>]*\sshowMasterSp="(?:0|false)"/

/** Its shapes that say something, without what each slide fills in, such as its number. */
const withoutPlaces = (xml: string) =>
  (xml.replace(/<a:fld\b[\s\S]*?<\/a:fld>/g, '').match(/<p:sp[ >][\s\S]*?<\/p:sp>/g) ?? [])
    .filter((shape) => shape.includes('<a:t>') && !/<p:ph\b/.test(shape))
    .join('')

/** The frame of each slide. */
export function framesOf(office: OfficePackage): (slide: string) => Frame {
  const frameBy = remembered((layout) => frameOf(office, layout), mostFrames)
  return (slide) => frameBy(nextOf(office, slide, 'slideLayout'))
}

/** A slide with the shapes that it shares with others, which lie below its own. */
export function withShared(xml: string, { words }: Frame): string {
  const at = /<p:(?:sp|pic|graphicFrame|cxnSp|grpSp)[ >]/.exec(xml)?.index
  return at === undefined || isWithoutMaster.test(xml) ? xml : xml.slice(0, at) + words + xml.slice(at)
}
const mostOfFrame = 5_000_000
/** Most slides share a few of them. */
const mostFrames = 10

function groundOf(xml: string, colours: Colours): string | undefined {
  const said = between(xml, '<p:bg>', '</p:bg>')
  if (!said) return undefined
  // The first of a theme is plain, and the others may be pictures.
  return said.includes('<p:bgRef idx="1001"') ? colourIn(said, colours) : (fillIn(said, colours) ?? unclear)
}

/** Words of a presentation that nobody sees who watches it, slide by slide: hidden ones, or such as have the colour of what lies behind them. */
export function unseenOnSlides(
  office: OfficePackage,
  main: string,
  frameFor: (slide: string) => Frame = framesOf(office),
): (path: string, xml: string) => string {
  const [size] = safely(() => elementsOf(office.part(main), 'sldSz'), [])
  const [width, height] = [Number(size?.cx ?? Infinity), Number(size?.cy ?? Infinity)]
  return (path, xml) => {
    const { colours, things, ground } = frameFor(path)
    const paper = groundOf(xml, colours) ?? ground
    const placeOf = ({ place }: Thing) => (place ? things.findLast((one) => one.place === place) : undefined)
    const own = thingsIn(xml, colours).map((thing) => {
      const like = placeOf(thing)
      return { ...thing, box: thing.box ?? like?.box, ground: thing.ground ?? like?.ground }
    })
    const all = [...things.filter(({ place }) => !place), ...own]
    // What covers the answer of a riddle goes away with a press.
    const moves = xml.includes('<p:timing')
    const unseen = own.flatMap((thing) => {
      const below = all.slice(0, all.indexOf(thing)).findLast((one) => isFilled(one) && meets(one.box, thing.box))
      const behind = below ? (holds(below.box, thing.box) ? below.ground! : unclear) : paper
      const [left, top, right, bottom] = thing.box ?? [0, 0, 1, 1]
      const isOver = (one: Thing) => isOpaque(one) && one.box && thing.box && holds(one.box, thing.box)
      const isCovered = !moves && own.slice(own.indexOf(thing) + 1).some(isOver)
      const isGone = thing.isGone || isCovered || right <= 0 || bottom <= 0 || left >= width || top >= height
      const words = wordsIn(thing, colours, behind).map(({ text, look }) => ({
        text,
        isSeen: !isUnseen({ ...look, isGone }),
      }))
      const seenAt = (place: number) => (words[place]?.isSeen ? words[place].text : '')
      return words.flatMap(({ text, isSeen }, at) => (isSeen ? [] : unseenAmong(seenAt(at - 1), text, seenAt(at + 1))))
    })
    return oneLine(unseen.map(decodeEntities).join(' '))
  }
}

/** Of a picture, nobody knows here what is clear. */
const isOpaque = ({ ground = '' }: Thing) =>
  ground !== '' && !/^transparent$|a:alpha/.test(ground) && ground !== unclear
const isFilled = ({ ground }: Thing) => Boolean(ground) && ground !== 'transparent'
const meets = (one?: Box, other?: Box) =>
  !one || !other || (one[0] < other[2] && one[2] > other[0] && one[1] < other[3] && one[3] > other[1])
const holds = (one?: Box, other?: Box) =>
  one && other && one[0] <= other[0] && one[1] <= other[1] && one[2] >= other[2] && one[3] >= other[3]
