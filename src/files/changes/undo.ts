/*
 * Finds the version of the chat's file that an undo asks for and delivers it as a new answer. That
 * answer carries how many changes still hold, by which `versionsIn` later shortens its list.
 */
import type { Chat } from '#core/records'
import { makePaper, paperKindOf } from '#documents/make-document'
import { fileEditDeliver51, wholeFile } from '#files/changes/change-file'
import { versionsIn } from '#files/changes/versions'
import { filesSays } from '#files/says'
import { literal } from '#rules/language/literal'
import { shorten } from '#rules/text'
import { changeToUndo } from '#wishes/taken-back'

/** Hands the file over as it was before the change that is meant. From here on it is the one that is changed further. */
export async function undoFileChange(chat: Chat, message: string): Promise<boolean> {
  const [first, ...changes] = versionsIn(chat)
  if (!first || changes.length === 0) return false
  const requests = changes.map(({ request }) => request)
  const at = changeToUndo(message, requests)
  // `at` counts in `changes`, but the list here begins with the original, so the same index gives
  // the version before that change. Of three changes, undoing the last has `at` 2: the file after
  // two.
  const { name, type = '', manuscript = '', attachmentId20: attachmentId = '' } = [first, ...changes][at]!.file
  const kept = await wholeFile({ name, type, attachmentId, text: '' })
  // Made anew from its manuscript only if the stored file can't be had.
  const made = !kept && manuscript ? await makePaper(paperKindOf(name)!, manuscript, name, chat) : null
  const blob = made && 'blob' in made ? made.blob : kept
  if (!blob) return false
  const line = filesSays(chat)('edit.asBefore', { request: literal(shorten(requests[at]!, 80)) })
  const undone = { blob, name, line, afterChanges: at, ...(manuscript && { bareText: manuscript }) }
  await fileEditDeliver51(chat, undone, false, changes.at(-1)!.file.attachmentId20 ?? '')
  return true
}
