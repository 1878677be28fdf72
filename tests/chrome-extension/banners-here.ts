import { safely } from '#rules/text'
import type { Elsewhere } from './elsewhere'

const most = { banners: 8, parts: 1000 }

/** What the page has from another site no script may read there. The extension asks for it anew, as nobody. */
const fromElsewhere = new Map<string, Promise<Elsewhere>>()
export function elsewhere(url: string, isPicture = false): Promise<Elsewhere> {
  const nothing = { text: '', dataUrl: '' }
  const ask = async () => {
    const told = (await chrome.runtime.sendMessage({ type: 'vexora-elsewhere', url, isPicture })) as Elsewhere | null
    // It may come only once somebody has read what asks for it.
    if (!told) fromElsewhere.delete(url)
    return told ?? nothing
  }
  const found = fromElsewhere.get(url) ?? ask().catch(() => nothing)
  fromElsewhere.set(url, found)
  return found
}

/** “Reading on subscribes” may stand in a picture alone, far from any button. */
export async function bannersHere(): Promise<string[]> {
  const isBanner = (width: number, height: number) => width > 300 && width > 2 * height && height > 20
  const inSight = [...document.images].filter(
    (one) => isBanner(one.naturalWidth, one.naturalHeight) && one.checkVisibility(),
  )
  const parts = [...document.querySelectorAll(mayBePainted)].slice(0, most.parts)
  const painted = parts.flatMap((one) => {
    const { width, height } = one.getBoundingClientRect()
    const [, url] = isBanner(width, height) ? (/url\("(.+?)"\)/.exec(getComputedStyle(one).backgroundImage) ?? []) : []
    return url && one.checkVisibility() ? [url] : []
  })
  const all = [...inSight.map((one) => pictureOf(one.currentSrc, one)), ...painted.map((url) => pictureOf(url))]
  return (await Promise.all(all.slice(0, most.banners))).filter(Boolean)
}
const mayBePainted = 'a, article, aside, body, div, figure, footer, header, main, p, section'

/** By their addresses: each is drawn once. */
const pictures = new Map<string, Promise<string>>()

function pictureOf(url: string, image?: HTMLImageElement): Promise<string> {
  const drawn = () =>
    drawnFrom(url, image).catch(() => {
      pictures.delete(url)
      return ''
    })
  const found = pictures.get(url) ?? drawn()
  pictures.set(url, found)
  return found
}

/** As it is there already, where Chrome gives that. */
async function drawnFrom(url: string, image?: HTMLImageElement): Promise<string> {
  const own = image && safely(() => draw(image), '')
  if (own) return own
  const copy = new Image()
  copy.src = url.startsWith('data:') ? url : (await elsewhere(url, true)).dataUrl
  await copy.decode()
  return draw(copy)
}

function draw(image: HTMLImageElement): string {
  const canvas = document.createElement('canvas')
  canvas.width = Math.min(image.naturalWidth, 1000)
  canvas.height = (image.naturalHeight * canvas.width) / image.naturalWidth
  const drawing = canvas.getContext('2d')!
  // Letters on nothing would be read on black.
  drawing.fillStyle = '#fff'
  drawing.fillRect(0, 0, canvas.width, canvas.height)
  drawing.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', 0.8)
}
