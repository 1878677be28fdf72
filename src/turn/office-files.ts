import type { Chat } from '#core/records'
import { parseNamedFile } from '#files/asked-names'
import { trackBlob } from '#files/blobs'
import { keepMade } from '#files/edits'
import { gapsIn, makePaper, nameFor, type Paper, paperKinds, picturesNote } from '#files/manuscripts'
import type { OfficeKind, PaperKind } from '#files/office-writer/of-answer'
import { notMade, repliesIn } from '#files/replies'
import { manuscriptIn } from '#rules/answers/manuscript'
import { pointsBack } from '#rules/asks/pointing'
import type { AnsweringTurn } from '#talk/context'
import { askAgain } from '#turn/ask-again'

/** The answer is the text of the file, and the model is told so. */
export function paperNote(kind: PaperKind, chat: Chat): string {
  const { what, form } = paperKinds[kind]
  return `[The app turns your reply into ${what} by itself and hands it to the user. Write nothing but its content, complete, in Markdown, beginning with its title as a heading (#). ${form}${kind === 'sheet' ? '' : picturesNote(chat)} Say nothing of the file or of making it.]`
}

/** What is said with a new file: its name, and what it lacks before it can be sent on. */
export function handsOver(chat: Chat, name: string, { text, missing }: Pick<Paper, 'text' | 'missing'>): string {
  const words = repliesIn(chat)
  const gaps = gapsIn(text)
  const shown = gaps.slice(0, 6).join(', ') + (gaps.length > 6 ? ' …' : '')
  return [words.here(name), gaps.length > 0 && words.gaps(shown), missing > 0 && words.pictures(missing)]
    .filter(Boolean)
    .join(' ')
}

const longestWish = 40

/** A letter has no title: then it is called what its user has called it, in the few words of a model. */
export function wishedName({ understanding, text }: AnsweringTurn): string {
  const wish = understanding?.what_user_wants.trim() ?? ''
  const isName = wish.length <= longestWish && wish !== text.trim() && !pointsBack(wish) && /\p{L}{3}/u.test(wish)
  return isName ? nameFor(`# ${wish[0]!.toUpperCase()}${wish.slice(1)}`) : ''
}

/** Hangs the file on the answer. What is wrong with it, its model mends once. */
export async function attachAnswerAsOffice(turn: AnsweringTurn, kind: OfficeKind): Promise<void> {
  const { answer, text, chat, generation } = turn
  if (answer.failure || !answer.content.trim() || answer.fileName) return
  const { what, ending } = paperKinds[kind]
  let source = manuscriptIn(answer.content)
  // It asks what the file is to hold.
  if (source.length < 400 && /[?？؟]\s*$/.test(source)) return
  const named = () => parseNamedFile(text, ending) || `${nameFor(source) || wishedName(turn) || 'Document'}.${ending}`
  const make = () => makePaper(kind, source, named(), chat, { signal: generation.controller.signal })
  let made = await make()
  if ('error' in made) {
    const note = `[This can't become ${what} yet: ${made.error} Write the whole content again, with that put right. It was:]\n\n${source}`
    const better = await askAgain(turn, note, (reply) => reply.trim().length > source.length / 3)
    if (better) source = manuscriptIn(better)
    made = await make()
  }
  if ('error' in made) {
    answer.content = `${notMade(chat, kind, made.fault)}\n\n${source}`
    return
  }
  const { blob } = made
  const name = named()
  Object.assign(answer, {
    fileBlobUrl: trackBlob(URL.createObjectURL(blob), blob),
    fileName: name,
    fileSize: blob.size,
    ...(!chat.ephemeral && { changedFile: await keepMade(blob, name) }),
    content: `${handsOver(chat, name, made)}\n\n${made.text}`,
    bareText: made.text.trim(),
  })
}
