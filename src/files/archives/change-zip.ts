import type { SentFile } from '#chats/messages/message-fields'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { extractZipWorkspace, mutateZipFile60, zipBlobs, zipWorkspaces } from '#files/archives/zip'
import { atDesk } from '#files/desk/call'
import { fileStore20 } from '#files/store'

/** By its path, what a file says from now on. Null takes it out of the archive. */
export type ZipChange = ReadonlyMap<string, string | null>

declare module '#files/archives/zip' {
  interface ZipWorkspace {
    /** Which of the chat's archives it holds, by the name in the file store: at first the one that was sent. */
    isOf?: string
  }
}

declare module '#core/records' {
  interface Message {
    /** It hands over the archive of this key, changed. */
    zipStep?: ZipStep
  }
}

export interface ZipStep {
  key: string
  /** What has changed, as the user reads it after an undo. Empty where it is as it was. */
  what: string
  isUndo?: true
}

/**
 * Writes a change into the archive of a chat, all of it or nothing. Every other file is copied as it lies there. The change
 * counts once a message has handed the archive over. Null when it can't be packed.
 */
export async function changeZip(
  key: string,
  change: ZipChange,
  moved: ReadonlyMap<string, string> = new Map(),
): Promise<Blob | null> {
  const ws = zipWorkspaces.get(key)
  if (!ws) return null
  let changed: Blob | null = null
  await mutateZipFile60(ws, '', async (files) => {
    const pack = () => atDesk('rezip', [ws.blob, [...change], [...moved]])
    changed = await guard('Packing a changed archive', pack, null)
    if (!changed) return
    Object.assign(ws, { blob: changed, isOf: '' })
    ws.others = ws.others.map((path) => moved.get(path) ?? path).filter((path) => change.get(path) !== null)
    for (const [from, to] of moved) {
      const text = files.get(from)
      if (text === undefined) continue
      files.delete(from)
      files.set(to, text)
    }
    for (const [path, text] of change) {
      if (text === null) files.delete(path)
      else files.set(path, text)
      ws.edited.add(path)
    }
  })
  return changed
}

/** How a change is called. */
export const nameOfChange = (paths: readonly string[]): string =>
  paths.length > 3 ? `${paths.slice(0, 3).join(', ')} + ${paths.length - 3}` : paths.join(', ')

/** The message has handed the archive over as it is now. */
export function isHandedOver({ zipStep, changedFile }: Message): void {
  const ws = zipWorkspaces.get(zipStep?.key ?? '')
  if (ws && zipStep?.what && changedFile?.attachmentId20) ws.isOf = changedFile.attachmentId20
}

/** The file that an archive came as: the one of this key, else the latest. */
export function sentArchive({ messages }: Chat, key?: string): SentFile | undefined {
  const sent = messages.filter(({ role }) => role === 'user').flatMap(({ files = [] }) => files)
  return sent.findLast(({ zipKey }) => zipKey && (!key || zipKey === key))
}

interface Version {
  /** Its name in the file store. */
  id: string
  /** What has changed since the one before. */
  what: string
}

/**
 * The archive as it came and after each change, the latest last. It is read from the messages, so that a reload, another
 * tab, and a message that is written anew leave the files that the user sees there.
 */
export function versionsOf({ messages }: Chat, { attachmentId20, zipKey }: SentFile): Version[] {
  const versions = attachmentId20 ? [{ id: attachmentId20, what: '' }] : []
  for (const { zipStep, changedFile } of messages) {
    if (zipStep?.key !== zipKey) continue
    if (zipStep?.isUndo) versions.pop()
    else if (changedFile?.attachmentId20 && zipStep?.what)
      versions.push({ id: changedFile.attachmentId20, what: zipStep.what })
  }
  return versions
}

/** The archive before its latest change. Null when there is none. */
export async function zipBefore(chat: Chat, sent: SentFile): Promise<{ blob: Blob; what: string } | null> {
  const [before, last] = versionsOf(chat, sent).slice(-2)
  const blob = before && last ? await fileStore20.fileOf(before.id) : null
  return blob && { blob, what: last!.what }
}

/** Opens the archive of the chat as it was handed over last, unless it lies open. */
export async function reopenArchive(chat: Chat, key?: string): Promise<void> {
  const sent = sentArchive(chat, key)
  const id = sent && versionsOf(chat, sent).at(-1)?.id
  if (!sent?.zipKey || !id) return
  const open = zipWorkspaces.get(sent.zipKey)
  if (open && (open.isOf ?? sent.attachmentId20) === id) return
  const blob = await fileStore20.fileOf(id)
  if (!blob) return
  zipBlobs.set(sent.zipKey, blob)
  await extractZipWorkspace(new File([blob], open?.name ?? sent.name), sent.zipKey)
  Object.assign(zipWorkspaces.get(sent.zipKey) ?? {}, { isOf: id })
}
