import { guard } from '#core/guard'
import { zipPurposeSlug76 } from '#files/archives/archive-name'
import { downloadBlob } from '#files/downloads'
import type { GalleryItem } from '#studio/types'

/** "vexora-a-red-kite-2.png" for the second result of a press. */
export function genFileName137(
  { url, kind, prompt }: Pick<GalleryItem, 'url' | 'kind' | 'prompt'>,
  place: number,
): string {
  const ending = /\.([a-z\d]{2,4})(?:[?#]|$)/i.exec(url)?.[1]?.toLowerCase() ?? (kind === 'video' ? 'mp4' : 'png')
  const words = prompt.toLowerCase().replace(/[^a-z\d]+/g, '-')
  const slug = words.replace(/^-/, '').slice(0, 44).replace(/-$/, '') || 'run'
  return `vexora-${slug}-${place + 1}.${ending}`
}

const pictureTypes: Readonly<Record<string, string>> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/bmp': 'bmp',
  'image/svg+xml': 'svg',
}

/** A made picture is called after what was asked for. */
export function imageNameFor76(prompt: string, url: string): string {
  const type = /^data:([^;,]*)/i.exec(url)?.[1]?.toLowerCase() ?? ''
  const ending = pictureTypes[type] ?? /\.([a-z0-9]{2,5})(?:[?#]|$)/i.exec(url)?.[1]?.toLowerCase() ?? 'jpg'
  return `${zipPurposeSlug76(prompt) || 'generated-image'}.${ending}`
}

/** False when the file could not be had. */
export function genSaveFile137(address: string, name: string): Promise<boolean> {
  const save = async () => {
    const response = await fetch(address, { mode: 'cors' })
    return response.ok && (await downloadBlob(await response.blob(), name)).ok
  }
  return guard('Saving a result', save, false)
}

/** The same file, small enough for a tile. Only our own server has one. */
export function smallCopy(url: string): string {
  return /\/gen-media\/[\w.-]+$/.test(url) ? `${url}?small` : url
}
