import type { Keeping, Sent } from '#files/desk/call'
import { work } from '#files/desk/work'
import { fileStore20 } from '#files/store'
import { isRecord } from '#rules/record'
import { cut } from '#rules/text'

const answer = (sent: Sent) => postMessage(sent)

/** The page would do nothing but repaint if it heard of each of a thousand members. */
let quietUntil = 0
function tell(stage: string): void {
  const now = performance.now()
  if (now < quietUntil) return
  quietUntil = now + 200
  answer({ stage })
}

self.onmessage = async ({ data }: MessageEvent<{ name: keyof typeof work; given: unknown[]; keep?: Keeping }>) => {
  try {
    const run = work[data.name] as (tell: (stage: string) => void, ...given: unknown[]) => unknown
    const done = await run(tell, ...data.given)
    answer({ done: data.keep ? await shortened(done, data.keep) : done })
  } catch (error) {
    answer({ failed: error instanceof Error ? error.message : String(error) })
  }
}

/** In characters: what a page takes over without a pause that anybody would notice. */
const longest = 1_000_000
const beginning = 20_000

async function shortened(done: unknown, { id, ...file }: Keeping): Promise<unknown> {
  if (!isRecord(done) || typeof done.text !== 'string' || done.text.length <= longest) return done
  const { text } = done
  const isKept = await fileStore20.put(id, { text, readStatus: 'complete', ...file })
  return isKept ? { ...done, text: cut(text, beginning), kept: text.length } : done
}
