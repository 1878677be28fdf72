import type { Sent } from '#files/desk/call'
import { work } from '#files/desk/work'

const answer = (sent: Sent) => postMessage(sent)

/** The page would do nothing but repaint if it heard of each of a thousand members. */
let quietUntil = 0
function tell(stage: string): void {
  const now = performance.now()
  if (now < quietUntil) return
  quietUntil = now + 200
  answer({ stage })
}

self.onmessage = async ({ data }: MessageEvent<{ name: keyof typeof work; given: unknown[] }>) => {
  try {
    const run = work[data.name] as (tell: (stage: string) => void, ...given: unknown[]) => unknown
    answer({ done: await run(tell, ...data.given) })
  } catch (error) {
    answer({ failed: error instanceof Error ? error.message : String(error) })
  }
}
