import { hostOf } from '#rules/pages/question-before-sending'
import { cut } from '#rules/text'

/** What of a page stands in frames of other sites: as much of each as it takes to know whose words a line is. */
export function framedIn(
  url: string,
  frames: readonly { url: string; text: string }[],
): { host: string; text: string }[] {
  const own = hostOf(url)
  return frames.flatMap((frame) => {
    const host = hostOf(frame.url)
    return host && host !== own && frame.text ? [{ host, text: cut(frame.text, longest) }] : []
  })
}
const longest = 5000
