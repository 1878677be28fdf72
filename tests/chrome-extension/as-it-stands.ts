import type { PagePicture, PartPictured } from '#rules/wire/live-view-routes'
import type { Part } from '../../server/live-view/seen/part-around'
import type { PartToSet } from '../../server/live-view/seen/parts-to-set'
import type { Aside } from '../../server/live-view/seen/push-aside'
import type { PartSeen } from '../../server/live-view/seen/steps-before'

/** Where the part of a page lies that a control belongs to, in a window so wide and high. */
export interface PartHere extends Part {
  wide: number
  high: number
  isOver: boolean
  pressed?: NonNullable<PartPictured['pressed']>
}

interface Eyes {
  /** First the page is read back by so much, or on. */
  look(back?: number): Promise<PartHere>
  /** The window as it is. Chrome shows an extension the tab in front alone, so this fails where that is another one. */
  take(): Promise<ImageBitmap>
  /** The first, second or third thing between these heights that one scrolls by itself, pushed so far. */
  push(place: number, from: number, to: number, at: number | null): Promise<Aside | null>
  /** The parts of a long page between two heights in which something is set, those first that matter most. */
  find(between: { from: number; to: number; most: number }): Promise<number[]>
  /** One of these, read on to. */
  show(place: number, head: number): Promise<PartToSet | null>
  /** All that was read back, or on, stands again where it stood. */
  goBack(): Promise<unknown>
}

const quality = 0.72
/** Each takes half a second, in which the user sees their page move. */
const most = { screens: 2, asides: 3, parts: 3 }
/** In pixels, above its heading. */
const edge = 12
/** In pixels: up to the start of any page. */
const far = 100_000
/** In milliseconds. Chrome gives two pictures a second, and a page that was read back has drawn itself by then. */
const between = 550
let takenAt = 0

/** As `pictureAround` in the server's browser, as far as one gets: whoever is asked may go to another tab at any moment. */
export async function pictureHere({ look, take, push, find, show, goBack }: Eyes, mayRead: boolean): Promise<PartSeen> {
  const first = await look()
  const { left, right, wide, high, isOver, isForAll } = first
  const cut = async (view: ImageBitmap, from: number, to: number, sides = { left, right }): Promise<PagePicture> => {
    const scale = view.width / wide
    const [w, h] = [sides.right - sides.left, to - from]
    const canvas = new OffscreenCanvas(Math.max(1, w * scale), Math.max(1, h * scale))
    canvas.getContext('2d')!.drawImage(view, -sides.left * scale, -from * scale)
    return { image: await addressOf(canvas, quality), w, h }
  }
  const whole = { left: 0, right: wide }
  let part = first
  const read = async (by: number) => {
    const { top } = part
    part = await look(by)
    return part.top - top
  }
  const asides = async (from: number, to: number) => {
    const pictures: PagePicture[] = []
    for (let place = 0; place < most.asides && pictures.length < most.asides; place += 1) {
      const box = await push(place, from, to, null)
      if (!box) break
      const step = box.seen - edge
      for (let at = 0; at < box.most + step - 2 * edge && pictures.length < most.asides; at += step) {
        if (Math.abs(Math.min(at, box.most) - box.at) < edge) continue
        await push(place, from, to, at)
        const view = await inTurn(take).catch(() => null)
        if (view) pictures.push(await cut(view, box.top, box.bottom, box))
      }
      await push(place, from, to, box.at)
    }
    return pictures
  }
  const partsToSet = async (from: number, to: number, head: number) => {
    const pictures: PagePicture[] = []
    const places = await find({ from, to, most: most.parts * high })
    for (const place of places.slice(0, most.parts)) {
      const box = await show(place, head)
      const isSeen = box !== null && box.bottom - box.top > 2 * edge
      const view = isSeen && (await inTurn(take).catch(() => null))
      if (view) pictures[place] = await cut(view, box.top, box.bottom, box)
    }
    return pictures.flat()
  }
  try {
    const { stays, further, head, pressed: there } = first
    const room = stays ? further : (there?.y ?? 0) - Math.max(head, 0) - edge
    if (mayRead && Math.min(further, room) > edge) await read(-Math.min(further, room))
    const { from, to, pressed } = part
    const view = await inTurn(take)
    const last = await cut(view, from, to)
    const top = part.head > 0 ? [await cut(view, 0, part.head, whole)] : []
    const above = mayRead ? await asides(from, to) : []
    for (let screens = 1; mayRead && !isForAll && part.top < part.from && screens < most.screens; screens += 1) {
      const before = part
      const by = await read(Math.min(before.from - before.top + edge, (before.to - before.from) * 0.8))
      const next = by < 1 ? null : await inTurn(take).catch(() => null)
      if (!next) break
      above.unshift(await cut(next, part.from, Math.min(before.from + by, part.to)))
    }
    const upTo = isForAll ? far : part.from
    const second = part.start + high
    if (mayRead && !isOver && second < upTo) {
      above.unshift(...(await partsToSet(second, upTo, part.head)))
      part = await look(0)
    }
    // For whom and for when it is often stands at the start of a page.
    const gone = mayRead && !isOver ? await read(far) : 0
    const start = gone > edge || (mayRead && isForAll) ? await inTurn(take).catch(() => null) : null
    if (start) above.unshift(await cut(start, part.head, Math.min(upTo + gone, high), whole))
    above.unshift(...top)
    const placed = pressed && { ...pressed, x: pressed.x - left, y: pressed.y - from }
    return {
      part: { ...last, ...(above.length > 0 && { above }), ...(placed && { pressed: placed }) },
      isOver,
      ...(mayRead
        ? { top: isForAll ? first.from : -far, bottom: first.bottom }
        : { top: first.from, bottom: first.to }),
      edge: placed && there ? there.y - placed.y : from,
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
