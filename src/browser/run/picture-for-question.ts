import type { ChromeError } from '#browser/chrome/actions'
import { myChrome } from '#browser/chrome/my-chrome'
import type { Job } from '#browser/run/one-run'
import type { BrowserTask } from '#chats/browser-cards'
import type { PictureBeside } from '#chats/picture-beside'
import { lvPost5 } from '#relay/live-view'
import type { PagePicture, PartOfPicture, PartPictured, PartToPicture } from '#rules/wire/live-view-routes'

const patience = 5000
const quality = 0.85
/** In pixels of the page, around the control. One of the two colours can be seen on any ground. */
const frame = { room: 5, corner: 8, lines: [['#fff', 6] as const, ['#d6006c', 3] as const] }

/**
 * The part of the page that a question is about, with all that is set there: many a site only draws that, and then no words of ours tell it. Null where it
 * can't be seen. `isAnew`: the page says something else by now, and so it has to be shown.
 */
export async function pictureFor({ task, run }: Job, question: number, isAnew = false): Promise<PictureBeside | null> {
  if (!task.sessionId) return null
  const asked: PartToPicture = { sessionId: task.sessionId, held: question, ...(isAnew && { isAnew }) }
  const part = task.mcMode19
    ? await seenInOwnChrome(task, question, isAnew).catch((error: ChromeError) => error.mcCode)
    : await lvPost5('/shot', asked, patience, run.stop.signal).catch(() => null)
  if (part === 'tab_hidden') return { image: '', w: 0, h: 0 }
  return typeof part === 'object' && part?.image ? drawn(part).catch(() => part) : null
}

/** Chrome shows an extension only a tab in front. An older extension gives no part. */
async function seenInOwnChrome(
  { mcTabId19: tabId = -1 }: BrowserTask,
  held: number,
  isAnew: boolean,
): Promise<PartPictured | null> {
  const part = (await myChrome.screenshot(tabId, { held, isAnew })).part
  const seen = part && seenIn(part)
  if (!seen) return null
  const { x, y, w, h } = part.pressed ?? {}
  const isPlaced = x !== undefined && y !== undefined && w !== undefined && h !== undefined
  return {
    ...seen,
    above: (part.above ?? []).flatMap(({ only, ...one }) => {
      const picture = seenIn(one)
      return picture ? [{ ...picture, ...cutTo(only) }] : []
    }),
    ...(isPlaced && { pressed: { x, y, w, h } }),
  }
}
const cutTo = ({ from, to }: { from?: number; to?: number } = {}): Pick<PartOfPicture, 'only'> =>
  from !== undefined && to !== undefined ? { only: { from, to } } : {}
const seenIn = ({ image, w, h }: Partial<PagePicture>): PagePicture | null => (image && w && h ? { image, w, h } : null)

/** In one picture. Nobody has to look for what is pressed. */
async function drawn({ above = [], pressed, ...last }: PartPictured): Promise<PictureBeside> {
  if (above.length === 0 && !pressed) return last
  const parts = [...above, last]
  const bitmaps = await Promise.all(
    parts.map(async ({ image }) => createImageBitmap(await (await fetch(image)).blob())),
  )
  const scale = bitmaps.at(-1)!.width / last.w
  const strips = bitmaps.map((bitmap, at) => {
    const { w, h, only = { from: 0, to: h } }: PartOfPicture = parts[at]!
    const size = bitmap.width / w
    return { bitmap, top: Math.round(only.from * size), high: Math.round((only.to - only.from) * size) }
  })
  const { room, corner, lines } = frame
  // It may lie at the very edge of the window.
  const beyond = pressed ? Math.max(0, pressed.y + pressed.h + 2 * room - last.h) * scale : 0
  const width = Math.max(...bitmaps.map((one) => one.width))
  const height = strips.reduce((sum, one) => sum + one.high, beyond)
  const surface = Object.assign(document.createElement('canvas'), { width, height })
  const pen = surface.getContext('2d')!
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, width, height)
  let down = 0
  for (const { bitmap, top, high } of strips) {
    pen.drawImage(bitmap, 0, top, bitmap.width, high, 0, down, bitmap.width, high)
    down += high
  }
  const top = down - strips.at(-1)!.high
  if (pressed) {
    pen.translate(0, top)
    pen.scale(scale, scale)
    for (const [strokeStyle, lineWidth] of lines) {
      Object.assign(pen, { strokeStyle, lineWidth })
      pen.beginPath()
      pen.roundRect(pressed.x - room, pressed.y - room, pressed.w + 2 * room, pressed.h + 2 * room, corner)
      pen.stroke()
    }
  }
  return {
    image: surface.toDataURL('image/jpeg', quality),
    w: width,
    h: height,
    ...(pressed && { at: top + (pressed.y + pressed.h / 2) * scale }),
  }
}
