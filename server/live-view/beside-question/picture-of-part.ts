import type { PagePicture, PartOfPicture } from '#rules/wire/live-view-routes'
import type { Part } from './part-around'
import type { PartToSet } from './parts-to-set'
import type { Aside } from './push-aside'
import type { PartSeen } from './steps-before'

/** The part of a page that a control belongs to, in a window so wide and high. */
export interface PartHere extends Part {
  wide: number
  high: number
  /** For what a page sends by itself there is no control. What is in view tells enough then. */
  isAimed: boolean
  /** It lies over the page, as on a sheet to confirm what is set below. */
  isOver: boolean
  /** Where the control is, as long as it can be seen. */
  pressed?: NonNullable<PartOfPicture['pressed']> | undefined
}

/** What is in view between these heights. Nothing where it can't be seen any more. */
export type Shoot = (from: number, to: number, sides: Pick<Part, 'left' | 'right'>) => Promise<PagePicture[]>

/** What a picture grows by, in this order. Where time is short the earlier ones end first, since the later ones tell more. */
export type Stage = 'asides' | 'screens' | 'parts' | 'start'

/** How a page is looked at. The server's browser does it in another way than the user's own Chrome. */
export interface Eyes {
  /** First the page is read back by so much, or on, and draws itself there. */
  look(back?: number): Promise<PartHere | null>
  shoot: Shoot
  /** What is out of view between these heights, in all that one scrolls by itself. */
  asides(from: number, to: number, stage: Stage): Promise<PagePicture[]>
  /** What lies there under something that floats over the page, such as an offer to chat. */
  uncovered(from: number, to: number, sides: Pick<Part, 'left' | 'right'>): Promise<PagePicture[]>
  /** The parts of a long page between these heights in which something is set, those first that matter most. */
  find(between: { from: number; to: number; most: number }): Promise<readonly number[]>
  /** One of these, read on to. */
  show(place: number, head: number): Promise<PartToSet | null>
  isInTime(stage: Stage): boolean
}

/** Screens in a row, those that all other parts of a long page fill together, and what is scrolled by itself, up to so many pixels. */
const most = { screens: 2, parts: 3, boxes: 3, aside: 2400 }
/** In pixels, above its heading. */
const edge = 12
/** In pixels: up to the start of any page. */
const far = 100_000

/**
 * What somebody has to see who decides about a control. Much of what is set in a page a site only draws, each in its own way, and no program knows them all.
 * What isn't in view comes along only if the page may be read for it: no browser draws anything else without telling the page.
 */
export async function pictureOfPart(eyes: Eyes, mayReadOn: boolean): Promise<PartSeen | null> {
  const first = await eyes.look()
  if (!first) return null
  const mayRead = mayReadOn && first.isAimed
  const part = mayRead ? await readOn(eyes, first) : first
  const { head, to, pressed, isForAll } = part
  const from = isForAll && pressed ? Math.max(part.from, pressed.y - 2 * edge) : part.from
  const [last] = await eyes.shoot(from, to, first)
  if (!last) return null
  const top = head > 0 ? await eyes.shoot(0, head, { left: 0, right: first.wide }) : []
  const bare = first.isAimed && !first.isOver ? await eyes.uncovered(from, to, first) : []
  const above = [...top, ...(await seenAbove(eyes, first, part, mayRead)), ...bare]
  const placed = pressed && { ...pressed, x: pressed.x - first.left, y: pressed.y - from }
  return {
    part: { ...last, ...(above.length > 0 && { above }), ...(placed && { pressed: placed }) },
    isOver: first.isOver,
    ...(mayRead ? { top: -far, bottom: first.bottom } : { top: first.from, bottom: first.to }),
    edge: placed ? (first.pressed?.y ?? 0) - placed.y : from,
  }
}

/** What is ticked below the button belongs to it as well. The button stays in view. */
async function readOn(eyes: Eyes, first: PartHere): Promise<PartHere> {
  const { stays, further, head, pressed } = first
  const room = stays ? far : (pressed?.y ?? 0) - Math.max(head, 0) - edge
  const on = Math.min(further, room)
  return on > edge ? ((await eyes.look(-on)) ?? first) : first
}

/** From the start of the page down to the part, with what is out of view beside that. */
async function seenAbove(eyes: Eyes, first: PartHere, part: PartHere, mayRead: boolean): Promise<PagePicture[]> {
  const { isForAll, head } = part
  const { isOver, wide, high } = first
  const near = mayRead && !isForAll ? await screensAbove(eyes, first, part) : null
  const { start, from, top } = near?.highest ?? part
  const upTo = isForAll ? far : from
  const between = { from: start + high, to: upTo, most: most.parts * high }
  const isLong = mayRead && !isOver && between.from < between.to
  const middle = isLong ? await partsToSet(eyes, between, head) : []
  // For whom and for when it is often stands at the start of a page, above a long list.
  const atStart = mayRead && !isOver && eyes.isInTime('start') ? await eyes.look(far) : null
  const gone = atStart ? atStart.top - top : 0
  const isBeyond = gone > edge || isForAll
  const begin = isBeyond ? await eyes.shoot(head, Math.min(upTo + gone, high), { left: 0, right: wide }) : []
  return [...begin, ...middle, ...(near?.pictures ?? [])]
}

/** Up from the part, one screen after another. */
async function screensAbove(eyes: Eyes, first: PartHere, part: PartHere) {
  const pictures = await eyes.asides(part.from, part.to, part.start < -edge ? 'asides' : 'start')
  let highest = part
  for (let screens = 1; screens < most.screens && eyes.isInTime('screens'); screens += 1) {
    const { top, from, to } = highest
    const next = top < from ? await eyes.look(Math.min(from - top + edge, (to - from) * 0.8)) : null
    const gone = next ? next.top - top : 0
    if (!next || gone < 1) break
    const seen = [next.from, Math.min(from + gone, next.to)] as const
    pictures.unshift(...(await eyes.shoot(...seen, first)), ...(await eyes.asides(...seen, 'screens')))
    highest = next
  }
  return { pictures, highest }
}

/** What can be set between two heights of a long page, from top to bottom. */
async function partsToSet(eyes: Eyes, between: Parameters<Eyes['find']>[0], head: number): Promise<PagePicture[]> {
  const pictures: PagePicture[][] = []
  for (const place of await eyes.find(between)) {
    if (!eyes.isInTime('parts')) break
    const part = await eyes.show(place, head)
    if (!part || part.bottom - part.top < 2 * edge) continue
    const aside = part.hasAside ? await eyes.asides(part.top, part.bottom, 'parts') : []
    pictures[place] = [...(await eyes.shoot(part.top, part.bottom, part)), ...aside]
  }
  return pictures.flat()
}

/** What is out of view in all that is scrolled by itself. Each stands as before in the end. `push`: the first, second or third of them, so far. */
export async function partsAside(
  push: (place: number, at: number | null) => Promise<Aside | null>,
  shoot: Shoot,
  isInTime: () => boolean,
): Promise<PagePicture[]> {
  const pictures: PagePicture[] = []
  for (let place = 0; place < most.boxes && isInTime(); place += 1) {
    const box = await push(place, null)
    if (!box) break
    const step = box.seen - edge
    for (let at = 0; at < Math.min(box.most + step - 2 * edge, most.aside) && isInTime(); at += step) {
      if (Math.abs(Math.min(at, box.most) - box.at) < edge) continue
      await push(place, at)
      pictures.push(...(await shoot(box.top, box.bottom, box)))
    }
    await push(place, box.at)
  }
  return pictures
}
