/*
 * Reads meeting notes from Granola with a bearer key: the list is passed on as it comes, while a
 * single note or its transcript is flattened into plain text.
 */
import type { granola as leg } from '#connectors/operations/granola'
import { recordOf } from '#rules/record'
import { at, type Service } from '../service'
import { atMost, rowsOf } from '../values'

export const granola: Service<typeof leg> = {
  base: 'https://public-api.granola.ai/v1',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  // One note is the smallest page, enough to show whether the key is accepted.
  probe: (api) => api.get(at`/notes`, { page_size: 1 }),
  ops: {
    listNotes: (api, { from, limit }) => api.get(at`/notes`, { created_after: from, page_size: atMost(limit, 10, 30) }),
    async getNote(api, { noteId }) {
      const { title, created_at, attendees, summary_markdown, summary_text } = recordOf(
        await api.get(at`/notes/${noteId}`),
      )
      const people = rowsOf(attendees).map(({ name, email }) => name ?? email)
      const head = [title, created_at, people.join(', ')].filter(Boolean).join('\n')
      // Markdown goes before plain text; a note with neither comes out as its heading alone.
      return `${head}\n\n${summary_markdown ?? summary_text ?? ''}`.trim()
    },
    async getTranscript(api, { noteId }) {
      const { title, transcript } = recordOf(await api.get(at`/notes/${noteId}`, { include: 'transcript' }))
      const lines = rowsOf(transcript).map(({ speaker, text }) => {
        const { name, source } = recordOf(speaker)
        // Without a name, the microphone is "You" and the speaker "Others"; a line from elsewhere
        // stays unlabelled.
        const who = name ?? (source === 'microphone' ? 'You' : source === 'speaker' ? 'Others' : '')
        return who ? `${who}: ${text}` : String(text ?? '')
      })
      return lines.length > 0 ? `${title ?? ''}\n\n${lines.join('\n')}`.trim() : 'There is no transcript of this note.'
    },
  },
}
