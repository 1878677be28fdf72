import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { resolveGenSize134 } from '#studio/settings'
import type { Settings } from '../settings'
import type { Store } from '../store'
import { openPictureFiles, type PictureFiles } from './files'
import { type Orders, openOrders } from './orders'
import { makePicture, NoPicture, nameOf, type PictureServer } from './server'

export interface Pictures {
  files: PictureFiles
  orders: Orders
}

const mostReferences = 16

export function openPictures(store: Store, { dataDir, pictureServer }: Settings): Pictures {
  const files = openPictureFiles(dataDir)
  const orders = openOrders(store, {
    isFree: () => pictureServer?.isOwn === true,
    make: (plane, signal) => make(pictureServer, files, JSON.parse(plane), signal),
  })
  return { files, orders }
}

async function make(
  server: PictureServer | null,
  files: PictureFiles,
  plane: Record<string, unknown>,
  signal: AbortSignal,
): Promise<string> {
  if (!server) throw new NoPicture('The image provider is not set up yet.')
  const sent = listOf(recordOf(plane.media).reference).slice(0, mostReferences)
  const references = await Promise.all(
    sent.map(async (one) => {
      const file = await files.read(textOf(recordOf(one).url).split('/').at(-1)!)
      if (!file) throw new NoPicture('An attached picture is no longer there. Attach it again.')
      return file
    }),
  )
  const size = resolveGenSize134(null, plane.settings)
  const prompt = textOf(recordOf(plane.prompt).text)
  const bytes = await makePicture(server, { ...size, prompt, picked: textOf(plane.model), references }, signal)
  const name = await files.keep(bytes)
  if (!name) throw new NoPicture(`${nameOf(server)} has answered with something that is no picture.`)
  return name
}
