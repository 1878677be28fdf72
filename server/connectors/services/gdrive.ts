/*
 * Finds, fetches, creates, copies, replaces and trashes files in Google Drive. Most operations on
 * an existing file go through pathTo, which accepts an id or looks a name up by searching.
 * Downloading and replacing first fetch the file's details with fileAt and check them before any
 * contents move. Answers about files share one set of fields, held in the two parameter objects
 * below.
 */
import type { gdrive as leg } from '#connectors/operations/gdrive'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import {
  bytesIn,
  driveHost,
  driveQuery,
  everywhere,
  foldersIn,
  googleKind,
  idIn,
  inSight,
  mustBeFile,
  quoted,
  shownOfFile,
  uploaded,
} from '../drive'
import { allPages } from '../google'
import { asSignedIn, idNamed } from '../named'
import { type Api, afterChange, at, type Path, Refused, type Service } from '../service'

const one = { fields: shownOfFile, ...everywhere }
/**
 * A field mask leaves out whatever it doesn't name, so without nextPageToken a listing would end
 * after its first page.
 */
const list = { fields: `nextPageToken,files(${shownOfFile})`, includeItemsFromAllDrives: true, ...everywhere }
/** As JSON it still fits into an answer. */
const largest = 18_000_000

/**
 * Google leaves ownedByMe out for files in shared drives. The strict comparison with false keeps
 * those from counting as strange, as does the user's own editing for others.
 */
const isStrange = (file: unknown) => recordOf(file).ownedByMe === false && recordOf(file).modifiedByMe !== true

/** What others have shared comes last: anybody can do that, and name it like something of the user's. */
async function search(api: Api, q: string) {
  const found = await allPages(api, at`/files`, { ...list, q, pageSize: 100 }, 'files', 100)
  // Sorting is stable: own files weigh 0 and strange ones 1, and within each group Google's order
  // stays.
  const files = listOf(found.files).toSorted((one, other) => Number(isStrange(one)) - Number(isStrange(other)))
  return { ...found, files }
}

async function pathTo(api: Api, id: unknown): Promise<Path> {
  const named = async () => {
    const { files } = await search(api, `name = ${quoted(textOf(id))} and trashed = false`)
    return { items: listOf(files).map((file) => ({ ...recordOf(file), summary: recordOf(file).name })) }
  }
  // Fifteen or more letters, digits, underscores or hyphens pass as an id. "Budget plan" has a
  // space and is looked up by its name.
  return at`/files/${await idNamed(idIn(id), /^[\w-]{15,}$/, named)}`
}

const fileAt = async (api: Api, id: unknown) => recordOf(await api.get(await pathTo(api, id), one))

export const gdrive: Service<typeof leg> = {
  base: `https://${driveHost}/drive/v3`,
  headers: asSignedIn,
  ops: {
    searchFiles: (api, { q }) => search(api, driveQuery(q)),
    listFiles: (api, { folderId }) => {
      // Lists direct children only. Without a folder it starts at root, Drive's alias for the top
      // of My Drive.
      const q = `${quoted(idIn(folderId) || 'root')} in parents and trashed = false`
      return allPages(api, at`/files`, { ...list, q, orderBy: 'folder,name_natural', pageSize: 1000 }, 'files')
    },
    getFile: (api, { id }) => fileAt(api, id),
    async downloadFile(api, { id }) {
      const file = await fileAt(api, id)
      mustBeFile(file)
      // Checked before the download, from the details alone. Base64 makes 4 characters of 3 bytes,
      // so 18,000,000 bytes grow to 24,000,000.
      if (Number(file.size) > largest) {
        const detail = `Files of up to ${largest / 1_000_000} MB can be fetched here. Open this one in Drive: ${file.webViewLink}`
        throw new Refused('request_too_large', { detail })
      }
      // With alt=media Drive sends the contents instead of the details. The id comes from the
      // fetched file, since the given one may be a name.
      const { bytes } = await api.send(at`/files/${file.id}`, { query: { alt: 'media', ...everywhere } })
      return { name: file.name, mime: file.mimeType, bytes: bytes.length, base64: bytes.toString('base64') }
    },
    async createFolder(api, { name, parents }) {
      return inSight(await api.post(at`/files`, { name, mimeType: googleKind('folder'), ...foldersIn(parents) }, one))
    },
    uploadFile: (api, file) => uploaded(api, file),
    copyFile: async (api, { id, name, parents }) =>
      api.post(`${await pathTo(api, id)}/copy` as Path, { name, ...foldersIn(parents) }, one),
    async replaceFile(api, { id, content, mimeType, encoding }) {
      const file = await fileAt(api, id)
      // What the user has thrown away is no longer the file that was meant.
      inSight(file)
      mustBeFile(file, true)
      // Contents go to Drive's upload address, not to the service's base. Patching the same id
      // keeps the file's links and sharing, which a new upload would not.
      await api.send(at`/files/${file.id}`, {
        method: 'PATCH',
        base: `https://${driveHost}/upload/drive/v3`,
        query: { uploadType: 'media', ...one },
        headers: { 'Content-Type': textOf(mimeType || file.mimeType) },
        body: bytesIn(content, encoding),
      })
      return afterChange(fileAt(api, file.id))
    },
    renameFile: async (api, { id, name }) => api.patch(await pathTo(api, id), { name }, one),
    // The file can still be restored from the trash.
    trashFile: async (api, { id }) => api.patch(await pathTo(api, id), { trashed: true }, one),
  },
}
