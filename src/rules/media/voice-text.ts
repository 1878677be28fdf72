import { splitSentences } from '#rules/language/sentences'
import { oneLine, textOf } from '#rules/text'

/** What speech engines write for sounds that are no words, such as "[BLANK_AUDIO]" or "(wind blowing)". */
const noise = /\[[\p{L}\p{M}\s_-]{2,40}\]|\([\p{L}\p{M}\s_-]{2,40}\)|[♪♫]/gu

/** What was said, without the notes of the speech engine. */
export function cleanTranscript(text: string): string {
  return oneLine(textOf(text).replace(noise, ' '))
}

/** Long enough that the voice does not break off all the time, short enough that a pause is not far. */
const SLICE = 400

/** What read-aloud speaks in one go: whole sentences. The first stands alone, so that the voice begins soon. */
export function ttsChunkSlices(text: string): string[] {
  const slices: string[] = []
  // Chinese and Japanese have stops of their own and no blanks behind them.
  const parts = textOf(text).split(/(?<=[。！？])/)
  for (const sentence of parts.flatMap(splitSentences)) {
    const joined = `${slices.at(-1)} ${sentence}`
    if (slices.length > 1 && joined.length <= SLICE) slices[slices.length - 1] = joined
    else slices.push(sentence)
  }
  return slices
}
