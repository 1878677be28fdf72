import { bytesOf } from '#rules/media/base64'
import { textOf } from '#rules/text'

export interface ImageEntry {
  name?: unknown
  dataUrl?: unknown
  width?: unknown
  height?: unknown
  /** So many of its pixels are one on the page. */
  density?: number
}

export interface Picture {
  bytes: Uint8Array
  ending: string
  width: number
  height: number
}

/** The pictures of a description by their names. One that can't be read is left out, and so is what would show it. */
export function picturesOf(entries: readonly ImageEntry[]): Map<string, Picture> {
  const pictures = new Map<string, Picture>()
  for (const { name, dataUrl, width, height, density = 1 } of entries) {
    const bytes = dataUrlToBytes116(textOf(dataUrl))
    if (!bytes || !textOf(name)) continue
    const size = pngDims116(bytes) ?? { width: Number(width) || 400, height: Number(height) || 300 }
    const shown = { width: size.width / density, height: size.height / density }
    pictures.set(textOf(name), { bytes, ending: mediaExt116(textOf(dataUrl)), ...shown })
  }
  return pictures
}

function dataUrlToBytes116(dataUrl: string): Uint8Array | null {
  const content = /^data:[^;]+;base64,(.*)$/.exec(dataUrl)?.[1]
  try {
    return content ? bytesOf(content) : null
  } catch {
    return null
  }
}

function mediaExt116(dataUrl: string): string {
  const ending = /^data:image\/(png|jpe?g|gif|bmp)/i.exec(dataUrl)?.[1]?.toLowerCase() ?? 'png'
  return ending === 'jpeg' ? 'jpg' : ending
}

function pngDims116(bytes: Uint8Array): { width: number; height: number } | null {
  if (bytes.length < 33 || ![0x89, 0x50, 0x4e, 0x47].every((byte, at) => bytes[at] === byte)) return null
  const view = new DataView(bytes.buffer, bytes.byteOffset)
  const [width, height] = [view.getInt32(16), view.getInt32(20)]
  return width > 0 && height > 0 ? { width, height } : null
}

/** As large as it is asked for, or as it is, and no wider than there is room. */
export function fitted(
  { width, height }: Picture,
  asked: { width?: unknown; height?: unknown },
  room: { width: number; height?: number },
): { width: number; height: number } {
  const size = { width: Number(asked.width) || width, height: Number(asked.height) || height }
  const scale = Math.min(1, room.width / size.width, (room.height ?? Number.POSITIVE_INFINITY) / size.height)
  return { width: Math.round(size.width * scale), height: Math.round(size.height * scale) }
}

/** The unit in which Office measures pictures. */
export const emu = (pixels: number): number => Math.round(pixels * 9525)
