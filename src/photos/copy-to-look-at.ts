import { guard } from '#core/guard'
import type { Attachment } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import { fileStore20 } from '#files/store'
import { originalOf } from '#photos/originals'

/** In letters: ten such pictures fit into one request. */
const longest = 3_000_000

/** A picture that was attached now, or stands on a message. */
type SomePicture = Pick<Attachment, 'dataUrl' | 'file' | 'attachmentId20'> & { originalId?: string; isReduced?: true }

/**
 * The picture as large as a model can make use of it. What was made small for the saved chat can't be read any more: a
 * page of text, or a screenshot.
 */
export async function copyToLookAt({
  dataUrl,
  file,
  originalId,
  isReduced,
  attachmentId20: id,
}: SomePicture): Promise<string> {
  const known = dataUrl ?? ''
  // Some models see what is all but clear as if it wasn't, and a photo has nothing clear.
  const mayBeClear = known.startsWith('data:image/png')
  if (!isReduced && !mayBeClear && known.length <= longest) return known
  const whole = file ?? (await originalOf({ originalId })) ?? (id ? await fileStore20.fileOf(id) : null)
  if (!whole) return known
  // A screenshot stays as sharp as it is, where there is room for it.
  const type = !isReduced && known.length <= longest ? 'image/png' : 'image/jpeg'
  const anew = new File([whole], 'picture', { type })
  const drawn = await guard('Drawing a picture for a model', () => atDesk('preparePicture', [anew, 'on white']), null)
  return drawn?.picture?.dataUrl ?? known
}
