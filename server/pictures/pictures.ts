/*
 * Ties together the stored files, the makers and the queue of orders. An order waits as JSON text;
 * when its turn comes the text is parsed, the maker is chosen by the kind of its model, attached
 * files are read, and the result is kept as a file whose name is handed back to the queue. The
 * maker is looked up at that moment, so an order that waited uses the settings of now. Reasons
 * meant for people are thrown as `NotMade`.
 */
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { findModel } from '#studio/find-model'
import { GEN_MEDIA_ROLES139 } from '#studio/media-roles'
import { resolveGenSize134 } from '#studio/model-settings'
import type { MediaRole, SettingValues, Surface } from '#studio/types'
import type { Secrets } from '../secrets'
import type { Settings } from '../settings'
import type { Store } from '../store'
import { record, stored } from '../stored'
import { openPictureFiles, type PictureFiles, type SentFile } from './files'
import { makePicture } from './make-picture'
import { type Job, makeVideo } from './make-video'
import { absence, type Maker, modelFor, modelsOf, NotMade, nameOf, patience, things } from './maker'
import { type Makers, openMakers } from './makers'
import { type Orders, openOrders } from './orders'

export interface Pictures {
  files: PictureFiles
  orders: Orders
  /** What makes pictures and videos, as it is set now. */
  makers: Makers
}

export function openPictures(store: Store, secrets: Secrets, settings: Settings): Pictures {
  const files = openPictureFiles(settings.dataDir)
  const makers = openMakers(secrets, settings.makers)
  const makerOf = (plane: Record<string, unknown>) => makers.of(surfaceOf(plane))
  const orders = openOrders(store, {
    // Text that can't be read counts as an empty plan here, which passes for a picture. Turning it
    // down is left to `make`.
    isFree: (plane) => makerOf(stored(plane, record) ?? {})?.isOwn === true,
    async make(text, job, signal) {
      const plane = stored(text, record)
      if (!plane) throw new NotMade('What was wanted can’t be read any more. Ask for it once more.')
      const maker = makerOf(plane)
      const made = await make(maker, files, plane, job, signal)
      const name = await files.keep(made, { isPassing: plane.isTemporary === true })
      if (name) return name
      throw new NotMade(`${nameOf(maker!)} has answered with something that is no ${things[surfaceOf(plane)].one}.`)
    },
  })
  return { files, orders, makers }
}

/**
 * A model that the catalogue doesn't know counts as one for pictures.
 */
const surfaceOf = ({ model }: Record<string, unknown>): Surface => findModel(textOf(model))?.surface ?? 'image'

/**
 * A job with an address is already running at the server. Listing models, choosing one and reading
 * files are skipped for it, so a file deleted since can't make it fail.
 */
async function make(
  maker: Maker | null,
  files: PictureFiles,
  plane: Record<string, unknown>,
  job: Job,
  signal: AbortSignal,
): Promise<Buffer> {
  const surface = surfaceOf(plane)
  if (!maker) throw new NotMade(absence(surface, null))
  // At home it may still be busy with the one before.
  const milliseconds = maker.isOwn ? patience.own : patience.list
  const offered = maker.model || job.address ? [] : await modelsOf(maker, { milliseconds, signal })
  const model = job.address ? '' : modelFor(maker, offered, textOf(plane.model))
  // Only null means that no model fits. An empty name passes, as it does for a job being resumed.
  if (model === null) throw new NotMade(absence(surface, maker, true))
  const prompt = textOf(recordOf(plane.prompt).text)
  const settings = recordOf(plane.settings) as SettingValues
  const sent = job.address ? {} : await filesOf(plane, files)
  if (surface === 'video') return makeVideo(maker, { prompt, model, settings, files: sent }, job, signal)
  const size = resolveGenSize134(null, settings)
  return makePicture(maker, { prompt, model, size, references: sent.reference ?? [] }, signal)
}

/** As many as the model takes: one that was left out in silence would be missed in the result. */
async function filesOf({ media, model }: Record<string, unknown>, files: PictureFiles) {
  const roles = findModel(textOf(model))?.roles
  const found: Partial<Record<MediaRole, SentFile[]>> = {}
  for (const role of GEN_MEDIA_ROLES139) {
    // If a model takes one reference and three are sent, the first is used. A role it lacks has
    // the limit 0.
    for (const one of listOf(recordOf(media)[role]).slice(0, roles?.[role] ?? 0)) {
      // Only the last part of the URL counts: the file is read from the store here, not fetched
      // from the address.
      const file = await files.read(textOf(recordOf(one).url).split('/').at(-1)!)
      if (!file) throw new NotMade('An attached file is no longer there. Attach it again.')
      found[role] = [...(found[role] ?? []), file]
    }
  }
  return found
}
