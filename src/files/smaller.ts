/*
 * Makes files take less room: pictures are redrawn at falling size and quality, PDFs are lightened
 * or turned into pictures of their pages, and files can be packed into an archive. The loops for
 * pictures and for pages stop at the first result within the target, else keep the smallest; a
 * target of 0 takes the first. imagesToPdf builds on the picture loop, and shrinkPdf turns to the
 * page loop only for a PDF in which neither words nor a form were found.
 */
import { guard } from '#core/guard'
import type { PicturePage } from '#documents/pdf/picture-pages'
import { zipMemberName76 } from '#files/archives/member-name'
import { fileFrom } from '#files/blobs'
import { atDesk } from '#files/desk/call'
import { blobToDataUrl } from '#files/downloads'
import { libraries, loadPdfReader, openPdf } from '#files/libraries'
import { loadPicture, redraw } from '#photos/pictures'
import { collisionName } from '#rules/safety/paths'

/** What a file in the composer brings along, as far as it matters here. */
export interface Given {
  name?: string
  type?: string
  file?: Blob
  dataUrl?: string | null
  text?: string
}

const patienceMs = 20_000

interface Step {
  scale: number
  quality?: number
}

/**
 * PNG is lossless, so these steps give up pixels alone.
 */
const pngSteps: readonly Step[] = [1, 0.8, 0.65, 0.5, 0.38, 0.28].map((scale) => ({ scale }))
/**
 * Quality falls first at full size; only then do the sides shrink as well.
 */
const jpegSteps: readonly Step[] = [
  { scale: 1, quality: 0.85 },
  { scale: 1, quality: 0.7 },
  { scale: 1, quality: 0.55 },
  { scale: 0.85, quality: 0.55 },
  { scale: 0.7, quality: 0.45 },
  { scale: 0.55, quality: 0.4 },
  { scale: 0.42, quality: 0.35 },
]

/** A smaller copy of a picture: the first that fits, else the smallest. Without a target, the first. */
export function compressImageToTarget(item: Given, target: number): Promise<{ blob: Blob } | null> {
  return guard('Making a picture smaller', () => smallerPicture(item, target), null)
}

async function smallerPicture({ type = '', file, dataUrl }: Given, target: number): Promise<{ blob: Blob } | null> {
  // A data URL is used as it is. A blob gets an object URL that belongs to this call, and the
  // finally below revokes it on early returns too.
  const address = dataUrl || (file && URL.createObjectURL(file))
  if (!address) return null
  try {
    const picture = await loadPicture(address, patienceMs)
    if (!picture) return null
    const isPng = type.includes('png')
    // At least one pixel: a side of 1 at scale 0.28 would round to 0.
    const side = (length: number, scale: number) => Math.max(1, Math.round(length * scale))
    let smallest: Blob | null = null
    for (const { scale, quality } of isPng ? pngSteps : jpegSteps) {
      const size = { width: side(picture.naturalWidth, scale), height: side(picture.naturalHeight, scale) }
      const blob = fileFrom(redraw(picture, size, isPng ? 'image/png' : 'image/jpeg', quality), 'picture')
      // A step that yields no picture is passed over, and the next one may still work.
      if (!blob?.size) continue
      if (!smallest || blob.size < smallest.size) smallest = blob
      if (!target || blob.size <= target) return { blob }
    }
    return smallest && { blob: smallest }
  } finally {
    if (!dataUrl) URL.revokeObjectURL(address)
  }
}

export interface BoundPictures {
  blob: Blob
  filename: string
  /** It is larger than was asked for. */
  overCap: boolean
}

const leastForPicture = 8192

