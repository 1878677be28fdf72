import type { Sent } from '#files/desk/call'
import { work } from '#files/desk/work'

const answer = (sent: Sent) => postMessage(sent)

self.onmessage = async ({ data }: MessageEvent<{ name: keyof typeof work; given: unknown[] }>) => {
  try {
    const run = work[data.name] as (tell: (stage: string) => void, ...given: unknown[]) => unknown
    answer({ done: await run((stage) => answer({ stage }), ...data.given) })
  } catch (error) {
    answer({ failed: error instanceof Error ? error.message : String(error) })
  }
}
