import { connectorCall, connectorUpload } from '#connectors/ask-service'
import { errLine112, errLine113 } from '#connectors/failure-in-words'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { inLine } from '#rules/in-line'
import { listOf, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import {
  type Copy,
  changePlace,
  type FileToWrite,
  type Keeper,
  type Kept,
  type Place,
  selfChatPlace160,
} from '#settings/chat-copies/place'

export const SELFCHAT_ROOT160 = 'Vexora Self Chat'
const dropboxRoot = `/${SELFCHAT_ROOT160}`
const folderType = 'application/vnd.google-apps.folder'

/** What a service has answered, or why it did nothing as a sentence. */
export type Called = { ok: true; result: unknown } | { ok: false; error: string; isGone: boolean }

export async function selfChatDriveCall160(op: string, params: Record<string, unknown>): Promise<Called> {
  const answer = await connectorCall('gdrive', op, params)
  return read(answer, errLine112(answer) || 'Drive could not be reached.')
}

export async function selfChatDropboxCall160(op: string, params: Record<string, unknown>): Promise<Called> {
  const answer = await connectorCall('dropbox', op, params)
  return read(answer, errLine113(answer) || 'Dropbox could not be reached.')
}

function read(answer: unknown, error: string): Called {
  const { ok, result = answer, error: code } = recordOf(answer)
  return ok === true ? { ok, result } : { ok: false, error, isGone: code === 'not_found' }
}

/** Ends the writing of one copy. */
class Failure extends Error {
  constructor(
    readonly line: string,
    readonly isGone = false,
  ) {
    super(line)
  }
}

async function must(calling: Promise<Called>): Promise<unknown> {
  const called = await calling
  if (called.ok) return called.result
  throw new Failure(called.error, called.isGone)
}

async function kept(writing: () => Promise<Omit<Kept, 'error'>>): Promise<Kept> {
  try {
    return { error: '', ...(await writing()) }
  } catch (error) {
    if (!(error instanceof Failure)) throw error
    return { error: error.line, artifacts: 0 }
  }
}

/** Two chats that are copied side by side would make it twice. */
const rootInLine = inLine()

/** Anybody can share a folder with the user, under any name, and would read along in it. */
const isOfOthers = (found: Called) => found.ok && recordOf(found.result).ownedByMe === false

/** The folder on the user's Drive that holds all copies. It is found again after the place was changed. */
export function selfChatDriveRoot160(place: Place): Promise<Called> {
  return rootInLine(async () => {
    const known = selfChatPlace160().driveFolderId ?? place.driveFolderId
    if (known && !isOfOthers(await selfChatDriveCall160('getFile', { id: known }))) return { ok: true, result: known }
    const q = `name = '${SELFCHAT_ROOT160}' and mimeType = '${folderType}' and 'me' in owners and trashed = false`
    const found = await selfChatDriveCall160('searchFiles', { q })
    const files = found.ok ? listOf(recordOf(found.result).files ?? found.result) : []
    let id = idOf(files[0])
    if (!id) {
      const made = await selfChatDriveCall160('createFolder', { name: SELFCHAT_ROOT160 })
      if (!made.ok) return made
      id = idOf(made.result)
    }
    if (!id) return { ok: false, error: 'Drive did not return a folder.', isGone: false }
    if (selfChatPlace160().backend === 'gdrive') changePlace(() => ({ driveFolderId: id }))
    return { ok: true, result: id }
  })
}

const idOf = (made: unknown) => String(recordOf(made).id ?? '')

type Mirror = NonNullable<Chat['selfChat160']>

/** Texts alone: what goes there travels as text. */
export const onDrive: Keeper = {
  write: (chat, [name = 'chat'], copyOf) =>
    kept(async () => {
      const copy = copyOf(name)
      try {
        return await writeOnDrive(chat, name, copy)
      } catch (error) {
        if (!(error instanceof Failure && error.isGone)) throw error
        // The user has removed the folder, or the one around it.
        changePlace(() => ({ driveFolderId: undefined }))
        chat.selfChat160 = { backend: 'gdrive', folderName: name }
        return writeOnDrive(chat, name, copy)
      }
    }),
  async remove({ selfChat160 }) {
    if (!selfChat160?.driveFolderId) return
    const gone = await selfChatDriveCall160('trashFile', { id: selfChat160.driveFolderId })
    if (!gone.ok && !gone.isGone) throw new Error(gone.error)
  },
}

async function writeOnDrive(chat: Chat, name: string, { files, artifacts }: Copy): Promise<Omit<Kept, 'error'>> {
  const root = await must(selfChatDriveRoot160(selfChatPlace160()))
  chat.selfChat160 = { ...chat.selfChat160, backend: 'gdrive', folderName: name }
  const mirror = chat.selfChat160
  if (mirror.driveFolderId) await takeFromOthers(mirror.driveFolderId, root)
  const folderIn = async (parent: unknown, name: string) => {
    const id = idOf(await must(selfChatDriveCall160('createFolder', { name, parents: [parent] })))
    if (!id) throw new Failure('Drive did not return a folder.')
    return id
  }
  mirror.driveFolderId ??= await folderIn(root, name)
  save(chat)
  for (const file of files) await putOnDrive(mirror, mirror.driveFolderId, file)
  const texts = artifacts.filter(selfChatIsTextArtifact160)
  if (texts.length > 0) mirror.artifactsFolderId ??= await folderIn(mirror.driveFolderId, 'artifacts')
  // One list of ids holds the files of both folders, and what the user was given may be named like the copy itself.
  const own = new Set(files.map(({ name }) => name))
  for (const file of texts) {
    const key = own.has(file.name) ? `artifacts/${file.name}` : file.name
    await putOnDrive(mirror, mirror.artifactsFolderId!, file, key)
  }
  save(chat)
  return { artifacts: texts.length, skipped: artifacts.length - texts.length }
}

/** A copy that was put into a folder of somebody else's is taken from there, and made anew. */
async function takeFromOthers(id: string, root: unknown): Promise<void> {
  const [parent] = listOf(recordOf(await must(selfChatDriveCall160('getFile', { id }))).parents)
  if (!parent || parent === root || !isOfOthers(await selfChatDriveCall160('getFile', { id: parent }))) return
  await must(selfChatDriveCall160('trashFile', { id }))
  throw new Failure('Drive did not return a folder.', true)
}

const types: Readonly<Record<string, string>> = { json: 'application/json', md: 'text/markdown', csv: 'text/csv' }

function typeOf({ name, content }: FileToWrite): string {
  if (typeof content !== 'string') return content.type || 'application/octet-stream'
  return types[name.split('.').at(-1)!.toLowerCase()] ?? 'text/plain'
}

async function putOnDrive(mirror: Mirror, folder: string, file: FileToWrite, key = file.name): Promise<void> {
  const content = typeof file.content === 'string' ? file.content : await file.content.text()
  const mimeType = typeOf(file)
  mirror.files ??= {}
  const known = mirror.files[key]
  if (known) {
    const replaced = await selfChatDriveCall160('replaceFile', { id: known, content, mimeType })
    if (replaced.ok) return
    if (!replaced.isGone) throw new Failure(replaced.error)
    delete mirror.files[key]
  }
  const made = await must(selfChatDriveCall160('uploadFile', { name: file.name, mimeType, content, parents: [folder] }))
  if (idOf(made)) mirror.files[key] = idOf(made)
}

const textNames = /\.(?:md|txt|json|csv|js|ts|py|html?|css|xml|ya?ml|sql|sh)$/i

export function selfChatIsTextArtifact160({ name, content }: FileToWrite): boolean {
  return typeof content === 'string' || content.type.startsWith('text/') || textNames.test(name)
}

export const onDropbox: Keeper = {
  write: (chat, names, copyOf) =>
    kept(async () => {
      const root = selfChatPlace160().dropboxPath ?? dropboxRoot
      const { backend, folderName = '' } = chat.selfChat160 ?? {}
      const isKnown = backend === 'dropbox' && names.includes(folderName)
      const name = isKnown ? folderName : await freeOnDropbox(root, names)
      const { files, artifacts } = copyOf(name)
      const folder = `${root}/${name}`
      chat.selfChat160 = { ...chat.selfChat160, backend: 'dropbox', folderName: name }
      save(chat)
      for (const file of files) {
        const failure = await putOnDropbox(folder, file)
        if (failure) throw new Failure(failure)
      }
      let written = 0
      for (const file of artifacts) if (!(await putOnDropbox(`${folder}/artifacts`, file))) written += 1
      return { artifacts: written }
    }),
  async remove({ selfChat160 }) {
    const path = `${selfChatPlace160().dropboxPath ?? dropboxRoot}/${selfChat160!.folderName}`
    const gone = await selfChatDropboxCall160('deleteFile', { path })
    if (!gone.ok && !gone.isGone) throw new Error(gone.error)
  },
}

/** Another device may have a chat that began with the same words, and its copy there would be written over. */
async function freeOnDropbox(root: string, names: readonly string[]): Promise<string> {
  for (const name of names) {
    const found = await selfChatDropboxCall160('getFile', { path: `${root}/${name}` })
    if (found.ok) continue
    if (found.isGone) return name
    throw new Failure(found.error)
  }
  throw new Failure('Could not save.')
}

/** Why it failed, if it did. Folders come with the first file in them, and a file takes the place of the one before. */
async function putOnDropbox(folder: string, file: FileToWrite): Promise<string> {
  const type = typeOf(file)
  const sent = new File([file.content], cut(file.name, 150), { type })
  const answer = await connectorUpload(
    'dropbox',
    'uploadFile',
    { path: `${folder}/${file.name}`, mimeType: type },
    sent,
  )
  return answer?.ok ? '' : errLine113(answer) || 'Dropbox could not be reached.'
}

/** The folder for the copies, which may be there already. One that is shared may be somebody else's. */
export async function selfChatDropboxRoot(): Promise<Called> {
  for (const path of [dropboxRoot, `${dropboxRoot} 2`]) {
    const made = await selfChatDropboxCall160('createFolder', { path })
    if (!made.ok) return made
    if (!recordOf(recordOf(made.result).sharing_info).shared_folder_id) return { ok: true, result: path }
  }
  return { ok: false, error: 'Could not save.', isGone: false }
}
