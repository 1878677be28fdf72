/*
 * Reads, creates and edits Google Slides presentations, and has uploaded files turned into them by
 * way of Drive. Edits are gathered as request objects and sent in a single batchUpdate, which
 * Google applies in order and either whole or not at all. Slides come in loosely, are brought into
 * one shape by slidesIn and become requests in newSlides. Reading goes the other way: textOn
 * flattens the shapes and tables of a slide into lines.
 */
import type { gslides as leg } from '#connectors/operations/gslides'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { driveHost, googleKind, idIn, uploaded } from '../drive'
import { asSignedIn } from '../named'
import { type Api, afterChange, at, Refused, type Service } from '../service'
import { listIn, wanted } from '../values'

const texts = 'text/textElements/textRun/content'
/**
 * textOn can find just what this mask names, so a new kind of text has to be added in both places.
 * The line break and indentation are there for reading and must not reach the query.
 */
const shown = `presentationId,title,slides(objectId,pageElements(objectId,
  shape(placeholder/type,${texts}),table/tableRows/tableCells/${texts}))`.replace(/\s+/g, '')

const read = async (api: Api, id: unknown) => recordOf(await api.get(at`/presentations/${idIn(id)}`, { fields: shown }))

const change = (api: Api, id: unknown, requests: object[]) =>
  api.post(at`/presentations/${idIn(id)}:batchUpdate`, { requests })

export const gslides: Service<typeof leg> = {
  base: 'https://slides.googleapis.com/v1',
  hosts: [driveHost],
  headers: asSignedIn,
  ops: {
    async getDeck(api, { id }) {
      const deck = await read(api, id)
      // The numbers follow the order in the deck, and a slide without text keeps its number.
      const text = listOf(deck.slides).map((slide, index) => `${index + 1}. ${textOn(slide)}`)
      return { title: deck.title, text: text.join('\n\n'), ...deck }
    },
    async createDeck(api, { title, slides }) {
      const deck = recordOf(await api.post(at`/presentations`, { title }, { fields: shown }))
      const wantedSlides = slidesIn(slides)
      if (wantedSlides.length > 0) {
        // It comes with one slide, for its title.
        const heading = listOf(recordOf(listOf(deck.slides)[0]).pageElements)
          .map(recordOf)
          .find(({ shape }) => /TITLE$/.test(textOf(recordOf(recordOf(shape).placeholder).type)))
        // The placeholder is looked up in what the creation answered, which spares a second read.
        // If the first slide has none, the title isn't written on it.
        const first = heading ? [{ insertText: { objectId: heading.objectId, text: textOf(title) } }] : []
        // The deck exists already, so a failure here leaves it with its first slide alone. The new
        // slides name no position and therefore go to the end, behind that one.
        await afterChange(change(api, deck.presentationId, [...first, ...newSlides(wantedSlides)]))
      }
      return { presentationId: deck.presentationId, title: deck.title }
    },
    async createDeckFromUpload(api, { title, ...file }) {
      const made = recordOf(await uploaded(api, { ...file, name: title }, googleKind('presentation')))
      // Drive speaks of id and name. They are repeated under the names that the other operations
      // use.
      return { presentationId: made.id, title: made.name, ...made }
    },
    async updateDeck(api, { id, text, replaceText, slides }) {
      const containsText = { text: textOf(text), matchCase: true }
      const replace = text ? [{ replaceAllText: { containsText, replaceText: textOf(replaceText) } }] : []
      const added = newSlides(slidesIn(slides))
      // Checked before sending, as a batch without requests would change nothing.
      if (replace.length + added.length === 0) throw wanted('the text to replace, or slides to add')
      // Replacing goes first, so it can't touch the texts of slides added in the same batch, and
      // its reply is the first one.
      const answer = recordOf(await change(api, id, [...replace, ...added]))
      const { occurrencesChanged } = recordOf(recordOf(listOf(answer.replies)[0]).replaceAllText)
      // Finding nothing is a failure only if nothing else was done. With slides added the deck has
      // changed, and the answer must not read as a refusal.
      if (text && !occurrencesChanged && added.length === 0) {
        throw new Refused('not_found', { detail: 'the presentation does not hold that text' })
      }
      return answer
    },
  },
}

interface Slide {
  title: string
  bullets: string[]
}

function slidesIn(value: unknown): Slide[] {
  return listIn(value).map((slide) => {
    // A slide that isn't a record, such as the plain text "Intro", becomes a title without
    // bullets.
    const { title, bullets, text } = isRecord(slide) ? slide : { title: slide }
    // Bullets may be a list or one text with a line for each, and win over `text`. "a", a blank
    // line and "b" give two bullets.
    const lines = Array.isArray(bullets) ? bullets.map(textOf) : textOf(bullets ?? text).split('\n')
    return { title: textOf(title), bullets: lines.filter((line) => line.trim()) }
  })
}

/** Each gets names of its own, so that its texts can be written in the same go. */
function newSlides(slides: Slide[]): object[] {
  // Object ids must be unique within a presentation. The time sets this batch apart from earlier
  // ones, and the index sets its slides apart from each other.
  const stamp = Date.now().toString(36)
  return slides.flatMap(({ title, bullets }, index) => {
    const [slide, heading, body] = ['slide', 'title', 'body'].map((part) => `${part}_${stamp}_${index}`)
    // An empty text yields no request, and its placeholder simply stays empty.
    const write = (objectId: string | undefined, text: string) => (text ? [{ insertText: { objectId, text } }] : [])
    // Gives the placeholders of the new slide the ids chosen above. Without this Google would make
    // up its own, and the insertText requests of the same batch could not name them.
    const placeholderIdMappings = [
      { layoutPlaceholder: { type: 'TITLE', index: 0 }, objectId: heading },
      { layoutPlaceholder: { type: 'BODY', index: 0 }, objectId: body },
    ]
    // The mappings fit this layout, which has one title and one body. Another layout needs other
    // mappings.
    const slideLayoutReference = { predefinedLayout: 'TITLE_AND_BODY' }
    return [
      { createSlide: { objectId: slide, slideLayoutReference, placeholderIdMappings } },
      ...write(heading, title),
      ...write(body, bullets.join('\n')),
    ]
  })
}

function textOn(slide: unknown): string {
  // One text comes in several runs wherever its style changes, so they are joined without a gap.
  // Elements that are no run, such as paragraph marks, add nothing.
  const written = (holder: unknown) =>
    listOf(recordOf(recordOf(holder).text).textElements)
      .map((part) => recordOf(recordOf(part).textRun).content ?? '')
      .join('')
      .trim()
  // Elements keep the order in which Google lists them. A table gives a line for each row, such as
  // "Name | Price", and shapes without text drop out.
  return listOf(recordOf(slide).pageElements)
    .map(recordOf)
    .flatMap(({ shape, table }) => [
      written(shape),
      ...listOf(recordOf(table).tableRows).map((row) => listOf(recordOf(row).tableCells).map(written).join(' | ')),
    ])
    .filter(Boolean)
    .join('\n')
}
