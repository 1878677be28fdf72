import { focusComposer } from '#chats/writing/composer'
import { onFirstCall } from '#core/late'
import { repaint } from '#core/shows'
import { chatFileCount160, safeAttachmentName76 } from '#files/attaching'
import { type Attachment, attachedFiles, type Found } from '#files/attachment'
import { limitFor, withType } from '#files/kinds'
import { onceConnected } from '#files/once-connected'
import { couldNotRead } from '#files/read-errors'
import { keepRecording } from '#files/unread-files'
import { nameSaid } from '#rules/language/literal'
import { collisionName } from '#rules/safety/paths'

const mostInChat = 3
/** Only what reads the files is loaded for them: a message that is sent meanwhile already takes them along. */
const { read } = onFirstCall(() => import('#files/read-files'), 'read')

interface Given {
  maxFiles?: number
  /** What is in them, of files that were made here. */
  known?: Found
  /** Of files that a reload has brought back, the names of their stored texts. */
  stored?: ReadonlyMap<File, string>
}

/** Every file that the user gives comes in here: picked, dropped, pasted, photographed or shared. It never fails. */
export async function handleFiles(files: File[], { maxFiles = 0, known, stored }: Given = {}): Promise<void> {
  const taken = maxFiles > 0 ? files.slice(0, maxFiles) : files
  // All at once: whoever sends while the first is being read sends the others too.
  const items = taken.map((file) => add(file, stored?.get(file)))
  if (!known) for (const item of items) if (item.status === 'loading') void keepRecording(item, item.file!)
  if (files.length > taken.length) attachedFiles.push(overflow(files.length, taken.length))
  show()
  focusComposer()
  for (const item of items) {
    if (item.status === 'loading')
      await onceConnected(item, () => read(item, known)).catch(() => Object.assign(item, couldNotRead))
    show()
  }
}

function add(given: File, storedBefore?: string): Attachment {
  const file = withType(given)
  const name = collisionName(
    safeAttachmentName76({ name: given.webkitRelativePath || file.name, type: file.type }),
    attachedFiles.map((one) => one.name),
  )
  const item: Attachment = {
    name,
    size: file.size,
    type: file.type || 'application/octet-stream',
    file,
    ...(storedBefore && { storedBefore }),
  }
  const error = refusal(file)
  attachedFiles.push(
    Object.assign(
      item,
      error ? { status: 'error', error, isRefused: true } : { status: 'loading', stage: stageOf(item) },
    ),
  )
  return item
}

function refusal(file: File): string {
  const { bytes, label, isVideo } = limitFor(file)
  const advice = isVideo ? 'Please use a shorter clip.' : 'Please use a smaller file.'
  if (file.size > bytes) return `${nameSaid(file.name)} is larger than ${label}. ${advice}`
  if (chatFileCount160() < mostInChat) return ''
  const isOfChat = attachedFiles.filter(({ status }) => status !== 'error').length < mostInChat
  return `Please attach at most ${mostInChat} files.${isOfChat ? ' This chat has them already: a new chat takes more.' : ''}`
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

function show(): void {
  repaint()
}
