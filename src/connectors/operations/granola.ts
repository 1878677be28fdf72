/*
 * Reads meeting notes with an API key and writes nothing. `getNote` and `getTranscript` both need
 * a `noteId`, `listNotes` needs nothing.
 */
import type { Leg } from './leg'

export const granola = {
  auth: 'apikey',
  keyHint: 'An API key from Granola → Settings → API. Only notes that already have a summary can be read.',
  ops: {
    listNotes: ['r', 'View your meeting notes', 'from', 'limit'],
    getNote: ['r', 'View your meeting notes', 'noteId*'],
    getTranscript: ['r', 'View your meeting notes', 'noteId*'],
  },
} as const satisfies Leg
