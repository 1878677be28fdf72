import type { LineEdit } from '#files/changes/line-edits'
import type { Opened } from '#files/office/opened'
import { relationsOf } from '#files/office/package'
import { copyOf, slides as names } from '#files/office/paragraphs'
import { largestOf } from '#rules/largest'

const deckPath = 'ppt/presentation.xml'
const linksOf = (path: string) => path.replace(/([^/]+)$/, '_rels/$1.rels')

interface Listed {
  xml: string
  path: string
}

/**
 * The parts of a presentation that change, or go, when slides are put in or taken out. `now` is what a slide says after its
 * other changes, and `order` how the former ones follow each other. Null when no slide has a form that a new one could have too.
 */
export function changedSlides(
  opened: Opened,
  edits: readonly LineEdit[],
  now: (path: string) => string,
  order?: readonly number[],
): Map<string, string | null> | null {
  const { office } = opened
  const deck = now(deckPath)
  const [list = ''] = /(?<=<p:sldIdLst>)[\s\S]*?(?=<\/p:sldIdLst>)/.exec(deck) ?? []
  const before = slidesIn(list, relationsOf(office, deckPath))
  const gone = new Set(edits.flatMap(({ line, text }) => (text.length === 0 ? (before[line - 1]?.path ?? []) : [])))
  if (gone.size === before.length || edits.some(({ line }) => line > before.length)) return null
  const isGone = (place: number) => gone.has(before[place]!.path)
  const all = placesAfter(before, isGone, order)
  if (!all) return null
  const parts = partsOf(opened, list)
  for (const path of gone) {
    const isLinked = before.some(
      (one) => !gone.has(one.path) && [...relationsOf(office, one.path).values()].some((to) => to.path === path),
    )
    // A button on another slide still leads to it: then it's only left out.
    if (!isLinked) parts.drop(path)
  }
  const after = (line: number): string =>
    edits
      .filter((edit) => edit.line === line && edit.text.length > 0)
      .map(({ text: words }) => {
        const like = bestForm(before, line, now)
        const made = like && newSlide(now(like.path), words)
        return made ? parts.add(made, like.path) : ''
      })
      .join('')
  const listed = [after(0), ...all.map((place) => (isGone(place) ? '' : before[place]!.xml) + after(place + 1))].join(
    '',
  )
  if (edits.some(({ text }) => text.length > 0) && !listed.includes('rIdNew')) return null
  return parts.changes(withoutSections(deck.replace(list, () => listed)))
}

const slidesIn = (list: string, targets: ReturnType<typeof relationsOf>): Listed[] =>
  Array.from(list.matchAll(/<p:sldId\b[^<>]*\/>|<p:sldId\b[^<>]*>[\s\S]*?<\/p:sldId>/g), ([xml]) => ({
    xml,
    path: targets.get(/\sr:id="([^"]*)"/.exec(xml)?.[1] ?? '')?.path ?? '',
  }))

/** Null where the order names a slide that isn't there, or leaves out one that stays. Slides that go may be named or not. */
function placesAfter(
  before: readonly Listed[],
  isGone: (place: number) => boolean,
  order?: readonly number[],
): number[] | null {
  const places = Array.from(before.keys())
  const sequence = order ? [...new Set(order.map((number) => number - 1))] : places
  const others = places.filter((place) => !sequence.includes(place))
  return sequence.some((place) => !before[place]) || !others.every(isGone) ? null : [...sequence, ...others]
}

/** What the file has besides the list of its slides: each slide, what is linked from it, and what kind of part it is. */
function partsOf({ office, text }: Opened, list: string) {
  const changes = new Map<string, string | null>()
  let types = text('[Content_Types].xml')
  let links = text(linksOf(deckPath))
  let number = largestOf(office.paths.map((path) => Number(/^ppt\/slides\/slide(\d+)\.xml$/.exec(path)?.[1] ?? 0)))
  let id = largestOf(
    Array.from(list.matchAll(/<p:sldId\b[^<>]*?\sid="(\d+)"/g), ([, one]) => Number(one)),
    256,
  )
  const dropPart = (path: string) => {
    changes.set(path, null)
    if (office.has(linksOf(path))) changes.set(linksOf(path), null)
    types = types.replace(new RegExp(`<Override\\b[^<>]*"/${path}"[^<>]*/>`), '')
  }
  return {
    /** With its notes. */
    drop(path: string): void {
      for (const { path: note, type } of relationsOf(office, path).values())
        if (type.endsWith('/notesSlide')) dropPart(note)
      dropPart(path)
      links = links.replace(new RegExp(`<Relationship\\b[^<>]*"[^"]*${path.slice('ppt/'.length)}"[^<>]*/>`), '')
    },
    /** A slide that was made `like` another one. Gives what names it in the list. */
    add(made: string, like: string): string {
      number += 1
      id += 1
      const path = `ppt/slides/slide${number}.xml`
      changes.set(path, made)
      const own = text(linksOf(like)).replace(/<Relationship\b[^<>]*\/(?:notesSlide|comments)"[^<>]*\/>/g, '')
      changes.set(linksOf(path), own)
      const [kind = ''] =
        new RegExp(`(?<="/${like}" ContentType=)"[^"]*"|"[^"]*"(?= PartName="/${like}")`).exec(types) ?? []
      types = types.replace(
        '</Types>',
        () => `<Override PartName="/${path}" ContentType=${kind || slideType}/></Types>`,
      )
      const [type = ''] = /Type="[^"]*\/slide"/.exec(links) ?? []
      links = links.replace(
        '</Relationships>',
        () => `<Relationship Id="rIdNew${number}" ${type} Target="slides/slide${number}.xml"/></Relationships>`,
      )
      return `<p:sldId id="${id}" r:id="rIdNew${number}"/>`
    },
    changes: (deck: string): Map<string, string | null> =>
      new Map([...changes, [deckPath, deck], ['[Content_Types].xml', types], [linksOf(deckPath), links]]),
  }
}

