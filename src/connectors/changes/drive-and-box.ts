/*
 * Describes the changes that can be made to files in Drive and Box, and fills in what an order
 * leaves open before it is sent. The preparing steps rewrite `write.values` and `write.files` in
 * place: first the contents of an upload are settled, then the folder or file that a name means is
 * looked up and replaced by its id. A step that returns undefined lets the next one run, while a
 * sentence goes back in place of the change. The texts and targets read the same values, so they
 * show the names that were found.
 */
import { connectorUpload } from '#connectors/ask-service'
import { earlierFile } from '#connectors/changes/earlier-file-meant'
import type { Changes, Write } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { meantInDrive, ownMeant, type Shared, tellsOwner } from '#connectors/changes/shared-thing-meant'
import { thingsNamed, whichOne } from '#connectors/changes/thing-meant'
import { fileForDrive } from '#connectors/file-for-drive'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** A name or link will do: the server knows the file by it, if there is just one. */
const fileOf = ({ values }: Write) => textOf(values.id ?? values.fileId)

/**
 * After findFolder has run, `folder` holds the name of the folder found, not the words that asked
 * for it.
 */
const placeOf = ({ values }: Write) => (values.folder ? `Drive · folder ${values.folder}` : 'Drive')

/**
 * takeFile has to come first: it settles both `values.content` and `write.files`, from which
 * everything below decides.
 */
async function prepareUpload(write: Write): Promise<string | null | undefined> {
  const unclear = await takeFile(write)
  if (unclear !== undefined) return unclear
  const { values } = write
  const attached = attachedTo(write)
  const text = textOf(values.content)
  // Words win over a file: with both there, the text is uploaded and the file is not converted.
  if (attached && !text) {
    const sent = await fileForDrive(attached)
    if (!sent) return 'That file is over the 10 MB cap for a Drive upload — send a smaller one.'
    // A type named in the order outranks that of the file, so it is put back after the spread.
    Object.assign(values, { ...sent, mimeType: values.mimeType || sent.mimeType })
  }
  // This is checked after the conversion, which may have filled `content` from the file.
  if (!values.content) return noContents
  // An existing name stays. Otherwise the file's own name comes first, then the title, then
  // "upload.txt".
  values.name ||= attached?.name ?? (textOf(values.title) || 'upload.txt')
  return undefined
}

const noContents = 'What should the file contain? Paste the text, or attach the file.'

/**
 * Entries without a file of their own are passed over, so this is the first real file, or
 * undefined.
 */
const attachedTo = ({ files }: Write) => files.flatMap(({ file }) => file ?? [])[0]

/** What is to be uploaded: words of the order, what came with it, or a file of the chat that it means. */
async function takeFile(write: Write): Promise<string | null | undefined> {
  const { chat, values, said } = write
  const content = textOf(values.content ?? values.text ?? values.body)
  values.content = content
  // A file that came with this order ends the search, so none from earlier in the chat can replace
  // it.
  if (attachedTo(write)) return undefined
  const name = textOf(values.name)
  const file = await earlierFile(chat, said, { name, content })
  // Undefined means that no earlier file is meant and the words stand. Null or a question goes
  // back to the caller as it is.
  if (!file || typeof file === 'string') return file
  // The words have to go, or they would be uploaded in place of the file: both prepareUpload and
  // the sending to Box prefer `content`.
  values.content = ''
  // A name with an ending is kept, as "notes.md" is. "report" has none and gives way to the name
  // of the file.
  if (!/\.\w+$/.test(name)) values.name = file.name
  write.files = [{ name: file.name, type: file.type, size: file.size, file }]
  return undefined
}

/** People name a folder, and Drive has to know which one. */
async function findFolder(write: Write): Promise<string | null | undefined> {
  const { values } = write
  const name = textOf(values.parents ?? values.parent ?? values.folder).trim()
  // Up to here it may be a name, which must not be sent as an id. It is set again below, once the
  // folder is known.
  delete values.parents
  if (!name) return undefined
  const folder = await meantInDrive(write, name, 'folder')
  if (!folder || typeof folder === 'string') return folder
  Object.assign(values, { folder: folder.name || name, parents: [folder.id], belongsTo: folder.owner })
  return undefined
}

const named = { kind: 'match', op: 'getFile', field: 'name', value: 'name' } as const

export const gdrive: Changes = {
  rows: {
    uploadFile: {
      name: 'Upload a file to Drive',
      needs: ['name'],
      proof: named,
      done: ({ values }) => `Done — uploaded "${values.name}" to Drive.`,
    },
    copyFile: {
      name: 'Copy a file',
      proof: named,
      done: ({ values }) => `Done — copied to "${values.name}" in Drive.`,
    },
    renameFile: {
      name: 'Rename a file',
      proof: named,
      done: ({ values }) => `Done — renamed to "${values.name}".`,
    },
  },
  // Contents come before the folder, so a question about them is asked without a search in Drive.
  // A renamed file stays where it is and needs no folder.
  prepare: async (write) =>
    (write.op === 'uploadFile' ? await prepareUpload(write) : undefined) ??
    (write.op === 'renameFile' ? undefined : findFolder(write)),
  // An upload has no file in Drive yet to point to, so its place is shown instead.
  target: (write) => (write.op === 'uploadFile' ? placeOf(write) : fileOf(write)),
  aside: tellsOwner,
  unsaid: ({ values }) => ['mimeType', 'encoding', 'parents', ...(values.encoding ? ['content'] : [])],
  // A copy is found by the new id in the answer. Without one there, the id from the order is used.
  place: ({ answer, values }) => ({ id: answer.id ?? values.id }),
  linkTo: ({ answer }) => textOf(answer.webViewLink),
}

