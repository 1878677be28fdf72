import type { Tell } from '#files/desk/work'
import { type Drawing, drawingsOf } from '#files/office/drawings'
import {
  isBeyondMeasure,
  numberedParts,
  type OfficePackage,
  type OfficeResult,
  officeOrderedParts20,
  readOffice,
  relationsOf,
  Unreadable,
} from '#files/office/package'
import { framesOf, unseenOnSlides, withShared } from '#files/office/unseen-on-slides'
import { pptxSlideText } from '#rules/media/model-sees'
import { placeSaid, smallDigits } from '#rules/small-digits'
import { oneLine, safely } from '#rules/text'

/** For print, without what only the speaker sees. */
export function readSlides(file: File, tell: Tell = () => {}, isForPrint: boolean = false): Promise<OfficeResult> {
  return readOffice('pptx', file, (office) => extract(office, tell, isForPrint))
}

/** No slide that somebody has made by hand is as long. */
const longest = 50_000_000

function extract(office: OfficePackage, tell: Tell, isForPrint: boolean) {
  const main = 'ppt/presentation.xml'
  const slides = officeOrderedParts20(office, main, 'sldId') ?? numberedParts(office, /^ppt\/slides\/slide\d+\.xml$/)
  if (slides.length === 0) throw new Unreadable('no-document')
  const blocks: string[] = []
  const failedSlides: number[] = []
  let hasText = false
  let isPartHidden = false
  const frameFor = framesOf(office)
  const unseenOn = unseenOnSlides(office, main, frameFor)
  /** What stands on each slide of a kind is told with the first of them. */
  const told = new Set<string>()
  const unseen: string[] = []
  for (const [place, { path }] of slides.entries()) {
    tell(`Reading slide ${place + 1} of ${slides.length}…`)
    try {
      const own = xmlOf(office, path)
      const frame = safely(() => frameFor(path), null)
      const xml = frame?.words && !told.has(frame.words) ? withShared(own, frame) : own
      const shared = xml === own ? '' : textOfSlide(frame!.words)
      const text = textOfSlide(own)
      const notes = withoutTitle(notesOf(office, path), text)
      const isHidden = /<p:sld\b[^>]*\sshow="(?:0|false)"/.test(xml)
      const isLeftOut = isForPrint && isHidden
      isPartHidden ||= isForPrint && (isLeftOut || notes !== '')
      if (isLeftOut) continue
      if (shared) told.add(frame!.words)
      hasText ||= Boolean(text.trim())
      const drawings = drawingsOf(office, path)
      const names = drawings.flatMap((one) => one.unseen)
      unseen.push(
        isHidden ? oneLine(text) : [safely(() => unseenOn(path, withDrawings(xml, drawings)), ''), ...names].join(' '),
      )
      const lines = [
        `[Slide ${place + 1}]`,
        text,
        shared && `[On each slide like this one]\n${shared}`,
        drawings.map(({ text }) => text).join('\n') || (/<c:chart[\s/>]/.test(xml) && '[Chart — data not extracted]'),
        notes && !isForPrint && `[Notes]\n${notes}`,
      ]
      blocks.push(lines.filter(Boolean).join('\n'))
    } catch (error) {
      if (isBeyondMeasure(error)) throw error
      failedSlides.push(place + 1)
    }
  }
  if (!hasText) throw new Unreadable('empty')
  const note = `[Note: slide(s) ${failedSlides.join(', ')} could not be read — the text above is incomplete.]`
  const isPartial = failedSlides.length > 0
  return {
    text: [...blocks, ...(isPartial ? [note] : [])].join('\n\n'),
    failedSlides,
    partial: isPartial,
    slideCount65: slides.length,
    ...(isPartHidden && { isPartHidden }),
    unseen: oneLine(unseen.join(' ')),
  }
}

/** With a line for each row of a table: of its words alone, nobody could tell which belong together. */
function textOfSlide(xml: string): string {
  const [first = '', ...others] = xml.split('<a:tbl>')
  const texts = others.map((part) => {
    const [table = '', ...rest] = part.split('</a:tbl>')
    const rows = table
      .split('</a:tr>')
      .map((row) => row.split('</a:tc>').slice(0, -1).map(cellText))
      .flatMap((cells) => (cells.some(Boolean) ? cells.join(' | ') : []))
    return [...(rows.length > 0 ? ['[Table]', ...rows] : []), pptxSlideText(rest.join(''))]
  })
  return [pptxSlideText(first), ...texts.flat()].filter(Boolean).join('\n')
}

/** With what a drawing says where it stands, which may be beside the slide. */
const withDrawings = (xml: string, drawings: readonly Drawing[]) =>
  xml.replace(/<(?:c:chart|dgm:relIds)\b[^>]*r:(?:id|dm)="([^"]*)"/g, (tag, id) => {
    const { text = '' } = drawings.find((one) => one.id === id) ?? {}
    const words = text.replace('[Table]', '').replaceAll('&', '&amp;').replaceAll('<', '&lt;')
    return `<a:r><a:t>${words}</a:t></a:r>${tag}`
  })

const cellText = (xml: string) =>
  pptxSlideText(xml)
    .replace(/\s*\n\s*/g, ' ')
    .replaceAll('|', '/')
    .trim()

function xmlOf(office: OfficePackage, path: string): string {
  const bytes = office.bytes(path, longest)
  if (!bytes) throw new Error('This slide is too long')
  const xml = new TextDecoder().decode(bytes)
  if (!xml.includes('<')) throw new Error('This slide is no XML')
  return (
    xml
      // A line break has no text of its own, and would join two words.
      .replaceAll('<a:br', '<a:t> </a:t><a:br')
      .replace(smallRun, (run, place, text) => run.slice(0, -text.length) + smallDigits(text, placeSaid(place)!))
      // The number of the slide is no word of it.
      .replace(/<a:fld\b[^>]*\stype="slidenum"(?:(?!<\/?a:fld)[\s\S])*<\/a:fld>/g, '')
  )
}

const smallRun =
  /<a:rPr\b[^>]*\sbaseline="(-?[1-9]\d*)"[^>]*(?:\/>|>(?:(?!<\/?a:r[ >])[\s\S])*?<\/a:rPr>)\s*<a:t>([^<]+)/g

/** Notes often begin with what the slide is called, and then say nothing new. */
function withoutTitle(notes: string, slide: string): string {
  const [title = ''] = slide.split('\n', 1)
  return title && `${notes}\n`.startsWith(`${title}\n`) ? notes.slice(title.length).trim() : notes
}

/** Notes have numbers of their own: those of the fifth slide may be the first. */
function notesOf(office: OfficePackage, slide: string): string {
  const relations = [...relationsOf(office, slide).values()]
  const path =
    relations.length > 0
      ? relations.find(({ type }) => type.endsWith('/notesSlide'))?.path
      : slide.replace('ppt/slides/slide', 'ppt/notesSlides/notesSlide')
  return path && path !== slide && office.has(path) ? pptxSlideText(xmlOf(office, path)) : ''
}
