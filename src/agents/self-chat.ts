import { chatExport129, chatMarkdown159, chatToCsv160, forSpreadsheets } from '#agents/export'
import { type Copy, type FileToWrite, folderOf, removeCopy, writeCopy } from '#agents/self-chat-folder'
import {
  changePlace,
  type Folder,
  type Place,
  selfChatGetLocalHandle160,
  selfChatPlace160,
} from '#agents/self-chat-place'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { blobRegistry, fileFrom } from '#files/blobs'
import { notify20 } from '#kit/notices'
import { paintScreen } from '#kit/screen'
import { folderTitle, refusedInNames } from '#rules/file-titles'
import { inLines } from '#rules/in-line'
import { cut, safely } from '#rules/text'

const inLineOf = inLines()
/** Something was said in them since their latest write began. */
const changed = new Set<string>()

/** Writes the chat's copy anew, once the page has nothing else to do. It never fails: how it went stands in the place. */
export function writeSelfChat160(chat?: Chat | null): Promise<void> {
  const { on, backend } = selfChatPlace160()
  if (!chat || chat.ephemeral || chat.messages.length === 0 || !on || backend !== 'local') return Promise.resolve()
  changed.add(chat.id)
  // Kept until it is written, so that a page that is closed meanwhile leaves no old copy behind for good.
  changePlace(({ unfinished }) => ({ unfinished: [chat.id, ...unfinished.filter((id) => id !== chat.id)] }))
  return catchUp()
}

let running: Promise<void> | undefined

/** Writes all copies that aren't whole. */
export function catchUp(): Promise<void> {
  const alone = () => (navigator.locks ? navigator.locks.request('vexora-self-chat', writeAll) : writeAll())
  running ??= guard('Copying chats into a folder', alone, undefined).finally(() => {
    running = undefined
  })
  return running
}

async function writeAll(): Promise<void> {
  const tried = new Set<string>()
  for (;;) {
    const place = selfChatPlace160()
    const id = place.unfinished.find((id) => changed.has(id) || !tried.has(id))
    if (!id || !place.on) return
    tried.add(id)
    changed.delete(id)
    await idle()
    const { error, artifacts, isOver } = await inLineOf(id, () => writeOne(id))
    note(place, id, error, artifacts)
    if (isOver) return
  }
}

const idle = () =>
  new Promise<unknown>((done) => {
    if ('requestIdleCallback' in window) requestIdleCallback(done, { timeout: 2000 })
    else setTimeout(done, 50)
  })

interface Written {
  error: string
  artifacts: number
  /** Another chat would fare no better. */
  isOver?: boolean
}

/** By the names that browsers give their errors. They are about the folder, whichever chat is written. */
const reasons: Record<string, string> = {
  NotFoundError: "The chosen folder isn't there any more.",
  QuotaExceededError: 'There is no room left in the chosen folder.',
  NotAllowedError: 'Folder permission needed.',
}

