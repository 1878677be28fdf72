import { guard } from '#core/guard'
import { repaint } from '#core/shows'
import type { LibraryEntry } from '#library/entries'
import { fileInStore } from '#memory/stored-file'
import { fitInto } from '#photos/pictures'

/** In pixels: sharp on a phone, and no more than a tile shows. */
const side = 360

const covers = new Map<string, string>()
const waiting: string[] = []
let isDrawing = false

/** A small picture of a stored one. Empty until it is drawn, and for what can't be. */
export function coverOf({ id, kind, picture }: LibraryEntry): string {
  if (picture) return /\/gen-media\/[\w.-]+$/.test(picture) ? `${picture}?small` : picture
  if (kind !== 'media') return ''
  if (!covers.has(id)) {
    covers.set(id, '')
    waiting.push(id)
    if (!isDrawing) void drawAll()
  }
  return covers.get(id)!
}

/** One after another: a photo takes many times its size when it is unpacked. */
async function drawAll(): Promise<void> {
  isDrawing = true
  for (let id = waiting.shift(); id; id = waiting.shift()) {
    const address = await guard('Drawing a small picture', () => draw(id!), '')
    if (!address) continue
    covers.set(id, address)
    repaint()
  }
  isDrawing = false
}

async function draw(id: string): Promise<string> {
  const file = await fileInStore(id.slice('file:'.length))
  if (!file?.type.startsWith('image/') || typeof createImageBitmap === 'undefined') return ''
  const picture = await createImageBitmap(file, { resizeWidth: side, resizeQuality: 'medium' }).catch(() => null)
  if (!picture) return ''
  const size = fitInto(picture, 2 * side)
  const surface = new OffscreenCanvas(size.width, size.height)
  surface.getContext('2d')!.drawImage(picture, 0, 0, size.width, size.height)
  picture.close()
  return URL.createObjectURL(await surface.convertToBlob({ type: 'image/webp', quality: 0.8 }))
}

/** What a text begins with, as a sheet of paper shows it. */
export const firstWords = (entry: LibraryEntry): string =>
  entry
    .text()
    .slice(0, 400)
    .replace(/^[-*] /gm, '• ')
    .trim()

const endings = /\.([a-z\d]{1,5})$/i

/** "PDF" */
export const endingOf = ({ title }: LibraryEntry): string => (endings.exec(title)?.[1] ?? '').slice(0, 4).toUpperCase()
