import { save } from '#core/storage'
import {
  type Copy,
  type FileToWrite,
  type Folder,
  type Keeper,
  selfChatGetLocalHandle160,
} from '#settings/chat-copies/place'

/** By the names that browsers give their errors. They are about the folder, whichever chat is written. */
const reasons: Record<string, string> = {
  NotFoundError: "The chosen folder isn't there any more.",
  QuotaExceededError: 'There is no room left in the chosen folder.',
  NotAllowedError: 'Folder permission needed.',
}

/** A folder on this computer. */
export const inFolder: Keeper = {
  async write(chat, names, copyOf) {
    const root = await openFolder()
    if (typeof root === 'string') return { error: root, artifacts: 0, isOver: true }
    try {
      const { name, folder } = await ownFolder(root, names, chat.selfChat160?.folderName)
      if (chat.selfChat160?.folderName !== name || chat.selfChat160.backend !== 'local') {
        chat.selfChat160 = { ...chat.selfChat160, backend: 'local', folderName: name }
        save(chat)
      }
      const copy = copyOf(name)
      await writeCopy(folder, copy)
      return { error: '', artifacts: copy.artifacts.length }
    } catch (error) {
      const reason = reasons[(error as Error).name]
      return { error: reason ?? 'Could not save.', artifacts: 0, isOver: reason !== undefined }
    }
  },
  async remove({ selfChat160 }) {
    const root = await selfChatGetLocalHandle160()
    if (!root) return
    if (!(await mayWrite(root))) throw new Error(reasons.NotAllowedError)
    await removeCopy(root, selfChat160!.folderName!)
  },
}

/** The folder, or why it can't be written to. */
async function openFolder(): Promise<Folder | string> {
  const folder = await selfChatGetLocalHandle160().catch(() => undefined)
  if (folder === undefined) return 'The chosen folder could not be opened.'
  if (folder === null) return 'No folder chosen yet.'
  return (await mayWrite(folder)) ? folder : reasons.NotAllowedError!
}

/** Browsers ask the user again after a while, and only when they have just pressed something. */
async function mayWrite(folder: Folder): Promise<boolean> {
  const wanted = { mode: 'readwrite' } as const
  const ask = async () =>
    ((await folder.queryPermission?.(wanted)) ?? 'granted') === 'granted' ||
    (await folder.requestPermission?.(wanted)) === 'granted'
  return ask().catch(() => false)
}

async function ownFolder(root: Folder, names: readonly string[], kept?: string) {
  for (const name of names) {
    const folder = await folderOf(root, name, name === kept)
    if (folder !== 'taken') return { name, folder }
  }
  throw new Error('All names are taken.')
}

/** It stands beside the files until all of them are there, so that nobody takes a part for the whole. */
const notFinished = 'Not finished.txt'
const explanation =
  'Vexora is still writing this copy of a chat. If this file stays here, some of the files beside it are missing or older than the chat.\n'

/**
 * The chat's own folder. Nothing else may come to harm, so one that was there already, with anything but our copy in it,
 * counts as taken.
 */
async function folderOf(root: Folder, name: string, isKnown: boolean): Promise<Folder | 'taken'> {
  try {
    const present = await there(root.getDirectoryHandle(name))
    if (!present) return await root.getDirectoryHandle(name, { create: true })
    return (isKnown && (await isOurs(present, name))) || (await isEmpty(present)) ? present : 'taken'
  } catch (error) {
    // A file has that name, or the browser refuses it.
    if (['TypeMismatchError', 'TypeError'].includes((error as Error).name)) return 'taken'
    throw error
  }
}

async function isOurs(folder: Folder, name: string): Promise<boolean> {
  const found = (await there(folder.getFileHandle(`${name}.json`))) ?? (await there(folder.getFileHandle(notFinished)))
  return found !== null
}

async function isEmpty(folder: Folder): Promise<boolean> {
  for await (const _ of folder.keys()) return false
  return true
}

async function writeCopy(folder: Folder, { files, artifacts }: Copy): Promise<void> {
  await write(folder, { name: notFinished, content: explanation })
  for (const file of files) await write(folder, file)
  if (artifacts.length > 0) {
    const beside = await folder.getDirectoryHandle('artifacts', { create: true })
    for (const file of artifacts) await write(beside, file)
  }
  await folder.removeEntry(notFinished)
}

/** The browser puts the new file in the place of the old one only when all of it is there. */
async function write(folder: Folder, { name, content }: FileToWrite): Promise<void> {
  const file = await folder.getFileHandle(name, { create: true })
  if (await holds(file, new Blob([content])).catch(() => false)) return
  const writing = await file.createWritable()
  try {
    await writing.write(content)
    await writing.close()
  } catch (error) {
    await writing.abort().catch(() => undefined)
    // One that was new has been left empty.
    const left = await file.getFile().catch(() => null)
    if (left?.size === 0) await folder.removeEntry(name).catch(() => undefined)
    throw error
  }
}

/** Where the folder is synchronised, each picture of the chat would else be sent again after every answer. */
async function holds(file: FileSystemFileHandle, content: Blob): Promise<boolean> {
  const present = await file.getFile()
  if (present.size !== content.size) return false
  const [old, now] = await Promise.all([present, content].map(digest))
  return old === now
}

async function digest(content: Blob): Promise<string> {
  const bytes = new Uint8Array(await content.arrayBuffer())
  return new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)).join()
}

/** Removes what was written there. What the user has put beside it stays, and the folder with it. */
async function removeCopy(root: Folder, name: string): Promise<void> {
  const folder = await there(root.getDirectoryHandle(name))
  if (!folder || !(await isOurs(folder, name))) return
  await gone(folder.removeEntry('artifacts', { recursive: true }))
  for (const ending of ['csv', 'md', 'json']) await gone(folder.removeEntry(`${name}.${ending}`))
  await gone(folder.removeEntry(notFinished))
  await root.removeEntry(name).catch((error: DOMException) => {
    if (error.name !== 'InvalidModificationError' && error.name !== 'NotFoundError') throw error
  })
}

const isMissing = (error: unknown) => (error as DOMException).name === 'NotFoundError'

async function there<T>(looking: Promise<T>): Promise<T | null> {
  try {
    return await looking
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}

async function gone(removing: Promise<void>): Promise<void> {
  await there(removing)
}
