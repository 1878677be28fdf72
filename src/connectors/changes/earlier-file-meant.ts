import type { Chat } from '#core/records'
import { type Candidate, FILE_EDIT_TEXT_EXT51, fileEditCandidates51, fileEditNamed51 } from '#files/changes/file-meant'
import { underOneName, whichOf } from '#files/changes/which-file'
import { fileInStore } from '#memory/stored-file'
import { photosMeant } from '#photos/photos-meant'
import { says } from '#wishes/said'

/**
 * "Put plan.txt into Box" and "put the file there" may mean one that came with an earlier message. A sentence asks which,
 * or tells that it is gone. Nothing is found where the order brings the words of a new file, and null is given where the user has gone on.
 */
export async function earlierFile(
  chat: Chat,
  said: string,
  { name, content }: { name: string; content: string },
): Promise<File | string | null | undefined> {
  const there = fileEditCandidates51(chat, [])
  const named = fileEditNamed51(there, said)
  // What the user hasn't written a model has made up, or it repeats the file's name.
  const isNew = said.includes(content.trim().slice(0, 20)) && !named.some((one) => one.name === content.trim())
  if (content && (isNew || named.length === 0)) return undefined
  if (named.length > 1) {
    if (underOneName(named).length > 1) {
      const [picked] = (await whichOf(chat, named)) ?? []
      return picked ? orGone(chat, picked) : null
    }
    const meant = named.filter((one) => one.name === name)
    return meant.length === 1
      ? orGone(chat, meant[0]!)
      : `Which file do you mean — ${named.map((one) => one.name).join(', ')}?`
  }
  // Another name is that of a new file.
  const isOnly = there.length === 1 && !fileName.test(`${said} ${name}`) && says(said, 'stored')
  const found = named[0] ?? (isOnly ? there[0] : undefined)
  return found && orGone(chat, found)
}

const fileName = /\w\.[a-z]\w{1,4}(?!\w)/i

const orGone = async (chat: Chat, found: Candidate): Promise<File | string> =>
  (await wholeFile(chat, found)) ?? `${found.name} is no longer on this device as it was — attach it once more.`

/** What is left of a file, its text or a small copy, would pass for the whole. */
export async function wholeFile(chat: Chat, { name, attachmentId, readPartial }: Candidate): Promise<File | undefined> {
  const file = attachmentId ? await fileInStore(attachmentId) : null
  const isText = FILE_EDIT_TEXT_EXT51.test(name)
  if (file && (isText ? !readPartial : file.name === name)) return new File([file], name, { type: file.type })
  const photo = photosMeant(chat, []).photos.find((one) => one.name === name)
  for (const form of photo?.forms.slice(0, photo.endsSmall ? -1 : undefined) ?? []) {
    const picture = await form()
    if (picture) return new File([picture], name, { type: picture.type })
  }
  return undefined
}
