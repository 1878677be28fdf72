import { fitInto, redraw } from '#photos/pictures'

export interface Frames {
  /** In seconds; 0 when it can't be told. */
  duration: number
  frames: string[]
}

const patienceMs = 30_000
const longestSide = 1024
/** Where in the video pictures are taken: one in each quarter. Who knew the moments could show something there that nobody sees. */
const places = () => [0, 1, 2, 3].map((quarter) => (quarter + 0.1 + 0.8 * Math.random()) / 4)

/** Some pictures of a video, for whoever can look at them. Rejects for what this browser can't play. */
export async function extractVideoFrames(file: Blob, signal?: AbortSignal): Promise<Frames> {
  const address = URL.createObjectURL(file)
  const video = Object.assign(document.createElement('video'), { muted: true, playsInline: true, preload: 'auto' })
  const stop = AbortSignal.timeout(patienceMs)
  const happens = (name: string) =>
    new Promise<void>((resolve, reject) => {
      video.addEventListener(name, () => resolve(), { once: true })
      video.addEventListener('error', () => reject(new Error('This video can’t be played')), { once: true })
      for (const one of signal ? [stop, signal] : [stop]) {
        one.addEventListener('abort', () => reject(one.reason), { once: true })
      }
    })
  const goTo = async (seconds: number) => {
    const there = happens('seeked')
    video.currentTime = seconds
    await there
  }
  try {
    const ready = happens('loadeddata')
    video.src = address
    await ready
    // What a browser has recorded tells its length only to whoever has been at its end.
    if (video.duration === Number.POSITIVE_INFINITY) await goTo(1e8)
    const duration = Number.isFinite(video.duration) ? video.duration : 0
    const size = fitInto({ width: video.videoWidth, height: video.videoHeight }, longestSide)
    const frames: string[] = []
    for (const place of duration > 0 ? places() : [0]) {
      await goTo(duration * place)
      const frame = redraw(video, size, 'image/jpeg', 0.8)
      if (frame) frames.push(frame)
    }
    return { duration, frames }
  } finally {
    video.removeAttribute('src')
    video.load()
    URL.revokeObjectURL(address)
  }
}
