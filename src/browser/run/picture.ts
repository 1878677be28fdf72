import { lvNotePage } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { forgetSession, whileOnScreen } from '#browser/live/session'
import { codeOf, tabOnScreen, whyOf } from '#browser/live/worker'
import { watchForFreeze } from '#browser/run/frozen'
import { markHealthy } from '#browser/status'
import { isAtWork } from '#browser/task/latest'
import { bwPublish27, onWorkspace } from '#browser/workspace/publish'
import { bw27 } from '#browser/workspace/record'
import { guard } from '#core/guard'
import { shape } from '#core/readers'
import { pause } from '#relay/deadline'
import { lvPost5, lvStreamFetch76 } from '#relay/live-view'
import { safely } from '#rules/text'
import type { PagePicture, StreamedPicture } from '#rules/wire/live-view-routes'

/**
 * The picture of the page on screen moves as a film while the workspace is open, and as one picture after another while a
 * task is at work behind it. Else nobody asks for any: each would tell the server that the page is still needed, and its
 * browser would never end. A picture is a long text that is passed on and kept nowhere but in `bw27.shot`.
 */
const times = { between: 1600, withoutFilm: 800, untilNextFilm: 10_000, shot: 20_000, blank: 700 }
const failuresUntilLost = 3

let followed: AbortSignal | null = null
let isListening = false

/** May be called at any time: a page that is followed already stays so, and one that nobody sees waits until it is seen. */
export function followPicture(): void {
  if (!isListening) {
    isListening = true
    onWorkspace(followPicture)
    document.addEventListener('visibilitychange', followPicture)
  }
  const left = whileOnScreen()
  if (!lv102.sessionId || followed === left || !isSeen()) return
  followed = left
  void guard('Showing the picture of a page', () => follow(left), undefined)
}

function isSeen(): boolean {
  return !document.hidden && (lv102.open || isAtWork(lv102.taskMsg?.lvTask))
}

async function follow(left: AbortSignal): Promise<void> {
  let nextFilm = 0
  let hasFilm = true
  let failures = 0
  const note = watchForFreeze()
  while (!left.aborted && isSeen()) {
    if (hasFilm && wantsFilm() && Date.now() >= nextFilm) {
      hasFilm = await film(left)
      // It may have broken off, or nobody looks just now.
      nextFilm = wantsFilm() ? Date.now() + times.untilNextFilm : 0
    }
    if (!left.aborted && isSeen()) {
      const trouble = await takePicture(left)
      if (trouble === 'UNSUPPORTED') return showSmallPage()
      failures = trouble === null ? 0 : failures + 1
      // A film tells of each change by itself.
      if (!hasFilm && trouble === null) note(bw27.shot)
      if (failures === failuresUntilLost) setLost(true)
    }
    await pause(hasFilm ? times.between : times.withoutFilm, left).catch(() => undefined)
  }
  if (followed === left) followed = null
}

function wantsFilm(): boolean {
  return lv102.open && !document.hidden
}

/** False when the worker has none of this page. True when it has ended, or nobody looks any more. */
async function film(left: AbortSignal): Promise<boolean> {
  const stop = new AbortController()
  const { sessionId, targetId } = tabOnScreen()
  const names = new URLSearchParams({ sessionId, ...(targetId && { targetId }) })
  try {
    const response = await lvStreamFetch76(`/stream?${names}`, AbortSignal.any([left, stop.signal]))
    if (!response.ok || !response.body) return response.status !== 501
    const reader = response.body.pipeThrough(new TextDecoderStream()).getReader()
    for (let rest = ''; wantsFilm(); ) {
      const { done, value } = await reader.read()
      if (done) break
      const events = (rest + value).split('\n\n')
      rest = events.pop()!
      // Whoever is slow sees what is, and not what was.
      const latest = events.map(readPicture).findLast((picture) => picture !== null)
      if (!latest) continue
      await showPicture(latest, left)
      lvNotePage(latest, sessionId)
    }
  } catch {
    // The connection broke, or the page was left: single pictures go on until the next film.
  } finally {
    stop.abort()
  }
  return true
}

const readStreamed = shape<StreamedPicture>(() => ({ image: '', w: 0, h: 0, url: '', title: '' }))

function readPicture(event: string): StreamedPicture | null {
  const data = /^data: (.+)$/m.exec(event)?.[1]
  const picture = data ? readStreamed(safely((): unknown => JSON.parse(data), null)) : null
  return picture?.image ? picture : null
}

/** What went wrong, null when nothing did. */
async function takePicture(left: AbortSignal): Promise<string | null> {
  const tab = tabOnScreen()
  try {
    const { url } = lv102
    const picture = await lvPost5('/shot', tab, times.shot, left)
    await showPicture({ ...picture, url: url === lv102.url ? url : '' }, left)
    return null
  } catch (error) {
    if (left.aborted) return null
    const code = codeOf(error)
    if (code === 'SESSION_GONE') {
      forgetSession(tab.sessionId, whyOf(error))
      bwPublish27()
    }
    return code || 'failed'
  }
}

/** With the address of its page. */
type Shown = PagePicture & Pick<StreamedPicture, 'url'>

let blank: ReturnType<typeof setTimeout> | undefined

/** An empty page between two others is not shown. One that stays empty is: else the page before would seem to be there. */
async function showPicture(picture: Shown, left: AbortSignal): Promise<void> {
  markHealthy()
  if (lv102.lost) setLost(false)
  const isBlank = await lvShotBlank20(picture)
  clearTimeout(blank)
  if (isBlank) blank = setTimeout(publish, times.blank, picture, left)
  else publish(picture, left)
}

function publish(picture: Shown, left: AbortSignal): void {
  if (left.aborted) return
  Object.assign(lv102, { shotW: picture.w, shotH: picture.h, frameMode: true })
  Object.assign(bw27, { shot: picture.image, shotOf: picture.url })
  bw27.shotGen += 1
  bwPublish27()
}

function setLost(lost: boolean): void {
  lv102.lost = lost
  bwPublish27()
}

/** Such a page shows its moving picture itself. */
function showSmallPage(): void {
  lv102.frameMode = false
  bwPublish27()
}

/** Where something was clicked, in pixels of the page. */
export function lvMarkCursor13(x: number, y: number): void {
  if (!lv102.shotW) return
  bw27.cursor = { x, y }
  bw27.cursorGen += 1
  bwPublish27()
}

const decodingMs = 350
const sample = 48

/** Whether a picture has one colour alone. One that can't be looked at counts as a good one. */
export async function lvShotBlank20({ image, w, h }: PagePicture): Promise<boolean> {
  // A picture with anything in it takes more room, and needs no second look.
  if (image.length > (w * h) / 80 + 1000) return false
  try {
    const options = { resizeWidth: sample, resizeHeight: sample, resizeQuality: 'medium' } as const
    const bitmap = fetch(image).then(async (data) => createImageBitmap(await data.blob(), options))
    const small = await Promise.race([bitmap, pause(decodingMs)])
    const canvas = new OffscreenCanvas(sample, sample).getContext('2d')
    if (!small || !canvas) return false
    canvas.drawImage(small, 0, 0)
    const { data } = canvas.getImageData(0, 0, sample, sample)
    const colour = (at: number) => ((data[at]! >> 4) << 8) | ((data[at + 1]! >> 4) << 4) | (data[at + 2]! >> 4)
    for (let at = 0; at < data.length; at += 4) if (colour(at) !== colour(0)) return false
    return true
  } catch {
    return false
  }
}
