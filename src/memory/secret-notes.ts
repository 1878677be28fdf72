import type { Note } from '#core/records'
import { state } from '#core/state'
import { tellingWords } from '#memory/kept-for'
import { isSecretNote, liveNotes } from '#memory/notes'
import { holdsWords, searchForm, searchWords, wordsOf103 } from '#rules/language/words'
import { namesSecret, onlyTells, struck } from '#rules/safety/told-secrets'
import { begunLarge, cut } from '#rules/text'
import { isQuestion } from '#wishes/answers'
import { isPrivate } from '#wishes/private'
import { is, said, says } from '#wishes/said'
import type { Order } from '#wishes/wish'

/** What people want of the notes that hold their passwords and codes, read without a model. */

/** "Remember that my locker code is ••••••", "what's my locker code?" */
export function secretOrder(text: string): Order | null {
  if (!text.includes(struck)) {
    const [note] = notesAsked(text)
    return note ? { intent: 'note_action', note105: { action: 'read', note: note.id } } : null
  }
  const known = isShort(text) && noteChanged(text)
  if (known && !isQuestion(text))
    return { intent: 'note_action', note105: { action: 'create', note: known.title, text } }
  const isWanted = onlyTells(text) || (isShort(text) && says(text, 'know', 'keep', 'store') && !says(text, 'site'))
  if (!isWanted || isQuestion(text) || isPrivate(text)) return null
  return { intent: 'note_action', note105: { action: 'create', text } }
}

/** "The locker code is •••••• now", where there is a note for it */
function noteChanged(text: string): Note | undefined {
  const form = searchForm(text)
  const isNamed = ({ title }: Note) => wordsOf103(title).every((word) => holdsWords(form, searchWords(word)))
  return liveNotes(state.notes74).find((note) => note.isSecret && note.title && isNamed(note))
}

/** Whoever says more wants more, and a model finds out what. */
const isShort = (text: string) => text.length <= 200 && !/[.!?。！？\n]\s*\S/.test(text.replaceAll(struck, ''))

/** "Locker code at the gym", for "Please remember that my locker code at the gym is ••••••" */
export function titleOfSecret(text: string): string {
  const { pieces } = said(text)
  const isAround = (at: number) =>
    is(pieces[at], 'know', 'keep', 'store', 'please', 'end', 'little', 'it') || pieces[at]?.text.includes(struck)
  let [first, last] = [0, pieces.length - 1]
  while (first < last && isAround(first)) first += 1
  while (last > first && isAround(last)) last -= 1
  const name = text.trim().slice(pieces[first]?.start, pieces[last]?.end)
  return begunLarge(cut(name.replaceAll(struck, '').replace(/\s+/g, ' ').trim(), longestTitle))
}
const longestTitle = 60

/** Those that have every telling word of the question, the latest first. A "wifi code" may be kept as a password. */
function notesAsked(question: string): Note[] {
  if (question.length > 200 || !namesSecret(question) || !(isQuestion(question) || says(question, 'show'))) return []
  const words = tellingWords(question)
  const things = words.filter((word) => !namesSecret(word))
  const asked = things.length > 0 ? things : words
  // Two signs at a time also lie across words that say nothing.
  const needed = /\p{Script=Han}/u.test(question) ? asked.length / 2 : asked.length
  return liveNotes(state.notes74).filter((note) => {
    const form = searchForm(`${note.title}\n${note.text}`)
    const found = asked.filter((word) => holdsWords(form, searchWords(word)))
    return found.length > 0 && found.length >= needed && isSecretNote(note)
  })
}
