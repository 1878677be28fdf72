import { drawingsOf, xmlOf } from '#files/office/drawings'
import { type OfficePackage, relationsOf } from '#files/office/package'
import { unseenOnSlides } from '#files/office/unseen-on-slides'
import { contentsOf, decodeEntities, pptxSlideText } from '#rules/media/model-sees'
import { oneLine, safely } from '#rules/text'

/**
 * What a sheet says beside its cells: notes at them, text boxes and charts. `unseen` are words of those that perhaps nobody sees. `rows` is how
 * many rows are filled.
 */
export function besideCells(office: OfficePackage, sheet: string, rows: number): { text: string; unseen: string } {
  const related = [...relationsOf(office, sheet).values()]
  const xmlsOf = (kind: string) =>
    related.flatMap(({ type, path }) =>
      type.endsWith(`/${kind}`) ? { path, xml: safely(() => xmlOf(office, path), '') } : [],
    )
  const threads = xmlsOf('threadedComment').flatMap(({ xml }) => notesIn(xml, 'threadedComment'))
  // For older programs these say the same once more.
  const notes = threads.length > 0 ? threads : xmlsOf('comments').flatMap(({ xml }) => notesIn(xml, 'comment'))
  const unseen: string[] = []
  const drawn = xmlsOf('drawing').flatMap(({ path, xml }) => {
    const drawings = drawingsOf(office, path)
    const parts = xml.split(/(?=<xdr:(?:twoCell|oneCell|absolute)Anchor\b)/)
    for (const part of parts) {
      const isFar = Number(/<xdr:row>(\d{1,7})<\/xdr:row>/.exec(part)?.[1] ?? 0) > rows + farthest
      unseen.push(isFar ? pptxSlideText(part) : unseenOnSlides(office, '')(path, part.replaceAll('xdr:', 'p:')))
    }
    unseen.push(...drawings.flatMap((one) => one.unseen))
    return [pptxSlideText(xml), ...drawings.map(({ text }) => text)]
  })
  return { text: [...notes, ...drawn].filter(Boolean).join('\n'), unseen: oneLine(unseen.join(' ')) }
}

/** Whoever has come to the end of a list looks no further than so many empty rows. */
const farthest = 200

function notesIn(xml: string, element: string): string[] {
  return xml
    .split(new RegExp(`<${element} `))
    .slice(1)
    .flatMap((part) => {
      const [, cell = ''] = /^[^>]*\bref="([A-Z]{1,3}\d{1,7})"/.exec(part) ?? []
      // A note has its words in pieces, as each of them looks.
      const [text = ''] = contentsOf(part, 'text')
      const pieces = contentsOf(text.replaceAll(/<t [^>]*>/g, '<t>'), 't')
      const words = oneLine(decodeEntities(element === 'comment' ? pieces.join('') : text))
      return words ? `Note at ${cell}: ${words}` : []
    })
}
