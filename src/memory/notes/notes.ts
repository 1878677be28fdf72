import type { Note } from '#core/records'
import { holdsSecret } from '#memory/facts/compare-facts'
import { emptyNote, longestNote } from '#rules/records/life-records'
import { cut } from '#rules/text'

export { longestNote }

/** The notes that the user keeps. Each function changes the list that it is given; whoever calls it saves. */

export const mostNotes = 500
export const longestTitle = 120

export type NoteRefusal = 'no-text' | 'shelf-full' | 'note-full' | 'too-long'

export const noteRefusals: Record<NoteRefusal, string> = {
  'no-text': 'Write the note first.',
  'shelf-full': `The shelf holds ${mostNotes} notes — delete one first.`,
  'note-full': 'That note is full — start a new one.',
  'too-long': 'A note has room for 10,000 characters — make two of it, or attach it as a file.',
}

const idOf = (now: number) => `n${now.toString(36)}${Math.random().toString(36).slice(2, 8)}`

export const titleOf = (note: Note): string => note.title.trim() || 'Untitled'

/** What a list shows below the title, which may be how the text begins. */
export function besideTitle({ title, text }: Note): string {
  const name = title.trim()
  const isBegin = name !== '' && text.startsWith(name) && !/^[\p{L}\d]/u.test(text.slice(name.length))
  return isBegin ? text.slice(name.length).replace(/^[\s,;:.]+/, '') : text
}

/** It holds a password or a code. No model is told it, and the app itself shows it to whoever asks. */
export const isSecretNote = ({ title, text, isSecret }: Pick<Note, 'title' | 'text' | 'isSecret'>): boolean =>
  isSecret === true || holdsSecret(`${title}\n${text}`)

/** Those that haven't been thrown away, the latest first. */
export function liveNotes(notes: readonly Note[]): Note[] {
  return notes
    .filter(({ trashed }) => !trashed)
    .map((note, place) => ({ note, place }))
    .sort((one, other) => (other.note.at || 0) - (one.note.at || 0) || other.place - one.place)
    .map(({ note }) => note)
}

/** A note of that title grows; there is never a second one. */
export function writeNote(
  notes: Note[],
  { title, text }: { title: string; text: string },
  now: number,
): { note: Note; isNew: boolean } | { refusal: NoteRefusal } {
  const [name, body] = [cut(title.trim(), longestTitle), text.trim()]
  if (!body) return { refusal: 'no-text' }
  const known = name && notes.find((one) => !one.trashed && one.title.trim().toLowerCase() === name.toLowerCase())
  if (known) return appendNoteText105(known, body, now) ? { note: known, isNew: false } : { refusal: 'note-full' }
  if (body.length > longestNote) return { refusal: 'too-long' }
  if (!makeRoom(notes)) return { refusal: 'shelf-full' }
  const note = { ...emptyNote(), id: idOf(now), title: name, text: body, at: now }
  notes.push(note)
  return { note, isNew: true }
}

/** What was thrown away makes way, the oldest first, and nothing else. */
function makeRoom(notes: Note[]): boolean {
  while (notes.length >= mostNotes) {
    const place = notes.findIndex(({ trashed }) => trashed)
    if (place < 0) return false
    notes.splice(place, 1)
  }
  return true
}

/** The text goes under the heading of the note's section, or to its end. False when it has no room there. */
export function appendNoteText105(note: Note, text: string, now: number): boolean {
  const added = text.trim()
  const before = note.text
  const section = note.structure.trim().toLowerCase()
  const lines = before.split('\n')
  const heading = section
    ? lines.findIndex((line) => [section, `## ${section}`].includes(line.trim().toLowerCase()))
    : -1
  const after = !before
    ? added
    : heading < 0
      ? `${before.trimEnd()}${isListed(before, added) ? '\n' : '\n\n'}${added}`
      : lines.toSpliced(heading + 1, 0, added).join('\n')
  if (!added || after.length > longestNote) return false
  note.text = after
  note.at = now
  return true
}

/** Lines of one list stand close together. */
function isListed(before: string, added: string): boolean {
  return added.startsWith('- ') && /(?:^|\n)- [^\n]*\s*$/.test(before)
}

export function copyNote(notes: Note[], note: Note, where: string, now: number): Note {
  const title = `${titleOf(note)} (copy)`
  const structure = cut(where.trim(), longestTitle)
  const copy = { ...note, id: idOf(now), title, structure, links: [...note.links], at: now }
  notes.push(copy)
  return copy
}
