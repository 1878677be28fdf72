/*
 * Prepares a picture for the chat: a scaled data URL, its size, and words recognised in it. The
 * work is first given to `atDesk`; if no picture comes back, the page itself tries to draw the
 * file. Too many pixels or a picture that neither can draw end the reading early, before any text
 * recognition.
 */
import type { Found } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import type { ReadOrder } from '#files/readers/reader'
import { fitInto, loadPicture, redraw, visionSide } from '#photos/pictures'
import type { Prepared } from '#photos/prepare-picture'
import { ocrImage } from '#photos/text-in-pictures'
import { nameSaid } from '#rules/language/literal'

const patienceMs = 8000

/** Formats that only some devices know. */
const photo = /hei[cf]|avif/i

const recognised = '[Text recognised in this picture. Some words may be wrong]'

export async function readPicture({ file, signal, tell }: ReadOrder): Promise<Found> {
  const { id, picture, tooLarge } = await atDesk('preparePicture', [file], { signal })
  if (tooLarge) {
    const [width, height] = [tooLarge.width, tooLarge.height].map((side) => side.toLocaleString('en'))
    return {
      status: 'error',
      error: `${nameSaid(file.name)} has too many pixels (${width} × ${height}). Please use a smaller image.`,
    }
  }
  // Reached only when the size was not refused, so the page never tries to draw a picture that is
  // too large.
  const prepared = picture ?? (await drawOnPage(file))
  // Every browser knows the others, so one of these is damaged.
  const isForeign = photo.test(file.type) || photo.test(file.name) || /tiff?$/i.test(file.type || file.name)
  if (!prepared) return { status: 'unreadable', readError20: isForeign ? 'heic-unreadable' : 'read-failed' }
  const { dataUrl, width, height, isScaled } = prepared
  tell('Looking for text…')
  const words = await ocrImage(dataUrl, signal)
  return {
    dataUrl,
    ...(words && { text: `${recognised}\n${words}` }),
    width,
    height,
    attachmentId: id,
    imageOriented65: true,
    imageScaled65: isScaled,
    ...((photo.test(file.type) || /\.(?:hei[cf]|avif)$/i.test(file.name)) && {
      convertedFrom76: file.type || 'image/heic',
    }),
  }
}

/** Vector pictures need a page, and some browsers know more formats there. */
async function drawOnPage(file: File): Promise<Prepared | null> {
  const address = URL.createObjectURL(file)
  try {
    const picture = await loadPicture(address, patienceMs)
    const size = { width: picture?.naturalWidth ?? 0, height: picture?.naturalHeight ?? 0 }
    // A picture that did not load, or reports no size of its own, has 0 here and could not be
    // fitted.
    if (!picture || !size.width || !size.height) return null
    const fitted = fitInto(size, visionSide)
    const dataUrl = redraw(picture, fitted, 'image/jpeg', 0.9)
    return dataUrl ? { dataUrl, isScaled: fitted.width < size.width, ...fitted } : null
  } finally {
    // Runs on the early return and on errors too; otherwise the address would keep the file in
    // memory as long as the page is open.
    URL.revokeObjectURL(address)
  }
}