async function writeOne(id: string): Promise<Written> {
  const chat = await wholeChat(id)
  // Deleted meanwhile.
  if (!chat?.messages.length) return { error: '', artifacts: 0 }
  const root = await openFolder()
  if (typeof root === 'string') return { error: root, artifacts: 0, isOver: true }
  try {
    const { name, folder } = await ownFolder(root, chat)
    if (chat.selfChat160?.folderName !== name || chat.selfChat160.backend !== 'local') {
      chat.selfChat160 = { backend: 'local', folderName: name }
      save(chat)
    }
    const copy = copyOf(chat, name)
    await writeCopy(folder, copy)
    return { error: '', artifacts: copy.artifacts.length }
  } catch (error) {
    const reason = reasons[(error as Error).name]
    return { error: reason ?? 'Could not save.', artifacts: 0, isOver: reason !== undefined }
  }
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

/** A failure is told once, until it has worked again. What was written to a former place says nothing of the new one. */
function note(writtenTo: Place, id: string, error: string, artifacts: number): void {
  const now = selfChatPlace160()
  if (!now.on || now.chosenAt !== writtenTo.chosenAt) return
  if (error && !now.isTold) notify20('fail', `${error} Your chats aren't being copied — see Settings → Self Chat.`)
  changePlace(({ unfinished }) => ({
    lastWrite: { at: Date.now(), ok: !error, error, artifacts },
    isTold: Boolean(error),
    unfinished: error || changed.has(id) ? unfinished : unfinished.filter((one) => one !== id),
  }))
  paintScreen('selfChat160')
}

/** A chat keeps the name that its folder has got first, whatever is said later. */
async function ownFolder(root: Folder, chat: Chat): Promise<{ name: string; folder: Folder }> {
  const kept = chat.selfChat160?.folderName
  const wanted = kept ?? selfChatFolderName160(chat)
  const unique = `${cut(wanted, 50).trim()} (${chat.id.slice(-6)})`
  const others = new Set(
    Object.values(state.chats).flatMap(({ id, selfChat160 }) =>
      id === chat.id ? [] : (selfChat160?.folderName?.toLowerCase() ?? []),
    ),
  )
  for (const name of [wanted, unique, ...Array.from({ length: 8 }, (_, place) => `${unique} ${place + 2}`)]) {
    const folder = others.has(name.toLowerCase()) ? 'taken' : await folderOf(root, name, name === kept)
    if (folder !== 'taken') return { name, folder }
  }
  throw new Error('All names are taken.')
}

export function selfChatFolderName160(chat: Chat): string {
  return folderTitle(selfChatFirstText160(chat) || chat.title || '')
}

function selfChatFirstText160({ messages }: Chat): string {
  const isSaid = ({ role, content, hidden71 }: Message) => role === 'user' && Boolean(content?.trim()) && !hidden71
  return messages.find(isSaid)?.content ?? ''
}

function copyOf(chat: Chat, name: string): Copy {
  return {
    files: [
      { name: `${name}.json`, content: JSON.stringify(chatExport129(chat, false), null, 2) },
      { name: `${name}.md`, content: chatMarkdown159(chat) },
      { name: `${name}.csv`, content: forSpreadsheets(chatToCsv160(chat)) },
    ],
    artifacts: selfChatArtifactList160(chat),
  }
}

/** The pictures that were sent, and the files that were made. The latter can be had until the page is closed. */
export function selfChatArtifactList160({ messages }: Chat): FileToWrite[] {
  const taken = new Set<string>()
  // Also those that are gone have their names, or a later file would take the place of an earlier one.
  return messages.flatMap(artifactsOf).flatMap(({ name, content }) => {
    const free = freeName(name, taken)
    return content === null ? [] : { name: free, content }
  })
}

interface Artifact {
  name: string
  content: Blob | string | null
}

function artifactsOf(message: Message): Artifact[] {
  const { files = [], textArtifact159: text } = message
  const sent = files.flatMap(({ name, type, dataUrl }): Artifact[] => {
    if (!dataUrl?.startsWith('data:')) return []
    return [{ name: name || 'image', content: safely(() => fileFrom(dataUrl, name, type), null) }]
  })
  const made = [
    [message.fileName, message.fileBlobUrl],
    [message.pdfName, message.pdfBlobUrl],
    [message.zipName, message.zipBlobUrl],
  ].flatMap(([name, address]): Artifact[] => {
    const asText = text?.name === name ? text?.text : undefined
    return name ? [{ name, content: blobRegistry.get(address ?? '') ?? asText ?? null }] : []
  })
  return [...sent, ...made]
}

/** "image.png", then "image 2.png", whatever the case of its letters. */
function freeName(wanted: string, taken: Set<string>): string {
  const safe = wanted
    .replace(/\p{Cc}/gu, '')
    .replace(refusedInNames, '-')
    .trim()
  const name = /^\.*$/.test(safe) ? 'file' : cut(safe, 150)
  const [, stem = name, ending = ''] = /^(.+)(\.[^.]*)$/.exec(name) ?? []
  let free = name
  for (let number = 2; taken.has(free.toLowerCase()); number += 1) free = `${stem} ${number}${ending}`
  taken.add(free.toLowerCase())
  return free
}

/** Called before the chat itself is deleted, which stays when this fails. */
export async function deleteSelfChat160(chat: Chat): Promise<{ ok: boolean; error?: string }> {
  const { backend, folderName } = chat.selfChat160 ?? {}
  if (backend !== 'local' || !folderName) return { ok: true }
  const refused = { ok: false, error: "Couldn't delete it from your folder just now — nothing was deleted." } as const
  return inLineOf(chat.id, async () => {
    try {
      const root = await selfChatGetLocalHandle160()
      if (root && !(await mayWrite(root))) return refused
      if (root) await removeCopy(root, folderName)
      changePlace(({ unfinished }) => ({ unfinished: unfinished.filter((id) => id !== chat.id) }))
      return { ok: true }
    } catch {
      return refused
    }
  })
}
