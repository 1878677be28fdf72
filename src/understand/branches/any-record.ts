import { state } from '#core/state'
import { fileStore20 } from '#files/store'
import { isSecretNote, liveNotes } from '#memory/notes/notes'
import { recordsCalled, recordsNear } from '#memory/record-kinds'
import { memorySays } from '#memory/says'
import { holdsWords, searchForm, searchWords } from '#rules/language/words'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { offer, quoted } from '#understand/branches/which-record'

/** Of a name that a note and a task have, or two notes, the user picks the one that is meant. None has it: then what is like it. */
export async function pickRecord({ chat, said, understanding }: Asked): Promise<Dispatch> {
  const says = memorySays(said)
  const { name, way, text } = understanding.whichRecord!
  const called = recordsCalled(name, way)
  const ofLetter = way === 'show' && called.length === 0 ? await keptFromLetterOf(name) : []
  if (ofLetter.length > 0) return say(chat, ofLetter.join('\n\n'))
  const hits = called.length > 0 ? called : recordsNear(name, way)
  const kinds = new Set(hits.map(({ kind }) => kind))
  const ways = hits.slice(0, mostOffered).map(({ kind, id, title }) => {
    const label = kinds.size > 1 ? says('kindOf', { title, kind: kind.name }) : title
    return { label, text: label, order: kind.order(id, way, text), said }
  })
  const [only] = kinds
  const missing = (then: string) => says('missing', { name, then }).trim()
  if (hits.length === 0) return say(chat, missing(''))
  const which = says('which', { kind: kinds.size === 1 ? only!.name : 'task' })
  const question = `${which} ${quoted(
    ways.map(({ label }) => ({ id: '', title: label })),
    says,
  )}`
  return offer(chat, called.length > 0 ? question : missing(question), ways)
}
const mostOffered = 5

/**
 * "What was Vonovia's number?", of “Number: 040 555 0173 (letter.txt)”: a note names the file that it was read in, and the head of that file tells who has
 * written it.
 */
async function keptFromLetterOf(sender: string): Promise<string[]> {
  const notes = liveNotes(state.notes74).flatMap((note) => {
    const [, file = ''] = fileBehind.exec(note.text) ?? []
    return file && !isSecretNote(note) ? { text: note.text, file } : []
  })
  if (notes.length === 0 || !sender.trim()) return []
  const files = (await fileStore20.listAll()).filter(({ name }) => notes.some(({ file }) => file === name))
  const heads = await Promise.all(
    files.map(async ({ id, name }) => ({ name, head: (await fileStore20.get(id))?.text.slice(0, headOfLetter) ?? '' })),
  )
  const isTheirs = ({ head }: { head: string }) => holdsWords(searchForm(head), searchWords(sender))
  // Many a letter is called “scan.pdf”, and then nobody knows whose number it is.
  const ofName = (file: string) => heads.filter(({ name }) => name === file)
  return notes.flatMap(({ text, file }) => (ofName(file).length > 0 && ofName(file).every(isTheirs) ? text : []))
}
const fileBehind = /\(([^()\n]+\.\p{L}{2,5})\)\s*$/u
const headOfLetter = 300
