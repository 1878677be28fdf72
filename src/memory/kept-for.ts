/*
 * Finds what the user keeps that shares words with a question, and tells each find in one line.
 * The question is cut into telling words, and `records` brings notes, tasks, goals, ideas and
 * meetings into one shape, so that a single search serves them all. State is read anew at each
 * call and never changed here. The finds are ranked by how many of the words they hold, and only
 * the first few are put into words.
 */
import { state } from '#core/state'
import { dayInWords } from '#memory/days'
import { recapParts } from '#memory/meetings'
import { liveNotes, titleOf } from '#memory/notes'
import { holdsSecret } from '#memory/words'
import { fillers } from '#rules/live-words'
import { excerpt103, holdsWords, searchForm, searchWords, wordsOf103 } from '#rules/words'

interface Kept {
  kind: string
  title: string
  about: string
  text: string
}

const most = 3
const wholeLength = 400
const isUnspaced = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u

function* records(): Generator<Kept> {
  for (const note of liveNotes(state.notes74)) yield { kind: 'Note', title: titleOf(note), about: '', text: note.text }
  for (const { title, status, due, entries, nextAction } of state.tracked104.list) {
    // Only the last three entries are searched and told, behind the next action. What stood in
    // earlier ones isn't found.
    const text = [nextAction, ...entries.slice(-3).map((entry) => entry.text)].join('\n')
    yield { kind: 'Task', title, about: [status, due && `due ${dayInWords(due)}`].filter(Boolean).join(', '), text }
  }
  for (const { title, description, status, timeframe, entries } of state.goals104.list) {
    const text = [description, ...entries.slice(-3).map((entry) => entry.text)].join('\n')
    yield {
      kind: 'Goal',
      title,
      about: [status, timeframe && `by ${dayInWords(timeframe)}`].filter(Boolean).join(', '),
      text,
    }
  }
  for (const { title, body } of state.ideas105.list) yield { kind: 'Idea', title, about: '', text: body }
  for (const meeting of state.meetings105.list.slice(0, 30)) {
    const text = recapParts(meeting)
      .map(([head, lines]) => `${head}: ${lines.join(' ')}`)
      .join('\n')
    yield { kind: 'Meeting', title: meeting.title, about: dayInWords(meeting.date), text }
  }
}

/** The telling words of a question. Where no blanks part them, two signs at a time. */
function tellingWords(question: string): string[] {
  // A word of n signs gives n − 1 overlapping pairs: 水管工 becomes 水管 and 管工. A single sign gives
  // none.
  const words = wordsOf103(question).flatMap((word) =>
    isUnspaced.test(word)
      ? Array.from({ length: Math.max(0, word.length - 1) }, (_, at) => word.slice(at, at + 2))
      : word,
  )
  // Pairs are let through although they are shorter than four signs. The set keeps a word that is
  // asked twice from counting twice in the ranking.
  return [...new Set(words)].filter((word) => (word.length >= 4 || isUnspaced.test(word)) && !fillers.has(word))
}

/**
 * What the user keeps that a question speaks of, as short lines. Whoever has written down when the plumber comes asks for
 * it as anybody would, and a model that doesn't know it makes something up. What holds a password stays here.
 */
export function keptFor(question: string): string[] {
  const words = tellingWords(question)
  if (words.length === 0) return []
  const hits = Array.from(records(), (record) => {
    // `about` isn't part of the form, so a status or a date alone never makes a hit.
    const form = searchForm(`${record.title}\n${record.text}`)
    return { record, found: words.filter((word) => holdsWords(form, searchWords(word))) }
  }).filter(({ found, record }) => found.length > 0 && !holdsSecret(`${record.title}\n${record.text}`))
  // The sort is stable: with equal counts, notes stay before tasks, goals, ideas and meetings, and
  // that decides who is cut.
  return hits
    .sort((one, other) => other.found.length - one.found.length)
    .slice(0, most)
    .map(({ record: { kind, title, about, text }, found }) => {
      const said = text.length <= wholeLength ? text : found.map((word) => excerpt103(text, word)).join(' … ')
      const head = `${kind} "${title}"${about && ` (${about})`}`
      // Line breaks become " / ", so a record stays one line. A text that is blank or only repeats
      // the title leaves the head alone.
      return said.trim() && said.trim() !== title ? `${head}: ${said.replace(/\s*\n\s*/g, ' / ').trim()}` : head
    })
}
