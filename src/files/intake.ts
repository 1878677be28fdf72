import { focusComposer } from '#chats/composer'
import { failureLog, isStop } from '#core/guard'
import { repaint } from '#core/shows'
import { chatFileCount160, safeAttachmentName76 } from '#files/attaching'
import { type Attachment, attachedFiles, type Found, reading } from '#files/attachment'
import { storeAttachmentText20 } from '#files/keep-text'
import { kindOf, limitFor, withType } from '#files/kinds'
import { readAs } from '#files/readers/read-as'
import { unreadRecording } from '#files/unread-recordings'
import { promptSheet176 } from '#kit/dialogs'
import { shouldQueue } from '#relay/connection'
import { collisionName } from '#rules/safety/paths'

const mostInChat = 3
/** What reads it has not been loaded yet. */
const needsConnection = 'could not be read without a connection — attach it again when it’s back'

interface Given {
  maxFiles?: number
  /** What is in them, of files that were made here. */
  known?: Found
}

/** Every file that the user gives comes in here: picked, dropped, pasted, photographed or shared. It never fails. */
export async function handleFiles(list: Iterable<File>, { maxFiles = 0, known }: Given = {}): Promise<void> {
  const files = [...list]
  const taken = maxFiles > 0 ? files.slice(0, maxFiles) : files
  // All at once: whoever sends while the first is being read sends the others too.
  const items = taken.map(add)
  if (files.length > taken.length) attachedFiles.push(overflow(files.length, taken.length))
  show()
  focusComposer()
  for (const item of items) {
    if (item.status === 'loading' && !item.removed20) await read(item, known)
    show()
  }
}

function add(given: File): Attachment {
  const file = withType(given)
  const name = collisionName(
    safeAttachmentName76({ name: given.webkitRelativePath || file.name, type: file.type }),
    attachedFiles.map((one) => one.name),
  )
  const item: Attachment = { name, size: file.size, type: file.type || 'application/octet-stream', file }
  const error = refusal(file)
  attachedFiles.push(
    Object.assign(item, error ? { status: 'error', error } : { status: 'loading', stage: stageOf(item) }),
  )
  return item
}

function refusal(file: File): string {
  const { bytes, label, isVideo } = limitFor(file)
  const advice = isVideo ? 'Please use a shorter clip.' : 'Please use a smaller file.'
  if (file.size > bytes) return `${file.name} is larger than ${label}. ${advice}`
  return chatFileCount160() >= mostInChat ? `Please attach at most ${mostInChat} files.` : ''
}

function stageOf({ name, type = '' }: Attachment): string {
  if (type.startsWith('video/')) return 'Extracting frames…'
  if (/\.zip$/i.test(name)) return 'Unzipping…'
  return /\.pdf$/i.test(name) || type === 'application/pdf' ? 'Extracting text…' : 'Reading…'
}

function overflow(total: number, most: number): Attachment {
  const left = total - most
  const error = `This folder holds ${total} files — the first ${most} were attached and the other ${left} were left out. Send the rest in a second folder, or as a ZIP.`
  return { name: `Folder (${left} more files)`, size: 0, type: '', status: 'error', error }
}

/** Goes on with recordings that were being written down when the page ended. */
export async function readLeft(items: readonly Attachment[]): Promise<void> {
  for (const item of items) {
    const file = item.type?.startsWith('audio/') ? await unreadRecording(item) : null
    if (!file) continue
    Object.assign(item, { file, status: 'loading', stage: stageOf(item) })
    void read(item)
  }
}

async function read(item: Attachment, known?: Found): Promise<void> {
  const stopping = new AbortController()
  const { signal } = stopping
  reading.set(item, stopping)
  const tell = (stage: string) => {
    if (item.status !== 'loading') return
    item.stage = stage
    show()
  }
  let found: Found
  try {
    const file = item.file!
    const askPassword = (wasWrong: boolean) => passwordOf(item, wasWrong)
    found = known ?? (await readAs(await kindOf(file), { file, name: item.name, signal, tell, askPassword }))
  } catch (error) {
    if (!isStop(error)) failureLog.report(`Reading a file of type "${item.type}"`, error)
    found = { status: 'error', error: shouldQueue() ? needsConnection : 'could not be read' }
  }
  reading.delete(item)
  // The turn may have gone on without it meanwhile, and told the user so.
  if (item.removed20 || item.status !== 'loading') return
  const { status = 'ready', ...rest } = found
  Object.assign(item, rest)
  await storeAttachmentText20(item)
  if (item.status === 'loading') item.status = status
}

/** It goes to the reader alone: no chat and no model ever holds it. */
function passwordOf({ name, removed20 }: Attachment, wasWrong: boolean): Promise<string | null> {
  if (removed20) return Promise.resolve(null)
  return promptSheet176(`${name} is locked`, {
    label: wasWrong ? 'That password does not open it.' : 'It is read with its password, which stays on this device.',
    placeholder: 'Password',
    confirmLabel: 'Open',
    isSecret: true,
  })
}

function show(): void {
  repaint()
}
