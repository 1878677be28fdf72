import { DEVICE_HEARING } from '#core/config'
import type { Answer, Order } from '#voice/transcribe/local-worker'

/** Keeps the model in its memory, so that it is loaded once for each page. */
let worker: Worker | undefined
const waiting = new Map<number, (answer: Answer) => void>()
let last = 0

/**
 * What a small model in this browser hears, in samples of one channel at 16,000 a second; nothing in silence. It rejects
 * when the model can't be had or fails, and after a failed load at once.
 */
export async function transcribeSamplesLocal117(
  samples: Float32Array,
  chunkSeconds: number = 30,
): Promise<{ text: string; isSilent: boolean }> {
  const { text, error } = await ask({ samples, chunkSeconds })
  if (error !== undefined) throw new Error(error)
  return { text: text ?? '', isSilent: !text }
}

function ask(order: Pick<Order, 'samples' | 'chunkSeconds'>): Promise<Answer> {
  worker ??= start()
  const number = ++last
  return new Promise((resolve) => {
    waiting.set(number, resolve)
    const base = new URL(DEVICE_HEARING, location.origin).href
    worker!.postMessage({ ...order, number, base } satisfies Order)
  })
}

function start(): Worker {
  const started = new Worker(new URL('./local-worker.ts', import.meta.url), { type: 'module' })
  started.onmessage = ({ data }: MessageEvent<Answer>) => {
    waiting.get(data.number)?.(data)
    waiting.delete(data.number)
  }
  started.onerror = ({ message }) => {
    // It would answer nobody any more.
    started.terminate()
    worker = undefined
    for (const [number, resolve] of waiting) resolve({ number, error: message || 'The worker did not start' })
    waiting.clear()
  }
  return started
}
