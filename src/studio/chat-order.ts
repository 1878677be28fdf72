/*
 * Turns a request in a chat into one or several orders for a picture or video. The model is
 * settled first, because it decides how many attached files are kept, in which role, and which
 * shapes are allowed. From these parts comes one plane, and each order posts its own assistant
 * message and hands a copy of the plane to orderFor. Without any words for a prompt, one message
 * is posted and nothing is ordered.
 */
import { postAssistant20 } from '#chats/post'
import type { Chat, Message } from '#core/records'
import { isTemporary } from '#core/temporary'
import type { Attachment } from '#files/attachment'
import { fileFrom } from '#files/blobs'
import { sizeInFile } from '#photos/size-in-file'
import { cut } from '#rules/text'
import { findModel, genModelsFor133 } from '#studio/find-model'
import { lookForMakers, makerOf } from '#studio/makers'
import { allows, ratioLike } from '#studio/model-settings'
import { captionOf, orderFor } from '#studio/order'
import { shapeToKeep } from '#studio/ordered-by-command'
import { studioSays } from '#studio/says'
import { severalIn, shapeIn } from '#studio/shape-words'
import type { AppPlane, Surface } from '#studio/types'
import { keepPassing, uploadMedia135 } from '#studio/uploads'
import { genPickedModel133, genResolvedSettings134 } from '#studio/what-is-chosen'

/** A message that the picture or video will stand in, or the reason why nothing makes it. */
export async function orderInChat(
  chat: Chat,
  surface: Surface,
  words: string,
  files: readonly Attachment[],
  said: string = words,
): Promise<Message> {
  const { count } = severalIn(said)
  const prompt = cut((count > 1 ? severalIn(words).each : '') || words.trim(), 4000)
  const says = studioSays(chat)
  if (!prompt) return postAssistant20(chat, says(`ask.${surface}`))
  // Awaited before modelFor, which passes over each model that makerOf has nothing for.
  await lookForMakers()
  const model = modelFor(surface, files.length > 0)
  const media = await keep(files, model, isTemporary(chat))
  // The first shape found wins, so the attached picture is measured only when neither text names
  // one.
  const aspectRatio = shapeIn(said) || shapeIn(words) || (await shapeOf(files, model)) || shapeToKeep(prompt, chat)
  // A shape that the model doesn't allow is left out, and the resolved settings stand as they are.
  const isShaped = allows(findModel(model), 'aspectRatio', aspectRatio)
  const plane: AppPlane = {
    model,
    surface,
    prompt,
    settings: { ...genResolvedSettings134(model), ...(isShaped && { aspectRatio }) },
    media,
    createdAt: Date.now(),
  }
  // Files came but none was kept, for instance because the model takes none or the uploads failed.
  // The order still goes out, and the caption says so.
  const isWithoutFiles = files.length > 0 && media.length === 0
  const caption = captionOf({ kind: surface, prompt }, says)
  const note = isWithoutFiles ? `\n\n${says('wordsAlone')}` : ''
  const order = async (place: number) => {
    const message = await postAssistant20(chat, caption + note)
    // Two that are ordered at the same moment would be the same picture.
    orderFor({ ...plane, createdAt: plane.createdAt + place }, chat, message)
    return message
  }
  // One after another, so the messages are posted in order. A count of 3 gives places 0, 1 and 2;
  // a count of 9 stops after four.
  const first = await order(0)
  for (let place = 1; place < Math.min(count, mostAtOnce); place += 1) await order(place)
  return first
}

const mostAtOnce = 4

/** Of the attached picture: a banner that is changed stays a banner. */
async function shapeOf(files: readonly Attachment[], model: string): Promise<string> {
  const [picture] = files.flatMap(({ name, dataUrl }) => fileFrom(dataUrl ?? '', name) ?? [])
  const size = picture && sizeInFile(new Uint8Array(await picture.arrayBuffer()))
  return size ? ratioLike(findModel(model)!, size) : ''
}

/** The picked one, unless nothing makes it or it needs more than there is. */
function modelFor(surface: Surface, hasPicture: boolean): string {
  const picked = genPickedModel133(surface)
  // The picked model stands in front, so it wins whenever it fits; the others follow in the order
  // of the table.
  const made = [findModel(picked)!, ...genModelsFor133(surface)].filter(({ id }) => makerOf(id))
  const fromPictures = hasPicture && made.find(({ roles }) => roles.start || roles.reference)
  return (fromPictures || made.find(({ paths }) => paths.text))?.id ?? picked
}

async function keep(files: readonly Attachment[], model: string, isPassing: boolean): Promise<AppPlane['media']> {
  const { start, reference } = findModel(model)?.roles ?? {}
  const role = start ? 'start' : 'reference'
  const most = start ?? reference ?? 0
  const pictures = files.flatMap(({ name, dataUrl }) => fileFrom(dataUrl ?? '', name) ?? []).slice(0, most)
  // In a temporary chat the files go through keepPassing and not through uploadMedia135.
  if (isPassing) return pictures.map((file) => ({ role, recordId: keepPassing(file) }))
  const kept = await Promise.all(pictures.map((file) => uploadMedia135(file, role)))
  return kept.flatMap((one) => (one.ok ? { role, recordId: one.record.id } : []))
}
