/*
 * Lists the highlights and books of a Readwise account and its daily review, and creates, changes
 * or deletes highlights. The operations take their own parameter names and turn them into those of
 * Readwise, such as bookId into book_id, before the request goes out.
 */
import type { readwise as leg } from '#connectors/operations/readwise'
import { recordOf } from '#rules/record'
import { listed } from '../entries'
import { at, type Service } from '../service'
import { atMost, filled, rowsOf } from '../values'

export const readwise: Service<typeof leg> = {
  base: 'https://readwise.io/api/v2',
  // Readwise wants the word Token before the key, not Bearer.
  headers: ({ key }) => ({ Authorization: `Token ${key}` }),
  probe: (api) => api.get(at`/auth/`),
  ops: {
    async listHighlights(api, { bookId: book_id, updatedAfter: updated__gt, pageSize }) {
      const { results } = recordOf(
        await api.get(at`/highlights/`, { book_id, updated__gt, page_size: atMost(pageSize) }),
      )
      return listed(results, ({ text, note }) => ({ title: text, summary: note }))
    },
    async listBooks(api, { category, pageSize }) {
      const { results } = recordOf(await api.get(at`/books/`, { category, page_size: atMost(pageSize) }))
      return listed(results, ({ title, author }) => ({ title, name: author }))
    },
    async dailyReview(api) {
      const { highlights } = recordOf(await api.get(at`/review/`))
      return listed(highlights, ({ text, title, author }) => ({ title: text, name: title, subject: author }))
    },
    async createHighlight(api, { text, title, author, note, url: source_url }) {
      // Readwise takes highlights as a list, so even a single one is wrapped in an array below.
      const highlight = filled({ text, title, author, note, source_url })
      // It answers with the book, in which the new one is the only one that has changed.
      const [book] = rowsOf(await api.post(at`/highlights/`, { highlights: [highlight] }))
      // Without a book or a list of changed highlights the id stays undefined, rather than the
      // destructuring throwing.
      const [id] = Array.isArray(book?.modified_highlights) ? book.modified_highlights : []
      return filled({ title: book?.title, id, text })
    },
    // The id goes into the path alone; the body holds just the text and the note.
    async updateHighlight(api, { id, text, note }) {
      const changed = recordOf(await api.patch(at`/highlights/${id}/`, filled({ text, note })))
      // Built from Readwise's answer, not from what was asked, so it shows what the service now
      // holds.
      return filled({ id: changed.id, text: changed.text, note: changed.note })
    },
    async deleteHighlight(api, { id }) {
      await api.delete(at`/highlights/${id}/`)
      return { deleted: id }
    },
  },
}
