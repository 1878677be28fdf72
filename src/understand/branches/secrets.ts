import { confidedTo } from '#chats/confided'
import type { Note } from '#core/records'
import { state } from '#core/state'
import { change } from '#memory/changes'
import { liveNotes, noteRefusals, titleOf, writeNote } from '#memory/notes'
import { recordRepliesTo } from '#memory/record-replies'
import { repliesTo } from '#memory/replies'
import { titleOfSecret } from '#memory/secret-notes'
import { isOfBank, struck } from '#rules/safety/told-secrets'
import type { Asked } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'
import { findMessage } from '#talk/send-label'

/** Puts what was struck out of the message into a note that no model is shown. What stood there before makes room. */
export async function keepSecret({ chat, text, said, generation }: Asked, name = ''): Promise<Dispatch> {
  const words = repliesTo(said)
  if (isOfBank(text)) return say(chat, words.secret)
  const message = findMessage(chat, generation.messageId20)?.content ?? text
  const secrets = confidedTo(message, message.includes(text.trim()) ? text.trim() : message)
  if (secrets.length === 0) return say(chat, words.secretLost)
  const title = name || titleOfSecret(text) || struck
  let outcome: ReturnType<typeof writeNote> = { refusal: 'no-text' }
  const isKept = change(
    ['notes74'],
    () => ('refusal' in outcome ? '' : (recordRepliesTo(said)?.saved(title) ?? 'Note saved')),
    () => {
      const known = liveNotes(state.notes74).find((note) => note.isSecret && note.title === title)
      if (known) Object.assign(known, { text: secrets.join('\n'), at: Date.now() })
      outcome = known
        ? { note: known, isNew: false }
        : writeNote(state.notes74, { title, text: secrets.join('\n') }, Date.now())
      if ('note' in outcome) outcome.note.isSecret = true
    },
    undefined,
    said,
  )
  const now = outcome as ReturnType<typeof writeNote>
  if ('refusal' in now) return say(chat, noteRefusals[now.refusal])
  if (!isKept) return say(chat, recordRepliesTo(said)?.notSaved ?? 'That note could not be saved on this device.')
  return say(chat, words.secretKept(title))
}

/** What it says stands in the note alone: the message only knows which one it shows. */
export const showSecret = ({ chat, said }: Asked, note: Note): Promise<Dispatch> =>
  say(chat, repliesTo(said).secretShown(titleOf(note)), { shownNote: note.id })
