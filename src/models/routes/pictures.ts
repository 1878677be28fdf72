/*
 * Turns pictures into image blocks for a message and tells whether a route's model may be shown
 * any. Each data URL is split into type and base64 data, then either uploaded and named by its
 * file id or carried along whole. One failed upload sends the entire set inline. The uploads share
 * a backoff with all other chats, so slow uploads elsewhere also lead to inline pictures here.
 */
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import type { Generation } from '#core/generation'
import { isOfTemporary } from '#core/temporary'
import { routeCalls } from '#models/routes/calls'
import type { RouteServices } from '#models/routes/services'
import { uploadBackoff } from '#models/routes/uploads'
import type { Picture } from '#models/types'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { visionCap } from '#rules/media/model-sees'
import type { Block } from '#rules/wire/messages-history'
import { modalitiesFor } from '#rules/wire/provider-catalogue'
import type { ProviderRoute } from '#rules/wire/provider-routes'

/** Whether a model of this route may be shown pictures. Of many it shows only when they are asked. */
export function seesPictures({ api, model }: Pick<ProviderRoute, 'api' | 'model'>): boolean {
  if (api === 'deepseek') return modalitiesFor(model).includes('image')
  return visionCap(localStorage, model, Date.now()) !== 'no'
}

interface Data {
  name: string
  type: string
  /** Base64. */
  data: string
}

/**
 * "data:image/PNG;base64,AAAA" gives the type "image/png" and the data "AAAA". A URL of another
 * shape gives empty strings for both.
 */
function dataOf({ name, url }: Picture): Data {
  const [, type = '', data = ''] = /^data:([^;,]+);base64,(.*)$/is.exec(url) ?? []
  return { name: name || 'picture', type: type.toLowerCase(), data }
}

/** As blocks of a message in the Messages form. Where the provider keeps files, later turns only name them. */
export async function pictureBlocks(
  pictures: readonly Picture[],
  { api }: Pick<ProviderRoute, 'api'>,
  services: RouteServices,
  { generation, signal }: { generation?: Generation | null; signal?: AbortSignal },
): Promise<Map<Picture, Block>> {
  const isKept = generation && !isOfTemporary(generation.chatId)
  const all = pictures.map(dataOf)
  // shouldGoInline has to stand last: a yes uses up one inline turn, which must not be spent on a
  // call that would upload nothing anyway.
  const ids =
    api === 'deepseek' && isKept && takesFiles() && all.length > 0 && !uploadBackoff.shouldGoInline()
      ? await Promise.all(all.map((picture) => upload(picture, services, signal)))
      : []
  // One request can't name some and bring others.
  const areAllThere = ids.length > 0 && ids.every((id) => id !== null)
  const sourceOf = ({ type, data }: Data, place: number) =>
    areAllThere ? { type: 'file_id', file_id: ids[place] } : { type: 'base64', media_type: type, data }
  // Keyed by the picture object itself, so callers must look up with the same objects they passed
  // in.
  return new Map(pictures.map((picture, place) => [picture, { type: 'image', source: sourceOf(all[place]!, place) }]))
}

/**
 * Read anew for each call, and a health report that is missing counts as no.
 */
const takesFiles = () => fleet.health[RELAY65]?.providers?.deepseekFiles === true

/**
 * The id is the hash of the decoded bytes, so the same picture under another name finds its
 * earlier upload.
 */
function upload({ name, type, data }: Data, services: RouteServices, signal?: AbortSignal): Promise<string | null> {
  const bytes = Uint8Array.from(atob(data), (sign) => sign.charCodeAt(0))
  const attachmentId = `sha256:${bytesToHex(sha256(bytes))}`
  const file = new Blob([bytes], { type })
  return routeCalls(services).uploadImageToDeepSeek20({ attachmentId, file, name, type, size: file.size }, signal)
}
