/*
 * Turns dictated or recorded speech into subtitles, chunks, playback or a revised draft. Times are
 * taken only from the input: entries without a valid start and end are dropped, and when none are
 * left the answer is missing, not invented timings. Work that needs a service goes through a row,
 * which reads the fields and calls the adapter. Dictation sessions live in another module and are
 * only looked up here.
 */
import type { Adapters } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import {
  type Answer,
  all,
  asGiven,
  invalid,
  made,
  missing,
  number,
  ready,
  row,
  type Span,
  scrub,
  span,
  text,
  upTo,
  whole,
} from '#operations/voice/frame'
import { buildWordTimestampTranscriptR11, normalised } from '#operations/voice/transcripts'
import { recordOf } from '#rules/record'
import { getSession105, joinChunks105 } from '#voice/dictation/sessions'

/**
 * existingText goes on unread because the function below has already built it from the stored
 * session.
 */
const revise = row({
  adapter: 'reviseDictationDraft',
  reads: { sessionId: upTo(180), existingText: asGiven, correction: whole },
  fixed: { preserveUnchangedWords: true },
  absent: 'The revision of dictated text is not available.',
})

/** "No, make that Tuesday": only what was taken back changes. */
async function reviseDictationAfterChangeOfMindR11(
  given?: Given<'sessionId' | 'correction'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  // The draft comes from the session's own chunks, not from the caller. The id is cut to 180 for
  // the lookup just as the row cuts it, so both mean the same session.
  const { sessionId, correction } = recordOf(given)
  const session = getSession105(text(sessionId, 180))
  return session
    ? revise({ sessionId, existingText: joinChunks105(session.chunks), correction }, adapters)
    : missing('one of the last dictations')
}

function exportTranscriptAsSrtR11(input?: Given<'segments'>) {
  // Segments without valid times or with blank text fall out before numbering, so the cue numbers
  // have no gaps. The order stays as given; nothing is sorted.
  const cues = all(recordOf(input).segments).flatMap((segment) => {
    const at = span(segment)
    const said = whole(segment.text).trim()
    // Secrets are masked here, cue by cue, since made returns the finished text without looking
    // through it.
    return at && said ? [`${stamp(at.start)} --> ${stamp(at.end)}\n${scrub(said)}`] : []
  })
  if (cues.length === 0) return missing('transcript segments with real start and end times')
  // An empty line ends a cue, so none may stand within one.
  const srt = cues.map((cue, index) => `${index + 1}\n${cue.replace(/\n\s*\n/g, '\n')}\n`).join('\n')
  return made('srt-ready', { srt, segmentCount: cues.length, generatedTimings: false })
}

/** "01:02:05,250" */
function stamp(seconds: number): string {
  // Rounding to whole milliseconds comes before the split, so a carry reaches every part: 59.9996
  // seconds become 60000 ms and read 00:01:00,000, not 60 seconds. The hours are not wrapped at
  // 24.
  const ms = Math.round(seconds * 1000)
  const parts = [ms / 3_600_000, (ms / 60_000) % 60, (ms / 1000) % 60].map((part) => two(Math.floor(part)))
  return `${parts.join(':')},${String(ms % 1000).padStart(3, '0')}`
}
const two = (part: number): string => String(part).padStart(2, '0')

/** One piece for each stretch of speech that was heard. */
function buildVadAwareChunkBoundariesR11(input?: Given<'vadSegments'>) {
  const chunks = all(recordOf(input).vadSegments)
    .map(span)
    .filter((at): at is Span => at !== null)
  if (chunks.length === 0) return missing('the boundaries of speech from a voice detector')
  // Each start is compared with the end before it, the first with 0. Touching is allowed: 0–2 and
  // 2–3 pass, 0–2 and 1.5–3 are refused. Nothing is reordered to make it fit.
  const isOrdered = chunks.every(({ start }, index) => start >= (chunks[index - 1]?.end ?? 0))
  return isOrdered
    ? ready('vad-chunk-boundaries', { chunks, source: 'vad', inferredBoundaries: false })
    : invalid('vad-boundaries-overlap', 'VAD boundaries must be ordered and non-overlapping.')
}

const readAlong = row({
  adapter: 'prepareReadAlongPlayback',
  reads: { text: whole, words: asGiven },
  fixed: { clickToJump: true, highlightByTimestamp: true },
  absent: 'The playback with words to follow is not available.',
})

async function buildReadAlongWordHighlightR11(
  given?: Given<'words' | 'legCapabilityVerified' | 'text'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  // A transcript that was refused is returned as it is, and the adapter isn't called. The words
  // passed on are those of the checked transcript, not the raw input.
  const transcript = buildWordTimestampTranscriptR11(given)
  return transcript.ok ? readAlong({ text: recordOf(given).text, words: transcript.data?.words }, adapters) : transcript
}

function cleanUpTranscriptR11(input?: Given<'text'>) {
  const said = normalised(recordOf(input).text)
  return ready('transcript-cleaned', { text: said, semanticRewrite: false, punctuationRewritten: false })
}

/**
 * An index of -1 or none at all stays null, so the check in the row below refuses it; 1.5 fails
 * there as no integer. Unusable seconds become 0 and don't refuse the chunk.
 */
const chunkFrom = (value: unknown) => ({
  index: number(recordOf(value).index, 0, Number.MAX_SAFE_INTEGER),
  text: whole(recordOf(value).text),
  seconds: number(recordOf(value).seconds, 0, 3600) ?? 0,
})

/**
 * The fixed fields of the durable row override the payload. idempotentByIndex tells the adapter
 * what to keep to; no index is compared with earlier ones here.
 */
export const dictation = {
  reviseDictationAfterChangeOfMindR11,
  exportTranscriptAsSrtR11,
  buildVadAwareChunkBoundariesR11,
  buildReadAlongWordHighlightR11,
  cleanUpTranscriptR11,

  persistDictationCrashSafeR11: row({
    adapter: 'appendDictationChunkDurably',
    reads: { sessionId: upTo(180), chunk: chunkFrom },
    needs: [
      [
        ({ sessionId, chunk }) => sessionId !== '' && Number.isInteger(chunk.index),
        'dictation-chunk-invalid',
        'A dictation session and non-negative chunk index are required.',
      ],
    ],
    fixed: { storeKey: 'vexora_dictation105_v1', deviceLocalOnly: true, idempotentByIndex: true },
    absent: 'The durable store of dictations is not available.',
  }),
}
