import { chatExport129, chatMarkdown159, chatToCsv160, forSpreadsheets } from '#chats/sharing/export'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { blobRegistry, fileFrom } from '#files/blobs'
import { notify20 } from '#kit/notices'
import { appNames } from '#rules/app-names'
import { inLines } from '#rules/in-line'
import { folderTitle, refusedInNames } from '#rules/media/file-titles'
import { cut, safely } from '#rules/text'
import { inFolder } from '#settings/chat-copies/into-folder'
import {
  type Backend,
  type Copy,
  changePlace,
  type FileToWrite,
  type Keeper,
  type Kept,
  type Place,
  selfChatPlace160,
} from '#settings/chat-copies/place'

const inLineOf = inLines()
/** Something was said in them since their latest write began. */
const changed = new Set<string>()

/** Writes the chat's copy anew, once the page has nothing else to do. It never fails: how it went stands in the place. */
export function writeSelfChat160(chat?: Chat | null): Promise<void> {
  const { on, backend } = selfChatPlace160()
  if (!chat || isTemporary(chat) || chat.messages.length === 0 || !on || !backend) return Promise.resolve()
  changed.add(chat.id)
  // Kept until it is written, so that a page that is closed meanwhile leaves no old copy behind for good.
  changePlace(({ unfinished }) => ({ unfinished: [chat.id, ...unfinished.filter((id) => id !== chat.id)] }))
  return catchUp()
}

let running: Promise<void> | undefined

/** Writes all copies that aren't whole. */
export function catchUp(): Promise<void> {
  const alone = () => (navigator.locks ? navigator.locks.request('vexora-self-chat', writeAll) : writeAll())
  running ??= guard('Copying chats to their place', alone, undefined).finally(() => {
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
    const kept = await inLineOf(id, () => writeOne(id, place.backend))
    note(place, id, kept)
    if (kept.isOver) return
  }
}

const idle = () =>
  new Promise<unknown>((done) => {
    if ('requestIdleCallback' in window) requestIdleCallback(done, { timeout: 2000 })
    else setTimeout(done, 50)
  })

const keepers: Record<Backend, () => Promise<Keeper>> = {
  local: async () => inFolder,
  gdrive: async () => (await import('#settings/chat-copies/to-drive-or-dropbox')).onDrive,
  dropbox: async () => (await import('#settings/chat-copies/to-drive-or-dropbox')).onDropbox,
}

async function writeOne(id: string, backend: Backend | null): Promise<Kept> {
  const chat = await wholeChat(id)
  // Deleted meanwhile.
  if (!chat?.messages.length || !backend) return { error: '', artifacts: 0 }
  try {
    const keeper = await keepers[backend]()
    return await keeper.write(chat, namesFor(chat), (name) => copyOf(chat, name))
  } catch {
    return { error: 'Could not save.', artifacts: 0 }
  }
}

/** A failure is told once, until it has worked again. What was written to a former place says nothing of the new one. */
function note(writtenTo: Place, id: string, { error, artifacts, skipped = 0 }: Kept): void {
  const now = selfChatPlace160()
  if (!now.on || now.chosenAt !== writtenTo.chosenAt) return
  if (error && !now.isTold)
    notify20('fail', `${error} Your chats aren't being copied — see Settings → Advanced → ${appNames.chatCopies}.`)
  changePlace(({ unfinished }) => ({
    lastWrite: { at: Date.now(), ok: !error, error, artifacts, skipped },
    isTold: Boolean(error),
    unfinished: error || changed.has(id) ? unfinished : unfinished.filter((one) => one !== id),
  }))
  repaint()
}

/** A chat keeps the name that its folder has got first, whatever is said later. No other chat has one of these. */
function namesFor(chat: Chat): string[] {
  const wanted = chat.selfChat160?.folderName ?? selfChatFolderName160(chat)
  const unique = `${cut(wanted, 50).trim()} (${chat.id.slice(-6)})`
  const others = new Set(
    Object.values(state.chats).flatMap(({ id, selfChat160 }) =>
      id === chat.id ? [] : (selfChat160?.folderName?.toLowerCase() ?? []),
    ),
  )
  const names = [wanted, unique, ...Array.from({ length: 8 }, (_, place) => `${unique} ${place + 2}`)]
  return names.filter((name) => !others.has(name.toLowerCase()))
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
    // A chat that came in a file could have a page or a program lie among the user's own papers.
    const isHarmless =
      !message.brought || (picture.test(dataUrl ?? '') && /^[^.]*$|\.(?:png|jpe?g|gif|webp)$/i.test(name))
    if (!dataUrl?.startsWith('data:') || !isHarmless) return []
    return [{ name: name || 'image', content: safely(() => fileFrom(dataUrl, name, type), null) }]
  })
  const made = [
    [message.fileName, message.fileBlobUrl],
    [message.pdfName, message.pdfBlobUrl],
    [message.zipName, message.zipBlobUrl],
  ].flatMap(([name, address]): Artifact[] => {
    const asText = text?.name === name && !message.brought ? text?.text : undefined
    return name ? [{ name, content: blobRegistry.get(address ?? '') ?? asText ?? null }] : []
  })
  return [...sent, ...made]
}

const picture = /^data:image\/(?:png|jpeg|gif|webp)[;,]/i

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
  if (!backend || !folderName) return { ok: true }
  const from = { local: 'your folder', gdrive: 'Drive', dropbox: 'Dropbox' }[backend]
  return inLineOf(chat.id, async () => {
    try {
      await (await keepers[backend]()).remove(chat)
    } catch {
      return { ok: false, error: `Couldn't delete it from ${from} just now — nothing was deleted.` }
    }
    changePlace(({ unfinished }) => ({ unfinished: unfinished.filter((id) => id !== chat.id) }))
    return { ok: true }
  })
}
