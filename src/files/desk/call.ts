import type { Work } from '#files/desk/work'

type Given<Name extends keyof Work> = Parameters<Work[Name]> extends [unknown, ...infer Rest] ? Rest : never
type Answer<Name extends keyof Work> = Awaited<ReturnType<Work[Name]>>

export interface Following {
  signal?: AbortSignal
  /** What is being done, in words for the user. */
  tell?(stage: string): void
  /** Of a long text only the beginning comes back: the whole would hold up the page. All of it lies in the store then. */
  keep?: Keeping | undefined
}

export interface Keeping {
  id: string
  name: string
  type: string
  size: number
}

/** What an answer with a text brings when that was too long for the page. */
export interface Kept {
  /** Of the whole text. */
  kept?: number
}

/** What the desk sends back. */
export type Sent = { stage: string } | { done: unknown } | { failed: string }

/**
 * Does long work beside the page, so that it stays quick: `await atDesk('readText', [file], { signal })`. Each call has a
 * worker of its own, which ends with it: even work that never looks up can be stopped, and its memory is free again.
 */
export async function atDesk<Name extends keyof Work>(
  name: Name,
  given: Given<Name>,
  { signal, tell, keep }: Following = {},
): Promise<Answer<Name>> {
  signal?.throwIfAborted()
  if (!import.meta.env.PROD && typeof Worker === 'undefined') return onPage(name, given, tell)
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise<Answer<Name>>((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason), { once: true })
      worker.onerror = ({ message }) => reject(new Error(message || 'The worker did not start'))
      worker.onmessageerror = () => reject(new Error('The worker’s answer could not be taken'))
      worker.onmessage = ({ data }: MessageEvent<Sent>) => {
        if ('stage' in data) tell?.(data.stage)
        else if ('done' in data) resolve(data.done as Answer<Name>)
        else reject(new Error(data.failed))
      }
      worker.postMessage({ name, given, keep })
    })
  } finally {
    worker.terminate()
  }
}

/** Unit tests have no workers. What users get would otherwise hold all this twice. */
async function onPage<Name extends keyof Work>(
  name: Name,
  given: Given<Name>,
  tell: (stage: string) => void = () => {},
): Promise<Answer<Name>> {
  const { work } = await import('#files/desk/work')
  const run = work[name] as unknown as (tell: (stage: string) => void, ...rest: unknown[]) => Answer<Name>
  return run(tell, ...given)
}
