import type { PagePicture, PartPictured } from '#rules/wire/live-view-routes'
import type { Part } from '../../server/live-view/seen/part-around'

/** Where the part of a page lies that a control belongs to, in a window so wide. */
export interface PartHere extends Part {
  wide: number
  pressed?: NonNullable<PartPictured['pressed']>
}

interface Eyes {
  /** First the page is read back by so much, or on. */
  look(back?: number): Promise<PartHere>
  /** The window as it is. Chrome shows an extension the tab in front alone, so this fails where that is another one. */
  take(): Promise<ImageBitmap>
  /** All that was read back, or on, stands again where it stood. */
  goBack(): Promise<unknown>
}

const quality = 0.72
const mostScreens = 4
/** In pixels, above its heading. */
const edge = 12
/** In milliseconds. Chrome gives two pictures a second, and a page that was read back has drawn itself by then. */
const between = 550
let takenAt = 0

/** As `pictureAround` in the server's browser, as far as one gets: whoever is asked may go to another tab at any moment. */
export async function pictureHere({ look, take, goBack }: Eyes, mayRead: boolean): Promise<PartPictured> {
  const first = await look()
  const { left, right, wide } = first
  const cut = async (view: ImageBitmap, from: number, to: number, isWhole = false): Promise<PagePicture> => {
    const scale = view.width / wide
    const [x, w, h] = isWhole ? [0, wide, to - from] : [left, right - left, to - from]
    const canvas = new OffscreenCanvas(Math.max(1, w * scale), Math.max(1, h * scale))
    canvas.getContext('2d')!.drawImage(view, -x * scale, -from * scale)
    return { image: await addressOf(canvas, quality), w, h }
  }
  let part = first
  const read = async (by: number) => {
    const { top } = part
    part = await look(by)
    return part.top - top
  }
  try {
    const { stays, further, head, pressed: there } = first
    const room = stays ? further : (there?.y ?? 0) - Math.max(head, 0) - edge
    if (mayRead && Math.min(further, room) > edge) await read(-Math.min(further, room))
    const { from, to, pressed } = part
    const view = await inTurn(take)
    const last = await cut(view, from, to)
    const top = part.head > 0 ? [await cut(view, 0, part.head, true)] : []
    const above: PagePicture[] = []
    while (mayRead && part.top < part.from && above.length < mostScreens - 1) {
      const before = part
      const by = await read(Math.min(before.from - before.top + edge, (before.to - before.from) * 0.8))
      const next = by < 1 ? null : await inTurn(take).catch(() => null)
      if (!next) break
      above.unshift(await cut(next, part.from, before.from + by))
    }
    above.unshift(...top)
    return {
      ...last,
      ...(above.length > 0 && { above }),
      ...(pressed && { pressed: { ...pressed, x: pressed.x - left, y: pressed.y - from } }),
    }
  } finally {
    if (mayRead) await goBack()
  }
}

async function inTurn(take: () => Promise<ImageBitmap>): Promise<ImageBitmap> {
  await new Promise((goOn) => setTimeout(goOn, Math.max(0, takenAt + between - Date.now())))
  takenAt = Date.now()
  return take()
}

export async function addressOf(canvas: OffscreenCanvas, quality: number): Promise<string> {
  const blob = await canvas.convertToBlob({ type: 'image/jpeg', quality })
  return `data:image/jpeg;base64,${btoa(Array.from(new Uint8Array(await blob.arrayBuffer()), (byte) => String.fromCharCode(byte)).join(''))}`
}
