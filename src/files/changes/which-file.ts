import { askOnce74 } from '#chats/ask-once'
import { noteNames } from '#chats/others-words'
import type { Chat } from '#core/records'
import type { Attachment } from '#files/attachment'
import {
  areCalledAlike,
  type Candidate,
  fileEditCandidates51,
  fileEditNamed51,
  namesApart,
} from '#files/changes/file-meant'
import { filesSays } from '#files/says'
import { literal } from '#rules/language/literal'

interface Asked {
  chat: Chat
  text: string
  files: readonly Attachment[]
}

/**
 * "Make a PDF of my cv.txt", where somebody else's has that name too: the one that the user picks is as good as sent again. Null where they
 * have gone on to something else.
 */
export async function withFilePicked<Order extends Asked>(order: Order): Promise<Order | null> {
  const { chat, text, files } = order
  const alike = files.length > 0 ? [] : underOneName(fileEditNamed51(fileEditCandidates51(chat, []), text))
  if (alike.length < 2) return order
  const [picked] = (await whichOf(chat, alike)) ?? []
  return picked ? { ...order, files: [{ ...picked, attachmentId20: picked.attachmentId }] } : null
}

/** Those that one name may mean: by "my cv.txt", somebody may have called theirs just that. */
export const underOneName = (named: readonly Candidate[]): Candidate[] =>
  named.filter((one) => named.some((other) => other !== one && areCalledAlike(other.name, one.name)))

/** Null where the user has gone on to something else. */
export async function whichOf(chat: Chat, there: readonly Candidate[]): Promise<readonly Candidate[] | null> {
  noteNames(chat, ...there.map(({ name }) => name))
  const labels = namesApart(there, chat)
  const answer = await askOnce74(chat, {
    kind: 'which-file',
    text: filesSays(chat)('work.which', { names: labels.map(literal) }),
    buttons: labels.map((label, at) => ({ id: `${at}`, label })),
  })
  const chosen = there.filter((_, at) => answer === `${at}`)
  return chosen.length > 0 ? chosen : null
}
