import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import type { Generation } from '#core/generation'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { routeCalls } from '#models/routes/calls'
import type { RouteServices } from '#models/routes/services'
import { uploadBackoff } from '#models/routes/uploads'
import { questionPlace } from '#models/turn-context'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import type { ProviderRoute } from '#rules/provider-routes'
import { visionCap } from '#rules/vision'
import { modalitiesFor } from '#rules/wire/catalogue'
import type { Block } from '#rules/wire/history'

/** A picture of the conversation that a model may be asked about. */
export interface Picture {
  name: string
  type: string
  /** Base64. */
  data: string
}

const mostPictures = 4
/** People ask on about a picture that they have sent a little earlier. */
const recentMessages = 8

/** The pictures that a turn is about, the latest last. */
export function picturesOf(generation?: Generation | null): Picture[] {
  const chat = generation && state.chats[generation.chatId]
  if (!chat) return []
  const end = questionPlace(chat, generation) + 1
  const recent = chat.messages.slice(Math.max(0, end - recentMessages), end)
  return recent.flatMap(sentWith).slice(-mostPictures)
}

const inText = /^data:(image\/[\w.+-]+);base64,(.+)$/is

function sentWith({ role, files = [] }: Message): Picture[] {
  if (role !== 'user') return []
  return files.flatMap(({ name, dataUrl }) => {
    const [, type, data] = inText.exec(dataUrl ?? '') ?? []
    return type && data ? [{ name: name || 'picture', type, data }] : []
  })
}

/** Whether a model of this route may be shown pictures. Of many it shows only when they are asked. */
export function seesPictures({ api, model }: Pick<ProviderRoute, 'api' | 'model'>): boolean {
  if (api === 'deepseek') return modalitiesFor(model).includes('image')
  return visionCap(localStorage, model, Date.now()) !== 'no'
}

/** As blocks of a message in the Messages form. Where the provider keeps files, later turns only name them. */
export async function pictureBlocks(
  pictures: readonly Picture[],
  { api }: Pick<ProviderRoute, 'api'>,
  services: RouteServices,
  { generation, signal }: { generation?: Generation | null; signal?: AbortSignal },
): Promise<Block[]> {
  const isKept = generation && !state.chats[generation.chatId]?.ephemeral
  const ids =
    api === 'deepseek' && isKept && takesFiles() && pictures.length > 0 && !uploadBackoff.shouldGoInline()
      ? await Promise.all(pictures.map((picture) => upload(picture, services, signal)))
      : []
  // One request can't name some and bring others.
  const areAllThere = ids.length > 0 && ids.every((id) => id !== null)
  return pictures.map(({ type, data }, place) => ({
    type: 'image',
    source: areAllThere
      ? { type: 'file_id', file_id: ids[place] }
      : { type: 'base64', media_type: type.toLowerCase(), data },
  }))
}

const takesFiles = () => fleet.health[RELAY65]?.providers?.deepseekFiles === true

function upload({ name, type, data }: Picture, services: RouteServices, signal?: AbortSignal): Promise<string | null> {
  const bytes = Uint8Array.from(atob(data), (sign) => sign.charCodeAt(0))
  const attachmentId = `sha256:${bytesToHex(sha256(bytes))}`
  const file = new Blob([bytes], { type })
  return routeCalls(services).uploadImageToDeepSeek20({ attachmentId, file, name, type, size: file.size }, signal)
}
