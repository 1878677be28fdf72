import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { blobOf, dataUrlOf } from '#files/data-url'
import type { ImageEntry } from '#files/office-writer/pictures'
import { sizeInFile } from '#files/picture-size'
import { fitInto, loadPicture, redraw } from '#files/pictures'
import { textOf } from '#rules/text'

const known = /^data:image\/(?:png|jpe?g|gif|bmp)[;,]/i
/** More is seen on no page, and makes a file that no mail takes. */
const longestSide = 2000
const finest = 1200

/** Pictures in a form that Office shows: SVG and WebP stay empty frames there. One that can't be drawn is left as it is. */
export function asOfficeShows(images: readonly ImageEntry[] = []): Promise<ImageEntry[]> {
  return Promise.all(images.map((image) => guard('Drawing a picture for a document', () => shown(image), image)))
}

async function shown(image: ImageEntry): Promise<ImageEntry> {
  const dataUrl = textOf(image.dataUrl)
  const isKnown = known.test(dataUrl)
  const size = isKnown ? sizeInFile(new Uint8Array(await blobOf(dataUrl).arrayBuffer())) : null
  if (isKnown && size && Math.max(size.width, size.height) <= longestSide) return { ...size, ...image }
  const picture = /^data:image\//i.test(dataUrl) ? await loadPicture(dataUrl) : null
  if (!picture) return image
  const natural = { width: picture.naturalWidth || 300, height: picture.naturalHeight || 150 }
  // Drawings have no pixels of their own, so they get enough to be printed.
  const density = /^data:image\/svg/i.test(dataUrl) ? Math.max(1, finest / Math.max(natural.width, natural.height)) : 1
  const drawn = fitInto({ width: natural.width * density, height: natural.height * density }, longestSide)
  const isPhoto = /^data:image\/jpe?g/i.test(dataUrl)
  const redrawn = redraw(picture, drawn, isPhoto ? 'image/jpeg' : 'image/png', 0.85)
  return redrawn ? { ...image, ...drawn, dataUrl: redrawn, density } : image
}

const sign = /!\[([^\]\n]{0,500})\]\(<?([^()\s<>]{1,2000})>?[^()\n]{0,200}\)/g
const most = 20

/**
 * Of a text with pictures in it: their bytes, and the text with the addresses of those that were made for it. Only a model
 * that writes for us means new ones by names that lead nowhere.
 */
export async function picturesFor(
  markdown: string,
  chat: Chat,
  isOurs: boolean,
): Promise<{ text: string; images: ImageEntry[]; missing: number }> {
  const wanted = [...markdown.matchAll(sign)].slice(0, most)
  const images = new Map<string, ImageEntry>()
  const names = await Promise.all(
    wanted.map(async ([, said = '', name = '']) => {
      const found = await guard(
        'Fetching a picture for a document',
        () => pictureFor(name, isOurs ? said : '', chat),
        null,
      )
      if (!found) return ''
      const dataUrl = dataUrlOf(new Uint8Array(await found.blob.arrayBuffer()), found.blob.type)
      images.set(found.name, { name: found.name, dataUrl })
      return found.name
    }),
  )
  let place = -1
  const text = markdown.replace(sign, (_, said: string) => {
    place += 1
    return names[place] ? `![${said}](${names[place]})` : ''
  })
  return { text, images: await asOfficeShows([...images.values()]), missing: names.filter((name) => !name).length }
}

interface Found {
  name: string
  blob: Blob
}

/** Of the conversation, by its number, or made for it. What a model names besides, nobody fetches. */
async function pictureFor(name: string, said: string, chat: Chat): Promise<Found | null> {
  const own = /^picture(\d+)$/i.exec(name)?.[1]
  if (own) {
    const blob = await picturesIn(chat)[Number(own) - 1]?.()
    return blob ? { name, blob } : null
  }
  const isMade =
    made.has(name) || chat.messages.some((one) => (one.fileName || one.pdfName) && one.bareText?.includes(`](${name})`))
  const address = isMade ? name : said && (await late.generateImage?.(said))
  const blob = address && (await late.getImageBlob76?.(address))
  if (!address || !blob) return null
  made.add(address)
  return { name: address, blob }
}

/** By this page, for a document. */
const made = new Set<string>()

/** All pictures of a conversation, the oldest first, so that each keeps its number. */
export function picturesIn({ messages }: Chat): (() => Promise<Blob | null | undefined>)[] {
  return messages.flatMap(({ role, files = [], imageUrl, imageSourceUrl, localImage40 }) => {
    const sent = files.flatMap(({ dataUrl, type }) =>
      role === 'user' && dataUrl && type?.startsWith('image/') ? async () => blobOf(dataUrl) : [],
    )
    const address = localImage40?.blobUrl || imageUrl || imageSourceUrl
    return role === 'assistant' && address ? [async () => late.getImageBlob76?.(address)] : sent
  })
}
