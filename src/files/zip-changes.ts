import type { SentFile } from '#chats/message-fields'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { atDesk } from '#files/desk/call'
import { fileStore20 } from '#files/store'
import { extractZipWorkspace, mutateZipFile60, type ZipWorkspace, zipBlobs, zipWorkspaces } from '#files/zip'
import { createUndoStack, popUndo, pushUndo, type UndoStack } from '#rules/builds/data-edits'

/** By its path, what a file says from now on. Null takes it out of the archive. */
export type ZipChange = ReadonlyMap<string, string | null>

declare module '#files/zip' {
  interface ZipWorkspace {
    /** What the files said before each change; null for one that was new. */
    undo20?: UndoStack<ZipChange>
  }
}

/**
 * Writes a change into the archive of a chat, all of it or nothing, as one step that can be taken back. Every other file
 * is copied as it lies there. Null when the archive can't be packed.
 */
export async function changeZip(chat: Chat, key: string, change: ZipChange, label: string): Promise<Blob | null> {
  const ws = zipWorkspaces.get(key)
  if (!ws) return null
  const before: ZipChange = new Map(Array.from(change.keys(), (path) => [path, ws.files.get(path) ?? null]))
  const blob = await write(chat, key, ws, change)
  ws.undo20 ??= createUndoStack()
  if (blob) pushUndo(ws.undo20, label, before, Date.now())
  return blob
}

/** Takes the latest change back. Null when there is none, or when it can't be taken back. */
export async function undoZipChange(chat: Chat, key: string): Promise<{ blob: Blob; paths: string[] } | null> {
  const ws = zipWorkspaces.get(key)
  const before = ws?.undo20?.entries.at(-1)?.record
  const blob = before && (await write(chat, key, ws, before))
  if (!blob) return null
  popUndo(ws.undo20!)
  return { blob, paths: [...before.keys()] }
}

async function write(chat: Chat, key: string, ws: ZipWorkspace, change: ZipChange): Promise<Blob | null> {
  let changed: Blob | null = null
  await mutateZipFile60(ws, '', async (files) => {
    changed = await guard('Packing a changed archive', () => atDesk('rezip', [ws.blob, [...change]]), null)
    if (!changed) return
    ws.blob = changed
    for (const [path, text] of change) {
      if (text === null) files.delete(path)
      else files.set(path, text)
      ws.edited.add(path)
    }
  })
  if (changed) await keepForLater(chat, key, changed)
  return changed
}

/** The file that an archive came as: the one of this key, else the latest. */
export function sentArchive({ messages }: Chat, key?: string): SentFile | undefined {
  const sent = messages.filter(({ role }) => role === 'user').flatMap(({ files = [] }) => files)
  return sent.findLast(({ zipKey }) => zipKey && (!key || zipKey === key))
}

/** After a reload the archive is there again with its changes. */
async function keepForLater(chat: Chat, key: string, blob: Blob): Promise<void> {
  const id = sentArchive(chat, key)?.attachmentId20
  if (id) await fileStore20.keepFile(id, blob, !chat.ephemeral)
}

/** Opens the archive of the chat again, which a reload has closed. */
export async function reopenArchive(chat: Chat): Promise<void> {
  const { zipKey: key, attachmentId20: id, name = 'archive.zip' } = sentArchive(chat) ?? {}
  if (!key || !id || zipWorkspaces.has(key)) return
  const blob = await fileStore20.fileOf(id)
  if (!blob) return
  zipBlobs.set(key, blob)
  await extractZipWorkspace(new File([blob], name), key)
}
