/*
 * Maps file operations onto Dropbox's HTTP API. Calls with a JSON body go through `ask`, while
 * file contents go to a second host with their arguments in a header written by `inHeader`. Paths
 * are first brought into Dropbox's form by `folder`. `ask` turns a missing path into `not_found`
 * and lets other failures through unchanged, so that `createFolder` and `shareFile` can recognise
 * what already exists and return it.
 */
import type { dropbox as leg } from '#connectors/operations/dropbox'
import { listOf, recordOf } from '#rules/record'
import { type Api, at, type Path, Refused, type Service } from '../service'
import { answerIn } from '../values'

const content = 'https://content.dropboxapi.com/2'

export const dropbox: Service<typeof leg> = {
  base: 'https://api.dropboxapi.com/2',
  hosts: ['content.dropboxapi.com'],
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  // This endpoint takes no arguments, hence the `null` body.
  probe: (api) => ask(api, at`/users/get_current_account`, null),
  ops: {
    async listFolder(api, { path }) {
      // One page is fetched, and `hasMore` tells the caller that the folder holds more than was
      // listed.
      const first = recordOf(await ask(api, at`/files/list_folder`, { path: folder(path), limit: 200 }))
      return { entries: listOf(first.entries), hasMore: first.has_more === true }
    },
    async searchFiles(api, { query }) {
      const { matches } = recordOf(await ask(api, at`/files/search_v2`, { query, options: { max_results: 50 } }))
      // A match wraps its metadata twice, so two levels are opened to reach the file itself.
      return { entries: listOf(matches).map((match) => recordOf(recordOf(match).metadata).metadata) }
    },
    getFile: (api, { path }) => ask(api, at`/files/get_metadata`, { path: folder(path) }),
    async downloadFile(api, { path }) {
      const file = { path: folder(path) }
      const { bytes, type } = await api.send(at`/files/download`, {
        method: 'POST',
        base: content,
        headers: { 'Dropbox-API-Arg': inHeader(file) },
      })
      // The name comes from the tidied path, so "a/b.txt/" still gives "b.txt". `bytes` in the
      // result is a length, and the content is in `base64`.
      return { name: file.path.split('/').at(-1), base64: bytes.toString('base64'), mime: type, bytes: bytes.length }
    },
    async uploadFile(api, { path }, file) {
      const answer = await api.send(at`/files/upload`, {
        method: 'POST',
        base: content,
        headers: {
          'Dropbox-API-Arg': inHeader({ path: folder(path), mode: 'overwrite', mute: true }),
          'Content-Type': 'application/octet-stream',
        },
        body: file!.bytes,
      })
      return answerIn(answer)
    },
    async createFolder(api, { path }) {
      try {
        return recordOf(await ask(api, at`/files/create_folder_v2`, { path: folder(path) })).metadata
      } catch (error) {
        // A folder that is already there counts as success, and its metadata is fetched in place
        // of the new one's. A conflict with a file has another reason and is thrown on.
        if (!isSaid(error, 'path/conflict/folder')) throw error
        return ask(api, at`/files/get_metadata`, { path: folder(path) })
      }
    },
    moveFile: async (api, { fromPath, toPath }) =>
      recordOf(await ask(api, at`/files/move_v2`, { from_path: folder(fromPath), to_path: folder(toPath) })).metadata,
    async shareFile(api, { path }) {
      const file = { path: folder(path) }
      try {
        return await ask(api, at`/sharing/create_shared_link_with_settings`, file)
      } catch (error) {
        if (!isSaid(error, 'shared_link_already_exists')) throw error
        // `direct_only` leaves out links to a parent folder, which would open more than this file.
        const { links } = recordOf(await ask(api, at`/sharing/list_shared_links`, { ...file, direct_only: true }))
        return listOf(links)[0]
      }
    },
    deleteFile: async (api, { path }) =>
      recordOf(await ask(api, at`/files/delete_v2`, { path: folder(path) })).metadata,
  },
}

/** The top has no name there, and every other path begins with a slash. */
function folder(path: unknown): string {
  // "Notes//a.txt" becomes "/Notes/a.txt", while null, "" and "/" become the empty text that
  // stands for the top.
  const names = String(path ?? '')
    .split('/')
    .filter(Boolean)
  return names.map((name) => `/${name}`).join('')
}

async function ask(api: Api, path: Path, body: unknown): Promise<unknown> {
  try {
    return await api.post(path, body)
  } catch (error) {
    // It says 409 for whatever is wrong with a path.
    throw isSaid(error, '/not_found') ? new Refused('not_found') : error
  }
}

/**
 * Looks for the reason anywhere in the detail, so "/not_found" also matches
 * "path_lookup/not_found/..".
 */
const isSaid = (error: unknown, reason: string) =>
  error instanceof Refused && Boolean(error.details.detail?.includes(reason))

/** Headers take no other letters than English ones. */
function inHeader(value: unknown): string {
  return JSON.stringify(value).replace(
    /[\u007f-\uffff]/g,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )
}
