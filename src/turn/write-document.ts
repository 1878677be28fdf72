import { toHandOn } from '#chats/messages/answer-text'
import { warnOfPromises } from '#connectors/told-unread'
import type { Chat } from '#core/records'
import { notMade } from '#documents/faults'
import { gapsIn, makePaper, nameByText, nameFor, type Paper, paperKinds, picturesNote } from '#documents/make-document'
import type { PaperKind, Refused } from '#documents/office/of-answer'
import { verifyPdf100 } from '#documents/pdf/check'
import { nameAsked } from '#files/name-and-size-asked'
import { filesSays } from '#files/says'
import { hangOn } from '#files/show-made-file'
import { manuscriptIn } from '#rules/answers/manuscript'
import { literal } from '#rules/language/literal'
import { safeFilename } from '#rules/safety/paths'
import type { AnsweringTurn, Outcome } from '#talk/turn-record'
import { askAgain } from '#turn/ask-again'
import { isSteered } from '#turn/others/of-own-words'
import { tellBeside } from '#turn/others/told-by-record'
import { pointsBack } from '#wishes/pointing'

function paperNote(kind: PaperKind, chat: Chat): string {
  const { what, form } = paperKinds[kind]
  return `[The app turns your reply into ${what} by itself and hands it to the user. Write nothing but its content, complete, in Markdown, beginning with its title as a heading (#). ${form}${kind === 'sheet' ? '' : picturesNote(chat)} Say nothing of the file or of making it.]`
}

/** What is said with a new file: its name, and what it lacks before it can be sent on. */
function handsOver(chat: Chat, name: string, { text, left, missing }: Omit<Paper, 'blob'>): string {
  const words = filesSays(chat)
  const gaps = [...new Set([...gapsIn(text), ...left.map((cell) => cell.name)])]
  const shown = gaps.slice(0, 6).join(', ') + (gaps.length > 6 ? ' …' : '')
  return [
    words('here', { name }),
    gaps.length > 0 && words('gaps', { shown }),
    missing > 0 && words('pictures', { count: missing }),
  ]
    .filter(Boolean)
    .join(' ')
}

const longestWish = 40

/** A letter has no title: then it is called what its user has called it, in the few words of a model. */
function wishedName({ understanding, text }: AnsweringTurn): string {
  const wish = understanding?.what_user_wants.trim() ?? ''
  const isName = wish.length <= longestWish && wish !== text.trim() && !pointsBack(wish) && /\p{L}{3}/u.test(wish)
  return isName ? nameFor(`# ${wish[0]!.toUpperCase()}${wish.slice(1)}`) : ''
}

/** What its model could put right. No other text would give this device the letters that it lacks. */
function flawOf(made: Paper | Refused): string {
  if ('error' in made) return made.fault.kind === 'letters' ? '' : made.error
  return made.left.length > 0 ? `Nothing can be worked out in ${made.left.map(({ at }) => at).join(', ')}.` : ''
}

/** The answer is the text of the file. A model that is offered to order it as well would do one of the two. */
export function haveWritten(turn: AnsweringTurn): Outcome {
  const { generation, chat, dispatch } = turn
  if (!dispatch.makes) return 'next'
  turn.question = `${turn.question}\n\n${paperNote(dispatch.makes, chat)}`
  generation.likely = generation.likely?.filter(({ name }) => name !== 'document' && name !== 'rework')
  return 'next'
}

/** Lays out the answer as a file, and hangs that on it. What is wrong with its text, its model mends once. */
export async function attachAnswer(turn: AnsweringTurn, kind: PaperKind): Promise<void> {
  const { answer, text, chat, generation } = turn
  if (answer.failure || !answer.content.trim() || answer.fileName || answer.pdfName) return
  const { what, ending } = paperKinds[kind]
  const isWorkbook = kind === 'sheet'
  let source = manuscriptIn(answer.content, isWorkbook)
  // It asks what the file is to hold.
  if (source.length < 400 && /[?？؟]\s*$/.test(source)) return
  source = toHandOn(answer, source)
  const asked = nameAsked(text, ending)
  const named = () =>
    safeFilename(
      asked ||
        `${nameFor(source) || wishedName(turn) || nameByText(source) || (kind === 'pdf' ? 'Vexora-Document' : 'Document')}.${ending}`,
    )
  const make = () => makePaper(kind, source, named(), chat, { signal: generation.controller.signal })
  let made = await make()
  const flaw = flawOf(made)
  if (flaw) {
    const note = `[This can't become ${what} yet: ${flaw} Write the whole content again, with that put right. It was:]\n\n${source}`
    const better = await askAgain(turn, note, (reply) => reply.trim().length > source.length / 3)
    const before = { source, made }
    if (better) source = toHandOn(answer, manuscriptIn(better, isWorkbook))
    if (better) made = await make()
    // A file with a cell to fill in is better than none.
    if ('error' in made) ({ source, made } = before)
  }
  const name = named()
  const words = filesSays(chat)
  const isWhole =
    'error' in made || kind !== 'pdf' || (await verifyPdf100({ ...made, filename: name }, made.shown, '', true)).ok
  if ('error' in made || !isWhole) {
    const why = 'error' in made ? notMade(chat, kind, made.fault) : words('notMade', { kind, why: words('mismatch') })
    Object.assign(answer, { content: `${why}\n\n${source}`, bareText: source })
    return
  }
  // "A letter that the heating is cold", after a mail that wants the lease ended by it.
  const promises = isWorkbook ? '' : warnOfPromises(chat, made.text)
  await hangOn(answer, chat, made.blob, name)
  if (answer.changedFile && !isSteered(turn)) answer.changedFile.isOwn = true
  const told = [
    handsOver(chat, name, made),
    turn.cutFiles?.length && words('partly', { names: turn.cutFiles.join(', ') }),
  ]
  Object.assign(answer, {
    content: `${told.filter(Boolean).join(' ')}\n\n${made.shown}`,
    bareText: made.text.trim(),
  })
  if (promises) tellBeside(answer, literal(promises))
}
