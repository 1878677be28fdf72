import { postAssistant20 } from '#chats/post'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import { fileFrom } from '#files/blobs'
import { cut } from '#rules/text'
import { findModel, genModelsFor133 } from '#studio/catalogue'
import { lookForMakers, makerOf, whyNoMaker } from '#studio/makers'
import { captionOf, orderFor } from '#studio/run'
import { genPickedModel133, genResolvedSettings134 } from '#studio/stores'
import type { AppPlane } from '#studio/types'
import { uploadMedia135 } from '#studio/uploads'

/** A message that the picture will stand in, or a sentence that says why nobody makes it. */
export async function orderPicture(chat: Chat, words: string, files: readonly Attachment[]): Promise<Message> {
  await lookForMakers()
  const picked = genPickedModel133('image')
  const model = makerOf(picked) === null ? genModelsFor133('image').find(({ id }) => makerOf(id))?.id : picked
  if (!model) return postAssistant20(chat, whyNoMaker())
  const media = findModel(model)?.roles.reference ? await keepReferences(files) : []
  const prompt = cut(words.trim(), 4000)
  const plane: AppPlane = {
    model,
    surface: 'image',
    prompt,
    settings: genResolvedSettings134(model),
    media,
    createdAt: Date.now(),
  }
  const message = await postAssistant20(chat, captionOf({ kind: 'image', prompt }))
  orderFor(plane, chat, message)
  return message
}

async function keepReferences(files: readonly Attachment[]): Promise<AppPlane['media']> {
  const pictures = files.flatMap(({ name, dataUrl }) => fileFrom(dataUrl ?? '', name) ?? [])
  const kept = await Promise.all(pictures.map((file) => uploadMedia135(file, 'reference')))
  return kept.flatMap((one) => (one.ok ? { role: 'reference', recordId: one.record.id } : []))
}