/** What Box lists, with the folders among the files. */
const inBox = (result: unknown): (Shared & { kind: string })[] =>
  listOf(recordOf(result).files)
    .map(recordOf)
    .map(({ id, name, mimeType, owner }) => ({
      ...{ id: textOf(id), name: textOf(name), kind: textOf(mimeType), owner: textOf(owner) },
    }))

/** The one of them that a name means. */
async function meantInBox(write: Write, what: string, name: string, all: readonly Shared[]) {
  const { words } = write
  // An empty owner counts as the user's own. Both groups are matched separately and joined with
  // the user's things in front.
  const own = all.filter(({ owner }) => !owner)
  const others = all.filter(({ owner }) => owner)
  const found = await ownMeant(write, name, [...thingsNamed(own, name), ...thingsNamed(others, name)])
  if (!found || typeof found === 'string') return found
  if (found.length === 0) return words('write.none', { what, name })
  return found.length > 1 ? whichOne(words, what, name, found) : found[0]!
}

/**
 * Works like findFolder, but matches the name against a single listing that is asked for without
 * parameters. A folder missing from that listing is not found by its name.
 */
async function findBoxFolder(write: Write): Promise<string | null | undefined> {
  const { values, read, words } = write
  const name = textOf(values.parentId ?? values.folder ?? values.parent).trim()
  delete values.parentId
  if (!name) return undefined
  const { ok, result, error, detail } = await read('listFolder')
  if (!ok) return failureIn(words, error, detail)
  const folders = inBox(result).filter(({ kind }) => kind.startsWith('folder'))
  const folder = await meantInBox(write, 'folder', name, folders)
  if (!folder || typeof folder === 'string') return folder
  Object.assign(values, { parentId: folder.id, folder: folder.name, belongsTo: folder.owner })
  return undefined
}

/** "987", or a link to the file with a shared folder before it. */
const boxLink = /^(?:https?:\/\/)?(?:[\w-]+\.)*box\.com\/(?:s\/\w+\/)?file\/(\d+)/i

/** By its name, its link or its id. */
async function findBoxFile(write: Write): Promise<string | null | undefined> {
  const { values, read, words } = write
  const named = textOf(values.fileId).trim()
  // "box.com/s/abc/file/987" gives "987" by the pattern. A bare "987" doesn't match it and comes
  // in by the default, and "plan.txt" leaves `linked` empty, so it is searched for.
  const [, linked = /^\d+$/.test(named) ? named : ''] = boxLink.exec(named) ?? []
  if (!named) return undefined
  const { ok, result, error, detail } = linked
    ? await read('getFile', { fileId: linked })
    : await read('searchFiles', { query: named })
  if (!ok) return failureIn(words, error, detail)
  // An id leads to one file, which is wrapped as a list so that inBox can read it too. Search
  // results may hold several, so these go through the choice by name.
  const file = linked ? inBox({ files: [result] })[0]! : await meantInBox(write, 'file', named, inBox(result))
  if (!file || typeof file === 'string') return file
  // `fileId` now holds the id instead of a name or link, and `called` keeps the name for the
  // target.
  Object.assign(values, { fileId: file.id, called: file.name, belongsTo: file.owner })
  return undefined
}

export const box: Changes = {
  rows: {
    createComment: {
      name: 'Comment on a file',
      proof: { kind: 'hasField', field: 'id' },
      done: () => 'Done — comment added to the Box file.',
    },
    createFolder: {
      name: 'Create a folder',
      proof: { kind: 'hasField', field: 'id' },
      done: ({ values }) => `Done — folder "${values.name}" created in Box.`,
    },
    uploadFile: {
      name: 'Upload a file',
      needs: ['name'],
      corrects: 'content',
      proof: { kind: 'hasField', field: 'id' },
      // Text becomes a new file here, while an attached one goes out as it is, with its own type.
      // The `!` rests on prepare, which turns back an upload that has neither.
      send(write) {
        const { name, content, parentId, mimeType } = write.values
        const type = textOf(mimeType) || 'text/plain'
        const file = content ? new File([textOf(content)], textOf(name), { type }) : attachedTo(write)!
        return connectorUpload('box', 'uploadFile', { name, ...(parentId ? { parentId } : {}) }, file)
      },
      done: ({ values }) => `Done — uploaded "${values.name}" to Box.`,
    },
  },
  // Unlike for Drive, an attached file isn't converted into `content`, since `send` hands over the
  // file itself.
  async prepare(write) {
    const { values, op } = write
    if (op === 'uploadFile') {
      const unclear = await takeFile(write)
      if (unclear !== undefined) return unclear
      const attached = attachedTo(write)
      if (!values.content && !attached) return noContents
      values.name ||= attached?.name ?? (textOf(values.title) || 'upload.txt')
    }
    return op === 'createComment' ? findBoxFile(write) : findBoxFolder(write)
  },
  target: ({ values }) => ['Box', values.folder, values.called].filter(Boolean).join(' · '),
  aside: tellsOwner,
  unsaid: () => ['parentId', 'fileId'],
  place: ({ answer }) => ({ fileId: answer.id }),
  linkTo: ({ answer }) => textOf(answer.webViewLink),
}