/** One PDF with a page for each picture, in their order. */
export function imagesToPdf(
  pictures: readonly Given[],
  { name = '', capBytes = 0 }: { name?: string; capBytes?: number } = {},
): Promise<BoundPictures | null> {
  return guard(
    'Making a PDF of pictures',
    async () => {
      let blob = await bind(pictures)
      let current = pictures
      for (const share of [0.92, 0.55]) {
        if (!blob || !capBytes || blob.size <= capBytes) break
        // With a cap of 1,000,000 bytes and four pictures, the first round aims at 230,000 bytes
        // each and the second at 137,500. With very many pictures the lower limit wins, so the PDF
        // may stay above the cap, which overCap then tells.
        const target = Math.max(leastForPicture, Math.floor((capBytes * share) / pictures.length))
        const smaller = await Promise.all(current.map((picture) => redone(picture, target)))
        // One picture that can't be redone ends the rounds, and the PDF bound last is kept.
        if (!smaller.every((one) => one !== null)) break
        current = smaller
        const next = await bind(current)
        if (!next) break
        blob = next
      }
      if (!blob) return null
      return { blob, filename: name || nameFor(pictures), overCap: capBytes > 0 && blob.size > capBytes }
    },
    null,
  )
}

/** The first of them that this device can't open, such as a photo of an iPhone in most browsers. */
export async function unopenedPicture(pictures: readonly Given[]): Promise<string | undefined> {
  // Tried one after another, so the name is that of the first in order and the rest aren't loaded.
  for (const { name, dataUrl, file } of pictures) {
    const address = dataUrl || (file && (await blobToDataUrl(file)))
    if (!(address && (await loadPicture(address, patienceMs)))) return name
  }
  return undefined
}

function nameFor(pictures: readonly Given[]): string {
  // Only a single picture lends its name, without the last ending: cat.photo.jpg gives
  // cat.photo.pdf.
  const stem = pictures.length === 1 ? (pictures[0]!.name ?? '').replace(/\.[^.]*$/, '') : ''
  return `${stem || 'Vexora-Images'}.pdf`
}

async function redone(picture: Given, target: number): Promise<Given | null> {
  const type = picture.type || 'image/jpeg'
  const smaller = await compressImageToTarget({ ...picture, type }, target)
  // The old file stays in the copy, but the new data URL wins, as bind and smallerPicture look at
  // dataUrl first.
  return smaller && { ...picture, type, dataUrl: await blobToDataUrl(smaller.blob) }
}

async function bind(pictures: readonly Given[]): Promise<Blob | null> {
  const pages: PicturePage[] = []
  for (const { dataUrl, file } of pictures) {
    const address = dataUrl || (file && (await blobToDataUrl(file)))
    const picture = address && (await loadPicture(address, patienceMs))
    // One picture that can't be opened gives up the whole PDF, so no page goes missing unnoticed.
    if (!picture) return null
    const size = { width: picture.naturalWidth || 800, height: picture.naturalHeight || 1000 }
    // A PDF holds these two alone.
    const isKnown = /^data:image\/(?:png|jpe?g)/i.test(address)
    // Pixels become points at three quarters: a picture 800 wide gives a page 600 wide.
    const points = (pixels: number) => Math.max(1, Math.round(pixels * 0.75))
    pages.push({
      dataUrl: isKnown ? address : redraw(picture, size, 'image/jpeg', 0.92),
      width: points(size.width),
      height: points(size.height),
    })
  }
  return atDesk('bindPictures', [pages])
}

/**
 * These scales are measured against the page's own size: at 1.6 a page 600 wide is drawn 960
 * pixels wide.
 */
const attempts = [
  { scale: 1.6, quality: 0.72 },
  { scale: 1.25, quality: 0.6 },
  { scale: 0.95, quality: 0.5 },
  { scale: 0.75, quality: 0.42 },
]
/**
 * Pages after this one are left out of the redrawn PDF. SmallerPdf tells so in truncated, and
 * shrinkPdf then turns the copy down.
 */
const mostPages = 100

export interface SmallerPdf {
  blob: Blob
  pages: number
  /** Only the first pages are in it. */
  truncated: boolean
}

/**
 * A PDF that takes less room and has all that it had. Only a scan, which has no words to lose, may become pictures of its
 * pages.
 */
