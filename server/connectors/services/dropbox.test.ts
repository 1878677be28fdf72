/*
 * Uploads a file, creates a folder and deletes one through the Dropbox service while its hosts are
 * faked. Both the requests sent and the answers given back are checked.
 */
import { expect, test } from 'vitest'
import { outsideWorld } from '../../../tests/support/outside-world'
import { openApi } from '../api'
import { Refused } from '../service'
import { dropbox } from './dropbox'

test('files with any name go to Dropbox, and what was done before is no failure', async () => {
  const world = await outsideWorld()
  const budget = { until: Date.now() + 10_000, signal: new AbortController().signal }
  const api = openApi(dropbox, { key: 'token', extras: {} }, budget)
  const { uploadFile, createFolder, deleteFile } = dropbox.ops
  // Dropbox puts its reason at the start of `error_summary`, followed by a slash and dots.
  const wrong = (reason: string) => ({ status: 409, text: JSON.stringify({ error_summary: `${reason}/..` }) })

  world.says('content.dropboxapi.com', { name: 'é.txt' })
  const file = { name: 'é.txt', type: 'text/plain', bytes: Buffer.from('ü') }
  expect(await uploadFile(api, { path: 'Notes//é.txt' }, file)).toEqual({ name: 'é.txt' })
  expect(world.asked.at(-1)).toMatchObject({ path: '/2/files/upload', text: 'ü' })
  // The doubled slash is gone and é is escaped in the header, while the body above kept its ü as
  // it was.
  expect(world.asked.at(-1)?.headers['dropbox-api-arg']).toBe(
    '{"path":"/Notes/\\u00e9.txt","mode":"overwrite","mute":true}',
  )

  // Creating the folder fails as a conflict, so the expected name can come from the metadata
  // request alone.
  world.says('api.dropboxapi.com', ({ path }) =>
    path === '/2/files/create_folder_v2' ? wrong('path/conflict/folder') : { name: 'Notes' },
  )
  expect(await createFolder(api, { path: '/Notes' })).toEqual({ name: 'Notes' })
  world.says('api.dropboxapi.com', wrong('path_lookup/not_found'))
  await expect(deleteFile(api, { path: '/Notes' })).rejects.toEqual(new Refused('not_found'))
})
