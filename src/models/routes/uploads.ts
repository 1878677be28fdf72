import { jsonRequest } from '#models/adapter-services'
import type { RouteServices } from '#models/routes/services'
import {
  commitUpload,
  createUploadBackoff,
  dsUploadScope,
  dsUploadStore,
  removeUploads,
  reusableUpload,
  type UploadRecord,
} from '#models/routes/upload-index'
import { deadline } from '#relay/deadline'
import { base64Of } from '#rules/media/base64'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { FileToHandOn } from '#rules/wire/model-routes'
import { DS_FILE_LIFE_S, resolveDeepSeekOptions } from '#rules/wire/provider-options'

/** The relay refuses larger ones. */
export const DS_UPLOAD_MAX_BYTES20 = 10_485_760

export interface PictureToUpload {
  attachmentId: string
  file: Blob
  name?: string
  type?: string
  size?: number
}

/** Shared by all chats: a way that is slow for one is slow for each. */
export const uploadBackoff: ReturnType<typeof createUploadBackoff> = createUploadBackoff()

/** The provider's name for a picture, which is uploaded once. Null: it travels in the message itself. */
export async function uploadImageToDeepSeek20(
  services: RouteServices,
  item: PictureToUpload,
  turnSignal?: AbortSignal,
): Promise<string | null> {
  if (!item?.attachmentId || !item.file || services.keyConfigured('deepseek-official') !== true) return null
  if (item.file.size > DS_UPLOAD_MAX_BYTES20) return null
  const known = await findReusableImageUpload20(item.attachmentId)
  if (known) return known.fileId
  const limit = deadline(resolveDeepSeekOptions().filesApiTimeoutMs, turnSignal)
  try {
    const body: FileToHandOn = {
      filename: item.name ?? '',
      mime: item.type || 'image/png',
      data: base64Of(new Uint8Array(await item.file.arrayBuffer())),
      purpose: 'chat',
    }
    const response = await services.deepseekFetch76('/deepseek/files', jsonRequest(body, services, limit.signal))
    const { file_id, fileId, file } = recordOf(response.ok ? await response.json() : null)
    const id = textOf(file_id || fileId || recordOf(file).id)
    if (!id) return null
    uploadBackoff.onSuccess()
    await recordImageUpload20(item, id)
    return id
  } catch {
    if (limit.timedOut()) uploadBackoff.onTimeout()
    return null
  } finally {
    limit.met()
  }
}

export async function findReusableImageUpload20(attachmentId: string): Promise<UploadRecord | null> {
  if (!attachmentId) return null
  try {
    const record = await (await dsUploadStore()).get(`${dsUploadScope()}|${attachmentId}`)
    return reusableUpload(record) ? record : null
  } catch {
    return null
  }
}

/** False when the provider's name for a picture could not be kept, or another one stands there. */
export async function recordImageUpload20(
  { attachmentId, size = 0 }: Pick<PictureToUpload, 'attachmentId' | 'size'>,
  fileId: string,
): Promise<boolean> {
  if (!attachmentId || !fileId) return false
  const createdAt = Date.now()
  const scope = dsUploadScope()
  try {
    const store = await dsUploadStore()
    // One that is nearly over would stand in the way of its successor for good.
    const standing = await store.get(`${scope}|${attachmentId}`)
    if (standing && !reusableUpload(standing)) await removeUploads(store, scope, attachmentId, standing.fileId)
    const { accepted } = await commitUpload(store, {
      scope,
      variantId: attachmentId,
      attachmentId,
      fileId: String(fileId),
      bytes: size,
      createdAt,
      expiresAt: createdAt + DS_FILE_LIFE_S * 1000,
      formatVersion: 1,
    })
    return accepted
  } catch {
    return false
  }
}
