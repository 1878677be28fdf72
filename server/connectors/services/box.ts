/*
 * Lists, searches, moves, shares, uploads and deletes files and folders in Box for a signed-in
 * user. Folder listings and searches share entriesIn, which turns raw entries into one line of
 * facts each and marks those owned by others through ownerOf. Operations on a single file mostly
 * return it through withLink, with an address to open it. Uploads alone go to another host, which
 * has to stand in hosts.
 */
import { randomUUID } from 'node:crypto'
import type { box as leg } from '#connectors/operations/box'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { asSignedIn } from '../named'
import { type Api, at, type Service } from '../service'
import { answerIn, asFlag, filled, rowsOf } from '../values'

/**
 * Stands in wherever no folder is given. An empty id would otherwise be refused when the path is
 * made.
 */
const top = '0'
/**
 * What entriesIn and ownerOf read has to be asked for here: path_collection gives the folders,
 * owned_by the owner.
 */
const shown = { fields: 'id,type,name,size,modified_at,path_collection,owned_by' }

export const box: Service<typeof leg> = {
  base: 'https://api.box.com/2.0',
  hosts: ['upload.box.com'],
  headers: asSignedIn,
  ops: {
    async listFolder(api, { folderId }) {
      return entriesIn(api, await api.get(at`/folders/${folderId || top}/items`, { ...shown, limit: 200 }))
    },
    async searchFiles(api, { query, file_extensions, type, offset }) {
      const wanted = { query, type: type || 'file', file_extensions, offset, limit: 50 }
      return entriesIn(api, await api.get(at`/search`, { ...shown, ...wanted }))
    },
    async getFile(api, { fileId }) {
      const found = await api.get(at`/files/${fileId}`, shown)
      return { ...withLink(found), ...(await ownerOf(api, [found]))(found) }
    },
    // Takes two requests, as the content comes without the name used here. The bytes counted are
    // those of the file, not of its longer base64 text: 3 bytes become 4 letters.
    async downloadFile(api, { fileId }) {
      const { name } = await file(api, fileId)
      const { bytes, type } = await api.send(at`/files/${fileId}/content`, {})
      return { name, base64: bytes.toString('base64'), mime: type, bytes: bytes.length }
    },
    // Builds the multipart body by hand. Box wants the attributes ahead of the file, so the order
    // of the parts matters.
    async uploadFile(api, { name, parentId }, sent) {
      const boundary = randomUUID()
      // The empty line at the end parts the headers from the content. Each content must then be
      // followed by a line break before the next boundary, which is why those stand in the buffers
      // below.
      const part = (head: string) =>
        Buffer.from(`--${boundary}\r\nContent-Disposition: form-data; name=${head}\r\n\r\n`)
      const attributes = JSON.stringify({ name, parent: { id: parentId || top } })
      const answer = await api.send(at`/files/content`, {
        method: 'POST',
        base: 'https://upload.box.com/api/2.0',
        headers: { 'Content-Type': `multipart/form-data; boundary=${boundary}` },
        body: Buffer.concat([
          part('"attributes"'),
          Buffer.from(`${attributes}\r\n`),
          // Its name stands above, where it may hold any letter.
          part('"file"; filename="file"'),
          sent!.bytes,
          Buffer.from(`\r\n--${boundary}--\r\n`),
        ]),
      })
      const { entries } = recordOf(answerIn(answer))
      return withLink(rowsOf(entries)[0])
    },
    async createFolder(api, { name, parentId }) {
      const { id, name: made } = recordOf(await api.post(at`/folders`, { name, parent: { id: parentId || top } }))
      return { id, name: made }
    },
    renameFile: async (api, { fileId, name }) => withLink(await api.put(at`/files/${fileId}`, { name })),
    // Here no parent falls back to the top folder, unlike uploading and creating folders.
    moveFile: async (api, { fileId, parentId }) =>
      withLink(await api.put(at`/files/${fileId}`, { parent: { id: parentId } })),
    async createComment(api, { fileId, message }) {
      const { id } = recordOf(await api.post(at`/comments`, { message, item: { type: 'file', id: textOf(fileId) } }))
      return { id }
    },
    /** As the company or the user has set it: whom a link lets in isn't for us to widen. */
    async shareFile(api, { fileId }) {
      // The fields have to name shared_link, from which the address and the access that really
      // applies are read.
      const answer = await api.put(at`/files/${fileId}`, { shared_link: {} }, { fields: 'name,shared_link' })
      const { name, shared_link: link } = recordOf(answer)
      return filled({ name, url: recordOf(link).url, access: recordOf(link).effective_access })
    },
    async deleteFile(api, { fileId }) {
      await api.delete(at`/files/${fileId}`)
      return { deleted: fileId }
    },
    async deleteFolder(api, { folderId, recursive }) {
      // Only a clear yes deletes what is inside; anything else is sent as false.
      await api.delete(at`/folders/${folderId}`, { recursive: asFlag(recursive) === true })
      return { deleted: folderId }
    },
  },
}

async function file(api: Api, id: unknown): Promise<Record<string, unknown>> {
  return withLink(await api.get(at`/files/${id}`, shown))
}

function withLink(found: unknown): Record<string, unknown> {
  const { id, name, size, modified_at } = recordOf(found)
  return filled({ id, name, size, modified_at, webViewLink: `https://app.box.com/file/${id}` })
}

/** Each is asked for by its id, so that is shown with its kind. Two of one name are told apart by their folders. */
async function entriesIn(api: Api, answer: unknown): Promise<object> {
  const { entries, total_count } = recordOf(answer)
  const owner = await ownerOf(api, rowsOf(entries))
  const files = rowsOf(entries).map((entry) => {
    const { id, type, name, size, path_collection: path } = entry
    const folders = rowsOf(recordOf(path).entries).map(({ name }) => textOf(name))
    // A file with id 7 and 120 bytes in Work/Plans reads "file, ID 7, 120 bytes, in Work/Plans". A
    // size of 0 is kept, since only an undefined one is dropped.
    const about = [
      type,
      `ID ${id}`,
      size !== undefined && `${size} bytes`,
      folders.length > 0 && `in ${folders.join('/')}`,
    ]
    return { id, name, mimeType: about.filter(Boolean).join(', '), ...owner(entry) }
  })
  // Things of others go last. The sort is stable, so within both groups the order of Box remains.
  return { files: files.toSorted((one, other) => Number('owner' in one) - Number('owner' in other)), total_count }
}

/** Box puts what others share among the user's own things, under whatever name. */
async function ownerOf(api: Api, entries: readonly unknown[]): Promise<(entry: unknown) => { owner?: string }> {
  const ownerIn = (entry: unknown) => recordOf(recordOf(entry).owned_by)
  const isTold = entries.some((entry) => ownerIn(entry).id)
  // One request serves all entries, and none is made when no entry tells its owner.
  const own = isTold ? recordOf(await api.get(at`/users/me`, { fields: 'id' })).id : undefined
  return (entry) => {
    const { id, login, name } = ownerIn(entry)
    // For the user's own things the field is left out rather than set to undefined, because
    // entriesIn sorts by whether it is there.
    return id && id !== own ? { owner: textOf(login || name) } : {}
  }
}
