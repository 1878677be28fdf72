import { type NoPicture, pictureOf } from '#browser/run/shot'
import { runBrowserAction, type ToolResult } from '#browser/run-action'
import { getSession } from '#browser/sessions'
import { markHealthy } from '#browser/status'
import { newId } from '#core/ids'
import { late } from '#core/late'
import { openChat } from '#core/state'
import { fitInto, loadPicture, redraw } from '#photos/pictures'

/** Pictures of pages that can be asked about later. They last as long as this page, and travel by their key alone. */
export interface Frame {
  readonly key: string
  sessionId: string
  taskId: string | null
  observationId: string | null
  createdAt: number
  mime: 'image/jpeg' | 'image/png' | null
  /** Null where the browser doesn't say. */
  width: number | null
  height: number | null
  preview: false
}

const most = { inSession: 6, inAll: 30, characters: 12_000_000, ofOne: 4_000_000, toModel: 900_000 }
const smaller = { side: 1280, quality: 0.8, ms: 5000 }

const frames = new Map<string, { frame: Frame; image: string }>()

/** Null for a picture that is too large to be kept. The oldest make room. */
function keep(image: string, about: Pick<Frame, 'sessionId' | 'taskId' | 'width' | 'height'>): string | null {
  if (image.length > most.ofOne) return null
  const key = newId('frame-')
  const mime = /^data:(image\/(?:jpeg|png));base64,/.exec(image)?.[1] as Frame['mime'] | undefined
  const frame = {
    ...about,
    key,
    observationId: null,
    createdAt: Date.now(),
    mime: mime ?? null,
    preview: false,
  } as const
  frames.set(key, { frame, image })
  const inSession = [...frames].filter(([, one]) => one.frame.sessionId === about.sessionId)
  for (const [old] of inSession.slice(0, -most.inSession)) frames.delete(old)
  const size = () => [...frames.values()].reduce((sum, one) => sum + one.image.length, 0)
  while (frames.size > most.inAll || size() > most.characters) frames.delete(frames.keys().next().value!)
  return key
}

const sentences: Record<NoPicture, string> = {
  'no Chrome tab': 'No Chrome tab for this task.',
  'screenshot failed': 'The screenshot could not be taken.',
  'screenshot empty': 'The screenshot came back empty.',
  'screenshot blank': 'The screenshot came back blank.',
}

/** Takes a picture of a page and keeps it. The answer has its key, and never the picture. */
export async function lvScreenshotTool39(
  sessionId: string,
  taskId: string | null = null,
  { mcTabId }: { mcTabId?: number } = {},
): Promise<ToolResult & { frame: Frame | null }> {
  const session = getSession(sessionId)
  const url = session?.url ?? ''
  const result = await runBrowserAction({
    ...{ action: 'screenshot', sessionId, taskId },
    async run() {
      const isOwn = session?.origin === 'mychrome'
      const shot = await pictureOf({ sessionId, ...(isOwn && { mcMode19: true, mcTabId19: mcTabId }) })
      if (typeof shot === 'string') return { url, error: sentences[shot] }
      const { image, w, h } = shot
      const frameKey = keep(image, { sessionId, taskId, width: w || null, height: h || null })
      return frameKey
        ? { url, summary: 'Screenshot captured.', frameKey }
        : { url, error: 'The screenshot could not be stored.' }
    },
  })
  const frame = frames.get(result.frameKey ?? '')?.frame ?? null
  if (frame) frame.observationId = result.observation?.id ?? null
  if (result.ok) markHealthy()
  return { ...result, frame }
}

/** Null also for a picture that had to make room. */
export function lvFrameDataUrl39(key: unknown): string | null {
  return typeof key === 'string' ? (frames.get(key)?.image ?? null) : null
}

/** Asks whoever looks at pictures for the open chat. What is thrown can be shown to the user. */
export async function lvAskAboutFrame39(key: string, question: string = ''): Promise<string> {
  const kept = lvFrameDataUrl39(key)
  if (!kept) throw new Error('That screenshot is no longer available.')
  const image = isSmall(kept) ? kept : await lvDownscaleShot39(kept).catch(() => kept)
  if (!isSmall(image)) throw new Error('That screenshot is too large to send to the model.')
  const asked = question.trim() || 'Describe what you see in this screenshot.'
  const looked = await late.answerWithVision([{ url: image }], asked, { chat: openChat() ?? null })
  if (!looked.ok) throw new Error('The model could not read that screenshot.')
  return looked.text
}

const isSmall = (image: string) => image.length - image.indexOf(',') - 1 <= most.toModel

/** As JPEG, which every model reads, and every browser writes. */
export async function lvDownscaleShot39(image: string): Promise<string> {
  const whole = await loadPicture(image, smaller.ms)
  if (!whole) throw new Error('image load failed')
  const drawn = redraw(whole, fitInto(whole, smaller.side), 'image/jpeg', smaller.quality)
  if (!drawn) throw new Error('no canvas')
  return drawn
}
