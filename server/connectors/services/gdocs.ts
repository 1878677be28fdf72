/*
 * Creates, reads and edits Google Docs documents. Reads share one field mask, and edits go out
 * through batchUpdate, which applies its requests in order and all or none. Appending and revising
 * read the document first, since what they send depends on its last paragraph or its end.
 * Positions are Google's own indexes, in which the text of the body begins at 1.
 */
import type { gdocs as leg } from '#connectors/operations/gdocs'
import { asNumber, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { driveHost, googleKind, idIn, uploaded } from '../drive'
import { asSignedIn } from '../named'
import { type Api, afterChange, at, Refused, type Service } from '../service'
import { asFlag } from '../values'

/**
 * The indexes are kept so that a reader can tell insertText where to write. Table cells are asked
 * for by their text alone, without them.
 */
const runs = 'elements(startIndex,endIndex,textRun/content)'
/** What documents say and where it stands, without the looks of every letter. */
const shown = `documentId,title,body/content(startIndex,endIndex,
  paragraph(${runs},paragraphStyle/namedStyleType,bullet/listId),
  table/tableRows/tableCells/content/paragraph/elements/textRun/content)`.replace(/\s+/g, '')

const read = async (api: Api, id: unknown) => recordOf(await api.get(at`/documents/${idIn(id)}`, { fields: shown }))

const change = (api: Api, id: unknown, ...requests: object[]) =>
  api.post(at`/documents/${idIn(id)}:batchUpdate`, { requests })

export const gdocs: Service<typeof leg> = {
  base: 'https://docs.googleapis.com/v1',
  hosts: [driveHost],
  headers: asSignedIn,
  ops: {
    async getDoc(api, { id }) {
      const document = await read(api, id)
      // First, since a long answer is shown only as far as it goes.
      return { title: document.title, text: textIn(contentOf(document)), ...document }
    },
    async createDoc(api, { title, text }) {
      const made = recordOf(await api.post(at`/documents`, { title }, { fields: 'documentId,title' }))
      // Google takes only the title when it creates a document, so the text follows as a second
      // request. By then the document exists, whether or not this write succeeds.
      const written = { insertText: { location: { index: 1 }, text: textOf(text) } }
      if (text) await afterChange(change(api, made.documentId, written))
      return made
    },
    async createDocFromUpload(api, { title, ...file }) {
      const made = recordOf(await uploaded(api, { ...file, name: title }, googleKind('document')))
      // Drive answers with id and name; they are repeated here under the names that Docs uses.
      return { documentId: made.id, title: made.name, ...made }
    },
    async appendText(api, { id, text }) {
      // The last paragraph would go on with it.
      const last = textIn(contentOf(await read(api, id)).slice(-1))
      // After a last paragraph "Total" the text starts with a line break and so gets a paragraph
      // of its own. A blank last paragraph is simply filled.
      const own = `${last.trim() ? '\n' : ''}${textOf(text)}`
      return change(api, id, { insertText: { endOfSegmentLocation: {}, text: own } })
    },
    insertText: (api, { id, index, text }) =>
      change(api, id, { insertText: { location: { index: asNumber(index) ?? 1 }, text: textOf(text) } }),
    async replaceText(api, { id, text, replaceText, matchCase }) {
      // Case counts unless the caller says otherwise: an empty matchCase means true.
      const containsText = { text: textOf(text), matchCase: textOf(matchCase) === '' || asFlag(matchCase) }
      const answer = recordOf(
        await change(api, id, { replaceAllText: { containsText, replaceText: textOf(replaceText) } }),
      )
      const { occurrencesChanged } = recordOf(recordOf(listOf(answer.replies)[0]).replaceAllText)
      // To Google, replacing nothing is a success without a count, so the caller would not notice
      // it.
      if (!occurrencesChanged) throw new Refused('not_found', { detail: 'the document does not hold that text' })
      return answer
    },
    async reviseDoc(api, { id, text }) {
      // An endIndex lies one past the last character. For "Hi" with its line break it is 4, so 1
      // up to but not including 3 is deleted. An empty document ends at 2, which leaves nothing to
      // delete, and Google refuses an empty range.
      const end = Number(recordOf(contentOf(await read(api, id)).at(-1)).endIndex) - 1
      // Its last line break belongs to the document.
      const old = end > 1 ? [{ deleteContentRange: { range: { startIndex: 1, endIndex: end } } }] : []
      // The deletion must come first, so that index 1 is the start of an emptied body. As both are
      // in one batch, the old text stays if the insertion is refused.
      return change(api, id, ...old, { insertText: { location: { index: 1 }, text: textOf(text) } })
    },
  },
}

const contentOf = (document: Record<string, unknown>) => listOf(recordOf(document.body).content)

/** Paragraph by paragraph; a table row by row, with a bar between its cells. */
function textIn(content: unknown[]): string {
  return content
    .map((part) => {
      const { paragraph, table } = recordOf(part)
      const rows = listOf(recordOf(table).tableRows).map((row) =>
        listOf(recordOf(row).tableCells)
          .map((cell) =>
            textIn(listOf(recordOf(cell).content))
              .trim()
              .replaceAll('\n', ' '),
          )
          .join(' | '),
      )
      const words = listOf(recordOf(paragraph).elements).map((run) => recordOf(recordOf(run).textRun).content ?? '')
      // The text of a paragraph brings its own line break, while a table gets one here. A part
      // that is neither, such as a section break, adds nothing.
      return rows.length > 0 ? `${rows.join('\n')}\n` : words.join('')
    })
    .join('')
}
