import { hash76 } from '#rules/hash'
import { joinLines } from '#rules/records/join-lines'
import { longestNote, type Note } from '#rules/records/life-records'

const plain = (text: string) => text.trim().toLowerCase()

/**
 * Two devices may each have had a shopping list before they were paired: they become one, as there is never a second note of
 * one name. Every device keeps the same of them, the oldest. What it has taken in it knows: if another device has changed
 * that one meanwhile, what it took off stays off. True when anything has changed.
 */
export function oneOfEachName(notes: Note[]): boolean {
  const before = notes.length
  const live = notes.filter(({ trashed, title }) => !trashed && title.trim())
  const oldest = new Map<string, Note>()
  for (const note of live.sort((one, other) => (one.id < other.id ? -1 : 1))) {
    const name = plain(note.title)
    const first = oldest.get(name)
    if (!first) {
      oldest.set(name, note)
      continue
    }
    const text = textOfBoth(first, note)
    if (text.length > longestNote) continue
    const taken = { ...first.taken, ...note.taken, [note.id]: note.text.split('\n').map(hash76) }
    Object.assign(first, {
      text,
      taken,
      links: [...new Set([...first.links, ...note.links])],
      ...(note.isSecret && { isSecret: true }),
      ...((note.at ?? 0) > (first.at ?? 0) && { at: note.at }),
    })
    notes.splice(notes.indexOf(note), 1)
  }
  return notes.length < before
}

function textOfBoth(first: Note, other: Note): string {
  const former = first.taken?.[other.id]
  if (former) return joinLines(first.text, other.text, former)
  const there = new Set(first.text.split('\n').map(plain))
  const missing = other.text.split('\n').filter((line) => line.trim() && !there.has(plain(line)))
  return [first.text.trimEnd(), ...missing].filter(Boolean).join('\n')
}
