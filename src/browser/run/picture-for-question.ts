import type { ChromeError } from '#browser/chrome/actions'
import { myChrome } from '#browser/chrome/my-chrome'
import type { Job } from '#browser/run/one-run'
import type { BrowserTask } from '#chats/browser-cards'
import { messageKey } from '#chats/message'
import type { PictureBeside } from '#chats/picture-beside'
import { lvPost5 } from '#relay/live-view'
import type { PartOfPicture, PartPictured, PartToPicture } from '#rules/wire/live-view-routes'

const patience = 5000
const quality = 0.85
/** Below an earlier step, in pixels of the page. */
const gap = { high: 12, colour: '#c9c9d2' }
/** A phone draws nothing at all of a picture with more. */
const mostDots = 16_000_000
/** In pixels of the page, around the control. One of the two colours can be seen on any ground. What was pressed before has a thin one. */
const frame = {
  ...{ room: 5, corner: 8 },
  lines: { now: [['#fff', 6] as const, ['#d6006c', 3] as const], before: [['#d6006c', 1] as const] },
}

/**
 * The part of the page that a question is about, with all that is set there: many a site only draws that, and then no words of ours tell it. Null where it
 * can't be seen. `isAnew`: the page says something else by now, and so it has to be shown.
 */
export async function pictureFor(
  { message, task, run }: Job,
  question: number,
  isAnew = false,
): Promise<PictureBeside | null> {
  if (!task.sessionId) return null
  const asked: PartToPicture = { sessionId: task.sessionId, held: question, ...(isAnew && { isAnew }) }
  const part = task.mcMode19
    ? await seenInOwnChrome(task, question, isAnew).catch((error: ChromeError) => error.mcCode)
    : await lvPost5('/shot', asked, patience, run.stop.signal).catch(() => null)
  if (part === 'tab_hidden') return { image: '', w: 0, h: 0, of: messageKey(message) }
  return typeof part === 'object' && part?.image ? drawn(part).catch(() => part) : null
}

/** Chrome shows an extension only a tab in front. An older extension gives no part. */
async function seenInOwnChrome(
  { mcTabId19: tabId = -1 }: BrowserTask,
  held: number,
  isAnew: boolean,
): Promise<PartPictured | null> {
  const { part } = await myChrome.screenshot(tabId, { held, isAnew })
  const seen = part && seenIn(part)
  return seen ? { ...seen, above: (part.above ?? []).flatMap((one) => seenIn(one) ?? []) } : null
}

type Told<Given> = { [Name in keyof Given]?: Given[Name] extends object | undefined ? Told<Given[Name]> : Given[Name] }
function seenIn({
  image,
  w,
  h,
  pressed: { x, y, w: wide, h: high } = {},
  only: { from, to } = {},
}: Told<PartOfPicture>) {
  if (!image || !w || !h) return null
  const isPlaced = x !== undefined && y !== undefined && wide !== undefined && high !== undefined
  return {
    ...{ image, w, h },
    ...(isPlaced && { pressed: { x, y, w: wide, h: high } }),
    ...(from !== undefined && to !== undefined && { only: { from, to } }),
  }
}

/** In one picture. Nobody has to look for what is pressed. */
async function drawn({ above = [], pressed, ...last }: PartPictured): Promise<PictureBeside> {
  if (above.length === 0 && !pressed) return last
  const parts = [...above, last]
  const bitmaps = await Promise.all(
    parts.map(async ({ image }) => createImageBitmap(await (await fetch(image)).blob())),
  )
  const scale = bitmaps.at(-1)!.width / last.w
  const strips = bitmaps.map((bitmap, at) => {
    const { w, h, only }: PartOfPicture = parts[at]!
    const size = bitmap.width / w
    const { from, to } = only ?? { from: 0, to: h }
    const beyond = only ? Math.round(gap.high * size) : 0
    return { bitmap, top: Math.round(from * size), high: Math.round((to - from) * size), gap: beyond }
  })
  const { room, lines } = frame
  // It may lie at the very edge of the window.
  const beyond = pressed ? Math.max(0, pressed.y + pressed.h + 2 * room - last.h) * scale : 0
  const width = Math.max(...bitmaps.map((one) => one.width))
  const height = strips.reduce((sum, one) => sum + one.high + one.gap, beyond)
  const smaller = Math.min(1, Math.sqrt(mostDots / (width * height)))
  const size = { w: Math.floor(width * smaller), h: Math.floor(height * smaller) }
  const surface = Object.assign(document.createElement('canvas'), { width: size.w, height: size.h })
  const pen = surface.getContext('2d')!
  pen.scale(smaller, smaller)
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, width, height)
  let down = 0
  for (const [at, { bitmap, top, high, gap: between }] of strips.entries()) {
    pen.drawImage(bitmap, 0, top, bitmap.width, high, 0, down, bitmap.width, high)
    const before = above[at]
    if (before?.pressed) mark(pen, before.pressed, down - top, bitmap.width / before.w, lines.before)
    down += high
    pen.fillStyle = gap.colour
    pen.fillRect(0, down, width, between)
    down += between
  }
  const top = down - strips.at(-1)!.high
  if (pressed) mark(pen, pressed, top, scale, lines.now)
  return {
    image: surface.toDataURL('image/jpeg', quality),
    ...size,
    hasSteps: above.some(({ only }) => only !== undefined),
    ...(pressed && { at: (top + (pressed.y + pressed.h / 2) * scale) * smaller }),
  }
}

function mark(
  pen: CanvasRenderingContext2D,
  { x, y, w, h }: NonNullable<PartOfPicture['pressed']>,
  top: number,
  scale: number,
  lines: readonly (readonly [colour: string, width: number])[],
): void {
  const { room, corner } = frame
  pen.save()
  pen.translate(0, top)
  pen.scale(scale, scale)
  for (const [strokeStyle, lineWidth] of lines) {
    Object.assign(pen, { strokeStyle, lineWidth })
    pen.beginPath()
    pen.roundRect(x - room, y - room, w + 2 * room, h + 2 * room, corner)
    pen.stroke()
  }
  pen.restore()
}
