import type { PartToSet } from '../../server/live-view/beside-question/parts-to-set'
import {
  type Eyes,
  type PartHere,
  partsAside,
  pictureOfPart,
  type Shoot,
  type Stage,
} from '../../server/live-view/beside-question/picture-of-part'
import type { Aside } from '../../server/live-view/beside-question/push-aside'
import type { PartSeen } from '../../server/live-view/beside-question/steps-before'

/** What the page does and tells. */
export interface InPage extends Pick<Eyes, 'find'> {
  look(back?: number): Promise<PartHere>
  show(place: number, head: number): Promise<PartToSet | null>
  push(place: number, from: number, to: number, at: number | null): Promise<Aside | null>
  /** What floats over something that is set there, such as an offer to chat, is out of sight until `coverAgain`. */
  uncover(from: number, to: number): Promise<Bare | null>
  coverAgain(): Promise<unknown>
  /** The window as it is. Chrome shows an extension the tab in front alone, so this fails where that is another one. */
  take(): Promise<ImageBitmap>
  /** All that was read back, or on, stands again where it stood. */
  goBack(): Promise<unknown>
}

/** What has come up below it, in pixels of the window. */
export interface Bare {
  top: number
  bottom: number
}

const quality = 0.72
/** So many pictures are taken at most until each part of it ends. For each the user sees their page move, for half a second. */
const most: Readonly<Record<Stage, number>> = { asides: 4, screens: 5, parts: 8, start: 9 }
const mostAsides = 3
/** In milliseconds. Chrome gives two pictures a second, and a page that was read back has drawn itself by then. */
const between = 550
let takenAt = 0

/** The part of a page that a control belongs to, as far as one gets: whoever is asked may go to another tab at any moment. */
export async function pictureHere(
  { look, find, show, push, uncover, coverAgain, take, goBack }: InPage,
  mayRead: boolean,
  isWanted: () => boolean,
): Promise<PartSeen | null> {
  let wide = 0
  let taken = 0
  /** Chrome shows all of the window at once, and that holds until the page moves. */
  let view: ImageBitmap | null = null
  const moved = <Told>(told: Told) => {
    view = null
    return told
  }
  const isInTime = (stage: Stage) => isWanted() && taken < most[stage]
  const shoot: Shoot = async (from, to, sides) => {
    if (!view) {
      const isFirst = taken === 0
      taken += 1
      view = await inTurn(take).catch((problem: unknown) => {
        if (isFirst) throw problem
        taken = Number.POSITIVE_INFINITY
        return null
      })
    }
    return view ? [await cutOut(view, view.width / wide, { ...sides, from, to })] : []
  }
  const eyes: Eyes = {
    async look(back) {
      const here = moved(await look(back))
      wide = here.wide
      return here
    },
    shoot,
    async asides(from, to, stage) {
      const before = taken
      const pushed = async (place: number, at: number | null) => {
        const box = await push(place, from, to, at)
        return at === null ? box : moved(box)
      }
      return partsAside(pushed, shoot, () => isInTime(stage) && taken - before < mostAsides)
    },
    async uncovered(from, to, sides) {
      const bare = await uncover(from, to)
      if (!bare) return []
      view = null
      // The user sees that it is gone, so it is for no longer than one picture takes.
      try {
        return await shoot(bare.top, bare.bottom, sides)
      } finally {
        moved(await coverAgain())
      }
    },
    find,
    show: async (...part) => moved(await show(...part)),
    isInTime,
  }
  try {
    return await pictureOfPart(eyes, mayRead)
  } finally {
    if (mayRead) await goBack()
  }
}

async function cutOut(
  view: ImageBitmap,
  scale: number,
  { left, right, from, to }: Record<'left' | 'right' | 'from' | 'to', number>,
) {
  const [w, h] = [right - left, to - from]
  const canvas = new OffscreenCanvas(Math.max(1, w * scale), Math.max(1, h * scale))
  canvas.getContext('2d')!.drawImage(view, -left * scale, -from * scale)
  return { image: await addressOf(canvas, quality), w, h }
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