export async function shrinkPdf(
  given: Given & { file: Blob },
  target: number,
  tell: (stage: string) => void,
  signal: AbortSignal,
): Promise<Blob | null> {
  const { file } = given
  const lighter = await atDesk('lightenPdf', [file, target], { signal })
  const made = lighter && new Blob([lighter], { type: 'application/pdf' })
  if (made && (!target || made.size <= target)) return made
  const { form, forbidden } = await atDesk('partsOfPdf', [file], { signal })
  // No page is drawn in this case: the answer is the lightened copy even above the target, or null
  // if there is none.
  if (forbidden.includes('rewrite')) return made
  const read = () => atDesk('layoutOfPdf', [file], { signal })
  // A form counts as words, and a layout that can't be read gives undefined. Only an empty string,
  // from a layout that was read and held no words, lets the pages be drawn.
  const words = form.length > 0 ? 'a form' : (await guard('Looking for words in a PDF', read, null))?.text.trim()
  const drawn = words === '' ? await compressPdfToTarget(given, target, tell) : null
  // The drawn copy must hold all the pages and be smaller than the lightened one or, without that,
  // than the given file. It may still be above the target.
  const isWhole = drawn !== null && !drawn.truncated && drawn.blob.size < (made ?? file).size
  return isWhole ? drawn.blob : made
}

/** A PDF whose pages are pictures of the old ones: its text can't be marked any more. */
export function compressPdfToTarget(
  { file }: Given,
  target: number,
  tell: (stage: string) => void = () => {},
): Promise<SmallerPdf | null> {
  return guard('Making a PDF smaller', () => smallerPdf(file, target, tell), null)
}

async function smallerPdf(
  file: Blob | undefined,
  target: number,
  tell: (stage: string) => void,
): Promise<SmallerPdf | null> {
  // The reader has to be loaded first, since libraries.pdf is taken as present on the next line.
  if (!file || !(await loadPdfReader())) return null
  const opening = openPdf(libraries.pdf!, new Uint8Array(await file.arrayBuffer()))
  try {
    const document = await opening.promise
    const pages = Math.min(document.numPages, mostPages)
    let smallest: Blob | null = null
    // Each attempt draws the pages anew from the opened document, not from the pictures of the
    // attempt before, so losses don't add up.
    for (const { scale, quality } of attempts) {
      const drawn: PicturePage[] = []
      for (let number = 1; number <= pages; number += 1) {
        tell(`Compressing PDF — page ${number} of ${pages}…`)
        const page = await document.getPage(number)
        const viewport = page.getViewport({ scale })
        const canvas = window.document.createElement('canvas')
        Object.assign(canvas, { width: Math.round(viewport.width), height: Math.round(viewport.height) })
        await page.render({ canvas, viewport }).promise
        // Divided by the scale again, so the new page keeps the old size and only the picture on
        // it gets coarser.
        const [width, height] = [viewport.width / scale, viewport.height / scale]
        drawn.push({ dataUrl: canvas.toDataURL('image/jpeg', quality), width, height })
        page.cleanup()
      }
      const blob = await atDesk('bindPictures', [drawn])
      if (!blob) return null
      if (!smallest || blob.size < smallest.size) smallest = blob
      if (!target || blob.size <= target) break
    }
    return smallest && { blob: smallest, pages, truncated: document.numPages > pages }
  } finally {
    // Runs after a failure too, even when the document never opened, so that the reader lets go of
    // it.
    await opening.destroy()
  }
}

/** An archive of files. Two of the same name both go in. */
export async function compressFiles(files: readonly Given[]): Promise<Blob> {
  const members = new Map<string, Blob>()
  for (const { name = 'file', file, dataUrl, text } of files) {
    // The file itself comes first, then the data URL, then the text. An empty text still makes a
    // member, while an entry with none of the three is left out.
    const content = file ?? (dataUrl ? fileFrom(dataUrl, name) : text === undefined ? null : new Blob([text]))
    // The names already taken are handed along, because a second a.txt under the same key would
    // replace the first in the map.
    if (content) members.set(collisionName(zipMemberName76(name), members.keys()), content)
  }
  return atDesk('packFiles', [[...members]])
}
