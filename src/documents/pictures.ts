import { holdsOthersWords } from '#chats/others-words'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { ImageEntry } from '#documents/office/pictures'
import { blobOf, dataUrlOf } from '#files/data-url'
import { originalOf } from '#photos/originals'
import { fitInto, loadPicture, redraw } from '#photos/pictures'
import { sizeInFile } from '#photos/size-in-file'
import { withoutTraces } from '#photos/without-traces'
import { loadsByItself } from '#render/links'
import { textOf } from '#rules/text'

const known = /^data:image\/(?:png|jpe?g|gif|bmp)[;,]/i
/** More is seen on no page, and makes a file that no mail takes. */
const longestSide = 2000
const finest = 1200
/** In characters. So much takes a photo that is stored like a drawing. */
const heaviest = 2_000_000

/** Pictures in a form that Office shows: SVG and WebP stay empty frames there. One that can't be drawn is left as it is. */
export function asOfficeShows(images: readonly ImageEntry[] = []): Promise<ImageEntry[]> {
  return Promise.all(images.map((image) => guard('Drawing a picture for a document', () => shown(image), image)))
}

async function shown(given: ImageEntry): Promise<ImageEntry> {
  const isKnown = known.test(textOf(given.dataUrl))
  const photo = isKnown ? blobOf(textOf(given.dataUrl)) : null
  const bytes = photo && withoutTraces(new Uint8Array(await photo.arrayBuffer()))
  // Whoever is given a document or opens a page isn't told where its photos were taken.
  const image = bytes ? { ...given, dataUrl: dataUrlOf(bytes, photo.type) } : given
  const dataUrl = textOf(image.dataUrl)
  const size = bytes && sizeInFile(bytes)
  if (isKnown && size && Math.max(size.width, size.height) <= longestSide) return { ...size, ...image }
  const picture = /^data:image\//i.test(dataUrl) ? await loadPicture(dataUrl) : null
  if (!picture) return image
  const natural = { width: picture.naturalWidth || 300, height: picture.naturalHeight || 150 }
  // Drawings have no pixels of their own, so they get enough to be printed.
  const density = /^data:image\/svg/i.test(dataUrl) ? Math.max(1, finest / Math.max(natural.width, natural.height)) : 1
  const drawn = fitInto({ width: natural.width * density, height: natural.height * density }, longestSide)
  const asPhoto = () => redraw(picture, drawn, 'image/jpeg', 0.85)
  const sharp = /^data:image\/jpe?g/i.test(dataUrl) ? '' : redraw(picture, drawn, 'image/png')
  const redrawn = sharp && sharp.length < heaviest ? sharp : asPhoto()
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
      const take = async () => pictureFor(name, isOurs ? said : '', chat)
      const found = await guard('Fetching a picture for a document', take, null)
      if (found) images.set(textOf(found.name), found)
      return textOf(found?.name)
    }),
  )
  let place = -1
  const text = markdown.replace(sign, (_, said: string) => {
    place += 1
    // Where the drawn picture stands nobody reads the words that it was made of.
    const isHidden = names[place] !== wanted[place]?.[2] && holdsOthersWords(chat)
    if (names[place]) return `![${isHidden ? '' : said}](${names[place]})`
    return isOurs ? '' : said
  })
  return { text, images: [...images.values()], missing: names.filter((name) => !name).length }
}

/** Of the conversation, by its number, or made for it. What a model names besides, nobody fetches. */
async function pictureFor(name: string, said: string, chat: Chat): Promise<ImageEntry | null> {
  const own = /^picture(\d+)$/i.exec(name)?.[1]
  if (own) return firstShown(name, picturesIn(chat)[Number(own) - 1]?.forms ?? [])
  // Whoever has sent the chat would learn that its document is made again.
  const isOurs = ({ brought }: Message) => !brought || loadsByItself(name, {})
  const isMade =
    made.has(name) ||
    chat.messages.some((one) => (one.fileName || one.pdfName) && one.bareText?.includes(`](${name})`) && isOurs(one))
  const address = isMade ? name : said && (await late.generateImage?.(said))
  if (!address) return null
  const found = await firstShown(address, [() => late.getImageBlob76?.(address)])
  if (found) made.add(address)
  return found
}

type Form = () => Blob | null | undefined | Promise<Blob | null | undefined>

/** Not every browser opens what a camera has made: then the copy in the chat serves. */
export async function firstShown(name: string, forms: readonly Form[]): Promise<ImageEntry | null> {
  for (const form of forms) {
    const blob = await form()
    if (!blob) continue
    const [image] = await asOfficeShows([
      { name, dataUrl: dataUrlOf(new Uint8Array(await blob.arrayBuffer()), blob.type) },
    ])
    if (known.test(textOf(image?.dataUrl))) return image!
  }
  return null
}

/** By this page, for a document. */
const made = new Set<string>()

export interface Given {
  name: string
  /** The best one comes first. */
  forms: Form[]
}

/** All pictures of a conversation, the oldest first, so that each keeps its number. */
export function picturesIn({ messages }: Chat): Given[] {
  return messages.flatMap(({ role, files = [], imageUrl, imageSourceUrl, imageName, madePicture }): Given[] => {
    const pictures = role === 'user' ? files.filter(({ dataUrl, type }) => dataUrl && type?.startsWith('image/')) : []
    if (role === 'assistant' && madePicture) pictures.push(madePicture)
    const kept = pictures.map((file): Given => {
      const { name, dataUrl } = file
      return { name, forms: [() => originalOf(file), () => (dataUrl ? blobOf(dataUrl) : null)] }
    })
    const address = imageUrl || imageSourceUrl
    const isMade = role === 'assistant' && kept.length === 0 && address
    return isMade ? [{ name: imageName || '', forms: [() => late.getImageBlob76?.(address)] }] : kept
  })
}