/** Of the slides that are most like a title with a list, the nearest. */
function bestForm(slides: readonly Listed[], line: number, now: (path: string) => string): Listed | undefined {
  const found = slides.flatMap((slide, place) => {
    const form = formOf(now(slide.path))
    return form < 0 ? [] : { slide, form, distance: Math.abs(place - (line - 1)) }
  })
  return found.sort((one, other) => one.form - other.form || one.distance - other.distance)[0]?.slide
}

/** From 0 for a usual list, over one with small lines beside it, to bare text boxes. -1 where nothing can stand. */
function formOf(slide: string): number {
  if (!placesIn(slide, false)) return placesIn(slide, true) ? 3 : -1
  const points = Array.from(slide.matchAll(shape), ([one]) => one).filter((one) => kindOf(one) === 'points')
  if (points.length > 1) return 2
  return isLine(points[0]!) ? 1 : 0
}

const slideType = '"application/vnd.openxmlformats-officedocument.presentationml.slide+xml"'

/** They name the slides that they hold, and would put them back. */
export function withoutSections(deck: string): string {
  return deck
    .replace(/<p:ext\b[^<>]*>\s*<p14:sectionLst\b[\s\S]*?<\/p14:sectionLst>\s*<\/p:ext>/, '')
    .replace(/<p:extLst>\s*<\/p:extLst>/, '')
}

const shape = /<p:(sp|pic|graphicFrame|cxnSp)>[\s\S]*?<\/p:\1>/g

function kindOf(xml: string): 'title' | 'points' | null {
  const [, about] = /^<p:sp>[\s\S]*?<p:ph\b([^<>]*)>/.exec(xml) ?? []
  const type = about === undefined ? '' : (/\stype="([^"]*)"/.exec(about)?.[1] ?? 'obj')
  return type === 'title' ? 'title' : /^(?:body|obj)$/.test(type) ? 'points' : null
}

/** The line below the title of a chapter has this type, the text beside a picture, and the head of one of two lists. */
const isLine = (xml: string) => /<p:ph\b[^<>]*\stype="body"/.test(xml)

const hasWords = (xml: string) =>
  xml.startsWith('<p:sp>') && /<a:t>/.test(xml.replace(/<a:fld\b[\s\S]*?<\/a:fld>/g, ''))

/** Where a title and points can stand. In decks of bare text boxes, the first is the title, or holds all. */
function placesIn(slide: string, isBare: boolean): { title: string; points?: string } | null {
  const shapes = slide.includes('<p:grpSp>') ? [] : Array.from(slide.matchAll(shape), ([one]) => one)
  const boxes = shapes.filter((one) => one.includes('</a:p>') && (isBare ? hasWords(one) : kindOf(one) !== null))
  const title = isBare ? boxes[0] : boxes.find((one) => kindOf(one) === 'title')
  const others = boxes.filter((one) => one !== title && (isBare || kindOf(one) === 'points'))
  const points = others.find((one) => !isLine(one)) ?? others[0]
  return title && (points || isBare) ? { title, ...(points && { points }) } : null
}

/** A slide that looks like another, with a title and points of its own. */
function newSlide(like: string, [title = '', ...points]: readonly string[]): string | null {
  const places = placesIn(like, false) ?? placesIn(like, true)
  if (!places) return null
  const written = like.replace(shape, (whole) => {
    if (whole === places.title) return filled(whole, places.points ? [title] : [title, ...points])
    if (whole === places.points) return filled(whole, points.length > 0 ? points : [''])
    // Lines and the number of the slide belong to its look.
    return whole.startsWith('<p:sp>') && !hasWords(whole) && kindOf(whole) === null ? whole : ''
  })
  return written.replace(/(<\/p:clrMapOvr>|<p:clrMapOvr\/>)[\s\S]*(?=<\/p:sld>)/, '$1')
}

function filled(xml: string, texts: readonly string[]): string {
  const [paragraph = ''] = /<a:p\b(?:[^<>]*[^/<>])?>[\s\S]*?<\/a:p>/.exec(xml) ?? []
  const [whole = ''] = /<a:p\b(?:[^<>]*[^/<>])?>[\s\S]*<\/a:p>/.exec(xml) ?? []
  return xml.replace(whole, () => texts.map((text) => copyOf(paragraph, text, names)).join(''))
}
